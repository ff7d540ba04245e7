#include <optional>

#include "ber/ber.hpp"
#include "ber/encode/kinds.hpp"
#include "ber/encode/long_strings.hpp"
#include "ber/encode/stored.hpp"
#include "ber/encode/strings.hpp"
#include "ber/encode/traced.hpp"
#include "ber/encode/values.hpp"
#include "coder/check_constraints.hpp"
#include "coder/encode/contained.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager.hpp"
#include "vyr/flags.h"

namespace vyr {
namespace {

using namespace ber;

// What can be counted of a DER encoding is its length in BER, so nothing needs sorting or comparing.
bool countsDer(const VyrGlobal& world) { return world.encFlags & DETERMINE_ENC_LENGTH && world.encRules == VYR_DER; }

Rules rulesOf(const VyrGlobal& world, std::uint32_t flags)
{
    const bool isCounting = (flags & DETERMINE_ENC_LENGTH) != 0;
    const bool isCanonical = world.encRules == VYR_DER || world.encRules == VYR_CER;
    return {
        .isCer = world.encRules == VYR_CER,
        .isCanonical = isCanonical,
        .isSorting = isCanonical && !isCounting,
        .hasCanonicalTexts = isCanonical || world.internalFlags & VYR_IF_DER_COUNT,
        .isChecking = !(flags & NOCONSTRAIN),
        .isAutomatic = (flags & AUTOMATIC_ENCDEC) != 0,
        .isDeferring = (flags & DEFER) != 0,
    };
}

// Indefinite lengths are written forward, definite ones backward.
bool writesForward(const VyrGlobal& world, const VyrTypeEntry& type, std::uint32_t flags)
{
    if (world.encRules != VYR_BER) return world.encRules == VYR_CER;
    if (flags & (DEFINITE | INDEFINITE)) return (flags & INDEFINITE) != 0;
    return !(type.flags & VYR_TYPE_DEFINITE);
}

template <Order order>
std::uint64_t encode(VyrGlobal& world, Output& output, const VyrTypeEntry& type, const void* place, const Rules& rules,
                     BerTrace* trace)
{
    const Frame frame{world, type};
    Encoder<order> encoder{world, output, rules, trace};
    encoder.encode(type, static_cast<const std::uint8_t*>(place));
    return encoder.finish();
}

} // namespace

int vyrBerEncodePDU(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer, std::uint32_t flags)
{
    static constexpr CallKind kind{Registry::berEncoder, Direction::encode};
    Output output{buffer->value, buffer->length};
    const void* walked = nullptr;
    std::optional<BerTrace> trace;
    return runCall(
        *world, kind, flags,
        [&](Call& call) {
            const VyrTypeEntry& type = resolvePdu(*world, pdu);
            call.top.number = pdu;

            // Nested calls go by these flags and rules as well.
            if (!(world->controlTable->flags & (VYR_TABLE_AUTO_OPEN_TYPES | VYR_TABLE_CONSTRAINTS)))
                call.flags &= ~AUTOMATIC_ENCDEC;
            const Restore encFlags{world->encFlags, call.flags};
            const bool isDerCounted = countsDer(*world);
            const Restore encRules{world->encRules, isDerCounted ? std::uint32_t{VYR_BER} : world->encRules};
            if (isDerCounted) world->internalFlags |= VYR_IF_DER_COUNT;
            checkConstraints(call, pdu, value);

            const bool isForward = writesForward(*world, type, call.flags);
            output.begin(call, isForward);
            walked = value;
            const void* const place = memory::beginValueWalk(*world, value, static_cast<std::uint32_t>(placeSize(type)));
            if (call.flags & DEBUGPDU) trace.emplace(*world, isForward ? Order::forward : Order::backward);
            const Rules rules = rulesOf(*world, call.flags);
            const auto encodeValue = isForward ? encode<Order::forward> : encode<Order::backward>;
            const std::uint64_t length = encodeValue(*world, output, type, place, rules, trace ? &*trace : nullptr);
            if (trace) trace->printKept();
            buffer->length = static_cast<std::uint32_t>(length);
            if (!output.isCounted) buffer->value = static_cast<unsigned char*>(output.handle);
            memory::endValueWalk(*world, value);
        },
        [&](Call&) {
            buffer->length = 0;
            if (trace) trace->printKept(); // it shows how far the encoder came
            if (world->block->freeScopeStack) world->block->freeScopeStack(world);
            if (walked) memory::endValueWalk(*world, walked);
            output.discard(*world);
            dropContainedEncoding(*world);
        });
}

} // namespace vyr
