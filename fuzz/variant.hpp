// Schemas that differ as those of two peers may. Random types have several variants for each seed.
//
// Their values lie in memory alike, so one variant encodes what another has decoded. Only an alternative that it doesn't know
// makes it fail, and what is kept of unknown additions has meaning only where it was decoded.
#pragma once

#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

#include "fuzz/random.hpp"
#include "tests/support/table_types.hpp"

namespace vyr::fuzz {

struct Variant
{
    enum class Unknown
    {
        asChosen, // by the seed
        dropped,
        kept
    };

    bool keepsUnknown(bool isChosen) const { return unknown == Unknown::asChosen ? isChosen : unknown == Unknown::kept; }

    // Draws the same whatever the variant is.
    void dropAdditions(std::vector<test::Field>& fields, Random& random) const
    {
        using enum test::Field::Role;
        const auto marker = std::ranges::find(fields, more, &test::Field::role);
        if (marker == fields.end()) return;
        const auto isEnd = [](const test::Field& field) {
            return field.role == more || field.role == test::Field::Role::unknown;
        };
        const auto end = std::find_if(marker + 1, fields.end(), isEnd);
        // The XER decoder finds the components behind the second "..." by the additions before them.
        const bool needsOne = end - marker > 1 && std::ranges::count(fields, more, &test::Field::role) > 1;
        const auto known = needsOne + random.below(static_cast<std::uint32_t>(end - marker - needsOne));
        if (isOlder) fields.erase(marker + 1 + known, end);
    }

    // From one end of its part of the type to the other.
    void moveKey(std::vector<test::Field>& fields, const std::string& name) const
    {
        if (!hasMovedKeys) return;
        const auto isMore = [](const test::Field& field) { return field.role == test::Field::Role::more; };
        const auto key = std::ranges::find(fields, name, &test::Field::name);
        const auto begin = std::find_if(std::make_reverse_iterator(key), fields.rend(), isMore).base();
        const auto end = std::find_if(key, fields.end(), isMore);
        if (key - begin < end - key)
            std::rotate(key, key + 1, end);
        else
            std::rotate(begin, key, key + 1);
    }

    Unknown unknown = Unknown::asChosen; // additions and alternatives
    bool isOlder = false;                // lacks some of the last additions
    bool hasMovedKeys = false;           // behind what they select, or before it
    bool hasDefaultKeys = false;
    bool hasDefaults = false; // in XML schemas, so E-XER has several encodings of a value
};

} // namespace vyr::fuzz
