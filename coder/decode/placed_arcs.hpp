// The fast path for an OBJECT IDENTIFIER that is held as arcs, in any form: from contents octets (X.690 8.19) into the value.
//
//     if (!placeShortArcs(builder, type, place, contents, mostArcs)) ...     the decoder's own routine, with its errors
#pragma once

#include <cstddef>
#include <cstdint>

#include "coder/decode/value_builder.hpp"

namespace vyr {

inline constexpr std::size_t shortArcsOctets = 32;

// Takes 1 to shortArcsOctets well-formed octets whose arcs are in their shortest form, have at most 28 bits, fit the type's
// field and room, and are no more than mostArcs. Otherwise it returns false, and has allocated nothing.
bool placeShortArcs(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, Octets contents, std::uint64_t mostArcs);

// Writes the arcs as 32-bit numbers and returns how many they are; 0 unless they are well-formed, in their shortest form, of at
// most 28 bits and no more than room.
[[gnu::always_inline]] inline std::size_t unpackArcs(Octets contents, std::uint8_t* arcs, std::size_t room)
{
    using Arc = std::uint32_t;
    const std::uint8_t* const end = contents.data() + contents.size();
    std::size_t count = 1;
    for (std::ptrdiff_t at = -std::ssize(contents); at != 0; ++at) {
        Arc number = end[at];
        if (number >= 0x80) [[unlikely]] {
            number -= 0x80;
            if (number == 0) return 0;
            do {
                if (++at == 0 || number >> 21 != 0) return 0;
                number = number << 7 | (end[at] & 0x7Fu);
            } while (end[at] >= 0x80);
        }
        if (count >= room) return 0;
        store<Arc>(arcs + count++ * sizeof(Arc), number);
    }
    if (contents.empty()) return 0;

    // The first two arcs a and b are encoded as 40a + b.
    const Arc pair = load<Arc>(arcs + sizeof(Arc));
    const Arc first = pair >= 80 ? 2 : pair >= 40;
    store<Arc>(arcs, first);
    store<Arc>(arcs + sizeof(Arc), pair - 40 * first);
    return count;
}

// ---- For decoders that choose a routine by the type's form ----

// Whether a value is a 16-bit count and an array of 32-bit arcs, in place.
inline bool isArrayOfArcs(const TypePlan& type)
{
    return type.form == Form::varying && !type.isPointer && type.stride == 4 && type.entry->lenWidth == 4 &&
           type.capacity <= UINT16_MAX;
}

// placeShortArcs for that form, with its capacity as the most arcs.
[[gnu::always_inline]] inline bool fillArrayOfArcs(const TypePlan& type, std::uint8_t* place, Octets contents)
{
    const std::size_t count = unpackArcs(contents, place + type.dataOffset, type.capacity);
    if (count != 0) store<std::uint16_t>(place, static_cast<std::uint16_t>(count));
    return count != 0;
}

} // namespace vyr
