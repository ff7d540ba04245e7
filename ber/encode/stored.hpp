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

// For octets that a decoder of other rules may have kept: a peer could choose them so that BER's decoders see a known component.
// Raises an error unless they are one BER value that no component around the innermost value begins like.
void refuseForeign(const Context& context, Octets encoding);

// An encoding that a decoder did not know, which begins with a tag of its own.
void traceUnknown(BerTrace& trace, const VyrTypeEntry& type, Octets encoding);

} // namespace vyr::ber::encode
