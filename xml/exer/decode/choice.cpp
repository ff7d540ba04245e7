// CHOICE. The alternative is told by the name of its element, by the type identification attribute (USE-TYPE, X.693 37), or by
// being the first that can read the text (USE-UNION, X.693 38).
#include "coder/decode/nesting.hpp"
#include "coder/decode/placed_string.hpp"
#include "core/call/frame.hpp"
#include "core/memory/locked.hpp"
#include "xml/exer/decode/attempt.hpp"
#include "xml/exer/decode/glance.hpp"
#include "xml/exer/decode/kept_xml.hpp"
#include "xml/exer/decode/match.hpp"
#include "xml/exer/decode/owner.hpp"
#include "xml/exer/decode/parts.hpp"

namespace vyr::exer::decode {
namespace {

// The holder, where there is one, is the last component. With 4 components and a holder the count
// is 3, the alternatives have the indexes 0 to 2, and the count itself is the index of the holder.
std::size_t alternativeCount(const Type& choice) { return choice.components().size() - (choice.holder != nullptr); }

// ---- The type identification attribute ----

std::size_t findOwnTypeName(const Type& choice, const xml::Name& name)
{
    const VyrExerChoiceInfo* const info = choice.info.choiceInfo();
    if (info && info->names) {
        const std::size_t index = lookUp(*info->names, name);
        // An index at or beyond the count, such as that of the holder, is no alternative that a
        // document may name.
        return index < alternativeCount(choice) ? index : none;
    }
    const bool isUnion = choice.info.is(VYR_EXER_USE_UNION);
    for (const Component& alternative : choice.components()) {
        // A union can be told by name only about those alternatives whose types carry the type
        // attribute.
        if (!alternative.isElement || (isUnion && !alternative.type->info.has(VYR_EXER_TYPE_ATTRIBUTE))) continue;
        // Numbers in the plan start at 1 and indexes at 0, so number 3 gives index 2.
        if (name.is(alternative.type->namespaceName, alternative.name)) return alternative.plan->number - 1;
    }
    return none;
}

// One attribute may select a union among the alternatives, and an alternative of that.
std::size_t findTypeName(const Type& choice, const xml::Name& name)
{
    // Own names win over those inside a union. For a name found inside one, the result is the
    // index of the union, not that of the inner alternative, which the union has to look up again
    // by itself.
    if (const std::size_t index = findOwnTypeName(choice, name); index != none) return index;
    for (std::uint32_t position = 0; position < alternativeCount(choice); ++position) {
        const std::size_t index = choice.info.alternativeAt(position);
        const Component& alternative = choice.firstComponent[index];
        const bool isUnion = alternative.isElement && alternative.type->info.is(VYR_EXER_USE_UNION);
        if (isUnion && findOwnTypeName(*alternative.type, name) != none) return index;
    }
    return none;
}

// Reads one CHOICE through one of two entry functions. Both call begin() before they ask for the
// place of an alternative, read that alternative, and only then let complete() store the selector.
// A function that answers false may leave a half-filled value behind, which its caller has to give
// up.
class ChoiceReader
{
public:
    explicit ChoiceReader(ValueFrame& frame)
        : frame_{frame},
          decoder_{frame.decoder},
          scanner_{decoder_.scanner},
          type_{frame.type},
          alternatives_{type_.components().first(alternativeCount(type_))},
          nested_{decoder_.world},
          scope_{decoder_.world, type_.entry()},
          part_{decoder_.world, VYR_FRAME_FIELD}
    {
    }

