// What vyrEncode and vyrDecode print around a call when the application asked for it (vyrSetDebugFlags).
//
//     const Restore encFlags{world.encFlags};
//     if (debugs(world)) printEncoderInput(world, pdu, value, flags);      may switch the trace on, in both flags
//     const int code = encode(&world, pdu, value, &output, flags);
//     if (debugs(world)) printEncoderOutput(world, code, output);
#pragma once

#include <cstdint>

#include "vyr/world_block.h"

namespace vyr {

inline bool debugs(const VyrGlobal& world) { return world.block->debugFlags != 0; }

void printEncoderInput(VyrGlobal& world, int pdu, const void* value, std::uint32_t& flags);
void printEncoderOutput(VyrGlobal& world, int code, const VyrBuf& encoding);
void printDecoderInput(VyrGlobal& world, const VyrBuf& encoding, std::uint32_t& flags);
void printDecoderOutput(VyrGlobal& world, int code, int pdu, const void* value);

// The printers are optional: vyrSetDebugFlags stores those that are linked in the world's block.
using ValueRoutine = int (*)(VyrGlobal* world, int pdu, const void* value);
using HexRoutine = void (*)(VyrGlobal* world, const unsigned char* octets, std::uint32_t length);
using XmlRoutine = void (*)(VyrGlobal* world, const void* octets, std::uint32_t length, unsigned char pretty);

} // namespace vyr
