// The readers of the kinds of types. Decoder::value calls them.
//
// A reader gets the header of the value's innermost tag, and reads the contents behind it, all of them. CHOICEs, ANY and open
// types have no tag of their kind: theirs stand around a complete encoding, and without any the header is that of this
// encoding.
//
// The world's innermost frame is the value's. Where a message comes back (report), a reader goes on with something safe: the
// call fails in the end, and the value is freed.
#pragma once

#include <array>

#include "ber/decode/quick.hpp"

namespace vyr::ber {

// Simple values.
Reader readInteger;
Reader readUnsigned;
Reader readHugeInteger; // length and pointer
Reader readEnumerated;
Reader readBoolean;
Reader readNull;
Reader readReal;
Reader readArcs; // OBJECT IDENTIFIERs that are held as arcs, in any form
Reader readEncodedOid;
Reader readClockTime;

// Strings.
Reader readBitString; // these four: length and pointer
Reader readOctetString;
Reader readCharacterString;
Reader readWideString;
Reader readVaryingString; // length, data in place
Reader readText;          // up to a NUL
Reader readFixedString;
Reader readSegmentedString;
Reader readContaining;

// Values that hold others.
Reader readSequence;
Reader readSet;
Reader readChoice;
Reader readList;
Reader readAny;
Reader readOpenType;

// The tags of a type that is kept encoded, without those that its encoding brings along. An implicit tag in front of that
// counts.
std::span<const std::uint16_t> tagsAround(Decoder& decoder, const VyrTypeEntry& deferred);

// By kind. The last one stands for all beyond.
extern const std::array<Reader*, 256> readers;

inline Reader* readerOf(const VyrTypeEntry& type) { return readers[type.kind < 255 ? type.kind : 255]; }

// Whether a SEQUENCE finds its components by the control table's lists. Otherwise the application gives a tag for each.
constexpr bool hasTagLists(const VyrTypeEntry& sequence) { return (sequence.dataOffset & 0xF800) == 0; }

// What a SEQUENCE has left to read: these octets, for components from number on. hasGaps: some before may have been left out.
void readRest(Decoder& decoder, const VyrTypeEntry& type, std::uint32_t length, std::uint8_t* value, unsigned number,
              bool hasGaps);

inline void Decoder::value(const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (table.tags[type.tagIndex] > 1 || trace) return readTagged(*this, type, header, place);
    contents(type, header, place);
}

inline void Decoder::contents(const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const auto length = static_cast<std::uint32_t>(header.length()); // an indefinite one is beyond the window
    if (isQuick && length <= input.ahead() && place) {
        QuickReader* const read = quickReader(type, header.constructed());
        if (const Octets behind = read(*this, type, input.window().data(), length, place)) return input.continueAt(behind);
    }
    readerOf(type)(*this, type, header, place);
}

} // namespace vyr::ber
