// Budgets for the memory and work of one decode that the octets received so far don't pay for. Contained values and open types
// draw on the budgets of the outermost call, so nesting doesn't multiply them.
//
//     if (mayAllocateAhead(world, count * stride)) ...    the array at once; else it grows with its elements
//     spendWithoutInput(world, count, 1);                 for characters that took no bits
//     spendOnEmptyElements(world, list, count);           for such elements
//     holdWorkingMemory(world, octets);                   for what will move into the value
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/base/errors.hpp"
#include "vyr/world_block.h"

namespace vyr {

struct TypePlan;

inline constexpr std::uint32_t noMemoryLimit = UINT32_MAX;

// memoryLimit: of the value, from RESTRAIN or the size of the caller's area.
inline void resetBudgets(VyrGlobal& world, std::uint32_t inputOctets, std::uint32_t memoryLimit)
{
    const std::uint64_t ahead = 64 * 1024 + 32 * std::uint64_t{inputOctets};
    world.block->budgets = {.ahead = static_cast<std::uint32_t>(std::min<std::uint64_t>(ahead, INT32_MAX)),
                            .spentWithoutInput = 0,
                            .working = 0,
                            .memoryLimit = memoryLimit,
                            .xmlRead = inputOctets,
                            .xmlCharged = 0};
}

// Whether memory may be allocated from a claimed count, before the elements have been read.
inline bool mayAllocateAhead(VyrGlobal& world, std::uint64_t octets)
{
    std::uint32_t& left = world.block->budgets.ahead;
    if (octets > left) return false;
    left -= static_cast<std::uint32_t>(octets);
    return true;
}

// PER and OER let a count stand for any number of values without bits. A call gets 2^20 of them, fewer when they take more than
// 16 octets of memory each; then Row::sizeOfString.
inline void spendWithoutInput(VyrGlobal& world, std::uint64_t count, std::uint64_t octetsEach)
{
    constexpr std::uint32_t budget = 1 << 20;
    std::uint32_t& spent = world.block->budgets.spentWithoutInput;
    const std::uint64_t weight = std::clamp<std::uint64_t>(octetsEach / 16, 1, budget + 1);
    if (count > budget || count * weight > budget - spent) raise(world, Row::sizeOfString, count);
    spent += static_cast<std::uint32_t>(count * weight);
}

// list: the type of the elements' SET OF or SEQUENCE OF. Components of the elements count, too.
void spendOnEmptyElements(VyrGlobal& world, const TypePlan& list, std::uint64_t count);

[[noreturn]] inline void raiseMemoryLimit(VyrGlobal& world)
{
    raise(world, Row::outputBufferTooSmall, world.block->budgets.memoryLimit);
}

// The most octets of one value that a decoder collects from several blocks or segments, so that a stream can't fill the heap
// before the value is refused. Contents can be longer than what is stored of them: UTF-8 held as wide characters, a REAL's
// text.
inline std::uint64_t mostCollected(const VyrGlobal& world)
{
    constexpr std::uint64_t allowance = 64 * 1024;
    const std::uint32_t limit = world.block->budgets.memoryLimit;
    return limit == noMemoryLimit ? UINT64_MAX : 2 * std::uint64_t{limit} + allowance;
}

// Counts working memory that will become part of the value against the value's limit. Raises Row::outputBufferTooSmall.
inline void holdWorkingMemory(VyrGlobal& world, std::uint64_t octets)
{
    auto& budgets = world.block->budgets;
    if (budgets.memoryLimit == noMemoryLimit) return;
    if (octets > budgets.memoryLimit - budgets.working) raiseMemoryLimit(world);
    budgets.working += static_cast<std::uint32_t>(octets);
}
inline void releaseWorkingMemory(VyrGlobal& world, std::uint64_t octets)
{
    std::uint32_t& working = world.block->budgets.working;
    working -= static_cast<std::uint32_t>(std::min<std::uint64_t>(octets, working));
}

} // namespace vyr
