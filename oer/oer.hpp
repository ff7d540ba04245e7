// The Octet Encoding Rules (X.696). Nothing is tagged but the alternative of a CHOICE, and every field fills whole octets.
//
//     length          0nnnnnnn  |  1kkkkkkk, k octets
//     INTEGER         1, 2, 4 or 8 octets where the range allows  |  length, octets
//     ENUMERATED      0nnnnnnn  |  1kkkkkkk, k octets of two's complement
//     strings         contents where the size is fixed  |  length, contents; those of a BIT STRING begin with its unused bits
//     SEQUENCE, SET   preamble: extension bit, a bit for each optional component; the root components;
//                     with the extension bit: a BIT STRING with a bit for each addition; each addition after a length
//     CHOICE          tag, alternative; an extension alternative after a length
//     SEQUENCE OF     length, count, elements
//     open type       length, contents
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

int vyrOerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags);
int vyrOerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags);

} // namespace vyr
