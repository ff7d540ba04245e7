#include "vyr/coding.h"

#include <cstdint>

#include "coder/trace/debug.hpp"
#include "core/base/errors.hpp"
#include "core/base/undo.hpp"
#include "core/world/settings.hpp"

namespace vyr {
namespace {

// For messages, by VyrEncodingRules.
constexpr const char* rulesNames[] = {"BER", "PER", "PER", "DER", "ECN", "XER", "CXER", "CER", "EXER", "OER"};

// DER, CER and CXER share the coder of other rules, so that being there says nothing of them.
bool sharedCoderServes(const VyrGlobal& world, std::uint32_t rules)
{
    switch (rules) {
        case VYR_DER: return (world.internalFlags & VYR_IF_DER_LINKED) != 0;
        case VYR_CER: return (world.internalFlags & VYR_IF_CER_LINKED) != 0;
        case VYR_CXER: return isSet(*world.block, RulesBit::cxer);
        default: return true;
    }
}

// Makes the world ready for a call and finds the entry that serves its encoding rules. 0, or the code of what is missing.
template <class Entry>
int begin(VyrGlobal& world, char letter, Entry CoderEntries::*direction, Entry& entry)
{
    const std::uint32_t rules = world.encRules;
    if (rules > VYR_OER || rules == VYR_ECN) return refuse(world, letter, Row::unknownRules);
    if (!world.block) return refuse(world, letter, Row::noControlTable);
    entry = coderEntries(*world.block, rules).*direction;
    if (!entry || !sharedCoderServes(world, rules)) return refuse(world, letter, Row::rulesNotLinked, rulesNames[rules]);
    if (!world.controlTable) return refuse(world, letter, Row::noControlTable);

    world.block->paddingBits = 0;
    world.errMsg[0] = '\0';
    world.msgBuf = world.errMsg;
    return 0;
}

} // namespace
} // namespace vyr

using namespace vyr;

int vyrEncode(VyrGlobal* world, int pdu, const void* value, VyrBuf* output)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!value || !output) return refuse(*world, 'E', Row::nullArgument);
    VyrEncodeEntry encode = nullptr;
    if (const int code = begin(*world, 'E', &CoderEntries::encode, encode)) return code;

    const Restore encFlags{world->encFlags};
    std::uint32_t flags = world->encFlags & ~BUFFER_PROVIDED;
    if (output->value) flags |= BUFFER_PROVIDED;

    if (debugs(*world)) printEncoderInput(*world, pdu, value, flags);
    const int code = encode(world, pdu, value, output, flags);
    if (debugs(*world)) printEncoderOutput(*world, code, *output);
    if (code != 0) output->length = 0;
    return code;
}

int vyrDecode(VyrGlobal* world, int* pdu, VyrBuf* input, void** value)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    const bool nested = world->block && world->block->nestedCall;
    if (!pdu || !input || !value || (!input->value && !nested)) return refuse(*world, 'D', Row::nullArgument);

    // The value begins at the first multiple of 8 in the caller's area.
    const bool inArea = !nested && *value;
    const std::uint32_t skipped = inArea ? -reinterpret_cast<std::uintptr_t>(*value) % 8 : 0;
    if (inArea && world->decLength <= skipped) return refuse(*world, 'D', Row::outputBufferTooSmall, world->decLength);

    VyrDecodeEntry decode = nullptr;
    if (const int code = begin(*world, 'D', &CoderEntries::decode, decode)) return code;

    const Restore decFlags{world->decFlags};
    std::uint32_t flags = nested ? world->nestedDecFlags : world->decFlags & ~BUFFER_PROVIDED;
    if (inArea) {
        *value = static_cast<unsigned char*>(*value) + skipped;
        world->decLength -= skipped;
        flags |= BUFFER_PROVIDED;
    }
    if (world->encRules == VYR_DER) flags &= ~VYR_RELAXED;

    if (debugs(*world) && !nested) printDecoderInput(*world, *input, flags);
    const int code = decode(world, pdu, input, value, flags);
    if (code != 0 && !(flags & BUFFER_PROVIDED)) *value = nullptr;
    if (debugs(*world) && !nested) printDecoderOutput(*world, code, *pdu, *value);
    return code;
}

std::uint32_t vyrGetBytesReadByDecoder(VyrGlobal* world) { return world ? world->bytesRead : ~std::uint32_t{0}; }

std::uint32_t vyrDetermineNumberOfPadBits(VyrGlobal* world)
{
    return world && world->block ? world->block->paddingBits : ~std::uint32_t{0};
}

std::uint32_t vyrCallerIsDecoder(VyrGlobal* world) { return world ? world->callerIsDecoder : ~std::uint32_t{0}; }
