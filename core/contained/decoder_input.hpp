// The input of a decoder. All decoders open and close it through these, so that a contained value can be decoded in between:
// the input around it is closed, remembered and opened again behind it.
#pragma once

#include <cstdint>

#include "vyr/world.h"

extern "C" {

// As the memory manager's slots of the same names. *length: of the input, then of its first block. Closing gives the octets
// left behind position, -1 when that is unknown; *handle is then the first of them.
VYR_API unsigned char* vyrOpenDecoderInput(VyrGlobal* world, void** handle, std::uint32_t* length);
VYR_API std::int32_t vyrCloseDecoderInput(VyrGlobal* world, void** handle, std::uint32_t position);

// Decodes the contents of a CONTAINING value whose encoded form has been read into the value at offset in the block. *handle,
// *size and *position are the decoder's input; the result is the block to go on in, or NULL when nothing changed. line and
// column are for texts.
VYR_API unsigned char* vyrDecodeContainedType(VyrGlobal* world, const VyrTypeEntry* type, void** handle, std::uint32_t* size,
                                              std::uint32_t* position, void* block, std::uint32_t offset, std::uint32_t line,
                                              std::uint32_t column);

// At the end of a decode that is not nested: drops the encoded forms that were kept for the constraint checker.
VYR_API void vyrCloseDecodeContaining(VyrGlobal* world);

} // extern "C"
