#include <optional>

#include "ber/ber.hpp"
#include "ber/encode/encoder.hpp"
#include "ber/trace/ber_trace.hpp"
#include "coder/encode/encode_call.hpp"
#include "core/base/undo.hpp"
#include "vyr/flags.h"

namespace vyr {
namespace {

// Indefinite lengths are written forward, definite ones backward.
bool writesForward(const VyrGlobal& world, const VyrTypeEntry& type, std::uint32_t flags)
{
    if (world.encRules != VYR_BER) return world.encRules == VYR_CER;
    if (flags & (DEFINITE | INDEFINITE)) return (flags & INDEFINITE) != 0;
    return !(type.flags & VYR_TYPE_DEFINITE);
}

template <Order order>
std::uint64_t encode(EncodeCall& call, BerTrace* trace)
{
    ber::encode::Encoder<order> encoder{call.world, call.flags, call.blocks, trace};
    encoder.write(encoder.typeOf(*call.type), call.place);
    return encoder.out.finish();
}

} // namespace

int vyrBerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags)
{
    // What can be counted of a DER encoding is its length in BER, so nothing needs sorting or comparing.
    const bool countsDer = flags & DETERMINE_ENC_LENGTH && world->encRules == VYR_DER;
    const Restore encRules{world->encRules, countsDer ? std::uint32_t{VYR_BER} : world->encRules};
    const Restore internalFlags{world->internalFlags, world->internalFlags | (countsDer ? VYR_IF_DER_COUNT : 0)};

    static constexpr EncodeRules rules{Registry::berEncoder, writesForward};
    std::optional<BerTrace> trace;
    const auto printTrace = [&] {
        if (trace) trace->printKept(); // after a failure it shows how far the encoder came
    };
    const auto write = [&](EncodeCall& call) {
        if (call.has(DEBUGPDU)) trace.emplace(*world, call.isForward ? Order::forward : Order::backward);
        const auto encodeValue = call.isForward ? encode<Order::forward> : encode<Order::backward>;
        const std::uint64_t length = encodeValue(call, trace ? &*trace : nullptr);
        printTrace();
        return length;
    };
    return EncodeCall{*world, rules, pdu, value, *buffer}.run(flags, write, printTrace);
}

} // namespace vyr
