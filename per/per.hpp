// The Packed Encoding Rules (X.691), aligned and unaligned: the entry points that vyrLinkPer installs.
//
// An encoding is a sequence of bit fields without tags, most significant bit first. What the type fixes is left out. A bar
// marks where the aligned variant pads to the next octet:
//
//     number in a range        offset from the lower bound, in the bits that the range needs
//                              aligned: 256 values |1 octet, up to 64K |2 octets, more: their count, |octets
//     any other number         length, |octets
//     length                   with an upper bound below 64K: a number in its range; else
//                              |0nnnnnnn    |10nnnnnn nnnnnnnn    |110000mm: a fragment of m * 16K units, then another length
//     string, list             length, |contents or elements
//     SET, SEQUENCE            a bit for each component that may be absent, the components
//                              extended: then the number of additions, a bit for each, each one present as an open type
//     CHOICE                   index, the alternative; an addition as an open type
//     open type                length, |a complete encoding
//
// A type with "..." begins with one more bit: 1 when the value lies outside the extension root.
//
// plan.hpp holds what both directions know of a type; encode/encoder.hpp and decode/decoder.hpp tell how values are walked.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

int vyrPerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags);
int vyrPerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags);

// An OpenTypeDecoder (core/base/globals.hpp).
int vyrPerDecodeOpenTypeValue(VyrGlobal* world, int* pdu, void** encoding, std::uint32_t* length, void** value,
                              std::uint32_t* objectFlag, const VyrControlTable* table, std::uint32_t flags);

} // namespace vyr
