// Decodes a contained encoding (of an open type, or a CONTAINING string) from inside the decode call of the outer value.
//
// The nested call runs on the same world. Afterwards the world is restored, except for its error message.
#pragma once

#include <cstdint>

#include "vyr/world_block.h"

namespace vyr {

struct NestedResult
{
    int code;
    void* value;            // a handle; becomes part of the outer value
    std::uint32_t consumed; // octets; UINT32_MAX: unknown
    std::uint8_t paddingBits;
};

// rules: -1 for those of the world. flags: decoding flags of the nested call. The outer decoder's input must be closed.
NestedResult decodeNested(VyrGlobal& world, std::int32_t rules, int pdu, const VyrBuf& encoding, std::uint32_t flags);

// VyrGlobal.errorRoutine between the outer call and the nested one, where the program's own routine may run
// (ErrorHook::decodeNested). Of the calls made there, vyrDecode is the nested one; all others are those of a callback.
int failAroundNested(VyrGlobal* world, int row, const void* detail);

// Call after a nested call has failed. Ends the outer call too, unless that is a BER decode that prints its messages and
// continues after minor errors; such a decode fails at its end.
void failOrContinue(VyrGlobal& world, int code, std::int32_t nestedRules);

} // namespace vyr
