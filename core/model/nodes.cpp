/*
 * Finds the header offsets of lists and walks their nodes. Going backward takes a stack, as singly
 * linked nodes have no link back: pushNodes comes first, then popNode until it returns nullptr.
 */
#include "core/model/nodes.hpp"

namespace vyr {

ListHeader listHeader(const VyrGlobal& world)
{
    const VyrExtParms* const parameters = world.block ? world.block->extParms : nullptr;
    return parameters ? ListHeader{parameters->tailOffset, parameters->countOffset} : ListHeader{};
}

std::uint64_t countNodes(const Value& list, std::size_t nodeSize)
{
    std::uint64_t count = 0;
    if (!list) return count;
    for (const std::uint8_t* node = list.at; (node = nextNode(list, node, nodeSize)) != nullptr;) ++count;
    return count;
}

std::uint64_t pushNodes(const Value& list, std::size_t nodeSize)
{
    // This marker ends the pops of one list, so nested lists don't run into each other. It is
    // pushed even without a value, since popNode will still be called.
    memory::pushListNode(list.world, nullptr);
    std::uint64_t count = 0;
    if (!list) return count;
    const std::uint8_t* at = list.at;
    while (const std::uint8_t* const node = loadPointer(at)) {
        memory::pushListNode(list.world, const_cast<std::uint8_t*>(node));
        at = list.mapped(node, nodeSize);
        ++count;
    }
    return count;
}

const std::uint8_t* popNode(VyrGlobal& world, std::size_t nodeSize)
{
    void* handle = nullptr;
    return static_cast<const std::uint8_t*>(memory::popListNode(world, &handle, static_cast<std::uint32_t>(nodeSize)));
}

} // namespace vyr
