// Reduces a type's constraints to a set of numbers and a set of characters, when the plan is made.
//
//     INTEGER (1..10 | 20, ..., 30)                   numbers 1..10, 20, 30
//     IA5String (SIZE (1..8) ^ FROM ("0".."9"))       numbers 1..8, characters 0x30..0x39
//
// The result is a subset of what the evaluator accepts, whatever the flags of a call. It may be a proper subset: a value
// outside of it is not a violation, only a case for the evaluator.
#pragma once

#include <array>
#include <bitset>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "vyr/control_table.h"

namespace vyr {

// Disjoint intervals in ascending order. Intervals beyond its capacity are dropped.
class NumberSet
{
public:
    struct Interval
    {
        std::uint64_t lower;
        std::uint64_t upper;
        friend bool operator==(const Interval&, const Interval&) = default;
    };

    NumberSet() = default;
    NumberSet(std::uint64_t lower, std::uint64_t upper) { add({lower, upper}); }

    void add(Interval interval); // empty when lower > upper
    void unite(const NumberSet& other);
    void intersect(const NumberSet& other);

    std::span<const Interval> intervals() const { return {intervals_.data(), count_}; }

private:
    std::array<Interval, 32> intervals_{};
    std::size_t count_ = 0;
};

// Signed numbers stand in a NumberSet with this bit flipped, which keeps their order.
inline constexpr std::uint64_t signBias = std::uint64_t{1} << 63;

// Characters up to U+00FF. Strings with others are left to the evaluator.
using Latin1Set = std::bitset<256>;

struct AllowedValues
{
    NumberSet numbers{0, UINT64_MAX};    // values of an INTEGER or ENUMERATED; else lengths, or numbers of elements
    std::optional<Latin1Set> characters; // nothing: the evaluator would not read the characters
};

// All that the type's number, length or count field can hold.
NumberSet::Interval domainOf(const VyrTypeEntry& type);

// By the type's subtype constraints and built-in ones, within its domain. Nothing when a constraint needs the evaluator for
// every value: one with a side effect (a user function, a relation), or one that is no set of numbers or characters.
std::optional<AllowedValues> allowedValues(const VyrControlTable& table, const VyrTypeEntry& type);

// alphabet.cpp. constants: as in Operand. string: a type with hasBuiltInAlphabet.
Latin1Set permittedLatin1(const VyrControlTable& table, const VyrTypeEntry& constants, const VyrConstraintNode& node);
Latin1Set builtInLatin1(const VyrTypeEntry& string);

} // namespace vyr
