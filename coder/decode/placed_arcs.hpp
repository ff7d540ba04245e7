// The fast path for an OBJECT IDENTIFIER that is held as arcs, in any form: from contents octets (X.690 8.19) into the value.
//
//     if (!placeShortArcs(builder, type, place, contents, mostArcs)) ...     the decoder's own routine, with its errors
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "coder/decode/value_builder.hpp"

namespace vyr {

inline constexpr std::size_t shortArcsOctets = 32;

// Takes 1 to shortArcsOctets well-formed octets whose arcs are in their shortest form, have at most 28 bits, fit the type's
// field and room, and are no more than mostArcs. Otherwise it returns false, and has allocated nothing.
bool placeShortArcs(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::span<const std::uint8_t> contents,
                    std::uint64_t mostArcs);

} // namespace vyr
