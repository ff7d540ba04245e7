/*
 * Records in a world what the program has linked or set up for it; a null world, or one without a
 * block, is left alone.
 */
#include "vyr/link.h"

#include <cstdint>

namespace {

VyrWorldBlock* blockOf(VyrGlobal* world) { return world ? world->block : nullptr; }

} // namespace

void vyrLinkDer(VyrGlobal* world)
{
    if (world) world->internalFlags |= VYR_IF_DER_LINKED;
}

void vyrLinkCer(VyrGlobal* world)
{
    if (world) world->internalFlags |= VYR_IF_CER_LINKED;
}

void* vyrPrivateSetMoreFlags(VyrGlobal* world, std::int32_t count, std::uint32_t* array)
{
    VyrWorldBlock* const block = blockOf(world);
    // An outside array is accepted only while the block still uses its own linkedRules. A later
    // call changes nothing and returns the block instead of the array.
    if (!block || block->linkedRulesPtr != &block->linkedRules) return block;
    block->linkedRulesCount = count;
    block->linkedRulesPtr = array;
    return array;
}

void vyrPrivateGetMoreFlags(VyrGlobal* world, std::int32_t* count, std::uint32_t** array)
{
    const VyrWorldBlock* const block = blockOf(world);
    if (count) *count = block ? block->linkedRulesCount : 0;
    if (array) *array = block ? block->linkedRulesPtr : nullptr;
}

VyrWorldBlock* vyrSetExtParms(VyrGlobal* world, const VyrExtParms* parms)
{
    VyrWorldBlock* const block = blockOf(world);
    // Only the pointer is kept, so the parameters must outlive their use by the world.
    if (block) block->extParms = parms;
    return block;
}

VyrWorldBlock* vyrSetPaddingBits(VyrGlobal* world, std::uint32_t bits)
{
    VyrWorldBlock* const block = blockOf(world);
    // Only the low eight bits are kept: 0x1FF becomes 0xFF.
    if (block) block->paddingBits = static_cast<std::uint8_t>(bits);
    return block;
}
