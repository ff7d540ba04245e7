// The coder of BER, DER and CER (X.690). The core reaches it through the pointers that vyrLinkBer stores.
//
// encode/ writes, decode/ reads. The two share nothing but the headers beside this one.
#pragma once

#include <cstdint>

#include "vyr/world_block.h"

namespace vyr {

int vyrBerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* output, std::uint32_t flags);
int vyrBerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags);

// Decodes the encoding that an open type was left with, inside the call that decoded the value around it. The first code of the
// call, 0 for none. *encoding and *length tell afterwards what follows the contents.
int vyrBerDecodeOpenTypeValue(VyrGlobal* world, int* pdu, void** encoding, std::uint32_t* length, void** value,
                              std::uint32_t* unused, const VyrControlTable* table, std::uint32_t flags);

} // namespace vyr
