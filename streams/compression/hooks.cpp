// A world's compression hooks, which the memory manager calls for compressed encodings.
#include "streams/compression/zlib.hpp"
#include "vyr/messages.h"

using namespace vyr;

namespace {

using Hooks = decltype(VyrWorldBlock::compressHooks);

// Runs the action on the hooks in the world's block and returns 0. Without a world or a block the
// action does not run and the caller gets VYR_RC_BAD_ARGUMENT, so the functions below need no
// check of their own for either.
template <class Action>
int withHooks(VyrGlobal* world, Action&& action)
{
    if (!world || !world->block) return VYR_RC_BAD_ARGUMENT;
    action(world->block->compressHooks);
    return 0;
}

} // namespace

// Drops the result of withHooks, so a world without a block stays without hooks and the caller is
// not told. An estimator set earlier is kept.
void vyrLinkZlib(VyrGlobal* world)
{
    withHooks(world, [](Hooks& hooks) {
        hooks.compress = zlibCompress;
        hooks.decompress = zlibExpand;
        hooks.information = 0;
    });
}

int vyrSetCompressDecompressFunctions(VyrGlobal* world, VyrCompressHook compress, VyrCompressHook decompress)
{
    // Replaces both hooks, also by NULL; information and estimator stay.
    return withHooks(world, [=](Hooks& hooks) {
        hooks.compress = compress;
        hooks.decompress = decompress;
    });
}

int vyrGetCompressDecompressFunctions(VyrGlobal* world, VyrCompressHook* compress, VyrCompressHook* decompress)
{
    return withHooks(world, [=](const Hooks& hooks) {
        // Either address may be NULL when only the other hook is wanted.
        if (compress) *compress = hooks.compress;
        if (decompress) *decompress = hooks.decompress;
    });
}

int vyrSetCompressDecompressInfo(VyrGlobal* world, std::uintptr_t information)
{
    return withHooks(world, [=](Hooks& hooks) { hooks.information = information; });
}

int vyrGetCompressDecompressInfo(VyrGlobal* world, std::uintptr_t* information)
{
    return withHooks(world, [=](const Hooks& hooks) {
        if (information) *information = hooks.information;
    });
}

int vyrSetCompSizeEstimator(VyrGlobal* world, VyrCompressEstimator estimator)
{
    // Kept under the general type VyrRoutine. The getter casts it back to VyrCompressEstimator,
    // which yields the original pointer; it must not be called through the general type.
    return withHooks(world, [=](Hooks& hooks) { hooks.estimator = reinterpret_cast<VyrRoutine>(estimator); });
}

int vyrGetCompSizeEstimator(VyrGlobal* world, VyrCompressEstimator* estimator)
{
    return withHooks(world, [=](const Hooks& hooks) {
        if (estimator) *estimator = reinterpret_cast<VyrCompressEstimator>(hooks.estimator);
    });
}
