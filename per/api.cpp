// The functions of per.h: what generated code and hand-written routines may ask about PER. The coder itself has these facts in
// its plan.
#include <algorithm>
#include <bit>

#include "core/memory/manager.hpp"
#include "core/table/constraint_nodes.hpp"
#include "core/table/kind.hpp"
#include "core/table/string_types.hpp"
#include "per/extension_roots.hpp"
#include "platform/fault_trap.hpp"
#include "vyr/per.h"

using namespace vyr;

namespace {

template <class Number>
int getBounds(const VyrGlobal* world, std::uint16_t node, Number* lower, Number* upper, int width)
{
    const VyrControlTable* const table = per::tableOf(world);
    const auto bounds = table && table->constraints ? boundsIn<Number>(table->constraints[node], width) : Bounds<Number>{};
    if (lower) *lower = bounds.lower;
    if (upper) *upper = bounds.upper;
    return bounds.hasUpper ? VYR_BOUNDS_RANGE : bounds.hasLower ? VYR_BOUNDS_LOWER : VYR_BOUNDS_NONE;
}

void* reusableBuffer(VyrGlobal& world, std::uint32_t size)
{
    VyrWorldBlock& block = *world.block;
    if (size > block.perReuseSize || !block.perReuseHandle) {
        block.perReuseHandle = memory::allocHandle(world, size);
        block.perReuseSize = size;
    }
    return block.perReuseHandle;
}

} // namespace

int vyr_get_signed_bounds(VyrGlobal* world, std::uint16_t node, std::int64_t* lower, std::int64_t* upper, int width)
{
    return getBounds(world, node, lower, upper, width);
}

int vyr_get_unsigned_bounds(VyrGlobal* world, std::uint16_t node, std::uint64_t* lower, std::uint64_t* upper, int width)
{
    return getBounds(world, node, lower, upper, width);
}

int vyr_is_constructed(const VyrTypeEntry* type)
{
    if (!type) return 0;
    const KindInfo& kind = kindInfo(*type);
    return kind.isList() || kind.family == Family::structure || kind.family == Family::choice ||
           type->kind == VYR_KIND_ANY_VARYING || type->kind == VYR_KIND_ANY_UNBND || type->kind == VYR_KIND_OPEN_TYPE;
}

int vyr_is_kmc_string(std::uint32_t tag)
{
    using enum StringTag;
    constexpr StringTag knownMultiplier[] = {numericString, printableString, ia5String,
                                             visibleString, universalString, bmpString};
    return std::ranges::find(knownMultiplier, StringTag{tag}) != std::end(knownMultiplier);
}

std::uint32_t vyr_count_preamble_0(const unsigned char* map, std::uint32_t count)
{
    std::uint32_t zeros = count;
    for (std::uint32_t i = 0; i < count / 8; ++i) zeros -= static_cast<std::uint32_t>(std::popcount(map[i]));
    if (count % 8 != 0) zeros -= static_cast<std::uint32_t>(std::popcount(unsigned{map[count / 8]} >> (8 - count % 8)));
    return zeros;
}

std::uint32_t vyrEstimatedSizeOf(const VyrTypeEntry* type)
{
    if (!type) return 0;
    if (type->flags & VYR_TYPE_POINTER) return sizeof(void*);
    if (!(type->flags & VYR_TYPE_SIZE_BOUNDED)) return type->size;
    const auto bound = static_cast<std::uint32_t>(type->bound);
    switch (type->kind) {
        case VYR_KIND_BIT_STRING_INT:
            if (type->size == sizeof(std::uint64_t)) return type->size;
            [[fallthrough]];
        case VYR_KIND_BIT_STRING_PAD: return type->size >= 2 && type->size <= 4 ? type->size : bound / 8 + 1;
        case VYR_KIND_BIT_STRING_VARYING: return type->dataOffset + (bound + 7) / 8;
        case VYR_KIND_SET_OF_ARRAY:
        case VYR_KIND_SEQUENCE_OF_ARRAY:
        case VYR_KIND_OBJID_ARRAY: return type->dataOffset + type->count * bound;
        case VYR_KIND_OCTET_STRING_VARYING:
        case VYR_KIND_CHAR_STRING_VARYING: return type->dataOffset + bound;
        case VYR_KIND_CHAR_STRING_PAD:
        case VYR_KIND_CHAR_STRING_NLLTRM: return bound + 1;
        default: return type->size;
    }
}

void* dswapOut(VyrGlobal* world, void* current, void** handle, std::uint32_t size, std::uint8_t allocate, std::uint8_t isRoot)
{
    if (!world || !world->block || !handle) return nullptr;
    if (current) memory::endAccess(*world, current);
    if (allocate) {
        const VyrWorldBlock& block = *world->block;
        *handle = block.perBufferMode                     ? reusableBuffer(*world, size)
                  : block.state & VYR_STATE_VALUE_HANDLES ? memory::allocHandle(*world, size)
                                                          : memory::allocDecoded(*world, size, isRoot != 0);
        if (!isRoot && world->valueBase)
            store<void*>(static_cast<char*>(world->valueBase) + world->valueOffset, block.perBufferMode ? nullptr : *handle);
    }
    return *handle ? memory::lockHandle(*world, *handle) : nullptr;
}

void vyr_hdl_signal(int signal) { platform::endTrapped(signal); }
