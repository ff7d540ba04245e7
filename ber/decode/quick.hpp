// The quick way through what most encodings consist of: short headers, definite lengths, types with one tag, values in their
// place, nothing to check that takes more than a look.
//
// A quick reader gets the contents octets of a value and returns where they end. nullptr: the value is not like that, and
// nothing was done; its reader in readers.hpp then does it the long way. Both give the same value and the same messages.
//
// The octets are read where they lie, without a look at Decoder::input. Decoder::isQuick tells when that is possible.
// Where the call may end, the input catches up: the application is told how many octets were read.
#pragma once

#include <array>
#include <cstdint>

#include "ber/decode/decoder.hpp"

namespace vyr::ber {

using Octets = const std::uint8_t*;

using QuickReader = Octets(Decoder& decoder, const VyrTypeEntry& type, Octets contents, std::uint32_t length,
                           std::uint8_t* place);

// By kind, first for primitive encodings, then for constructed ones.
using QuickReaders = std::array<std::array<QuickReader*, 256>, 2>;
extern const QuickReaders quickReaders;

QuickReader decline; // whatever it gets

// Whether values of a type lie in their place, and are no objects of the memory manager.
constexpr bool mayBeQuick(const VyrTypeEntry& type) { return (type.flags & (VYR_TYPE_POINTER | VYR_TYPE_OBJECT_HANDLE)) == 0; }

inline QuickReader* quickReader(const VyrTypeEntry& type, bool isConstructed)
{
    return mayBeQuick(type) && type.kind < 256 ? quickReaders[isConstructed][type.kind] : decline;
}

// quick_values.cpp
QuickReader quickBoolean;
QuickReader quickInteger;
QuickReader quickUnsigned;
QuickReader quickEnumerated;
QuickReader quickEnumeratedUnsigned;
QuickReader quickOctets; // these three: length and pointer
QuickReader quickCharacters;
QuickReader quickBits;
QuickReader quickVaryingOctets; // these three: length, data in place
QuickReader quickVaryingCharacters;
QuickReader quickVaryingBits;
QuickReader quickEncodedOid;

// quick_sequences.cpp
QuickReader quickSequence;

// quick_lists.cpp
QuickReader quickArray;        // count, elements in place
QuickReader quickPointerArray; // count and pointer

} // namespace vyr::ber
