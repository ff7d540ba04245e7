// The entry point of the PER encoder.
#include "coder/encode/encode_call.hpp"
#include "per/encode/encoder.hpp"
#include "per/per.hpp"

namespace vyr {
namespace {

using namespace per;

// The error routine of a traced call: the last line shows the value that failed, unless printing itself may be at fault.
int traceFailure(VyrGlobal* world, int row, const void* detail)
{
    if (!forbidsPrinting(codeOf(static_cast<Row>(row)))) Trace::failure(*world);
    return vyrDenError(world, row, detail);
}

Bit writeTraced(Encoder& encoder, const Type& type, const std::uint8_t* place)
{
    VyrGlobal& world = encoder.world;
    const Restore errorRoutine{world.errorRoutine, traceFailure};
    const Restore level{world.traceLevel, world.block->nestedCall ? world.traceLevel : 0};
    return encoder.write(type, 0, place);
}

[[gnu::always_inline]] inline std::uint64_t encodeRoot(EncodeCall& call)
{
    Encoder encoder{call.world, call.flags, call.blocks};
    const Type& type = encoder.typeOf(*call.type);
    const Bit bits = encoder.trace ? writeTraced(encoder, type, call.place) : encoder.write(type, 0, call.place);

    // X.691 11.1.3: an encoding has one octet at least. For contained values that is up to the string that holds them.
    const Bit end = bits == 0 && !call.isNested ? encoder.out.put(0, 0, 8) : roundUp(bits, 7);
    const std::uint64_t length = encoder.out.finish(end);
    call.world.block->paddingBits = static_cast<std::uint8_t>(end - bits);
    if (encoder.trace && !call.isNested) traceTotal(call.world, bits);
    return length;
}

} // namespace

int vyrPerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags)
{
    static constexpr EncodeRules rules{Registry::perCoder};
    return EncodeCall{*world, rules, pdu, value, *buffer}.run(
        flags, [](EncodeCall & call) __attribute__((always_inline)) { return encodeRoot(call); });
}

} // namespace vyr
