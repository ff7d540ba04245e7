// Puts a decoded string into a value, in any form but linked segments: BIT STRING, OCTET STRING, character strings of any
// width, ANY, huge INTEGERs, encoded identifiers, texts of times and REALs.
//
//     placeString(builder, type, place, octets);                                  copied
//     placeString(builder, type, place, count, [&](std::uint8_t* data) { ... });  written by the decoder
//
// It makes the blocks, sets the length, ends a text with its NUL, pads a fixed text with blanks, and turns the bits of an
// integer into the machine's order. Data beyond roomFor(type, place) raise Row::sizeOfString, and a length too great for its
// field Row::sizeTooLong; a decoder that truncates, or reports another row, checks first.
//
// A decoder that has a routine for each Storage calls the fast path itself:
//
//     if (isPlainString(builder, type, place, count)) fill(reservePlainString<storage>(builder, type, place, count, octets));
//
// The data must have arrived, or be bounded in some other way: their memory is allocated at once.
#pragma once

#include <cstdint>
#include <type_traits>

#include "coder/decode/value_builder.hpp"
#include "core/primitives/integers.hpp"

namespace vyr {

// Whether a string of this length can be placed without further checks.
inline bool isPlainString(const ValueBuilder& builder, const TypePlan& type, const std::uint8_t* place, std::uint64_t units)
{
    return units < type.storageLengths && place && builder.linksDirectly();
}

namespace detail {

std::uint8_t* reserveOtherPlainString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::size_t units,
                                      std::size_t octets);

// Where the data go, in any form. The handle is that of a block to end the access to, or nullptr.
Block reserveString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::uint64_t units);
void finishFixedString(VyrGlobal& world, const TypePlan& type, std::uint8_t* data, std::uint64_t units);

template <class Fill>
[[gnu::noinline]] void placeStringSlowPath(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                           std::uint64_t units, Fill fill)
{
    const Block data = reserveString(builder, type, place, units);
    if (units != 0) fill(data.at);
    if (type.form == Form::fixed) finishFixedString(builder.world, type, data.at, units);
    builder.endAccess(data.handle);
}

} // namespace detail

// Allocates, stores the length or the NUL, and returns where the data go. octets: what the units take. storage: as withStorage
// gives it.
template <Storage storage>
[[gnu::always_inline]] inline std::uint8_t* reservePlainString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                                               std::size_t units, std::size_t octets)
{
    if constexpr (storage == Storage::counted || storage == Storage::varying) {
        std::uint8_t* const data = place + type.dataOffset;
        storeInteger(place, type.lengthWidth, units);
        return storage == Storage::counted && units != 0 ? builder.linkPlain(data, octets) : data;
    } else if constexpr (storage == Storage::pointedText) {
        std::uint8_t* const text = builder.linkPlain(place, units + 1);
        text[units] = 0;
        return text;
    } else {
        return detail::reserveOtherPlainString(builder, type, place, units, octets);
    }
}

// Calls use with the std::integral_constant of the type's Storage, or of Storage::other where that has no inline code.
template <class Use>
[[gnu::always_inline]] inline auto withStorage(const TypePlan& type, Use&& use)
{
    using enum Storage;
    if (type.storage == counted) return use(std::integral_constant<Storage, counted>{});
    if (type.storage == pointedText) return use(std::integral_constant<Storage, pointedText>{});
    if (type.storage == varying) return use(std::integral_constant<Storage, varying>{});
    return use(std::integral_constant<Storage, other>{});
}

namespace detail {

template <class Fill>
[[gnu::always_inline]] inline void placeString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                               std::uint64_t units, std::uint64_t octets, Fill fill)
{
    if (!isPlainString(builder, type, place, units)) [[unlikely]]
        return placeStringSlowPath(builder, type, place, units, fill);
    const auto count = static_cast<std::size_t>(units), size = static_cast<std::size_t>(octets);
    std::uint8_t* const data = withStorage(
        type, [&](auto storage)
                  __attribute__((always_inline)) { return reservePlainString<storage()>(builder, type, place, count, size); });
    if (count != 0) fill(data);
}

} // namespace detail

// units: in the kind's unit, at most 2^40. fill(data) sets all octetsOf(type.unit, units) octets, wide characters in the
// machine's order; it is not called when there are none.
template <class Fill>
[[gnu::always_inline]] inline void placeString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                               std::uint64_t units, Fill fill)
{
    detail::placeString(builder, type, place, units, type.unit == Unit::octet ? units : octetsOf(type.unit, units), fill);
}

// For strings whose unit is the octet.
[[gnu::always_inline]] inline void placeString(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, Octets octets)
{
    detail::placeString(builder, type, place, octets.size(), octets.size(),
                        [octets](std::uint8_t* data) { copyShort(data, octets.data(), octets.size()); });
}

} // namespace vyr
