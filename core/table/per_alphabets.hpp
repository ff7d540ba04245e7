// Index tables for PER's character strings.
//
// PER writes a character of a string with a permitted alphabet as its position in that alphabet (X.691 30.5). The control table
// holds the alphabets; the inverse, from a character to its position, is a table that the generated code leaves room for and
// the first world fills. At the value slots of such a type:
//
//     slot        the number of characters; with bit 0x1000 the alphabet is a tree, which needs no table
//     slot + 1    the characters, ascending, one octet each
//     slot + 2    128 octets, for BMPString and UniversalString a 32-bit base character and 256 octets; after them a mark:
//                 0xFF when the table is built
#pragma once

#include "vyr/control_table.h"

namespace vyr {

// Builds what is not built yet. Other worlds may be using the same control table.
void buildPerAlphabets(const VyrControlTable& table);

} // namespace vyr