    // Functions marked [[nodiscard]] answer false when the value is a candidate that does not fit. Then it is left at once: see
    // ValueFrame::fits.
    [[nodiscard]] bool readByElement()
    {
        begin();
        scanner_.skipSpace();
        if (scanner_.isCharacter()) return frame_.refuse(Row::xmlTagExpected);
        const VyrExerChoiceInfo* const info = type_.info.choiceInfo();
        if (!scanner_.isStartTag()) return readEmpty(info ? info->emptyAlternative : none);

        const xml::Name& name = scanner_.tag().name;
        std::size_t index = info && info->names ? lookUp(*info->names, name) : search(0, name);
        // This catches both a name that was not found and the index of the holder. The owner may
        // still turn out to be an alternative, whose index then replaces the one from the lookup.
        if (index >= alternatives_.size()) [[unlikely]] {
            const Owner owner = ownerOf(frame_);
            if (owner.what == Owner::refused) return frame_.refuse(Row::xmlComponentUnknown, name);
            if (owner.what == Owner::extension) return passUnknownElement();
            index = owner.index;
        }

        const bool isAmbiguous = info && info->flags & VYR_EXER_AMBIGUOUS;
        // readCandidates gets the index by reference and moves it on to the alternative that was
        // read, so that the calls below complete the right one.
        if (isAmbiguous ? !readCandidates(index) : !readPart(frame_, enter(index), placeOf(index))) [[unlikely]]
            return false;
        complete(index);
        passPart(frame_, *alternatives_[index].type);
        return !decoder_.has(VYR_SKIP_UNKNOWN_XML) || alternatives_[index].isNamed || skipUnknownElements();
    }

    [[nodiscard, gnu::noinline]] bool readByType()
    {
        const std::optional<std::size_t> named = readTypeAttribute();
        // An empty optional does not equal none, so this is true only if the attribute was there
        // and named no alternative.
        const bool isUnknown = named == none;
        if (isUnknown && type_.plan->isExtensible && type_.info.has(VYR_EXER_KEEP_UNKNOWN_TYPE)) {
            passUnknownType();
            return true;
        }

        if (type_.hasDefaultForEmpty) {
            enterContent(frame_);
            // The default is tried before begin(), while nothing of the value has been set up. It
            // brings its own selector, so complete() is left out and noteDefault() reads the
            // selector back.
            if (takesDefault(frame_)) {
                noteDefault();
                return true;
            }
        }
        begin();
        if (alternatives_.empty()) decoder_.fail(type_);
        if (named) flags_ |= isTypeKnown;
        if (isUnknown) flags_ |= isGuessed;
        if (type_.info.is(VYR_EXER_USE_UNION)) flags_ |= isSharedText;

        // Without a usable name the first alternative in reading order serves. For an unknown type
        // this is a guess, and what it leaves of the element is passed over below.
        std::size_t index = named && !isUnknown ? *named : type_.info.alternativeAt(0);
        const bool isUnion = !named && type_.info.is(VYR_EXER_USE_UNION);
        if (isUnion ? !readUnion(index) : !readAsContent(index)) return false;
        complete(index);

        // The guessed alternative need not know the attributes and elements of the real type, so
        // the rest of both is consumed here.
        if (isUnknown) useAttributes();
        if (isUnknown || (decoder_.has(VYR_SKIP_UNKNOWN_XML) && type_.info.is(VYR_EXER_USE_TYPE))) skipContent();
        return true;
    }

private:
    // ---- The value ----

    void begin() { value_ = target_.emplace(decoder_.builder, *type_.plan, frame_.place).at(); }
    // Valid only after begin(), which sets the base address.
    std::uint8_t* placeOf(std::size_t index) const { return value_ + type_.firstComponent[index].plan->offset; }

    const Type& enter(std::size_t index)
    {
        const Component& alternative = type_.firstComponent[index];
        // The part is entered before the test for a removed field, so that the error is raised
        // with this alternative as the current part.
        part_.enter(*alternative.plan);
        if (alternative.plan->isRemoved) scanner_.fail(Row::removedFieldValue);
        return *alternative.type;
    }
    void select(std::size_t index)
    {
        // The selector is the index plus 1: the first alternative is stored as 1, which leaves 0
        // to mean that none was chosen.
        storeUnsigned(decoder_.world, value_, type_.plan->lengthWidth, index + 1, Row::sizeTooLong);
    }
    void complete(std::size_t index)
    {
        const ComponentPlan& alternative = *type_.firstComponent[index].plan;
        select(index);
        noteComponent(decoder_.builder, alternative, placeOf(index));
        part_.name(alternative.field, -std::int64_t{alternative.number});
    }

