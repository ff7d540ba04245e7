// SEQUENCE and SET: an element for each component that is present, named by its identifier.
//
//     root components    ...    additions and [[ groups ]]    unknown additions    ...    more root components
//
// They come in the order of the table, except for a SET under XER, which may have any order. CXER leaves out no DEFAULT value.
#include <algorithm>
#include <optional>

#include "coder/decode/kept_additions.hpp"
#include "coder/decode/nesting.hpp"
#include "core/model/defaults.hpp"
#include "xml/text/type_names.hpp"
#include "xml/text/writer.hpp"
#include "xml/xer/decode/parts.hpp"
#include "xml/xer/decode/whole_elements.hpp"

namespace vyr::xer::decode {
namespace {

// Shared by the ordered and the unordered reader: reading a component, and handling an element that matches none.
class ComponentReader
{
public:
    ComponentReader(Decoder& decoder, const Type& type, std::uint8_t* value)
        : decoder_{decoder}, input_{decoder.input}, type_{type}, value_{value}, frame_{decoder.world, VYR_FRAME_FIELD}
    {
    }

protected:
    // False at the end tag.
    bool opensElement()
    {
        if (input_.token == Token::opening) return true;
        if (input_.token != Token::text) return false;
        const OutsideParts outside{frame_};
        input_.fail(Row::xmlStartTagExpected);
    }
    void readTag()
    {
        const OutsideParts outside{frame_};
        input_.readTag();
    }

    [[gnu::always_inline]] void readComponent(const Component& component)
    {
        component.markPresent(value_);
        readPart(decoder_, frame_, component, value_);
    }

    [[gnu::noinline]] void readUnknown()
    {
        frame_.name(nullptr, 0);
        const OutsideParts outside{frame_};
        const Component* const holder = type_.holder;
        if (!holder) return skipElement(input_);
        Capture capture{decoder_};
        capture.element();
        if (!kept_) kept_.emplace(decoder_, *holder->type->entry, value_ + holder->offset);
        kept_->add(capture.finish(*holder->type), capture.length());
    }

    void storeUnknown()
    {
        if (!kept_) return;
        type_.holder->markPresent(value_);
        kept_->finish();
    }

    [[noreturn, gnu::cold]] void refuseUnknown(std::string_view name)
    {
        const OutsideParts outside{frame_};
        input_.failWithName(Row::xmlComponentUnknown, name);
    }

    [[noreturn, gnu::cold]] void refuse(Row row, const Component& component)
    {
        frame_.enter(component);
        const OutsideParts outside{frame_};
        input_.fail(row, component.number);
    }

    // row: the message for a mandatory component. One that only CXER requires gets CXER's own message.
    [[noreturn, gnu::cold]] void refuseAbsence(Row row, const Component& component)
    {
        if (component.isMandatory) refuse(row, component);
        frame_.enter(component);
        input_.fail(Canonical::defaultValue);
    }

    bool isRequired(const Component& component) const
    {
        return component.isMandatory || (component.hasDefault && input_.isCanonical);
    }

    Decoder& decoder_;
    Reader& input_;
    const Type& type_;
    std::uint8_t* const value_;
    Frame frame_;
    std::optional<KeptAdditions> kept_;
};

class InOrder : public ComponentReader
{
public:
    using ComponentReader::ComponentReader;

    void readAll()
    {
        const std::uint32_t firstRootEnd = std::min(type_.firstAddition, secondRoot());
        const Component* const end = type_.firstPart + firstRootEnd;
        for (; opensElement(); lookBehind(input_, frame_)) {
            const Component* component = unknownName_ ? nullptr : takeFromFirstRoot(end);
            if (!component) [[unlikely]]
                component = match();
            if (!component) {
                readUnknown();
                continue;
            }
            next_ = component->number;
            readComponent(*component);
        }
        storeUnknown();
        if (next_ != type_.componentCount) checkRest();
    }

private:
    enum class Section : std::uint8_t
    {
        firstRoot,
        additions,
        secondRoot
    };

