// The content of SET and SEQUENCE, with EMBED-VALUES (X.693 25), USE-NIL (33) and USE-ORDER (35).
#include <algorithm>
#include <optional>

#include "coder/encode/additions.hpp"
#include "coder/encode/defaults.hpp"
#include "coder/encode/numbers.hpp"
#include "core/base/undo.hpp"
#include "xml/exer/encode/element.hpp"

namespace vyr::exer::encode {

// A list among the components that is read while the others are written.
class LeadingList
{
public:
    // The members are initialized in the order of their declaration, and each builds on earlier
    // ones: list_ needs component_, elements_ needs list_, and next_ needs elements_. Reordering
    // the declarations would read members that aren't set yet.
    LeadingList(const ValueFrame& whole, std::size_t index)
        : path_{whole.encoder.world.frames},
          component_{whole.type.components[index]},
          list_{whole, *component_.type, whole.at + component_.plan->offset, 0},
          elements_{list_.value()},
          next_{elements_.begin()}
    {
        // Both checks come before any element is taken, so a list that is too long or has no data
        // is reported before output depends on it.
        if (const std::uint64_t count = excessiveCount(list_.type, list_.value(), list_.encoder.isChecking()))
            fail(Row::sizeExceeded, count);
        if (elements_.missing()) fail(Row::nullInInput);
    }
    LeadingList(const LeadingList&) = delete;

    bool atEnd() const { return next_ == elements_.end(); }
    std::uint64_t taken() const { return taken_; }
    std::uint64_t count() const { return elements_.count(); }

    // Calls use with the next element. Messages name the list, wherever the walk currently is.
    template <class Use>
    auto take(unsigned context, Use&& use)
    {
        // The caller must have made sure that atEnd() is false. The walk may be deep inside
        // another component by now, so the frames go back to the SEQUENCE for the time of the
        // call. The second Restore keeps a copy of that frame, so that changes made through the
        // frames below are undone.
        VyrGlobal& world = list_.encoder.world;
        const Restore frames{world.frames, path_};
        const Restore naming{*path_, *path_};
        Frame part{world, VYR_FRAME_FIELD};
        part.enter(*component_.plan);
        Frame element{world, VYR_FRAME_ELEMENT};
        // Counting before use makes element numbers start at 1 in messages, and taken() includes
        // the element at hand.
        element.enter(nullptr, static_cast<std::int64_t>(++taken_), *list_.type.element->entry);
        ValueFrame frame{list_, *list_.type.element, next_.place(), context};
        // The iterator moves on before use is called, so whatever use does, the next call gets the
        // following element. The frame already holds the place of this one.
        ++next_;
        return use(frame);
    }

    [[noreturn]] void fail(Row row, Detail detail = {}) const
    {
        VyrGlobal& world = list_.encoder.world;
        const Restore frames{world.frames, path_};
        Frame part{world, VYR_FRAME_FIELD};
        part.enter(*component_.plan);
        raise(world, row, detail);
    }

private:
    VyrFrame* const path_; // of the SEQUENCE
    const Component& component_;
    const ValueFrame list_;
    const Elements elements_;
    Elements::Iterator next_;
    std::uint64_t taken_ = 0;
};

class EmbeddedValues : public LeadingList
{
public:
    // The list of embedded texts is the first component of the type, which is why it has index 0
    // here and in isOrdered.
    explicit EmbeddedValues(const ValueFrame& whole) : LeadingList{whole, 0} {}

