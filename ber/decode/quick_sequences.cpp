// SEQUENCE, alone and as the element of a long list.
//
// Components are taken by their own tags, in their order. Whatever else comes is left to readRest, which knows the lookup
// lists, the additions of other versions and the messages.
#include <algorithm>
#include <array>
#include <memory>
#include <span>

#include "ber/decode/quick_parts.hpp"
#include "coder/decode/relations.hpp"
#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "core/table/fields.hpp"
#include "vyr/values.h"

namespace vyr::ber {
namespace {

// What is left of a SEQUENCE.
struct Rest
{
    const VyrFieldEntry* field; // the component that may come next
    Octets at;
};

// Notes that a component has come. False when that takes the long way.
inline bool markPresent(const Decoder& decoder, const VyrTypeEntry& type, const VyrFieldEntry& field, std::uint8_t* value)
{
    if (!isSpecial(field)) [[likely]]
        return true;
    const bool mayHoldUnknown = isAddition(field) && keepsUnknown(decoder.table, type);
    const bool mayLookAbsent = field.flags & VYR_FIELD_DEFAULT && field.presenceBit < 0; // an empty linked list is NULL
    if (field.flags & VYR_FIELD_REFERENCED || isRemoved(field) || mayHoldUnknown || mayLookAbsent) return false;
    if (field.presenceBit >= 0) setPresenceBit(value, static_cast<unsigned>(field.presenceBit), type.lenWidth);
    return true;
}

[[gnu::noinline]] Octets finishSlowly(Decoder& decoder, const VyrTypeEntry& type, Rest rest, Octets end, std::uint8_t* value,
                                      bool hasGaps)
{
    const auto next = static_cast<unsigned>(rest.field - fieldsOf(decoder.table, type).data()) + 1;
    const auto length = static_cast<std::uint32_t>(end - rest.at);
    return readFromInput(decoder, rest.at, end, [&] { readRest(decoder, type, length, value, next, hasGaps); });
}

// Reads a SEQUENCE to its end.
Octets finish(Decoder& decoder, const VyrTypeEntry& type, Rest rest, Octets end, std::uint8_t* value)
{
    const auto fields = fieldsOf(decoder.table, type);
    const VyrFieldEntry* const last = fields.data() + fields.size();
    const VyrFieldEntry* field = rest.field;
    unsigned absent = 0; // the flags of those passed over
    {
        const NestedStructure nested = descend(decoder, rest.at);
        Frame part{decoder.world, VYR_FRAME_FIELD};
        part.name(nullptr, static_cast<std::uint32_t>(field - fields.data()));
        for (; field != last; ++field) {
            const VyrTypeEntry& fieldType = decoder.types[field->type];
            const std::uint16_t* const tagList = tagListOf(decoder, fieldType);
            if (tagList[0] == 0) break;
            part.enterNext(*field, fieldType);
            const Octets at = rest.at;
            if (end - at < 2 || !isTag(tagList[1], *at)) {
                if (!mayBeLeftOut(*field) || isAddition(*field)) break;
                absent |= field->flags;
                continue;
            }
            if (!markPresent(decoder, type, *field, value)) break;
            std::uint8_t* const place = value + field->offset;
            QuickReader* const read = tagList[0] == 1 ? quickReader(fieldType, isConstructed(*at)) : decline;
            const Octets behind = readQuickly(read, decoder, fieldType, at, end, place);
            rest = {field + 1, behind ? behind : readSlowly(decoder, fieldType, at, end, place)};
        }
    }
    const bool lacksDefaults = (absent & VYR_FIELD_DEFAULT) != 0;
    if (field != last || rest.at != end) return finishSlowly(decoder, type, rest, end, value, lacksDefaults);
    if (lacksDefaults) vyr_setDEFAULT(&decoder.world, &type, value, 0);
    return end;
}

// ---- The same SEQUENCE many times ----

// All that has to be known of a component that is mandatory and has one short tag.
struct Step
{
    static constexpr std::uint16_t none = 0x100; // an identifier that never comes

