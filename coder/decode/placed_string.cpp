/*
 * Reserves memory for the strings that the inline fast path leaves over. reserveString takes any
 * form, checks the room, and hands back the address for the data with the handle to release; the
 * caller fills it, and finishFixedString then completes a fixed form. reserveOtherPlainString
 * serves storages without inline code and relies on isPlainString having been checked, so it tests
 * no lengths.
 */
#include "coder/decode/placed_string.hpp"

#include <algorithm>

#include "core/table/types.hpp"

namespace vyr::detail {
namespace {

// The value's place, or a zeroed block when it needs one.
Block valueBlock(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::uint64_t size)
{
    // The null handle tells endAccess that there is no block to release.
    if (place && !type.isPointer) return {nullptr, place};
    const Block block = builder.link(place, builder.checkedSize(size));
    clearShort(block.at, static_cast<std::size_t>(size));
    return block;
}

// Octets that data take in a block of the value's own.
std::uint64_t roomInBlock(const ValueBuilder& builder, const TypePlan& type, std::uint64_t octets)
{
    // For example, 5 octets in a type with room for 100 take 100.
    return builder.givesAllRoom(*type.entry) ? std::max(octets, capacityOctets(*type.entry)) : octets;
}

// Makes two blocks: the zeroed struct, then the data it points to. For 0 units the second is not
// made, and the zeroing leaves the data pointer null.
[[gnu::noinline]] std::uint8_t* reservePointedCounted(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                                      std::size_t units, std::size_t octets)
{
    return reservePlainString<Storage::counted>(builder, type, builder.linkZeroed(place, type.size), units, octets);
}

[[gnu::noinline]] std::uint8_t* reserveAllRoom(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                               std::size_t units)
{
    const auto room = static_cast<std::size_t>(octetsOf(type.unit, type.capacity));
    return reservePlainString<Storage::varying>(builder, type, builder.linkZeroed(place, type.dataOffset + room), units, room);
}

[[gnu::noinline]] std::uint8_t* reservePointedVarying(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                                      std::size_t units, std::size_t octets)
{
    std::uint8_t* const value = builder.linkPlain(place, type.dataOffset + octets);
    // The block is uninitialised. A 2-octet length with data at offset 4 would leave octets 2 and
    // 3 unset, so the whole head is cleared before the length is stored.
    if (type.dataOffset != type.lengthWidth) clearShort(value, type.dataOffset);
    return reservePlainString<Storage::varying>(builder, type, value, units, octets);
}

} // namespace

std::uint8_t* reserveOtherPlainString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::size_t units,
                                      std::size_t octets)
{
    // The text lies in the place itself, whose zeroing already supplies the NUL.
    if (type.storage == Storage::text) return place;
    if (type.storage == Storage::pointedCounted) return reservePointedCounted(builder, type, place, units, octets);
    if (builder.givesAllRoom(*type.entry)) return reserveAllRoom(builder, type, place, units);
    return reservePointedVarying(builder, type, place, units, octets);
}

Block reserveString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::uint64_t units)
{
    if (units > roomFor(type, place)) raise(builder.world, Row::sizeOfString, units);
    switch (type.form) {
        case Form::fixed: return valueBlock(builder, type, place, type.size);
        case Form::text:
            return valueBlock(builder, type, place, type.isPointer ? units + 1 : roomInBlock(builder, type, units + 1));
        case Form::varying: {
            const std::uint64_t size = type.dataOffset + roomInBlock(builder, type, octetsOf(type.unit, units));
            const Block value = valueBlock(builder, type, place, size);
            storeUnsigned(builder.world, value.at, type.lengthWidth, units, Row::sizeTooLong);
            return {value.handle, value.at + type.dataOffset};
        }
        default: {
            const Target value{builder, type, place};
            storeUnsigned(builder.world, value.at(), type.lengthWidth, units, Row::sizeTooLong);
            // The data pointer keeps its zero, and the caller gets a null handle.
            if (units == 0) return {};
            return builder.link(value.at() + type.dataOffset, builder.checkedSize(octetsOf(type.unit, units)));
        }
    }
}

void finishFixedString(VyrGlobal& world, const TypePlan& type, std::uint8_t* data, std::uint64_t units)
{
    if (type.unit != Unit::bit) {
        // A text of 3 characters in a capacity of 8 gets blanks at 3 to 7.
        std::fill(data + units, data + type.capacity, std::uint8_t{' '});
    } else if (type.entry->kind == VYR_KIND_BIT_STRING_INT) { // the first bit is the top one of the integer
        // Octets 80 00 in a 2-octet integer become 0x8000 in the machine's order; sizes other than
        // 1, 2, 4 and 8 are refused.
        if (!std::has_single_bit(type.size) || type.size > 8) raise(world, Row::unknownSize, type.size);
        storeInteger(data, static_cast<int>(type.size), bigEndian({data, type.size}));
    }
}

} // namespace vyr::detail
