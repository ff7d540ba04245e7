// E-XER (X.693 10, 18 to 39): the entry points that the link functions install. Encoding instructions change the elements of
// XER:
//
//     <s:order xmlns:s="urn:shop" id="7">         NAMESPACE; a component with ATTRIBUTE
//       <codes>1 2 3</codes>                      LIST: no elements for the items
//       <paid>true</paid>                         TEXT: no element for the value
//       <note xsi:nil="true"/>                    USE-NIL
//       <card>4711</card>                         an alternative, whose CHOICE is UNTAGGED
//     </s:order>
//
// type_info.hpp gives the instructions of a type; encode/encoder.hpp and decode/decoder.hpp tell how values are walked.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

int vyrExerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags);
int vyrExerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags);

} // namespace vyr
