// What an input of a fuzz target says: which types, how they are to be decoded, and the encoding.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "core/base/access.hpp"

namespace vyr::fuzz {

enum Option : std::uint16_t
{
    relaxed = 0x1,
    goesOn = 0x2, // prints messages, and so decodes on after the lesser ones
    traced = 0x4,
    strict = 0x8,
    anyPduTag = 0x10,
    unconstrained = 0x20,
    leavesOpenTypes = 0x40,
    keepsEncodings = 0x80, // of open types, beside their values
    undeferred = 0x100,
    keepsContained = 0x200,
    closedSet = 0x400,  // a key that no object has is an error
    shortParts = 0x800, // of linked strings
    exactSizes = 0x1000,
    compressed = 0x2000, // as one more way
    shallow = 0x4000,    // the nesting limits hold
    isValue = 0x8000     // under rules other than BER: the octets are BER, of a value that is encoded first
};

// How memory comes to an end.
enum class Shortage : std::uint8_t
{
    callersArea,
    restrained,
    defaultManagerFails,
    testManagerFails
};

//   octet 0-3   seed of the types
//         4-5   options
//         6     bits 0-4: octets in a block of the test manager, less 1; bits 5-6: the shortage
//         7     how much memory there is
//         8     nesting limits, less 1. Bits 0-2: of structures; bit 3: of strings
//         9-12  seed of the changes to a value's encoding
//         13-   the encoding
struct Trial
{
    static constexpr std::size_t headerSize = 13;
    static constexpr std::size_t optionsAt = 4;

    explicit Trial(std::span<const std::uint8_t> input)
        : seed{load<std::uint32_t>(&input[0])},
          options{load<std::uint16_t>(&input[optionsAt])},
          blockSize{input[6] % 32u + 1},
          shortage{static_cast<Shortage>(input[6] / 32 % 4)},
          room{input[7] * input[7] / 8u + 8},
          failingAllocation{input[7] * input[7] / 1024 + 1},
          structureLimit{input[8] % 8u + 1},
          stringLimit{input[8] / 8 % 2u + 1},
          mutationSeed{load<std::uint32_t>(&input[9])},
          encoding{input.subspan(headerSize)}
    {
    }

    bool has(unsigned anyOf) const { return (options & anyOf) != 0; }

    std::uint32_t seed;
    std::uint16_t options;
    std::size_t blockSize;
    Shortage shortage;
    std::uint32_t room;     // octets of the caller's area, or under RESTRAIN
    long failingAllocation; // from 1
    std::uint32_t structureLimit;
    std::uint32_t stringLimit;
    std::uint32_t mutationSeed;
    std::span<const std::uint8_t> encoding;
};

} // namespace vyr::fuzz
