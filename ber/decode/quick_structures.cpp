// SEQUENCE, SEQUENCE OF and SET OF with definite lengths.
#include <bit>
#include <utility>

#include "ber/decode/part_frame.hpp"
#include "ber/decode/quick.hpp"
#include "ber/decode/readers.hpp"
#include "core/integers.hpp"
#include "core/memory.hpp"
#include "core/model/components.hpp"
#include "core/nesting.hpp"
#include "core/open_types/relations.hpp"
#include "vyr/values.h"

namespace vyr::ber {
namespace {

// Goes on the long way with what lies between at and end. read() reads some of it from the decoder's input.
template <class Read>
Octets readFromInput(Decoder& decoder, Octets at, Octets end, Read&& read)
{
    decoder.input.continueAt(at);
    const Contents contents{decoder.input, static_cast<std::int32_t>(end - at)};
    read();
    return decoder.input.window().data();
}

// The next element, whose frame is made already.
[[gnu::noinline]] Octets readSlowly(Decoder& decoder, PartFrame& part, const VyrTypeEntry& type, Octets at, Octets end,
                                    std::uint8_t* place)
{
    return readFromInput(decoder, at, end, [&] {
        const auto readHeader = [&] {
            const OutsideParts outside{part};
            return decoder.input.header();
        };
        decoder.value(type, readHeader(), place);
    });
}

// ---- What the first octet of an element tells ----

struct Identifier
{
    // What the list of tags has for a type with this tag and no other, {1, tag}. Zeros and tags above 30 take a closer look,
    // and no type has what stands here for them.
    std::uint32_t tags;
    std::uint32_t readers; // where those for this form begin
};

constexpr std::array<Identifier, 256> identifiers = [] {
    std::array<Identifier, 256> all{};
    for (std::uint32_t octet = 0; octet < all.size(); ++octet) {
        const std::uint32_t identifier = Input::identifiers[octet];
        const std::array<std::uint16_t, 2> tags{1, static_cast<std::uint16_t>(identifier)};
        all[octet].tags = identifier & Input::unusual ? UINT32_MAX : std::bit_cast<std::uint32_t>(tags);
        all[octet].readers = identifier & Input::constructed ? constructedReaders : 0;
    }
    return all;
}();

inline QuickReader* quickReader(const VyrTypeEntry& type, Identifier identifier)
{
    return quickReaders[identifier.readers + static_cast<std::uint8_t>(type.kind)];
}

// Where the next element ends, whose first octet this is. nullptr: the long way.
inline Octets readNext(Decoder& decoder, const VyrTypeEntry& type, Identifier identifier, Octets at, Octets end,
                       std::uint8_t* place)
{
    const std::uint32_t length = at[1];
    const bool isShort = length < 0x80 && static_cast<std::ptrdiff_t>(length) <= end - at - 2;
    return isShort && mayBeQuick(type) ? quickReader(type, identifier)(decoder, type, at + 2, length, place) : nullptr;
}

// ---- SEQUENCE ----

constexpr unsigned mayBeSkipped = VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT;
constexpr unsigned isAddition = VYR_FIELD_ADDITION | VYR_FIELD_GROUP;

// Marks a component as present that might be absent. False when there is more to it.
inline bool markPresent(const VyrTypeEntry& type, const VyrFieldEntry& field, std::uint8_t* value)
{
    if (field.flags & VYR_FIELD_REFERENCED || isRemoved(field)) return false;
    if (field.presenceBit >= 0) setPresenceBit(value, static_cast<unsigned>(field.presenceBit), type.lenWidth);
    return true;
}

// What is left of a SEQUENCE.
struct Rest
{
    const VyrFieldEntry* field; // the component that may come next
    Octets at;
};

[[gnu::noinline]] Octets readComponentSlowly(Decoder& decoder, PartFrame& part, const VyrFieldEntry& field, Octets at,
                                             Octets end, std::uint8_t* value)
{
    return readSlowly(decoder, part, decoder.types[field.type], at, end, value + field.offset);
}

// Reads components up to last as long as each comes in its turn. part: the frame of the one before.
[[gnu::always_inline]] inline Rest readRow(Decoder& decoder, const VyrTypeEntry& type, Rest rest, const VyrFieldEntry* last,
                                           Octets end, std::uint8_t* value, PartFrame& part)
{
    constexpr unsigned special = mayBeSkipped | isAddition | VYR_FIELD_REFERENCED;
    const VyrFieldEntry* field = rest.field;
    Octets at = rest.at;
    for (; field != last && end - at >= 2; ++field) {
        const VyrTypeEntry& fieldType = decoder.types[field->type];
        const Identifier identifier = identifiers[*at];
        if (load<std::uint32_t>(decoder.tags + fieldType.tagIndex) != identifier.tags) break;
        if (field->flags & special && !markPresent(type, *field, value)) break;
        part.enterNext(*field, fieldType);
        Octets behind = readNext(decoder, fieldType, identifier, at, end, value + field->offset);
        if (!behind) [[unlikely]]
            behind = readComponentSlowly(decoder, part, *field, at, end, value);
        at = behind;
    }
    return {field, at};
}

bool hasTag(const Decoder& decoder, const VyrFieldEntry& field, Octets at, Octets end)
{
    const std::uint16_t* const tags = decoder.tags + decoder.types[field.type].tagIndex;
    return tags[0] != 0 && end - at >= 2 && tags[1] == (Input::identifiers[*at] & ~Input::constructed);
}

// Goes on where a component is not there, or has several tags.
[[gnu::noinline]] Octets readOthers(Decoder& decoder, const VyrTypeEntry& type, Rest rest, Octets end, std::uint8_t* value)
{
    const VyrFieldEntry* const first = decoder.table.fields + type.index;
    const VyrFieldEntry* const last = first + type.count;
    bool hasDefaults = false;
    bool isComplete = false;
    {
        const NestedStructure nested{decoder.world};
        PartFrame part{decoder.world, VYR_FRAME_FIELD};
        for (;;) {
            bool leavesDefaults = false;
            const VyrFieldEntry* field = rest.field;
            for (; field != last && !hasTag(decoder, *field, rest.at, end); ++field) {
                const bool hasNoTag = decoder.tags[decoder.types[field->type].tagIndex] == 0;
                if (hasNoTag || !(field->flags & mayBeSkipped) || field->flags & isAddition) break;
                leavesDefaults |= (field->flags & VYR_FIELD_DEFAULT) != 0;
            }
            isComplete = field == last && rest.at == end;
            const bool isThere = field != last && hasTag(decoder, *field, rest.at, end) && markPresent(type, *field, value);
            if (!isComplete && !isThere) break;
            hasDefaults |= leavesDefaults;
            if (isComplete) break;
            part.enter(field, static_cast<std::uint32_t>(field - first) + 1, decoder.types[field->type]);
            rest.at = readComponentSlowly(decoder, part, *field, rest.at, end, value);
            rest.field = field + 1;
            rest = readRow(decoder, type, rest, last, end, value, part);
        }
    }
    if (!isComplete) {
        const auto next = static_cast<unsigned>(rest.field - first) + 1;
        const auto length = static_cast<std::uint32_t>(end - rest.at);
        return readFromInput(decoder, rest.at, end, [&] { readRest(decoder, type, length, value, next, hasDefaults); });
    }
    if (hasDefaults) vyr_setDEFAULT(&decoder.world, &type, value, 0);
    return end;
}

} // namespace

Octets quickSequence(Decoder& decoder, const VyrTypeEntry& type, Octets at, std::uint32_t length, std::uint8_t* value)
{
    if (RelationScope::isNeeded(type)) return nullptr;
    const VyrFieldEntry* const first = decoder.table.fields + type.index;
    const VyrFieldEntry* const last = first + type.count;
    const Octets end = at + length;
    Rest rest{first, at};
    {
        const NestedStructure nested{decoder.world};
        PartFrame part{decoder.world, VYR_FRAME_FIELD};
        rest = readRow(decoder, type, rest, last, end, value, part);
    }
    return rest.at == end && rest.field == last ? end : readOthers(decoder, type, rest, end, value);
}

// ---- SEQUENCE OF and SET OF ----

namespace {

constexpr std::int64_t unknownCount = -1;

// How many elements there are, if all begin with the same octet, and their lengths add up.
std::int64_t countElements(Octets at, Octets end)
{
    const std::uint8_t first = *at;
    std::int64_t count = 0;
    for (; at != end; ++count) {
        if (end - at < 2 || *at != first) return unknownCount;
        std::uint32_t length = at[1];
        at += 2;
        if (length >= 0x80) {
            const std::uint32_t octets = length & 0x7F;
            if (octets == 0 || octets > 4 || octets > static_cast<std::size_t>(end - at)) return unknownCount;
            length = static_cast<std::uint32_t>(bigEndian({at, octets}));
            at += octets;
        }
        if (length > static_cast<std::size_t>(end - at)) return unknownCount;
        at += length;
    }
    return count;
}

// The number of elements, if there are any, all are of the type, and the list takes all that come.
std::int64_t countTaken(const Decoder& decoder, const VyrTypeEntry& type, Octets at, Octets end)
{
    constexpr char lastWithAttributes = 31; // one of them may limit the number
    const std::uint16_t* const tags = decoder.tags + decoder.types[type.index].tagIndex;
    const bool isPlain = type.lenWidth == 4 && !(type.name && *type.name <= lastWithAttributes);
    return isPlain && at != end && identifiers[*at].tags == load<std::uint32_t>(tags) ? countElements(at, end) : unknownCount;
}

// What has been counted. place: of the first element, not set.
inline void readElements(Decoder& decoder, const VyrTypeEntry& type, Octets at, Octets end, std::uint8_t* place)
{
    const VyrTypeEntry& elementType = decoder.types[type.index];
    QuickReader* const read = quickReader(elementType, identifiers[*at]);
    const std::uint32_t longest = mayBeQuick(elementType) ? 0x7F : 0;
    const NestedStructure nested{decoder.world};
    PartFrame part{decoder.world, VYR_FRAME_ELEMENT};
    part.enter(nullptr, 0, elementType);
    do {
        part.enterNextElement();
        clearShort(place, type.count);
        const std::uint32_t length = at[1];
        const Octets behind = length <= longest ? read(decoder, elementType, at + 2, length, place) : nullptr;
        at = behind ? behind : readSlowly(decoder, part, elementType, at, end, place);
        place += type.count;
    } while (at != end);
}

} // namespace

Octets quickArray(Decoder& decoder, const VyrTypeEntry& type, Octets at, std::uint32_t length, std::uint8_t* value)
{
    const std::int64_t count = countTaken(decoder, type, at, at + length);
    if (count == unknownCount || count > type.bound) return nullptr;
    readElements(decoder, type, at, at + length, value + type.dataOffset);
    store<std::uint32_t>(value, static_cast<std::uint32_t>(count));
    return at + length;
}

Octets quickPointerArray(Decoder& decoder, const VyrTypeEntry& type, Octets at, std::uint32_t length, std::uint8_t* value)
{
    const std::int64_t count = countTaken(decoder, type, at, at + length);
    const std::int64_t size = count * type.count;
    const bool isBeyond = count > static_cast<std::uint32_t>(type.bound); // never, when there is no bound
    if (size <= 0 || isBeyond || size > PTRDIFF_MAX) return nullptr;

    void* const block = memory::allocUnset(decoder.world, static_cast<std::size_t>(size));
    const auto elements = static_cast<std::uint8_t*>(block);
    store<void*>(value + type.dataOffset, block);
    const Block outer = std::exchange(decoder.block, {block, elements});
    readElements(decoder, type, at, at + length, elements);
    decoder.block = outer;
    store<std::uint32_t>(value, static_cast<std::uint32_t>(count));
    return at + length;
}

// ---- By kind ----

constinit const QuickReaders quickReaders = [] {
    QuickReaders readers{};
    readers.fill([](Decoder&, const VyrTypeEntry&, Octets, std::uint32_t, std::uint8_t*) -> Octets { return nullptr; });
    readers[VYR_KIND_BOOLEAN] = quickBoolean;
    readers[VYR_KIND_INTEGER] = quickInteger;
    readers[VYR_KIND_INTEGER_UNSIGNED] = quickUnsigned;
    readers[VYR_KIND_ENUMERATED] = quickEnumerated;
    readers[VYR_KIND_ENUMERATED_UNSIGNED] = quickEnumeratedUnsigned;
    readers[VYR_KIND_OCTET_STRING_UNBND] = quickOctets;
    readers[VYR_KIND_CHAR_STRING_UNBND] = quickCharacters;
    readers[VYR_KIND_BIT_STRING_UNBND] = quickBits;
    readers[VYR_KIND_OCTET_STRING_VARYING] = quickVaryingOctets;
    readers[VYR_KIND_CHAR_STRING_VARYING] = quickVaryingCharacters;
    readers[VYR_KIND_BIT_STRING_VARYING] = quickVaryingBits;
    readers[VYR_KIND_OBJID_ENCODED] = quickEncodedOid;
    readers[VYR_KIND_RELATIVE_OID_ENCODED] = quickEncodedOid;

    const auto constructed = [&](int kind) -> QuickReader*& { return readers[constructedReaders + kind]; };
    constructed(VYR_KIND_SEQUENCE) = quickSequence;
    constructed(VYR_KIND_SET_OF_ARRAY) = quickArray;
    constructed(VYR_KIND_SEQUENCE_OF_ARRAY) = quickArray;
    constructed(VYR_KIND_SET_OF_UNBND) = quickPointerArray;
    constructed(VYR_KIND_SEQUENCE_OF_UNBND) = quickPointerArray;
    return readers;
}();

} // namespace vyr::ber