    // The texts tell how many elements there are, and so how many components are among them that have their DEFAULT values:
    // binary rules leave those out, and decoders fill them in.
    void countDefaults(const ValueFrame& whole)
    {
        // If no component can stand for a DEFAULT value, missingElements stays 0 and a wrong
        // number of texts is found when the list runs out or has some left.
        const bool usesNil = whole.info().is(VYR_EXER_USE_NIL);
        const auto mayHoldDefault = [](const Component& one) { return one.plan->hasDefault || one.elementName.empty(); };
        if (!usesNil && std::ranges::none_of(whole.type.components.subspan(1), mayHoldDefault)) return;
        const auto elements = countElements(whole);
        // There is one text more than there are elements. Four texts around two elements give 4 -
        // 1 - 2 = 1 missing, and two texts with three elements give 2 - 1 - 3 = -2, so two too
        // many. An empty list is left out, as it tells nothing about the elements.
        if (elements && count() != 0) missingElements = static_cast<std::int64_t>(count() - 1 - *elements);
    }

    std::int64_t missingElements = 0; // below 0: so many too many
};

class ComponentOrder : public LeadingList
{
public:
    explicit ComponentOrder(const ValueFrame& whole)
        : LeadingList{whole, whole.info().orderIndex()}, values_{whole.info().orderValues()}
    {
    }

    // The index of the next component of ordered; count or more when the value names none.
    std::uint64_t next(const Type& ordered)
    {
        const std::uint64_t value = take(0, [](const ValueFrame& frame) { return numberIn(*frame.type.plan, frame.at); });
        // Without a table the value counts from the first component after the leading lists: 2
        // with one leading list is index 3. The cap keeps the sum from wrapping round to a valid
        // index when the value is huge.
        if (!values_) return std::min<std::uint64_t>(value, UINT32_MAX) + leadingComponents(ordered);
        // The table is indexed by component, and it may be shorter or longer than the type, so the
        // search stays within both.
        const std::size_t count = std::min<std::size_t>(values_->count, ordered.components.size());
        for (std::size_t index = leadingComponents(ordered); index < count; ++index) {
            // No enumerator names an attribute or the holder of unknown additions, whatever number the table has for them.
            const Component& component = ordered.components[index];
            if (component.plan->holdsUnknown || component.type->info.is(VYR_EXER_ATTRIBUTE, VYR_EXER_ANY_ATTRIBUTES)) continue;
            if (values_->orderValues[index] == static_cast<std::uint32_t>(value)) return index;
        }
        // No component has this index, so the caller's comparison with the count turns it into an
        // unknown field.
        return UINT64_MAX;
    }

private:
    const VyrExerComponentList* const values_;
};

void writeNextText(EmbeddedValues& embedded)
{
    // Running out here means more elements than the texts allow for. The message gives the number
    // of texts that were there.
    if (embedded.atEnd()) embedded.fail(Row::exerEmbeddedValuesCount, embedded.taken());
    embedded.take(inSharedElement | isEmbeddedText, writeContent);
}

bool lacksElements(const EmbeddedValues& embedded) { return embedded.missingElements > 0; }

namespace {

MissingAddition missingAddition(const ValueFrame& whole)
{
    // Member numbers count from 1 while the components are indexed from 0.
    return findMissingAddition(*whole.type.plan, [&](const ComponentPlan& member) {
        return whole.type.components[member.number - 1].isSent(whole.at);
    });
}

class ComponentWriter
{
public:
    ComponentWriter(ValueFrame& whole, EmbeddedValues* embedded)
        : whole_{whole}, part_{whole.encoder.world, VYR_FRAME_FIELD}, embedded_{embedded}
    {
        const Info info = whole.info();
        // Mixed content is inherited, because line breaks deep inside it would still become part
        // of the text that a decoder sees. For the same reason startsLines_ is off there.
        context_ = whole.context & (inAttribute | inMixedContent);
        if (info.is(VYR_EXER_EMBED_VALUES)) context_ |= inMixedContent;
        if (info.is(VYR_EXER_USE_NIL) || info.has(VYR_EXER_CONTENT_COMPONENT)) context_ |= inSharedElement;
        startsLines_ = !whole.encoder.out.isCompact() && !(context_ & inMixedContent) && !info.has(VYR_EXER_CONTENT_COMPONENT);
    }

