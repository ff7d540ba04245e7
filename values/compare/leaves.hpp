// Comparisons of values that have no components or elements. The two sides may have different forms in memory.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "values/time/struct_reader.hpp"
#include "vyr/real.h"

namespace vyr {

// Trailing zeros in the values of such a BIT STRING don't count, and may be missing (X.680 22.7).
constexpr bool hasNamedBits(const VyrTypeEntry& type) { return kindInfo(type).family == Family::bitString && type.index != 0; }

// BIT STRINGs, OCTET STRINGs, character strings and encodings, in one piece or in segments. Both sides must count in the same
// unit.
bool sameString(const Value& a, const Value& b);

// The same for one piece of each, of octets or characters. They may be marked objects.
bool samePiece(const Value& a, const Piece& x, const Value& b, const Piece& y);

// -0 differs from 0, and NOT-A-NUMBER equals itself. A mixed REAL holds numbers in base 2 and texts in base 10, which are
// different values; only zeros and special values are the same either way.
bool sameReal(const Value& a, const Value& b);

// Which zero or special value a REAL is, whether it is held as number or as text; VYR_REAL_ORDINARY for any other.
VyrRealSpecial specialOf(const RealValue& real);

bool sameHugeInteger(const Value& a, const Value& b);
bool sameArcs(const Value& a, const Value& b);

// GeneralizedTime and UTCTime. 12:00Z and 13:00+0100 differ.
bool sameTime(const VyrTimeStruct& a, const VyrTimeStruct& b, TimeType type);
bool sameTime(std::string_view a, std::string_view b, TimeType type);

// What encodings tell of a time that is held as numbers: "Z" leaves no difference, and a UTCTime without one has "Z".
using ClockNumbers = std::array<std::int16_t, 9>;
ClockNumbers numbersOf(const VyrTimeStruct& time, TimeType type);

// The time in a text; nullopt for an invalid one.
std::optional<ExactTime> readClock(std::string_view text, TimeType type);

// The text of a kind that ends with a NUL.
std::string_view textOf(const Value& text);

// A GeneralizedTime or UTCTime that is held as such a text.
constexpr bool isClockText(const VyrTypeEntry& type)
{
    return type.kind == VYR_KIND_CHAR_STRING_NLLTRM && holdsClockTime(type);
}

} // namespace vyr
