/*
 * Encodes one top-level value into the caller's buffer. The entry point gives EncodeCall a
 * callback that picks the plain or, under DEBUGPDU, the traced route. Both meet in one function,
 * which sets up an encoder on the call's output blocks, writes the value by its type and returns
 * the finished length.
 */
#include "coder/encode/encode_call.hpp"
#include "core/base/undo.hpp"
#include "oer/encode/encoder.hpp"
#include "oer/oer.hpp"

namespace vyr {
namespace {

using namespace oer;

[[gnu::always_inline]] inline std::uint64_t encode(EncodeCall& call, Trace* trace)
{
    VyrGlobal& world = call.world;
    InnerLengths lengths{world};
    Encoder encoder{world, call.blocks, typesOf(world), lengths};
    encoder.trace = trace;
    if (trace) encoder.hasFastPaths = false;
    encoder.write(typeOf(world, encoder.types, *call.type), call.place);
    if (encoder.out.written() == 0) encoder.out.put(std::uint8_t{0}); // an encoding is never empty
    return encoder.out.finish();
}

[[gnu::cold]] std::uint64_t encodeTraced(EncodeCall& call)
{
    VyrGlobal& world = call.world;
    // A nested call keeps the current trace level, an outermost one starts at 0.
    const Restore level{world.traceLevel, call.isNested ? world.traceLevel : 0};
    // A hook that is already installed takes precedence over that of the trace.
    const Restore hook{world.block->errorHook, world.block->errorHook ? world.block->errorHook : Trace::failure};
    Trace trace{world};
    const std::uint64_t length = encode(call, &trace);
    if (!call.isNested) traceTotal(world, length);
    return length;
}

} // namespace

int vyrOerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags)
{
    static constexpr EncodeRules rules{Registry::oerEncoder};
    return EncodeCall{*world, rules, pdu, value, *buffer}.run(
        flags, [](EncodeCall& call) { return call.has(DEBUGPDU) ? encodeTraced(call) : encode(call, nullptr); });
}

} // namespace vyr
