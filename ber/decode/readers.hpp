// The readers of the kinds of types. Decoder::value calls them.
//
// A reader gets the innermost header of the value, and reads the contents behind it, all of them. The world's innermost frame
// is the value's. Where a message comes back (report), it goes on with something safe: the call fails in the end, and the value
// is freed.
#pragma once

#include "ber/decode/decoder.hpp"

namespace vyr::ber {

using Reader = void(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place);

// Simple values.
Reader readInteger;    // 0
Reader readUnsigned;   // 55
Reader readEnumerated; // 6, 58
Reader readBoolean;    // 8
Reader readNull;       // 5
Reader readReal;       // 7, 59, 60
Reader readArcs;       // 26 to 28: OBJECT IDENTIFIERs as arcs
Reader readClockTime;  // 29, 30

// Strings.
Reader readPointerString;   // 3, 20, 25, 62: length and pointer
Reader readWideString;      // 53, 54
Reader readVaryingString;   // 4, 21, 23: length, data in place
Reader readText;            // 24, 78: text that ends with a NUL
Reader readFixedString;     // 1, 2, 22
Reader readEncodedOid;      // 63, 74
Reader readSegmentedString; // 31 to 44
Reader readContaining;      // 75

// Values that hold others.
Reader readSequence; // 12, 56, 57
Reader readSet;      // 11
Reader readChoice;   // 13
Reader readArray;    // 14, 16, 17, 19: elements side by side
Reader readList;     // 15, 18, 47, 48, 76, 77: linked elements
Reader readAny;      // 10, 45, 46
Reader readOpenType; // 51, 64, 65

} // namespace vyr::ber
