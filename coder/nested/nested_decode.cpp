#include "coder/nested/nested_decode.hpp"

#include "coder/nested/error_hook.hpp"
#include "coder/nested/snapshot.hpp"
#include "core/base/call_report.hpp"
#include "core/base/errors.hpp"
#include "core/call/call.hpp"
#include "core/call/deep_calls.hpp"
#include "core/messages/keep_message.hpp"
#include "core/notes/notes.hpp"
#include "core/world/program_settings.hpp"
#include "vyr/coding.h"
#include "vyr/flags.h"
#include "vyr/messages.h"

namespace vyr {
namespace {

bool isBer(std::uint32_t rules) { return rules == VYR_BER || rules == VYR_DER || rules == VYR_CER; }

// Runs the nested call: through the hook, or else by vyrDecode. The caller has prepared the world.
NestedResult run(VyrGlobal& world, int pdu, VyrBuf encoding, ErrorHook* hook)
{
    NestedResult result{};
    if (hook && hook->leavesNested) {
        world.nestedDecFlags &= ~std::uint32_t{DEBUGPDU};
        if (hook->tracesNested) world.nestedDecFlags |= DEBUGPDU;
        if (hook->tracesNested && hook->notify) hook->notify(&world, 0);
    }
    world.errorRoutine = failAroundNested;
    if (hook && !hook->leavesNested && hook->decodeNested) {
        result.code = hook->decodeNested(&world, &pdu, &encoding, &result.value);
    } else {
        world.errorHookObject = nullptr;
        result.code = vyrDecode(&world, &pdu, &encoding, &result.value);
    }
    result.consumed = world.bytesRead;
    result.paddingBits = world.block->paddingBits;
    return result;
}

} // namespace

NestedResult decodeNested(VyrGlobal& world, std::int32_t rules, int pdu, const VyrBuf& encoding, std::uint32_t flags)
{
    VyrWorldBlock& block = *world.block;
    ErrorHook* const hook = errorHookOf(world);
    const bool isTraced = hook && hook->tracesNested;
    Scopes& scopes = notesOf(world).scopes;
    const std::size_t openScopes = scopes.depth();
    NestedResult result{};
    const int refused = attempt([&] {
        const Snapshot around{world};
        const KeepSettings settings{world};
        const Restore nestedCall{block.nestedCall, 1};
        const Restore paddingBits{block.paddingBits};
        const Restore constructedDepth{block.constructedDepth};
        const Restore depth{block.seqSetDepth};
        const Restore savedDepth{block.seqSetSavedDepth, block.seqSetDepth};
        world.nestedDecFlags = flags;
        world.decFlags &= ~std::uint32_t{COMPRESS};
        if (rules != -1) world.encRules = static_cast<std::uint32_t>(rules);
        goDeeper(world, [&] { result = run(world, pdu, encoding, hook); });
    });
    if (refused) result.code = refused; // not rethrown: the caller must reopen its own input before it fails
    scopes.endTo(openScopes);

    if (!hook) return result;
    const KeepReport report{world};
    const KeepMessage message{world};
    if (isTraced && hook->leavesNested && hook->notify) hook->notify(&world, 1);
    if (result.code != 0 && hook->error) hook->error(&world, result.code, nullptr);
    return result;
}

int failAroundNested(VyrGlobal* world, int row, const void* detail) { return vyrDenError(world, row, detail); }

void failOrContinue(VyrGlobal& world, int code, std::int32_t nestedRules)
{
    for (std::uint32_t* const first : {&world.firstError, &world.perFirstError})
        if (*first == 0) *first = static_cast<std::uint32_t>(code);

    const bool isPrinting = (world.internalFlags & (VYR_IF_NO_POSITION | VYR_IF_PRINT_ERRORS)) == VYR_IF_PRINT_ERRORS;
    const bool isSerious = code == VYR_RC_SERIOUS_ERROR || isSevere(static_cast<Row>(world.block->lastMessage));
    const bool isAllBer = isBer(world.encRules) && (nestedRules == -1 || isBer(static_cast<std::uint32_t>(nestedRules)));
    if (!isPrinting || isSerious || !isAllBer) unwind(code);
    setMessageAside(world);
}

} // namespace vyr
