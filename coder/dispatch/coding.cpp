#include "vyr/coding.h"

#include <cstdint>
#include <utility>

#include "coder/nested/nested_decode.hpp"
#include "coder/trace/debug.hpp"
#include "core/base/call_report.hpp"
#include "core/base/errors.hpp"
#include "core/base/saved.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/messages/keep_message.hpp"
#include "core/world/program_settings.hpp"
#include "core/world/settings.hpp"
#include "vyr/memory.h"

namespace vyr {
namespace {

// For messages, by VyrEncodingRules.
constexpr const char* rulesNames[] = {"BER", "PER", "PER", "DER", "ECN", "XER", "CXER", "CER", "EXER", "OER"};

// The entries for the world's encoding rules. DER, CER and CXER share the coder of other rules, and are linked separately.
[[gnu::always_inline]] inline CoderEntries linkedEntries(const VyrGlobal& world)
{
    if (!world.block) return {};
    const auto entriesIf = [&](bool isLinked, VyrEncodingRules rules) {
        return isLinked ? coderEntries(*world.block, rules) : CoderEntries{};
    };
    switch (world.encRules) {
        case VYR_BER: return entriesIf(true, VYR_BER);
        case VYR_DER: return entriesIf(world.internalFlags & VYR_IF_DER_LINKED, VYR_DER);
        case VYR_CER: return entriesIf(world.internalFlags & VYR_IF_CER_LINKED, VYR_CER);
        case VYR_PER_ALIGNED:
        case VYR_PER_UNALIGNED: return entriesIf(true, VYR_PER_ALIGNED);
        case VYR_XER: return entriesIf(true, VYR_XER);
        case VYR_CXER: return entriesIf(isSet(*world.block, RulesBit::cxer), VYR_CXER);
        case VYR_EXER: return entriesIf(true, VYR_EXER);
        case VYR_OER: return entriesIf(true, VYR_OER);
        default: return {};
    }
}

// For a world that lacks the coder's entry or a control table.
[[gnu::cold, gnu::noinline]] int refuseWorld(VyrGlobal& world, Letter letter, bool hasEntry)
{
    if (letter == Letter::decoder) world.bytesRead = 0;
    const std::uint32_t rules = world.encRules;
    if (rules > VYR_OER || rules == VYR_ECN) return refuse(world, letter, Row::unknownRules);
    if (world.block && !hasEntry) return refuse(world, letter, Row::rulesNotLinked, rulesNames[rules]);
    return refuse(world, letter, Row::noControlTable);
}

// Out of line, because refuse takes the address of its detail, which would cost the callers a larger stack frame.
[[gnu::cold, gnu::noinline]] int refuseArgument(VyrGlobal& world, Letter letter)
{
    if (letter == Letter::decoder) world.bytesRead = 0;
    return refuse(world, letter, Row::nullArgument);
}

void forgetLastCall(VyrGlobal& world)
{
    world.block->paddingBits = 0;
    world.errMsg[0] = '\0';
    world.msgBuf = world.errMsg;
}

// Debug output reads the application's memory and calls its print routine. So it is a call, which traps faults when the coder
// does; calls that the routine makes change neither the coder's report nor its files.
template <class Print>
int printInCall(VyrGlobal& world, std::uint32_t flags, Print print)
{
    const auto work = [&](Call&) {
        const KeepReport report{world};
        const KeepMessage message{world};
        print();
    };
    return runCall(world, {Registry::printer, Direction::service}, flags, work, [](Call&) {});
}

// Prints what a coder returned with code. When that fails, the caller gets no result, so release frees it.
template <class Print, class Release>
int printResult(VyrGlobal& world, std::uint32_t flags, int code, Print print, Release release)
{
    const bool isOurs = code == 0 && !(flags & BUFFER_PROVIDED);
    int fault;
    try {
        fault = printInCall(world, flags, print);
    } catch (...) {
        if (isOurs) release();
        throw;
    }
    if (fault && isOurs) release();
    return code ? code : fault;
}

// These two stand in for the coder's entry while debug flags are set.
[[gnu::cold]] int encodeDebugged(VyrGlobal* world, int pdu, const void* value, VyrBuf* output, std::uint32_t flags)
{
    const VyrEncodeEntry encode = linkedEntries(*world).encode;
    const KeepSettings settings{*world};
    const Restore encFlags{world->encFlags};
    if (const int fault = printInCall(*world, flags, [&] { printEncoderInput(*world, pdu, value, flags); })) return fault;
    const int code = encode(world, pdu, value, output, flags);
    if (!debugs(*world)) return code;
    return printResult(
        *world, flags, code, [&] { printEncoderOutput(*world, code, *output); },
        [&] { vyrFreeBuf(world, std::exchange(*output, {}).value); });
}

[[gnu::cold]] int decodeDebugged(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    const VyrDecodeEntry decode = linkedEntries(*world).decode;
    const KeepSettings settings{*world};
    const Restore decFlags{world->decFlags};
    if (const int fault = printInCall(*world, flags, [&] { printDecoderInput(*world, *input, flags); })) return fault;
    const int code = decode(world, pdu, input, value, flags);
    if (code != 0 && !(flags & BUFFER_PROVIDED)) *value = nullptr;
    if (!debugs(*world)) return code;
    return printResult(
        *world, flags, code, [&] { printDecoderOutput(*world, code, *pdu, *value); },
        [&] { vyrFreePDU(world, *pdu, std::exchange(*value, nullptr)); });
}

[[gnu::always_inline]] inline int runDecoder(VyrDecodeEntry decode, VyrGlobal& world, int* pdu, VyrBuf* input, void** value,
                                             std::uint32_t flags)
{
    if (flags & VYR_RELAXED && world.encRules == VYR_DER) [[unlikely]]
        flags &= ~VYR_RELAXED;
    forgetLastCall(world);

    const std::uint32_t decFlags = world.decFlags;
    const int code = decode(&world, pdu, input, value, flags);
    world.decFlags = decFlags;
    if (code != 0 && !(flags & BUFFER_PROVIDED)) *value = nullptr;
    return code;
}

// For a contained value, with the flags of the enclosing call.
[[gnu::noinline]] int decodeNested(VyrGlobal& world, int* pdu, VyrBuf* input, void** value)
{
    const VyrDecodeEntry decode = linkedEntries(world).decode;
    if (!decode || !world.controlTable) return refuseWorld(world, Letter::decoder, decode != nullptr);
    const Saved errorRoutine{world.errorRoutine};
    world.errorRoutine = nullptr; // else it would pass for a call of a callback
    return runDecoder(decode, world, pdu, input, value, world.nestedDecFlags);
}

// The value begins at the first multiple of 8 in the caller's area. A pointer that is left over from the last decode names no
// area, and the length that this one reported is none's size.
[[gnu::noinline]] int decodeIntoArea(VyrGlobal& world, int* pdu, VyrBuf* input, void** value)
{
    const auto skipped = static_cast<std::uint32_t>(-reinterpret_cast<std::uintptr_t>(*value) % 8);
    const std::uint32_t size = world.decLength == world.reportedLength ? 0 : world.decLength;
    if (size <= skipped) {
        world.bytesRead = 0;
        return refuse(world, Letter::decoder, Row::outputBufferTooSmall, size);
    }
    const VyrDecodeEntry decode = linkedEntries(world).decode;
    if (!decode || !world.controlTable) return refuseWorld(world, Letter::decoder, decode != nullptr);

    *value = static_cast<unsigned char*>(*value) + skipped;
    world.decLength -= skipped;
    const int code =
        runDecoder(debugs(world) ? decodeDebugged : decode, world, pdu, input, value, world.decFlags | BUFFER_PROVIDED);
    world.reportedLength = 0; // the next value may go into the same area
    return code;
}

} // namespace
} // namespace vyr

