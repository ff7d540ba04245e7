#include <optional>

#include "ber/ber.hpp"
#include "ber/encode/encoder.hpp"
#include "ber/trace/ber_trace.hpp"
#include "coder/encode/encode_call.hpp"
#include "core/base/undo.hpp"
#include "core/world/program_settings.hpp"
#include "vyr/flags.h"

namespace vyr {
namespace {

// Indefinite lengths are written forward, definite ones backward.
bool writesForward(const VyrGlobal& world, const VyrTypeEntry& type, std::uint32_t flags)
{
    if (world.internalFlags & VYR_IF_DER_COUNT) return false; // the flags are for contents that are to be BER
    if (world.encRules != VYR_BER) return world.encRules == VYR_CER;
    if (flags & (DEFINITE | INDEFINITE)) return (flags & INDEFINITE) != 0;
    return !(type.flags & VYR_TYPE_DEFINITE);
}

constexpr EncodeRules rules{Registry::berEncoder, writesForward};

template <Order order>
[[gnu::always_inline]] inline std::uint64_t encodeIn(EncodeCall& call, BerTrace* trace)
{
    ber::encode::Encoder<order> encoder{call.world, call.flags, call.blocks, trace};
    encoder.write(encoder.typeOf(*call.type), call.place);
    return encoder.out.finish();
}

[[gnu::always_inline]] inline std::uint64_t encodeRoot(EncodeCall& call, BerTrace* trace)
{
    return call.isForward ? encodeIn<Order::forward>(call, trace) : encodeIn<Order::backward>(call, trace);
}

[[gnu::cold, gnu::noinline]] int encodeTraced(VyrGlobal& world, int pdu, const void* value, VyrBuf& buffer, std::uint32_t flags)
{
    std::optional<BerTrace> trace;
    const auto printTrace = [&] {
        if (trace) trace->printKept(); // after a failure it shows how far the encoder came
    };
    const auto write = [&](EncodeCall& call) {
        const std::uint64_t length = encodeRoot(call, &trace.emplace(world, call.isForward ? Order::forward : Order::backward));
        printTrace();
        return length;
    };
    return EncodeCall{world, rules, pdu, value, buffer}.run(flags, write, printTrace);
}

// DER is counted by the rules of BER, which neither sort nor leave out DEFAULT values: the count may exceed the length of the
// DER encoding.
[[gnu::noinline]] int countDer(VyrGlobal& world, int pdu, const void* value, VyrBuf& buffer, std::uint32_t flags)
{
    const KeepSettings settings{world};
    const Restore encRules{world.encRules, VYR_BER};
    const Restore internalFlags{world.internalFlags, world.internalFlags | VYR_IF_DER_COUNT};
    return vyrBerEncodePDU(&world, pdu, value, &buffer, flags);
}

} // namespace

int vyrBerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags)
{
    if (flags & (DETERMINE_ENC_LENGTH | DEBUGPDU)) [[unlikely]] {
        if (flags & DETERMINE_ENC_LENGTH && world->encRules == VYR_DER) return countDer(*world, pdu, value, *buffer, flags);
        if (flags & DEBUGPDU) return encodeTraced(*world, pdu, value, *buffer, flags);
    }
    return EncodeCall{*world, rules, pdu, value, *buffer}.run(
        flags, [](EncodeCall & call) __attribute__((always_inline)) { return encodeRoot(call, nullptr); });
}

} // namespace vyr
