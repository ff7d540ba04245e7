// The input of a decoder. All decoders open and close it through vyrOpenDecoderInput and vyrCloseDecoderInput, so that a
// contained value can be decoded in between: see vyrDecodeContainedType.
#pragma once

#include <cstdint>

#include "vyr/open_types.h"

namespace vyr {

// The block behind the current one, which has *size octets; both change. nullptr when there is none. Octets that go into
// a marked object meanwhile (VYR_IF_CAPTURE) are handed over first.
const std::uint8_t* nextDecoderInput(VyrGlobal& world, void** handle, std::uint32_t* size);

} // namespace vyr
