/*
 * Reads the parts of values that can be stored in several forms: the DEFAULT of a component, a
 * REAL as number or text, the fields of an open type, and the octets in use. defaultOf yields a
 * Value like one from a walk, or one that tests false. The other functions choose a layout from
 * the type entry and then load from the address, so they need a value that is there.
 */
#include "core/model/facts.hpp"

#include <algorithm>
#include <cstddef>

#include "core/model/pieces.hpp"
#include "vyr/values.h"

namespace vyr {
namespace {

// A stated count may be more than fits: 12 units with room for 10 count as 10.
std::uint64_t unitsInPlace(const Value& value, std::uint64_t units) { return std::min(units, roomInPlace(value.type)); }

// The zeros that a NULL in the value table stands for. Lists and strings of any size begin with a length of 0, so the static
// array nearly always suffices; a larger block is freed with the memory manager's call.
const std::uint8_t* zeroOctets(VyrGlobal& world, std::size_t size)
{
    alignas(8) static constexpr std::uint8_t zeros[1024]{};
    // The array is static because the Value made from it keeps only the address.
    if (size <= sizeof zeros) return zeros;
    return static_cast<const std::uint8_t*>(memory::lockHandle(world, memory::allocHandle(world, size)));
}

} // namespace

Value defaultOf(VyrGlobal& world, const VyrFieldEntry& field)
{
    const VyrTypeEntry& type = world.walkTable->types[field.type];
    const DefaultValue value = defaultValue(*world.walkTable, field);
    if (value.place) return valueIn(world, type, value.place);
    // A DEFAULT without a place is still a DEFAULT, read from zeros. valueAt is right here, not
    // valueIn: for a pointer type valueIn would take the zeros for a NULL pointer and lose the
    // value.
    return valueAt(world, type, value.exists ? zeroOctets(world, type.size) : nullptr);
}

RealValue realValue(const Value& real)
{
    const VyrTypeEntry& type = real.type;
    if (type.kind == VYR_KIND_REAL) {
        if (type.size == sizeof(float)) return {.selector = 0, .number = real.load<float>(), .width = sizeof(float)};
        return {.selector = 0, .number = real.load<double>()};
    }
    if (type.kind == VYR_KIND_REAL_DECIMAL) {
        const Piece text = onlyPiece(real, Form::text);
        return {.selector = 1, .text = asText(text.octets())};
    }

    const std::int64_t selector = real.signedAt(0, type.lenWidth);
    // The number is also loaded for an unknown selector, so callers must check the selector before
    // they use it.
    if (selector != 1) return {.selector = selector, .number = real.load<double>(type.dataOffset)};
    // Asks for one octet only, as the length is unknown until the NUL is found.
    const auto* const text = reinterpret_cast<const char*>(real.follow(type.dataOffset, 1));
    return {.selector = 1, .text = text ? std::string_view{text} : std::string_view{}};
}

OpenTypeParts openTypeParts(const Value& openType)
{
    const VyrTypeEntry& type = openType.type;
    const OpenTypeLayout layout = openTypeLayout(type);
    int pdu = 0;
    if (type.count == 0) {
        pdu = openType.load<std::int32_t>();
    } else if (layout.pduWidth != 0) {
        const std::uint64_t number = openType.unsignedAt(0, static_cast<int>(layout.pduWidth));
        // Capped before the cast, so that a large number can't turn into another PDU: 4294967297
        // in an eight-octet field would become 1.
        pdu = static_cast<int>(std::min<std::uint64_t>(number, INT32_MAX));
    }
    if (pdu == 0 && type.kind != VYR_KIND_OPEN_TYPE) pdu = type.index;
    return {pdu, openType.load<std::uint32_t>(layout.length), loadPointer(openType.at + layout.encoding),
            loadPointer(openType.at + layout.decoded)};
}

std::uint64_t usedOctets(const Value& value)
{
    const VyrTypeEntry& type = value.type;
    const KindInfo& info = value.kind();
    const Form form = formOf(type);
    // Linked values and those behind a pointer count with their fixed part only, not with their
    // nodes or data.
    if (info.links != Links::none || (form != Form::varying && form != Form::text)) return type.size;

    if (form == Form::text) {
        const std::uint64_t characters = onlyPiece(value, form).units;
        // With room for 10, 9 characters and their NUL make 10, and 10 characters fill the room
        // without a NUL.
        const bool endsWithNul = type.bound == 0 || characters < roomInPlace(type);
        return characters + (endsWithNul ? 1 : 0);
    }
    if (info.family == Family::objectIdentifier)
        return type.dataOffset + unitsInPlace(value, value.load<std::uint16_t>()) * type.count;
    const std::uint64_t units = unitsInPlace(value, value.length());
    return type.dataOffset + (info.isList() ? units * type.count : octetsOf(info.unit, units));
}

} // namespace vyr
