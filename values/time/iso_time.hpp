// Values of the type TIME (X.680 38): NUL-terminated ISO 8601 texts, such as 2024-02-29T10:30Z or R5/2024-01-01/P1M.
//
//     sameTime(a, b)                           comparators
//     writeCanonicalTime(world, text, out)     encoders under DER, CER and CXER
//     checkCanonicalTime(world, text)          decoders under these
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "core/base/text_out.hpp"
#include "vyr/flags.h"
#include "vyr/time.h"
#include "vyr/world.h"

namespace vyr {

VyrTimeKind timeKind(std::string_view text);

// Whether two texts denote the same value. Times of day on other clocks differ even at the same moment: 12:00Z and 13:00+01.
bool sameTime(std::string_view a, std::string_view b);

// The numbers that sameTime compares; nullopt for a text that is not a time.
using TimeNumbers = std::array<std::int64_t, 36>;
std::optional<TimeNumbers> numbersOfTime(std::string_view text);

// Writes a value in the form that the world's rules want. False when the text is no value, or out has no room.
bool writeCanonicalTime(const VyrGlobal& world, std::string_view text, TextOut& out);

// Reports where a text differs from the canonical form, and a text that is no value.
void checkCanonicalTime(VyrGlobal& world, std::string_view text);

inline bool wantsCanonicalTimes(const VyrGlobal& world)
{
    return world.encRules == VYR_DER || world.encRules == VYR_CER || world.encRules == VYR_CXER;
}

} // namespace vyr
