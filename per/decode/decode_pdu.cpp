// The entry points of the PER decoder.
#include "coder/contents_type.hpp"
#include "coder/decode/decode_call.hpp"
#include "core/call/frame.hpp"
#include "per/decode/open_type_fields.hpp"
#include "per/per.hpp"

namespace vyr {
namespace {

using namespace per;

struct PduDecoder : Decoder
{
    explicit PduDecoder(DecodeCall& call) : Decoder{call.world, call.flags} {}

    [[gnu::always_inline]] void* decodeRoot(DecodeCall& call)
    {
        const Type& type = typeOf(call.identified(call.pdu()));
        const Frame frame{world, *type.entry};
        bits.begin();
        Bit bit = 0;
        void* const value = wholeValue(type, bit);
        // The padding belongs to the PDU, so it is checked while its octet is still in view,
        // before stopAt moves the input past it.
        align(bit, Row::pduPaddingNotZero);
        bits.stopAt(bit);

        // X.691 11.1.3: a value without bits comes as one octet.
        if (bit == 0 && (input.ahead() != 0 || input.tryRefill())) input.octet();
        // In the unaligned variant, a value that ends at bit 13 leaves 3 bits of padding. One
        // without bits leaves all 8 of its single octet.
        world.block->paddingBits = static_cast<std::uint8_t>(bit == 0 ? 8 : roundUp(bit, 7) - bit);
        return value;
    }
};

void finished(DecodeCall& call)
{
    VyrGlobal& world = call.world;
    // A value without bits counts as one octet. In the total below, its 8 padding bits then bring
    // 8 * 1 down to 0.
    if (world.bytesRead == 0) world.bytesRead = 1;
    if (call.has(DEBUGPDU) && !call.isNested)
        traceTotal(world, 8 * std::max<std::uint64_t>(call.octetsRead, 1) - world.block->paddingBits);
}

// The PER decoder's errors don't go to the hook object.
[[gnu::noinline]] int decodeWithoutHook(VyrGlobal& world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    // With the hook object cleared, the call below passes the test that led here. Otherwise the
    // two functions would call each other without end.
    const Restore noHook{world.errorHookObject, nullptr};
    return vyrPerDecodePDU(&world, pdu, input, value, flags);
}

} // namespace

void per::Decoder::fail(Bit bit, Row row, Detail detail)
{
    // The input must be moved first, because raise doesn't return.
    bits.failAt(bit);
    raise(world, row, detail);
}

int vyrPerDecodePDU(VyrGlobal* world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    static constexpr DecodeRules rules{.registry = Registry::perCoder, .finished = finished};
    if (world->errorHookObject) [[unlikely]]
        return decodeWithoutHook(*world, pdu, input, value, flags);
    return DecodeCall{*world, rules, *pdu, *input, *value}.run<PduDecoder>(flags);
}

int vyrPerDecodeOpenTypeValue(VyrGlobal* world, int* pdu, void** encoding, std::uint32_t* length, void** value, std::uint32_t*,
                              const VyrControlTable*, std::uint32_t flags)
{
    *pdu = pduToDecode(*world, *pdu);
    const VyrTypeEntry& type = contentsType(*world, *pdu);
    Decoder decoder{*world, flags};
    // Must come before bits.begin, which looks at the input's window to set up the first view.
    const StoredInput stored{*world, decoder.input, *encoding, *length, flags};
    const Frame frame{*world, type};
    decoder.bits.begin();
    const Bit end = 8 * Bit{*length};
    // Reading past the stored length then raises misencodedValue instead of asking the input for
    // another block.
    decoder.bits.narrow(end);
    Bit bit = 0;
    *value = decoder.wholeValue(decoder.typeOf(type), bit);
    requireFilled(decoder, 0, bit, end);
    decoder.bits.stopAt(bit);
    stored.close();
    return static_cast<int>(world->firstError);
}

} // namespace vyr
