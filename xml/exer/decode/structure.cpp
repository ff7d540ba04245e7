/*
 * Carries out the steps that reading a SEQUENCE and reading a SET have in common. A reader calls
 * begin(), which takes attributes, defaults and a content component, then matches the child
 * elements itself if hasChildren_ is set, and ends with finish(). The marks in seen_ link these
 * steps: whatever is unmarked at the end is filled in, read from empty content or refused.
 * Embedded texts and the element order are collected in lists on the way and moved into the value
 * at the end. Elements that match nothing are kept or counted, which later affects what may be
 * absent.
 */
#include "xml/exer/decode/structure.hpp"

#include "core/model/defaults.hpp"
#include "core/table/fields.hpp"
#include "xml/exer/decode/attempt.hpp"
#include "xml/exer/decode/glance.hpp"
#include "xml/exer/decode/kept_xml.hpp"

namespace vyr::exer::decode {

// seen_ points into fewSeen_ if the components fit there, and otherwise into storage that
// manySeen_ provides. Members are initialised in the order of their declaration, so target_ has to
// stay before value_, which takes its address from it.
Structure::Structure(ValueFrame& frame)
    : frame_{frame},
      decoder_{frame.decoder},
      scanner_{decoder_.scanner},
      type_{frame.type},
      components_{type_.components()},
      nested_{decoder_.world},
      target_{decoder_.builder, *type_.plan, frame.place},
      value_{target_.at()},
      scope_{decoder_.world, type_.entry()},
      part_{decoder_.world, VYR_FRAME_FIELD},
      manySeen_{decoder_.world},
      seen_{components_.size() <= fewSeen_.size() ? fewSeen_.data() : manySeen_.extend(components_.size())}
{
}

// ---- Before the child elements ----

bool Structure::begin()
{
    // An element without attributes skips readAttributes(), unless the type has
    // VYR_EXER_HAS_ANY_ATTRIBUTES.
    const bool mayHaveAttributes = type_.hasElement && frame_.tag;
    if (mayHaveAttributes && (!frame_.tag->attributes.empty() || type_.info.has(VYR_EXER_HAS_ANY_ATTRIBUTES)) &&
        !readAttributes(*frame_.tag))
        return false;
    enterContent(frame_);
    // The lists must exist before any content is read, because readContent() passes them on
    // through frame_.
    if (type_.embeddedIndex != none || type_.orderIndex != none) beginLists();

    const std::size_t content = type_.info.contentIndex();
    // A nil element returns before hasChildren_ is set or a default is taken.
    if (isNil_) return isContentEmpty(scanner_) || frame_.refuse(Row::xmlEndTagExpected);
    const bool isDefault = type_.hasDefaultForEmpty && takeDefault(content);
    // The first embedded text stands before the first child element. If the default was taken, it
    // has already supplied the value.
    if (embedded_ && !isDefault) {
        part_.enter(*embedded_->component.plan);
        embedded_->addText();
    }
    hasChildren_ = content == none;
    if (hasChildren_ || isSeen(content)) return true;

    // Without USE-NIL, an empty element leaves an OPTIONAL content absent.
    const bool isAbsent = !type_.info.is(VYR_EXER_USE_NIL) && isContentEmpty(scanner_);
    // With USE-NIL an empty element that is not nil still has a content value, so it is read. An
    // absent content stays unseen, and finish() judges it.
    return isAbsent || readContent(content);
}

void Structure::beginLists()
{
    if (type_.embeddedIndex != none) {
        frame_.embedded = &embedded_.emplace(decoder_, components_[type_.embeddedIndex]);
        // Marked at once, so that the list does not count as missing; finish() stores it.
        seen_[type_.embeddedIndex] = 1;
    }
    if (type_.orderIndex != none) {
        // With USE-NIL it is the components of the content that are ordered (X.693 35.2).
        const std::uint32_t first = type_.info.is(VYR_EXER_USE_NIL) ? 0 : type_.orderIndex + 1u;
        orderList_.emplace(decoder_, components_[type_.orderIndex]);
        frame_.order = &order_.emplace(Order{*orderList_, type_.info.orderValues(), first});
        seen_[type_.orderIndex] = 1;
    }
}

// The default of a SEQUENCE is a value of its content, or its only embedded text (X.693 23.2).
bool Structure::takeDefault(std::size_t content)
{
    if (!isContentEmpty(scanner_) || components_.empty()) return false;
    const void* const value = type_.info.extra().defaultForEmpty;
    if (embedded_) {
        copyDefault(decoder_, embedded_->elementType(), embedded_->add(), value);
        return true;
    }
    // Without a content component the default belongs to the first component. If that was already
    // read, for instance from an attribute, no default is taken.
    const std::size_t index = content == none ? 0 : content;
    if (isSeen(index)) return false;
    const Component& component = enter(index);
    copyDefault(decoder_, *component.type, value_ + component.plan->offset, value);
    complete(index);
    return true;
}

bool Structure::readContent(std::size_t index)
{
    const Component& component = enter(index);
    // The content has no element of its own, so it gets the tag of this one and adds to the same
    // embedded texts and order. isSharedText keeps a string in it from taking control elements as
    // characters.
    ValueFrame content{.decoder = decoder_,
                       .type = *component.type,
                       .place = value_ + component.plan->offset,
                       .tag = frame_.tag,
                       .flags = isSharedText,
                       .embedded = frame_.embedded,
                       .order = frame_.order};
    // While this value is itself only a candidate, a content without a value just means that it
    // does not fit.
    if ((frame_.isCandidate && isNoValue(content)) || !content.fits(frame_.isCandidate)) return false;
    complete(index);
    return true;
}

// ---- Child elements ----

bool Structure::tryComponent(std::size_t index)
{
    const Component& component = enter(index);
    frame_.part = index;
    const Type& type = *component.type;
    std::uint8_t* const place = value_ + component.plan->offset;
    // A cheap look ahead that can spare the full attempt.
    if (component.isNamed && Glance{decoder_}.rulesOut(type, place)) return false;
    // Constraints are part of the test for types marked VYR_EXER_CHECKED: a value that can be
    // decoded but breaks them leaves the element to the next candidate.
    const bool fits = Attempt{frame_, component, place}.succeeds([&] {
        return tryPart(frame_, type, place) && (!type.info.has(VYR_EXER_CHECKED) || meetsConstraints(decoder_, type, place));
    });
    // Completed only on success, so a failed candidate stays unseen.
    if (fits) completeChild(index);
    return fits;
}

void Structure::keepUnknown(std::string_view text)
{
    const ComponentPlan& holder = *type_.holder->plan;
    // Created with the first unknown element, so without one the holder is not marked present in
    // finish().
    if (!kept_) kept_.emplace(decoder_.builder, *holder.type->entry, value_ + holder.offset);
    // The builder gets its own copy, since the text passed in is not owned by the value.
    kept_->add(decoder_.builder.copyOf(asOctets(text)), static_cast<std::uint32_t>(text.size()));
}

// Without a holder it is dropped with the text after it, so that embedded texts and elements still alternate.
void Structure::passUnknown()
{
    // An extension that is not skipped shows that the sender knows a newer version, and
    // requireComponents() then asks for all additions. Skipped ones are counted instead, for
    // require().
    hasUnknown_ |= !skipsUnknown();
    skipped_ += skipsUnknown();
    if (skipsUnknown() || !type_.holder) {
        decoder_.skipElement();
        return decoder_.skipText();
    }

    const ComponentPlan& holder = *type_.holder->plan;
    part_.enter(holder);
    xml::Tag& tag = scanner_.tag();
    keepUnknown(elementText(decoder_, tag));
    decoder_.close(tag);
    part_.name(holder.field, -std::int64_t{holder.number});
    scanner_.next();
    // Reads the text behind the element, so that there is again one text between two elements.
    if (frame_.embedded) frame_.embedded->addText();
}

bool Structure::refuseChild()
{
    // A failed candidate is not an error yet, so nothing is reported.
    if (frame_.isCandidate) return false;
    const xml::Name& name = scanner_.tag().name;
    // Looks for a component of this name that was already read, so that a repetition is reported
    // as such and not as an unknown element.
    for (std::size_t index = 0; index < components_.size(); ++index) {
        const Component& component = components_[index];
        if (isSeen(index) && type_.takesElements(index) && component.isNamed &&
            name.is(component.type->namespaceName, component.name))
            return refuse(Row::fieldRepeated, index);
    }
    return frame_.refuse(Row::xmlComponentUnknown, name);
}

bool Structure::refuse(Row row, std::size_t index)
{
    const ComponentPlan& component = *components_[index].plan;
    const OutsideParts outside{part_};
    part_.name(component.field, component.number);
    return frame_.refuse(row, component.number);
}

// ---- Absent components ----

bool Structure::isMissing(std::size_t index) const
{
    const ComponentPlan& component = *components_[index].plan;
    // A component that holds unknown elements may be empty, and a removed one is not expected.
    return !isSeen(index) && !component.isOptional && !component.isRemoved && !component.holdsUnknown;
}

bool Structure::readFromEmptyContent(std::size_t index)
{
    const Component& component = enter(index);
    // While this object lives the scanner shows empty content, so a component without an element
    // of its own can still yield a value, such as an empty list.
    const EmptyContent nothing{scanner_};
    ValueFrame frame{decoder_, *component.type, value_ + component.plan->offset, frame_.tag};
    if (!frame.fits(frame_.isCandidate)) return false;
    complete(index);
    return true;
}

bool Structure::require(std::size_t index, Row row)
{
    const Component& component = components_[index];
    // A component with its own element cannot come from nothing.
    if (component.type->hasElement) return refuse(row, index);

    // One of the elements that were skipped may have been its new alternative. In a SEQUENCE that is known before, unless the
    // component is an addition, which need not come.
    const bool mayBeSkipped =
        component.type->unknown == Unknown::alternative && (!type_.isInOrder() || component.plan->isAddition);
    if (skipped_ == 0 || !mayBeSkipped) return readFromEmptyContent(index);
    // One skipped element accounts for one component: with skipped_ 1 and two such components
    // missing, the first is read as an unknown alternative and the second from empty content.
    --skipped_;
    const xml::PushedText element{scanner_, {"<unknown/>", scanner_.position()}, xml::Syntax::content};
    scanner_.next();
    return readComponent(index);
}

// A sender that knows an extension addition knows those before it, and the others of its group.
bool Structure::requireComponents()
{
    // Missing additions are only noted in the first pass, because whether they are needed depends
    // on what else the sender knew.
    bool lacksAddition = false;
    for (std::size_t index = 0; index < components_.size(); ++index) {
        if (isSeen(index)) continue;
        const ComponentPlan& component = *components_[index].plan;
        if (component.hasDefault) {
            if (type_.info.has(VYR_EXER_FILL_DEFAULTS)) setDefault(decoder_.world, component, value_);
        } else if (isMissing(index)) {
            if (component.isAddition)
                lacksAddition = true;
            else if (!require(index, Row::fieldOmitted))
                return false;
        }
    }
    if (!lacksAddition) return true;

    // Becomes the number of leading components that the sender must have known. With additions 1
    // to 3 of which only 2 was read, it falls from 4 to 3, so 1 is required. It grows to 4 if 3
    // belongs to the group of 2. After an unknown extension it stays at the full count.
    std::size_t known = components_.size();
    while (!hasUnknown_ && known != 0 && !(isSeen(known - 1) && components_[known - 1].plan->isAddition)) --known;
    // No addition was read, so the sender may be of the first version and may omit them.
    if (known == 0) return true;

    const auto fieldAt = [&](std::size_t index) -> const VyrFieldEntry& { return *components_[index].plan->field; };
    while (known < components_.size() && continuesGroup(fieldAt(known - 1), fieldAt(known))) ++known;
    for (std::size_t index = 0; index < known; ++index)
        if (isMissing(index) &&
            !require(index, fieldAt(index).flags & VYR_FIELD_GROUP ? Row::groupFieldMissing : Row::mandatoryExtensionMissing))
            return false;
    return true;
}

void Structure::completeList(CollectedList& list)
{
    // The index comes from the address, so list.component must refer to an element of components_,
    // as it does in beginLists().
    const auto index = static_cast<std::size_t>(&list.component - components_.data());
    list.moveTo(value_ + enter(index).plan->offset);
    complete(index);
}

bool Structure::finish()
{
    // The lists are complete only after the last child, so they are stored here, before the check
    // for missing components.
    if (embedded_) completeList(*embedded_);
    if (orderList_) completeList(*orderList_);
    if (kept_) {
        kept_->finish();
        type_.holder->plan->markPresent(value_);
    }
    return requireComponents();
}

} // namespace vyr::exer::decode

using namespace vyr;
using namespace vyr::exer::decode;

void _vyr_dex_seq(VyrExerDecFrame* frame)
{
    const Type& type = frame->type;
    // USE-QNAME is tested first and wins over an order.
    if (type.info.is(VYR_EXER_USE_QNAME)) return readAs(*frame, VYR_EXER_VARIANT_QNAME);
    readAs(*frame, frame->order || type.orderIndex != none ? VYR_EXER_VARIANT_ORDERED_SEQUENCE : VYR_EXER_VARIANT_SEQUENCE);
}
