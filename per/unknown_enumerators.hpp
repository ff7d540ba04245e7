// How a value that holds its enumerator's number holds one that only newer versions know.
//
//     stop(0), wait(125), ..., unknown(127)          held in one octet, signed
//
//     index among the additions     1     2    3  ...   127    128  ...  253
//     127 less the index          126   125  124  ...     0     -1  ... -126
//     held as                     126  -127  124  ...  -128     -1  ... -126       since 125 and 0 are known
//
// The last addition in the table stands for all unknown ones, and the index i is held as its number less i. Where that is a
// known enumerator's number, one from the lower end of the type's range takes its place: an encoder must find the index again.
#pragma once

#include <cstdint>
#include <optional>

#include "per/enumerators.hpp"

namespace vyr::per {

class UnknownEnumerators
{
public:
    // known: by numbers, with at least one addition.
    UnknownEnumerators(const TypePlan& type, const Enumerators& known);

    // index: beyond the known additions. Nothing when the type has no number left for it.
    std::optional<std::int32_t> numberOf(std::uint64_t index) const;

    // number: of no known enumerator. Nothing when no index is held so.
    std::optional<std::uint64_t> indexOf(std::int32_t number) const;

private:
    std::int64_t knownBelow(std::int64_t number) const;

    const Enumerators& known_;
    std::int64_t least_; // that the type holds
    std::int64_t last_;  // the last addition
    std::int64_t split_; // from here on numbers stand for their own index, below they replace known ones
};

} // namespace vyr::per
