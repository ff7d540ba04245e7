// XER and CXER (X.693 8, 9): the entry points that the link functions install. Every value is an element:
//
//     <Person>                                    a PDU is named by its type,
//       <name>Ann &amp; Co<bel/></name>           a component or alternative by its identifier
//       <married><true/></married>                BOOLEAN and ENUMERATED values are empty elements
//       <marks><INTEGER>1</INTEGER></marks>       items are named by the list's identifier, or else by their type
//       <flags><true/><false/></flags>            bare items: BOOLEAN, ENUMERATED, CHOICE
//       <photo/>                                  no content
//     </Person>
//
// CXER is the same without head and white space, with absent DEFAULT values written and SET OF sorted.
//
// encode/encoder.hpp and decode/decoder.hpp tell how values are walked.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

int vyrXerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags);
int vyrXerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags);

} // namespace vyr
