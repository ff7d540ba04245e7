// Binary encoders copy the encodings that a value holds (open types, ANY, CONTAINING, unknown extensions) unchecked. A value
// that was decoded from XML may hold XML text there, so a conversion checks it first.
//
// And what was decoded from binary rules must not pass for XML. The octets don't tell, since binary ones may read like markup.
// So a conversion says so to the coders, and XML decoders note what came as hexadecimal digits.
#pragma once

#include "core/base/errors.hpp"
#include "vyr/world_block.h"

namespace vyr {

inline bool isConverting(const VyrGlobal& world) { return (world.block->state & VYR_STATE_CONVERTING) != 0; }

// For an unknown extension that an XML encoder meets. One that came by binary rules has no name, and so no form in XML.
inline void refuseUnknownBinary(VyrGlobal& world)
{
    if (isConverting(world)) raise(world, Row::exerAnyElementFormat, "an unknown extension in a binary encoding");
}

// handle: of an encoding that came as hexadecimal digits. Does nothing outside conversions.
void noteDigits(VyrGlobal& world, const void* handle);
void forgetDigits(VyrGlobal& world);

// For a value from an XML decoder: 0, or the code for a stored encoding that is XML or, when the world's rules are BER, DER or
// CER, not exactly one tag, length and contents.
int checkStoredAreBinary(VyrGlobal& world, int pdu, const void* value);

} // namespace vyr
