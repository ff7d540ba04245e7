// Binary encoders copy the encodings that a value holds (open types, ANY, CONTAINING, unknown extensions) unchecked. A value
// that was decoded from XML may hold XML text there, so a conversion checks it first.
#pragma once

#include "vyr/world.h"

namespace vyr {

// 0, or the code of Row::misencodedValue for a stored encoding that is XML or, when the world's rules are BER, DER or CER, not
// exactly one tag, length and contents.
int checkStoredAreBinary(VyrGlobal& world, int pdu, const void* value);

} // namespace vyr
