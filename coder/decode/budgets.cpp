#include "coder/decode/budgets.hpp"

#include "core/table/plan.hpp"

namespace vyr {
namespace {

constexpr std::uint64_t allocationOverhead = 32;

// Who decodes such a value may send it on as XML, where each component takes a line that is indented by its depth.
constexpr std::uint64_t lineOfXml = 256;

// The memory behind the pointers in a value of a type whose encoding is always empty, and the lines of its components. Such a
// type has no optional components, so it is not recursive. Lists in it have drawn on the budget themselves.
std::uint64_t octetsBehind(const TypePlan& type)
{
    std::uint64_t octets = type.isPointer ? type.size + allocationOverhead : 0;
    for (const ComponentPlan& component : type.components())
        if (!component.isRemoved && !component.isOptional && !component.isAddition)
            octets += lineOfXml + octetsBehind(*component.type);
    return octets;
}

} // namespace

void spendOnEmptyElements(VyrGlobal& world, const TypePlan& list, std::uint64_t count)
{
    const std::uint64_t node = list.links != Links::none ? list.dataOffset + allocationOverhead : 0;
    spendWithoutInput(world, count, node + list.stride + octetsBehind(*list.element));
}

} // namespace vyr
