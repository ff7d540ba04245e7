// How a value that holds its enumerator's number holds one that only newer versions know.
//
//     stop(0), wait(125), ..., unknown(127)          held in one octet, signed
//
//     index among the additions     1     2    3  ...   127    128  ...  253
//     127 less the index          126   125  124  ...     0     -1  ... -126
//     held as                     126  -128  124  ...  -127     -1  ... -126       since 125 and 0 are known
//
// The last addition in the table stands for all unknown ones, and the index i is held as its number less i. Below the least
// number, types of one or two octets go on from their greatest. Where a number is a known enumerator's, another takes its
// place: an encoder must find the index again. The least numbers of the type are kept free for that.
#pragma once

#include <cstdint>
#include <optional>

#include "per/enumerators.hpp"

namespace vyr::per {

// known: by numbers, with at least one addition. index: beyond the known additions. Nothing when the type has no number for it.
std::optional<std::int32_t> numberOfUnknown(const TypePlan& type, const Enumerators& known, std::uint64_t index);

// number: of no known enumerator. Nothing when no index is held so.
std::optional<std::uint64_t> indexOfUnknown(const TypePlan& type, const Enumerators& known, std::int32_t number);

} // namespace vyr::per
