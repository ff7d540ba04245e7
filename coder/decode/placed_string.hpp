// Puts a decoded string into a value, in any form but linked segments: BIT STRING, OCTET STRING, character strings of any
// width, ANY, huge INTEGERs, encoded identifiers, texts of times and REALs.
//
//     placeString(builder, type, place, octets);                                  copied
//     placeString(builder, type, place, count, [&](std::uint8_t* data) { ... });  written by the decoder
//
// It makes the blocks, sets the length, ends a text with its NUL, pads a fixed text with blanks, and turns the bits of an
// integer into the machine's order. What is beyond roomFor(type, place) raises row 27, and a length too great for its field row
// 99: a decoder whose rules cut, or name another row, asks first.
//
// The data must have arrived, or be bounded in some other way: their room is allocated at once.
#pragma once

#include <cstdint>
#include <span>

#include "coder/decode/value_builder.hpp"
#include "core/primitives/integers.hpp"

namespace vyr {

namespace detail {

// Where the data go. The handle is that of a block to end the access to, or nullptr.
Block reserveString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::uint64_t units);
void finishFixedString(VyrGlobal& world, const TypePlan& type, std::uint8_t* data, std::uint64_t units);

template <class Fill>
[[gnu::noinline]] void placeUnusualString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::uint64_t units,
                                          Fill fill)
{
    const Block data = reserveString(builder, type, place, units);
    if (units != 0) fill(data.at);
    if (type.form == Form::fixed) finishFixedString(builder.world, type, data.at, units);
    builder.endAccess(data.handle);
}

} // namespace detail

// units: in the kind's unit, at most 2^40. fill(data) sets all octetsOf(type.unit, units) octets, wide characters in the
// machine's order; it is not called when there are none.
template <class Fill>
[[gnu::always_inline]] inline void placeString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                               std::uint64_t units, Fill fill)
{
    if (units >= type.safeLengths || !place || !builder.isPlain()) [[unlikely]]
        return detail::placeUnusualString(builder, type, place, units, fill);

    const auto count = static_cast<std::size_t>(units);
    std::uint8_t* data = place + type.dataOffset;
    if (type.form == Form::text) {
        data = builder.linkPlain(place, count + 1);
        data[count] = 0;
    } else {
        storeInteger(place, type.lengthWidth, count);
        if (type.form == Form::pointer && count != 0)
            data = builder.linkPlain(data,
                                     type.unit == Unit::octet ? count : static_cast<std::size_t>(octetsOf(type.unit, count)));
    }
    if (count != 0) fill(data);
}

// For strings whose unit is the octet.
[[gnu::always_inline]] inline void placeString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                               std::span<const std::uint8_t> octets)
{
    placeString(builder, type, place, octets.size(),
                [octets](std::uint8_t* data) { copyShort(data, octets.data(), octets.size()); });
}

} // namespace vyr