    void noteDefault() const
    {
        if (!followsRelations(decoder_.world)) return;
        // A CHOICE behind a pointer starts at offset 0 of its own block. Otherwise the builder
        // finds the block around it and the offset there.
        const Place place =
            type_.plan->isPointer ? Place{load<void*>(frame_.place), 0} : decoder_.builder.placeOf(frame_.place);
        const Locked block{decoder_.world, place.block};
        const std::uint64_t selector = loadUnsigned(block.at() + place.offset, type_.plan->lengthWidth);
        // The subtraction is unsigned, so a selector of 0 wraps to the largest number and is
        // turned away by the same test as that of the holder. With 3 alternatives, selectors 1 to
        // 3 pass and 0 and 4 do not.
        if (selector - 1 >= alternatives_.size()) return;
        const ComponentPlan& alternative = *alternatives_[static_cast<std::size_t>(selector - 1)].plan;
        noteComponent(decoder_.world, *alternative.field, *alternative.type->entry, place.block,
                      place.offset + alternative.offset);
    }

    // Constraints tell candidates apart, so they count here whatever the call's flags say. Those of the CHOICE may too. But
    // those of the last one select nothing: they are checked with the whole value, if the call wants that.
    template <class Read>
    bool tryAlternative(std::size_t index, bool isLast, Read&& read)
    {
        const Type& type = enter(index);
        // For all but the last candidate the flag that turns constraints off is cleared while the
        // attempt runs. For the last one the mask changes nothing.
        const Restore flags{decoder_.flags, decoder_.flags & ~(isLast ? 0 : std::uint32_t{NOCONSTRAIN})};
        return Attempt{frame_, type_.firstComponent[index], placeOf(index)}.succeeds([&] {
            if (!read()) return false;
            if (isLast || !type.info.has(VYR_EXER_CHECKED)) return true;
            // The constraints are checked on the whole CHOICE, which needs its selector to be
            // read. complete() stores the same number again later.
            select(index);
            return meetsConstraints(decoder_, type_, frame_.place);
        });
    }

    // ---- By the name of an element ----

    std::size_t search(std::size_t first, const xml::Name& name) const
    {
        for (std::size_t index = first; index < alternatives_.size(); ++index)
            if (alternatives_[index].isElement && beginsWith(decoder_, alternatives_[index], name)) return index;
        return none;
    }

    // The last candidate is not decoded tentatively: its errors are reported. index: of the first one, then of the one that was
    // read.
    [[nodiscard, gnu::noinline]] bool readCandidates(std::size_t& index)
    {
        const auto read = [&] { return tryPart(frame_, enter(index), placeOf(index)); };
        // Looks one candidate ahead, so that an alternative is tried tentatively only while
        // another one follows. If 1, 3 and 4 match the name, 1 and 3 are attempts and 4 is read
        // below for good. The name is taken from the scanner in each round, so a failed attempt
        // has to leave it at the same start tag.
        for (std::size_t other; (other = search(index + 1, scanner_.tag().name)) != none; index = other) {
            const Component& alternative = alternatives_[index];
            const bool isRuledOut = alternative.isNamed && Glance{decoder_}.rulesOut(*alternative.type, placeOf(index));
            if (!isRuledOut && tryAlternative(index, false, read)) return true;
        }
        return readPart(frame_, enter(index), placeOf(index));
    }

    // Reached when neither characters nor a start tag follow, so the alternative has to accept
    // empty content. An index of none means that the CHOICE has no such alternative.
    [[nodiscard]] bool readEmpty(std::size_t index)
    {
        if (index >= alternatives_.size()) return frame_.refuse(Row::xmlStartTagExpected);
        if (!ValueFrame{decoder_, enter(index), placeOf(index), frame_.tag}.fits(frame_.isCandidate)) return false;
        complete(index);
        return true;
    }

    // ---- By type ----