    [[gnu::always_inline]] void writeAll(ComponentOrder* order)
    {
        const Type& type = whole_.type;
        // USE-NIL comes first, even before an order: the content is then that of a single
        // component, whose own type is what the order refers to. The order is therefore handed on
        // instead of being used here.
        if (type.info.is(VYR_EXER_USE_NIL)) return writeNilComponent(order);
        if (order) return writeInOrder(*order);
        if (embedded_ && embedded_->missingElements != 0) [[unlikely]]
            return writeBetweenTexts();
        // This is 0 or 1: the list of embedded texts has been read separately and must not be
        // written as an element.
        const std::size_t leading = std::min<std::size_t>(type.info.is(VYR_EXER_EMBED_VALUES), type.components.size());
        for (const Component& component : type.components.subspan(leading)) {
            // isAlwaysContent saves the test for presence. The holder of unknown additions needs
            // its own path, since it contains whole elements and has no element itself.
            if (component.isAlwaysContent || (isContent(component) && !component.plan->holdsUnknown))
                write(component, component.elementName);
            else if (component.plan->holdsUnknown && isContent(component))
                writeKept(component);
        }
    }

private:
    bool isContent(const Component& component) const
    {
        // The component for arbitrary attributes belongs in the start tag, although isAttribute
        // may be false for it. Its index counts from 0 and the number from 1, so index 2 is number
        // 3.
        return !component.isAttribute && component.isSent(whole_.at) &&
               component.plan->number != whole_.info().anyAttributesIndex() + 1u;
    }

    [[gnu::noinline]] void writeKept(const Component& holder)
    {
        part_.enter(*holder.plan);
        ValueFrame frame{whole_, *holder.type, whole_.at + holder.plan->offset, context_};
        frame.embedded = embedded_;
        whole_.hasChildElements |= writeKeptElements(frame);
    }

    [[gnu::always_inline]] void write(const Component& component, std::string_view name, ComponentOrder* order = nullptr)
    {
        part_.enter(*component.plan);
        ValueFrame frame{whole_, *component.type, whole_.at + component.plan->offset, context_};
        frame.embedded = embedded_;
        frame.order = order;
        frame.name = name;
        whole_.hasChildElements |= writeElement(frame, startsLines_);
    }

    [[gnu::noinline]] void writeNilComponent(ComponentOrder* order)
    {
        const std::span<const Component> components = whole_.type.components;
        const std::size_t nil = whole_.info().nilIndex();
        // The name is empty because the content goes directly into the element of the SEQUENCE. If
        // the component is absent nothing is written, and the start tag says nil="true" instead.
        if (nil < components.size() && isContent(components[nil])) write(components[nil], {}, order);
    }

    // For a component that the order names, but that has come by binary rules, which leave out a DEFAULT value.
    [[gnu::noinline]] void writeDefault(const Component& component)
    {
        part_.enter(*component.plan);
        // The value lies in the type's tables and not inside whole_, so this frame is made from
        // the encoder, and the parent and context have to be set by hand.
        ValueFrame frame{whole_.encoder, *component.type, defaultOf(whole_.encoder.world, *component.plan->field).at};
        frame.parent = &whole_;
        frame.context = context_;
        frame.embedded = embedded_;
        frame.name = component.elementName;
        whole_.hasChildElements |= writeElement(frame, startsLines_);
    }

