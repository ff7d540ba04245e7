// Other encodings of the same value, for decoders that must accept them though no encoder of the library writes them. BER's
// come from random_encoding.hpp.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "fuzz/random.hpp"
#include "oer/plan.hpp"

namespace vyr::fuzz {

// What an open type holds in place of a NULL, or of another value without octets. Nothing tells an octet 00 from a BOOLEAN's.
enum class EmptyContents : std::uint8_t
{
    asOctet,
    withoutOctets
};

// With more octets in lengths and counts (X.696 8.6.5, 17.2). octets: a value of the type, by the library's encoder.
std::vector<std::uint8_t> respelledOer(std::span<const std::uint8_t> octets, const oer::Type& type, Random& random,
                                       EmptyContents empty = EmptyContents::asOctet);

// With smaller fragments (X.691 11.9.3.8). octets: of a value that begins with an unbounded length, and has units of as many
// octets.
std::vector<std::uint8_t> respelledPer(std::span<const std::uint8_t> octets, std::size_t unit, Random& random);

} // namespace vyr::fuzz
