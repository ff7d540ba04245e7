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
        in.begin();
        Bit bits = 0;
        void* const value = wholeValue(type, bits);
        align(bits, Row::pduPaddingNotZero);
        in.stopAt(bits);

        // X.691 11.1.3: a value without bits comes as one octet.
        if (bits == 0 && (input.ahead() != 0 || input.tryRefill())) input.octet();
        world.block->paddingBits = static_cast<std::uint8_t>(bits == 0 ? 8 : roundUp(bits, 7) - bits);
        return value;
    }
};

void finished(DecodeCall& call)
{
    VyrGlobal& world = call.world;
    if (world.bytesRead == 0) world.bytesRead = 1;
    if (call.has(DEBUGPDU) && !call.isNested)
        Trace::total(world, 8 * std::max<std::uint64_t>(call.octetsRead, 1) - world.block->paddingBits);
}

// The PER decoder's errors don't go to the hook object.
[[gnu::noinline]] int decodeWithoutHook(VyrGlobal& world, int* pdu, VyrBuf* input, void** value, std::uint32_t flags)
{
    const Restore noHook{world.errorHookObject, nullptr};
    return vyrPerDecodePDU(&world, pdu, input, value, flags);
}

} // namespace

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
    const StoredInput stored{*world, decoder.input, *encoding, *length, flags};
    const Frame frame{*world, type};
    decoder.in.begin();
    const Bit end = 8 * Bit{*length};
    decoder.in.narrow(end);
    Bit bits = 0;
    *value = decoder.wholeValue(decoder.typeOf(type), bits);
    requireFilled(decoder, 0, bits, end);
    decoder.in.stopAt(bits);
    stored.close();
    return static_cast<int>(world->firstError);
}

} // namespace vyr