    std::uint16_t identifier;
    std::uint32_t offset;
    const VyrFieldEntry* field;
    const VyrTypeEntry* type;
    QuickReader* read;
};

// Those of the first components, then one that names the next component and is never taken.
using Steps = std::array<Step, 16>;

std::uint16_t usualIdentifier(const Decoder& decoder, const VyrTypeEntry& type)
{
    const std::uint16_t* const tagList = tagListOf(decoder, type);
    if (tagList[0] != 1) return Step::none;
    const std::uint16_t tag = tagList[1];
    const auto octet =
        static_cast<std::uint8_t>((tag >> 8 & 0xC0) | (holdsValues(type.kind) ? constructedBit : 0) | (tag & 0x1F));
    return isTag(tag, octet) ? octet : Step::none;
}

void findSteps(const Decoder& decoder, std::span<const VyrFieldEntry> fields, Steps& steps)
{
    std::size_t count = 0;
    for (; count < std::min(fields.size(), steps.size() - 1); ++count) {
        const VyrFieldEntry& field = fields[count];
        const VyrTypeEntry& type = decoder.types[field.type];
        const std::uint16_t identifier = usualIdentifier(decoder, type);
        if (isSpecial(field) || identifier == Step::none) break;
        steps[count] = {identifier, field.offset, &field, &type, quickReader(type, isConstructed(identifier))};
    }
    steps[count] = {.identifier = Step::none, .field = fields.data() + count};
}

// As many as the contents allow.
inline Rest takeSteps(Decoder& decoder, const Step* step, Octets at, Octets end, std::uint8_t* value, Frame& component)
{
    component.name(nullptr, 0);
    for (; end - at >= 2 && *at == step->identifier; ++step) {
        component.enterNext(*step->field, *step->type);
        const Octets behind = readQuickly(step->read, decoder, *step->type, at, end, value + step->offset);
        at = behind ? behind : readSlowly(decoder, *step->type, at, end, value + step->offset);
    }
    return {step->field, at};
}

} // namespace

bool isQuickSequence(const VyrTypeEntry& type)
{
    return type.kind == VYR_KIND_SEQUENCE && mayBeQuick(type) && hasTagLists(type) && !RelationScope::isNeeded(type);
}

Octets quickSequence(Decoder& decoder, const VyrTypeEntry& type, Octets at, std::uint32_t length, std::uint8_t* value)
{
    if (!isQuickSequence(type)) return nullptr;
    return finish(decoder, type, {fieldsOf(decoder.table, type).data(), at}, at + length, value);
}

void readRecords(Decoder& decoder, const VyrTypeEntry& list, Octets at, Octets end, std::uint8_t* place)
{
    const VyrTypeEntry& type = decoder.types[list.index];
    const auto fields = fieldsOf(decoder.table, type);
    Steps steps;
    findSteps(decoder, fields, steps);

    Frame element{decoder.world, VYR_FRAME_ELEMENT};
    element.enter(nullptr, 0, type);

    // Elements that need no more than the steps share one frame for their components. Tells what is left of the last.
    const auto readRun = [&]() -> Rest {
        const NestedStructure nested = descend(decoder, at + 2);
        Frame component{decoder.world, VYR_FRAME_FIELD};
        for (;;) {
            const Octets contents = at + 2;
            at = contents + at[1];
            const Rest rest = takeSteps(decoder, steps.data(), contents, at, place, component);
            if (rest.at != at || rest.field != std::to_address(fields.end()) || at == end || at[1] >= 0x80) return rest;
            element.enterNextElement();
            clearShort(place += list.count, list.count);
        }
    };
    for (; at != end; place += list.count) {
        element.enterNextElement();
        clearShort(place, list.count);
        if (at[1] >= 0x80) {
            at = readSlowly(decoder, type, at, end, place);
        } else {
            const Rest rest = readRun();
            finish(decoder, type, rest, at, place);
        }
    }
}

} // namespace vyr::ber