using namespace vyr;

int vyrEncode(VyrGlobal* world, int pdu, const void* value, VyrBuf* output)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!value || !output) return refuseArgument(*world, Letter::encoder);
    VyrEncodeEntry encode = linkedEntries(*world).encode;
    if (!encode || !world->controlTable) return refuseWorld(*world, Letter::encoder, encode != nullptr);
    if (debugs(*world) && !world->block->nestedCall) encode = encodeDebugged;
    forgetLastCall(*world);

    const std::uint32_t flags = world->encFlags;
    const int code = encode(world, pdu, value, output, output->value ? flags | BUFFER_PROVIDED : flags & ~BUFFER_PROVIDED);
    world->encFlags = flags;
    if (code != 0) output->length = 0;
    return code;
}

int vyrDecode(VyrGlobal* world, int* pdu, VyrBuf* input, void** value)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!pdu || !input || !value) return refuseArgument(*world, Letter::decoder);
    if (world->block && world->block->nestedCall && world->errorRoutine == failAroundNested) [[unlikely]]
        return decodeNested(*world, pdu, input, value);
    if (!input->value) return refuseArgument(*world, Letter::decoder);
    if (*value) [[unlikely]]
        return decodeIntoArea(*world, pdu, input, value);

    const VyrDecodeEntry decode = linkedEntries(*world).decode;
    if (!decode || !world->controlTable) return refuseWorld(*world, Letter::decoder, decode != nullptr);
    return runDecoder(debugs(*world) ? decodeDebugged : decode, *world, pdu, input, value, world->decFlags & ~BUFFER_PROVIDED);
}

std::uint32_t vyrGetBytesReadByDecoder(VyrGlobal* world) { return world ? world->bytesRead : ~std::uint32_t{0}; }

std::uint32_t vyrDetermineNumberOfPadBits(VyrGlobal* world)
{
    return world && world->block ? world->block->paddingBits : ~std::uint32_t{0};
}

std::uint32_t vyrCallerIsDecoder(VyrGlobal* world) { return world ? world->callerIsDecoder : ~std::uint32_t{0}; }
