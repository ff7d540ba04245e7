#include "core/table/coder_plan.hpp"

#include <algorithm>
#include <cstdint>
#include <new>
#include <utility>

#include "core/base/errors.hpp"

namespace vyr {

PlanMaker::~PlanMaker() { freePlanBlocks(world, blocks_); }

void PlanMaker::addBlock(std::uint64_t size)
{
    void* const memory = size < PTRDIFF_MAX / 2 ? world.libAlloc(sizeof(PlanBlock) + static_cast<std::size_t>(size)) : nullptr;
    if (!memory) raise(world, Row::outOfMemory, size);
    blocks_ = new (memory) PlanBlock{blocks_, nullptr};
    free_ = reinterpret_cast<std::byte*>(blocks_ + 1);
    room_ = static_cast<std::size_t>(size);
}

void* PlanMaker::allocate(std::uint64_t size)
{
    constexpr std::uint64_t smallestBlock = 4000;
    const std::uint64_t taken = (size + alignof(PlanBlock) - 1) / alignof(PlanBlock) * alignof(PlanBlock);
    if (!blocks_ || taken > room_) addBlock(std::max(taken, smallestBlock));
    room_ -= static_cast<std::size_t>(taken);
    return std::exchange(free_, free_ + taken);
}

const void* PlanMaker::keep(PlanSlot slot, const void* result)
{
    if (!blocks_) addBlock(0);
    blocks_->result = result;
    PlanBlock* earlier = nullptr;
    if (!plan.slots[static_cast<std::size_t>(slot)].compare_exchange_strong(earlier, blocks_)) return earlier->result;
    blocks_ = nullptr;
    return result;
}

void freePlanBlocks(const VyrGlobal& world, PlanBlock* first)
{
    while (first) world.libFree(std::exchange(first, first->next));
}

const void* makeCoderPlan(VyrGlobal& world, PlanSlot slot, const void* (*make)(PlanMaker&))
{
    PlanMaker maker{world};
    return maker.keep(slot, make(maker));
}

} // namespace vyr
