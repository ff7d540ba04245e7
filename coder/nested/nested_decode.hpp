// Decodes an encoding that lies in another one, inside the call that decodes the other.
//
// The nested call runs on the same world. Afterwards the world is as before it, but for the message.
#pragma once

#include <cstdint>

#include "vyr/world_block.h"

namespace vyr {

struct NestedResult
{
    int code;
    void* value;            // part of the value around it, as a handle
    std::uint32_t consumed; // octets; UINT32_MAX: unknown
    std::uint8_t paddingBits;
};

// rules: -1 for those of the world. flags: decoding flags of the nested call. The decoder's input around it must be closed.
NestedResult decodeNested(VyrGlobal& world, std::int32_t rules, int pdu, const VyrBuf& encoding, std::uint32_t flags);

// After a nested call that failed: ends the call around it too, unless that is a decoder that prints its messages and goes on
// after lesser errors. It fails in the end.
void failOrContinue(VyrGlobal& world, int code, std::int32_t nestedRules);

} // namespace vyr