    // The index of the first component after a second extension marker, where the table tells it.
    std::uint32_t secondRoot() const
    {
        if (!type_.hasAttributes || !type_.isExtensible) [[likely]]
            return UINT32_MAX;
        return static_cast<std::uint32_t>(
            typeAttribute(decoder_.world, *type_.entry, TypeAttribute::secondRoot).value_or(UINT32_MAX));
    }

    // The usual case: the tag is that of the next component, or of one after some that may be absent.
    const Component* takeFromFirstRoot(const Component* end)
    {
        for (const Component* component = type_.firstPart + next_; component < end; ++component) {
            if (input_.takeTag(component->tag)) return component;
            if (isRequired(*component)) break;
        }
        return nullptr;
    }

    // Reads any tag, and checks that the components that it skips may be absent. nullptr: an unknown addition.
    [[gnu::noinline]] const Component* match()
    {
        readTag();
        const std::span<const Component> components = type_.parts();
        const std::uint32_t named = indexOfPart(type_, input_.name);
        const std::uint32_t secondRootStart = secondRoot();
        const Component* missing = nullptr; // the first addition that a later one needs
        Section section = section_;
        for (std::uint32_t index = next_; index < components.size();) {
            const Component& component = components[index];
            if (component.isAddition && section == Section::firstRoot)
                section = Section::additions;
            else if (!component.isAddition && (section == Section::additions || index >= secondRootStart))
                section = Section::secondRoot;
            if (index == named) return accept(component, section, missing);
            if (named < index && type_.isExtensible) refusePassed(named, missing);

            if (!component.isAddition && component.isMandatory) {
                if (named > index && named != components.size()) refuse(Row::fieldOmitted, component);
                if (section == Section::firstRoot) refuseUnknown(input_.name);
                return acceptUnknown(missing);
            }
            if (isRequired(component) && !component.isAddition) {
                // CXER sends a DEFAULT value, but unknown additions come before the second root.
                if (section == Section::secondRoot && named == components.size()) return acceptUnknown(missing);
                refuseAbsence(Row::fieldOmitted, component);
            }
            if (isRequired(component) && !missing) missing = &component;

            // Without a mandatory member its whole group is absent.
            const bool endsGroup = component.isMandatory && component.groupEnd != 0;
            if (endsGroup && component.groupEnd == groupEnd()) refuse(Row::groupFieldMissing, component);
            index = endsGroup ? component.groupEnd : index + 1;
        }
        if (named < components.size() && type_.isExtensible) refusePassed(named, missing);
        if (section == Section::firstRoot && !type_.isExtensible) refuseUnknown(input_.name);
        return acceptUnknown(missing);
    }

    // For a component that was read before, or whose group lacks a mandatory member.
    [[noreturn, gnu::cold]] void refusePassed(std::uint32_t named, const Component* missing)
    {
        if (named < next_) refuse(Row::fieldRepeated, type_.firstPart[named]);
        refuse(missing->groupEnd > named ? Row::groupFieldMissing : Row::mandatoryExtensionMissing, *missing);
    }

    const Component* accept(const Component& component, Section section, const Component* missing)
    {
        if (unknownName_ && section != Section::secondRoot) refuseUnknown(asText(unknownName_->octets()));
        unknownName_.reset();
        if (missing && component.isAddition) refuseAbsence(Row::mandatoryExtensionMissing, *missing);
        section_ = section;
        return &component;
    }

    // An unknown element among the root components is an error unless the second root follows it.
    const Component* acceptUnknown(const Component* missing)
    {
        if (section_ == Section::secondRoot || missing) refuseUnknown(input_.name);
        if (next_ < type_.componentCount && !type_.firstPart[next_].isAddition && !unknownName_)
            unknownName_.emplace(decoder_.world).append(asOctets(input_.name));
        return nullptr;
    }

    // Of the last component that was read.
    std::uint32_t groupEnd() const { return next_ != 0 ? type_.firstPart[next_ - 1].groupEnd : 0; }