    // Adds or leaves out DEFAULT values until the elements fit the texts. Those that a decoder has filled in are left out
    // first. None is added to a version of the type that lacks a mandatory addition.
    [[gnu::noinline]] void writeBetweenTexts()
    {
        const auto components = whole_.type.components.subspan(whole_.info().is(VYR_EXER_EMBED_VALUES));
        const auto isFilledIn = [&](const Component& one) { return isContent(one) && one.plan->pointsAtDefault(whole_.at); };
        // Within the loop this number is reduced to the filled-in values that are still to come.
        std::int64_t filledIn = std::ranges::count_if(components, isFilledIn);
        std::int64_t& missing = embedded_->missingElements;
        const std::uint32_t versionEnd = missingAddition(whole_).versionEnd;
        for (const Component& component : components) {
            const bool mayBeLeftOut = component.plan->hasDefault && !component.elementName.empty() &&
                                      !component.type->info.is(VYR_EXER_ATTRIBUTE, VYR_EXER_ANY_ATTRIBUTES);
            if (!isContent(component)) {
                // Additions at or beyond versionEnd belong to a later version than the value has,
                // so their defaults can't make up for missing elements.
                const bool isOfLaterVersion = component.plan->isAddition && component.plan->number >= versionEnd;
                if (!mayBeLeftOut || missing <= 0 || component.plan->isRemoved || isOfLaterVersion) continue;
                writeDefault(component);
                --missing;
            } else if (component.plan->holdsUnknown) {
                writeKept(component);
            } else {
                const bool wasFilledIn = isFilledIn(component);
                filledIn -= wasFilledIn;
                // A filled-in value is dropped as soon as there is any surplus, another default
                // only if those still to come can't absorb it. With missing at -2 and one
                // filled-in value ahead, 2 > 1 drops an ordinary default. The filled-in one is
                // then dropped too, as 1 > 0.
                if (mayBeLeftOut && -missing > (wasFilledIn ? 0 : filledIn) && isDefault(component))
                    ++missing;
                else
                    write(component, component.elementName);
            }
        }
    }

    // A decoder filled it in, or read it from canonical XER, so no order names it.
    bool isDefault(const Component& component) const
    {
        return component.plan->hasDefault && equalsDefault(whole_.encoder.world, *component.plan, whole_.at);
    }

    // An empty UNTAGGED list, say: no decoder can tell where in the order it stands.
    bool leavesNoTrace(const Component& component) const
    {
        // A tagged component leaves at least its tags, so only an untagged one has to be examined
        // for content.
        if (!component.type->info.is(VYR_EXER_UNTAGGED)) return false;
        return addsNoContent({whole_, *component.type, whole_.at + component.plan->offset, 0});
    }

    // Whether the order may name a component.
    bool isOrdered(std::size_t index) const
    {
        const Info info = whole_.info();
        return index != info.orderIndex() && !(index == 0 && info.is(VYR_EXER_EMBED_VALUES)) &&
               !whole_.type.components[index].plan->holdsUnknown;
    }

    [[gnu::noinline]] void writeInOrder(ComponentOrder& order)
    {
        const Type& type = whole_.type;
        const std::size_t count = type.components.size(), leading = std::min(leadingComponents(type), count);
        std::uint8_t few[64] = {};
        Scratch many{whole_.encoder.world};
        // There is one flag per component, and up to 64 of them fit on the stack without further
        // memory. The flags find duplicates and tell writeUnnamed what is left.
        std::uint8_t* const isWritten = count <= sizeof few ? few : many.extend(count);

        // The order can name each component after the leading lists at most once, which limits the
        // steps. Names beyond that stay in the list and are reported by writeWithLeadingLists.
        for (std::size_t steps = count - leading; steps > 0 && !order.atEnd(); --steps) {
            // Any index outside the type is reduced to count, so one comparison catches them all
            // before the flags are accessed.
            const auto index = static_cast<std::size_t>(std::min<std::uint64_t>(order.next(type), count));
            if (index == count || !isOrdered(index)) order.fail(Row::exerOrderUnknownField);
            if (isWritten[index])
                order.fail(Row::exerOrderDuplicate,
                           fieldName(*whole_.encoder.world.walkTable, *type.components[index].plan->field));
            const Component& component = type.components[index];
            isWritten[index] = true;
            if (isContent(component))
                write(component, component.elementName);
            else if (component.plan->hasDefault && !component.isAttribute)
                writeDefault(component);
            else
                steps > 1 ? order.fail(Row::exerOrderUnknownField) : order.fail(Row::exerOrderCount, order.count());
        }
        writeUnnamed(order, {isWritten, count});
    }

