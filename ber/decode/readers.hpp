// The routines that read each kind of type. Where the form in memory decides between several, a function chooses for the plan.
//
// A routine gets the header of the value's innermost tag, and reads all contents after it. CHOICE, ANY and open types have no
// tag of their kind: theirs stand around a complete encoding, and without any the header is that of this encoding.
//
// The world's innermost frame is the value's. Where report returns, a routine goes on with a safe substitute: the call fails in
// the end, and the value is freed.
#pragma once

#include "ber/decode/decoder.hpp"

namespace vyr::ber::decode {

Reader readExplicitTag;                                                // tags.cpp
Reader* integerReader(const VyrControlTable& table, const Type& type); // integers.cpp, also for ENUMERATED
Reader readHugeInteger;
Reader readBoolean, readNull, readReal; // simple_values.cpp
Reader* arcsReader(const Type& type);   // object_identifiers.cpp
Reader readClockTime, readTimeText;     // times.cpp
Reader* stringReader(const Type& type); // strings.cpp
Reader readEncodedOid, readContaining;
Reader readWideString, readSegmentedString; // files of these names
Reader readOpenType, readDeferred;          // open_types.cpp
Reader* anyReader(const Type& type);

Reader* sequenceReader(const Type& type); // files of these names
Reader* setReader(const Type& type);
Reader* choiceReader(const Type& type);
Reader* listReader(const Type& type);

// The tags of a deferred type without those that its encoding brings along. An implicit tag in place of the first of those
// stays.
std::span<const std::uint16_t> tagsAround(Decoder& decoder, const Type& deferred);

} // namespace vyr::ber::decode