    // nullopt without the attribute; `none` when it names no alternative.
    std::optional<std::size_t> readTypeAttribute()
    {
        const char* const control = decoder_.types.controlNamespace;
        if (!frame_.tag || !control) return std::nullopt;
        for (xml::Attribute& attribute : frame_.tag->attributes) {
            if (attribute.state != xml::Attribute::State::unused || !attribute.name.is(control, "type")) continue;
            // While this object lives, the scanner reads the value of the attribute instead of the
            // document.
            const xml::PushedText value{scanner_, attribute};
            scanner_.nextNonSpace();
            const xml::Name name = scanner_.readQName();
            scanner_.skipSpace();
            if (!scanner_.isNothing()) scanner_.fail(Row::exerBadAttributeCharacter);

            const std::size_t index = findTypeName(type_, name);
            if (index == none && type_.info.is(VYR_EXER_USE_UNION)) {
                // A CHOICE further out may have picked this union by the union's own name, and
                // left the attribute for it to read again. The name then fits no alternative in
                // here, and the text has to decide. Without such a choice the name is an error.
                if (frame_.has(isTypeKnown)) return std::nullopt;
                scanner_.fail(Row::exerUnexpectedType, name);
            }
            const bool isForUnion = index != none && alternatives_[index].type->info.is(VYR_EXER_USE_UNION);
            // A union must find the attribute unused, since it looks in it for one of its own
            // alternatives. For other types the attribute has done its work.
            if (!isForUnion) attribute.state = xml::Attribute::State::used;
            return index;
        }
        return std::nullopt;
    }

    // The alternative uses the element of the CHOICE as its own.
    [[nodiscard]] bool readAsContent(std::size_t index)
    {
        const Type& type = enter(index);
        if (!type.readsStartTag) enterContent(frame_);
        // Only these three flags of the frame hold for the alternative too. The others that it
        // gets were gathered by readByType.
        const unsigned inherited = frame_.flags & (atStartTag | isItem | isTypeKnown);
        return ValueFrame{decoder_, type, placeOf(index), frame_.tag, flags_ | inherited}.fits(frame_.isCandidate);
    }

    // An alternative of a union fits only if it takes the whole text. If a number stops after the
    // 12 of "12abc", the rest refuses it and the next alternative gets its turn. In a list item a
    // space ends the text, so it is left in place and accepted as the end.
    [[nodiscard]] bool readWholeText(std::size_t index)
    {
        if (!readAsContent(index)) return false;
        if (!frame_.has(isItem)) scanner_.skipSpace();
        return !scanner_.isCharacter() || scanner_.isSpace() || frame_.refuse(Row::xmlTagExpected);
    }

    // The first position from the given one on whose alternative may be able to read the text.
    [[gnu::noinline]] std::uint32_t nextOfUnion(std::uint32_t position) const
    {
        Glance glance{frame_};
        for (; position < alternatives_.size(); ++position) {
            const std::size_t index = type_.info.alternativeAt(position);
            const Component& alternative = type_.firstComponent[index];
            const bool isLast = position + 1 == alternatives_.size();
            // The last position is never ruled out by a glance, so that a real read gives the
            // verdict on it. If it is not an element, the loop runs out and the count is returned.
            if (alternative.isElement && (isLast || !glance.rulesOut(*alternative.type, placeOf(index)))) break;
        }
        return position;
    }

    [[nodiscard]] bool readUnion(std::size_t& index)
    {
        enterContent(frame_);
        for (std::uint32_t position = 0; (position = nextOfUnion(position)) < alternatives_.size(); ++position) {
            index = type_.info.alternativeAt(position);
            const bool isLast = position + 1 == alternatives_.size();
            if (tryAlternative(index, isLast, [&] { return readWholeText(index); })) return true;
        }
        // The part still stands at the alternative that was tried last, while the refusal concerns
        // the CHOICE as a whole.
        const OutsideParts outside{part_};
        return frame_.refuse(Row::exerNoAlternativeFits);
    }

    // ---- Alternatives of newer versions: kept in the last alternative, or dropped with a selector of 0 ----