    // The order may leave out only what a decoder fills in or can't place, and unknown additions, which come last.
    void writeUnnamed(const ComponentOrder& order, std::span<const std::uint8_t> isWritten)
    {
        for (std::size_t index = 0; index < isWritten.size(); ++index) {
            const Component& component = whole_.type.components[index];
            // The order list and the embedded texts can pass this test as well. isOrdered excludes
            // them, so they cause no error, and they aren't written either.
            if (isWritten[index] || !isContent(component) || isDefault(component) || leavesNoTrace(component)) continue;
            if (isOrdered(index)) order.fail(Row::exerOrderCount, order.count());
            if (component.plan->holdsUnknown) writeKept(component);
        }
    }

    ValueFrame& whole_;
    Frame part_;
    EmbeddedValues* const embedded_;

    unsigned context_;
    bool startsLines_;
};

[[gnu::noinline]] void writeWithLeadingLists(ValueFrame& frame)
{
    const std::size_t before = frame.encoder.out.written();
    std::optional<EmbeddedValues> embedded;
    std::optional<ComponentOrder> order;
    // The first text precedes all components and has to be written before any of them. The
    // remaining ones follow the elements.
    if (frame.info().is(VYR_EXER_EMBED_VALUES)) writeNextText(embedded.emplace(frame));
    if (frame.info().is(VYR_EXER_USE_ORDER))
        order.emplace(frame);
    else if (embedded)
        embedded->countDefaults(frame);

    // Lists of this type take precedence. Otherwise those of an enclosing value are passed on,
    // because its content may continue in this one.
    ComponentWriter{frame, embedded ? &*embedded : frame.embedded}.writeAll(order ? &*order : frame.order);

    // An element without content would be read as the default, so a value that wrote nothing needs
    // a blank to differ from it, or is refused.
    if (frame.info().extra().defaultForEmpty && frame.encoder.out.written() == before) writeBlankOrFail(frame);
    // Both lists must be used up. An order with names left has too many, and texts left over have
    // no element before them.
    if (order && !order->atEnd()) order->fail(Row::exerOrderCount, order->count());
    if (embedded && !embedded->atEnd()) embedded->fail(Row::exerEmbeddedValuesCount, embedded->count());
}

} // namespace

void checkAdditions(ValueFrame& frame)
{
    // This may move frame.at, so addresses of components have to be computed after the call. The
    // check for missing additions must then see the value without what was filled in.
    frame.at = withoutFilledIn(frame.encoder.world, *frame.type.plan, frame.at);
    const MissingAddition missing = missingAddition(frame);
    if (missing.error != Row::noMessage) raiseAbout(frame.encoder.world, missing.error, *missing.component);
}

} // namespace vyr::exer::encode

using namespace vyr::exer::encode;

void _vyr_eex_seq(VyrExerEncFrame* frame)
{
    const vyr::exer::Info info = frame->info();
    if (info.is(VYR_EXER_USE_QNAME)) return callVariant(*frame, VYR_EXER_VARIANT_QNAME);
    // For a value with its own start tag, writeSequenceAttributes makes the same call. One without
    // a name may have had no such step, so it is checked here.
    if (frame->name.empty() && frame->type.plan->isExtensible && frame->type.entry->flags & VYR_TYPE_ADDITIONS)
        checkAdditions(*frame);
    if (info.is(VYR_EXER_EMBED_VALUES, VYR_EXER_USE_ORDER) || info.extra().defaultForEmpty)
        writeWithLeadingLists(*frame);
    else
        ComponentWriter{*frame, frame->embedded}.writeAll(frame->order);

    // The break puts the end tag on its own line. After plain text, or in mixed content, it would
    // change the value.
    if (!frame->name.empty() && frame->hasChildElements && mayBreakLines(*frame) && !info.is(VYR_EXER_EMBED_VALUES))
        frame->encoder.out.newLine();
}
