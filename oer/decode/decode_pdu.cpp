/*
 * Decodes one top-level OER value for the C interface. vyrOerDecodePDU gives the PduDecoder type
 * to a DecodeCall, and decodeRoot finds the type of the PDU and reads its value, with a trace if
 * DEBUGPDU is set. A value that took no octets may be followed by a filler, which is consumed
 * last.
 */
#include "coder/decode/decode_call.hpp"
#include "core/call/frame.hpp"
#include "oer/decode/decoder.hpp"
#include "oer/oer.hpp"

namespace vyr {
namespace {

using namespace oer;

struct PduDecoder : Decoder
{
    explicit PduDecoder(DecodeCall& call) : Decoder{call.world, call.flags} {}

    [[gnu::always_inline]] void* decodeRoot(DecodeCall& call)
    {
        const VyrTypeEntry& entry = call.identified(call.pdu());
        const Type& type = typeOf(world, types, entry);
        const Frame frame{world, entry};
        void* const value = has(DEBUGPDU) ? readTraced(type, call.isNested) : readWhole(type);

        if (input.position() == 0) skipFiller();
        return value;
    }

    // Our encoder writes 00 for a value without octets. Others write nothing, so any other octet begins their next message.
    void skipFiller()
    {
        // The refill is tried only when nothing is ahead, and window()[0] is read only once an
        // octet is there. At the end of the input nothing is skipped.
        if ((input.ahead() != 0 || input.tryRefill()) && input.window()[0] == 0) input.skip(1);
    }

    [[gnu::cold]] void* readTraced(const Type& type, bool isNested)
    {
        const Restore level{world.traceLevel, isNested ? world.traceLevel : 0};
        Trace lines{world};
        // Declared after lines, so it is destroyed first, while the Trace that the pointer refers
        // to still exists.
        const Restore tracing{trace, &lines};
        return readWhole(type);
    }
};

} // namespace

int vyrOerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    static constexpr DecodeRules rules{.registry = Registry::oerDecoder, .finished = traceTotal};
    return DecodeCall{*world, rules, *pdu, *input, *value}.run<PduDecoder>(flags);
}

} // namespace vyr