    bool keepsUnknown() const { return type_.holder && !decoder_.has(VYR_SKIP_UNKNOWN_XML); }

    // The holder is a SEQUENCE whose second component takes the text.
    void keep(xml::Tag& tag)
    {
        // The count of alternatives is the index of the holder. With 3 alternatives it is 3, and
        // complete() stores the selector 4.
        const std::size_t index = alternatives_.size();
        const Type& holder = enter(index);
        {
            const Target target{decoder_.builder, *holder.plan, placeOf(index)};
            const ComponentPlan& text = holder.plan->components()[1];
            placeString(decoder_.builder, *text.type, target.at() + text.offset, asOctets(elementText(decoder_, tag)));
        }
        complete(index);
    }

    [[nodiscard, gnu::noinline]] bool passUnknownElement()
    {
        xml::Tag& tag = scanner_.tag();
        if (keepsUnknown()) {
            keep(tag);
            decoder_.close(tag);
            scanner_.next();
            // The characters after a kept element count as an embedded text of the structure
            // around it. After a dropped element they are dropped too, in the last branch.
            if (frame_.embedded) frame_.embedded->addText();
        } else if (type_.hasElement && frame_.tag) {
            useAttributes();
            for (; scanner_.isStartTag(); decoder_.skipText()) {
                // Unknown elements may fill the rest of the CHOICE's element, but a known
                // alternative after one would be a second choice.
                if (search(0, scanner_.tag().name) != none) return frame_.refuse(Row::xmlEndTagExpected);
                decoder_.skipElement();
            }
        } else { // the elements that follow belong to others
            decoder_.skipElement();
            if (frame_.embedded) decoder_.skipText();
        }
        return true;
    }

    // An UNTAGGED alternative leaves them to the element around it.
    [[nodiscard, gnu::noinline]] bool skipUnknownElements()
    {
        // For a guessed type the CHOICE that made the guess passes over the rest itself, in
        // readByType.
        if (!type_.hasElement || !frame_.tag || frame_.has(isGuessed)) return true;
        for (scanner_.skipSpace(); scanner_.isStartTag(); decoder_.skipText()) {
            if (hasElementNamed(decoder_, type_, scanner_.tag().name)) return frame_.refuse(Row::xmlEndTagExpected);
            decoder_.skipElement();
        }
        return true;
    }

    void passUnknownType()
    {
        begin();
        // Keeping needs the element from its start tag on, which is possible only while its
        // content has not been entered. Otherwise the attributes and the content are consumed and
        // no alternative is completed.
        if (keepsUnknown() && frame_.has(atStartTag)) return keep(*frame_.tag);
        useAttributes();
        enterContent(frame_);
        skipContent();
    }

    // Needs a tag. The callers either test for one or come here after an attribute of it was read.
    void useAttributes() const
    {
        for (xml::Attribute& attribute : frame_.tag->attributes) attribute.state = xml::Attribute::State::used;
    }

    void skipContent() const
    {
        for (decoder_.skipText(); scanner_.isStartTag(); decoder_.skipText()) decoder_.skipElement();
    }

    ValueFrame& frame_;
    Decoder& decoder_;
    xml::Scanner& scanner_;
    const Type& type_;
    const std::span<const Component> alternatives_; // without the holder
    const NestedStructure nested_;
    const RelationScope scope_;
    Frame part_;
    // Filled by begin() and kept as long as the reader, because value_ points into what it holds.
    std::optional<Target> target_;
    std::uint8_t* value_ = nullptr;
    unsigned flags_ = 0; // for an alternative that is read as the content
};

} // namespace
} // namespace vyr::exer::decode

void _vyr_dex_choice(VyrExerDecFrame* frame)
{
    vyr::exer::decode::ChoiceReader reader{*frame};
    const bool isByType = frame->type.info.is(VYR_EXER_USE_TYPE, VYR_EXER_USE_UNION);
    // The readers answer true on success, so the answer is turned round for the frame.
    frame->isRefused = !(isByType ? reader.readByType() : reader.readByElement());
}
