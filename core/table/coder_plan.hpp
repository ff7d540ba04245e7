// A coder's own part of the plan: its facts of each type and component, and the routine that codes the type.
//
//     struct Type { Routine* write; const TypePlan* plan; const Component* components; unsigned bits; };
//
//     const Type* makeTypes(PlanMaker& maker)
//     {
//         const std::span<Type> types = maker.forTypes<Type>();
//         const std::span<Component> components = maker.forComponents<Component>();
//         for (const TypePlan& plan : maker.plan.types) types[plan.index] = ...;
//         return types.data();
//     }
//
//     const Type* types = coderPlan<makeTypes>(world, PlanSlot::oer);       once in each call
//
// It is made at the coder's first call, since programs link more rules than they use, and then serves the world's duplicates
// too. So it may depend on the table and on what the link functions installed, but on no setting and no flag.
#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <type_traits>

#include "core/table/plan.hpp"

namespace vyr {

// The blocks of one slot form a chain, whose head also holds the result.
struct alignas(8) PlanBlock
{
    PlanBlock* next;
    const void* result;
};

class PlanMaker
{
public:
    explicit PlanMaker(VyrGlobal& world) : world{world}, plan{planOf(world)}, table{*plan.table} {}
    ~PlanMaker();
    PlanMaker(const PlanMaker&) = delete;
    PlanMaker& operator=(const PlanMaker&) = delete;

    // Value-initialised, and alive as long as the plan. Raises Row::outOfMemory.
    template <class T>
    std::span<T> array(std::size_t count)
    {
        static_assert(std::is_trivially_destructible_v<T> && alignof(T) <= alignof(PlanBlock));
        T* const first = static_cast<T*>(allocate(std::uint64_t{count} * sizeof(T)));
        std::uninitialized_value_construct_n(first, count);
        return {first, count};
    }

    // One for each of Plan::types, and of Plan::components.
    template <class T>
    std::span<T> forTypes()
    {
        return array<T>(plan.types.size());
    }
    template <class T>
    std::span<T> forComponents()
    {
        return array<T>(plan.components.size());
    }

    // Hands the result to the plan. When another thread was quicker, its result is returned instead.
    const void* keep(PlanSlot slot, const void* result);

    VyrGlobal& world;
    const Plan& plan;
    const VyrControlTable& table;

private:
    void* allocate(std::uint64_t size);
    void addBlock(std::uint64_t size);

    PlanBlock* blocks_ = nullptr;
    std::byte* free_ = nullptr;
    std::size_t room_ = 0;
};

// Gives a chain of blocks back to the world's allocator.
void freePlanBlocks(const VyrGlobal& world, PlanBlock* first);

[[gnu::cold]] const void* makeCoderPlan(VyrGlobal& world, PlanSlot slot, const void* (*make)(PlanMaker&));

// make: takes a PlanMaker& and returns a pointer into its memory.
template <auto make>
auto coderPlan(VyrGlobal& world, PlanSlot slot)
{
    using Result = std::invoke_result_t<decltype(make), PlanMaker&>;
    const PlanBlock* const made = planOf(world).slots[static_cast<std::size_t>(slot)].load(std::memory_order_acquire);
    const auto makeAny = [](PlanMaker& maker) -> const void* { return make(maker); };
    return static_cast<Result>(made ? made->result : makeCoderPlan(world, slot, makeAny));
}

} // namespace vyr