    // An older sender may omit the trailing additions, but not part of a group.
    void checkRest()
    {
        const std::uint32_t inGroup = groupEnd();
        for (const Component& component : type_.parts().subspan(next_))
            if (isRequired(component) && (!component.isAddition || component.number <= inGroup))
                refuseAbsence(component.isAddition ? Row::groupFieldMissing : Row::fieldOmitted, component);
    }

    std::uint32_t next_ = 0;               // the index after the last component that was read
    Section section_ = Section::firstRoot; // of that component
    std::optional<Scratch> unknownName_;
};

class InAnyOrder : public ComponentReader
{
public:
    using ComponentReader::ComponentReader;

    void readAll()
    {
        if (type_.componentCount > 8 * few_.size()) seen_ = many_.extend(type_.componentCount / 8 + 1);
        for (std::uint32_t index = 0; opensElement(); lookBehind(input_, frame_)) {
            if (index >= type_.componentCount || !input_.takeTag(type_.firstPart[index].tag)) {
                readTag();
                index = indexOfPart(type_, input_.name);
            }
            if (index == type_.componentCount) {
                if (!type_.isExtensible) refuseUnknown(input_.name);
                readUnknown();
                continue;
            }
            const Component& component = type_.firstPart[index++];
            if (wasSeen(component)) refuse(Row::fieldRepeated, component);
            markSeen(component);
            readComponent(component);
        }
        storeUnknown();
        if (kept_) markSeen(*type_.holder);
        checkAbsent();
    }

private:
    bool wasSeen(const Component& component) const { return (seen_[(component.number - 1) / 8] & maskOf(component)) != 0; }
    void markSeen(const Component& component) { seen_[(component.number - 1) / 8] |= maskOf(component); }
    static std::uint8_t maskOf(const Component& component) { return static_cast<std::uint8_t>(1 << component.number % 8); }

    // A mandatory addition may be absent only together with its group and with all that follow.
    void checkAbsent()
    {
        const std::span<const Component> components = type_.parts();
        const Component* missing = nullptr;
        for (std::uint32_t index = 0; index < components.size();) {
            const Component& first = components[index];
            if (!first.isAddition) {
                if (first.isMandatory && !wasSeen(first)) refuse(Row::fieldOmitted, first);
                ++index;
                continue;
            }
            bool isPresent = false;
            for (const std::uint32_t end = std::max(first.groupEnd, index + 1); index < end; ++index) {
                const Component& member = components[index];
                isPresent |= wasSeen(member);
                if (!missing && member.isMandatory && !wasSeen(member)) missing = &member;
            }
            if (isPresent && missing)
                refuse(missing >= &first ? Row::groupFieldMissing : Row::mandatoryExtensionMissing, *missing);
        }
    }

    std::array<std::uint8_t, 16> few_{};
    Scratch many_{decoder_.world};
    std::uint8_t* seen_ = few_.data(); // a bit for each component
};

[[gnu::noinline]] void readInAnyOrder(Decoder& decoder, const Type& type, std::uint8_t* value)
{
    InAnyOrder{decoder, type, value}.readAll();
}

} // namespace

void readSequence(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    Reader& input = decoder.input;
    const NestedStructure nested{decoder.world};
    const Target target{decoder, type, place};
    const RelationScope scope{decoder.world, *type.entry};
    if (input.token == Token::start && input.look() == Token::end) input.refuseIfCanonical(Canonical::emptyElement);
    if (decoder.trace) [[unlikely]]
        decoder.trace->open(type, ValueTrace::About::fieldCount, type.componentCount);

    if (input.isCanonical || type.entry->kind == VYR_KIND_SEQUENCE)
        InOrder{decoder, type, target.at()}.readAll();
    else
        readInAnyOrder(decoder, type, target.at());

    if (type.hasDefaults)
        for (const Component& component : type.parts())
            if (component.hasDefault && !component.isPresent(target.at())) setDefault(decoder.world, component, target.at());
    if (decoder.trace) [[unlikely]]
        decoder.trace->close();
}

} // namespace vyr::xer::decode
