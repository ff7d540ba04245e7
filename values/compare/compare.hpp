// Whether two values are the same, for code that runs inside a call.
//
//     if (isDefault(world, field, place)) return;            // DER leaves such a component out
//     if (sameValue(valueAt(world, type, a), valueAt(world, type, b))) ...
//
// Two absent values (without an address) are the same; an absent value differs from any present one.
#pragma once

#include <cstdint>

#include "core/model/value.hpp"

namespace vyr {

// In ASN.1's sense, as vyrCmpValue answers. Both values are of one type.
bool sameValue(const Value& a, const Value& b);

// As vyrCmpObjects answers: a REAL is compared by its octets, and a CHOICE without alternative equals nothing.
bool sameObject(const Value& a, const Value& b);

// Whether a component that is present equals its DEFAULT value; false when it has none. place: where its parent holds it.
bool isDefault(VyrGlobal& world, const VyrFieldEntry& field, const void* place);

// isComparing: vyrCmpValue is running. isLeftOut: it ignores this form of open types and contained values (DONT_DO_ENCODED or
// DONT_DO_DECODED); other callers are not affected by these flags.
inline bool isComparing(const VyrGlobal& world) { return world.callerIsDecoder == VYR_CALLER_COMPARATOR; }
inline bool isLeftOut(const VyrGlobal& world, std::uint32_t form)
{
    return isComparing(world) && (world.encFlags | world.decFlags) & form;
}

// A component of a SET or SEQUENCE, or what stands for it when it is absent: its DEFAULT value, or none.
Value valueOrDefault(const Value& structure, const VyrFieldEntry& field);

} // namespace vyr
