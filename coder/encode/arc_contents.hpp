// The contents octets (X.690 8.19) of any OBJECT IDENTIFIER that is held as arcs: the slow path after short_arcs.hpp.
//
//     std::uint8_t* const contents = buffer.room(count * arcLength(largest)).data();
//     put({contents, putArcs(world, Arcs{value}, contents, largest, Row::badObjectIdentifier)});
#pragma once

#include <cstdint>

#include "core/base/errors.hpp"
#include "core/model/arcs.hpp"
#include "core/primitives/arc_octets.hpp"

namespace vyr {

// Returns the end of what it wrote. Raises row for an arc that breaks a rule of ArcRules, and for a subidentifier above
// largest. With a largest of UINT64_MAX there is no limit: the first subidentifier may then have 65 bits.
std::uint8_t* putArcs(VyrGlobal& world, Arcs arcs, std::uint8_t* at, std::uint64_t largest, Row row);

// For an identifier that is held as contents octets, and has none. Under VYR_RELAXED it passes, as in the decoders of BER and
// PER.
void refuseEmptyIdentifier(VyrGlobal& world);

} // namespace vyr
