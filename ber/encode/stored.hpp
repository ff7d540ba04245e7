// For the routines of values that are held as complete encodings: ANY, open types, extensions that a decoder did not know.
#pragma once

#include <cstdint>

#include "ber/encode/encoder.hpp"
#include "coder/encode/stored_encoding.hpp"

namespace vyr::ber::encode {

// Whether an open type that is bound to one PDU type replaces the first tag of that type.
inline bool isImplicit(const Type& openType) { return (openType.dataOffset & 1) != 0; }

struct StoredIdentifier
{
    std::uint32_t size;
    bool isConstructed;
};
StoredIdentifier readIdentifier(VyrGlobal& world, const StoredEncoding& encoding);

// For the innermost value, which has put out no octets. Raises an error if a component or an alternative vanishes with it.
void reportEmpty(VyrGlobal& world);

// For octets that a peer may have chosen, to be sent as the innermost value. Raises an error unless they are one BER value that
// a decoder won't take for a known component. isBehindUnknown: an element that it doesn't know comes directly before.
void refuseForeign(const Context& context, Octets encoding, bool isBehindUnknown = false);

// An encoding that a decoder did not know, which begins with a tag of its own.
void traceUnknown(BerTrace& trace, const VyrTypeEntry& type, Octets encoding);

} // namespace vyr::ber::encode
