// The nodes of a linked list or of a string in segments. Elements, Pieces and Arcs are built on this.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/model/value.hpp"
#include "vyr/world_block.h"

namespace vyr {

// The offsets in a list with a header, as the application set them (vyrSetExtParms).
struct ListHeader
{
    std::size_t tail = sizeof(void*); // in the header, and the link to the previous node in a node
    std::size_t count = 2 * sizeof(void*);
};
ListHeader listHeader(const VyrGlobal& world);

// Octets of the links at the start of a node.
inline std::size_t linkOctets(const VyrGlobal& world, const VyrTypeEntry& type)
{
    switch (kindInfo(type).links) {
        case Links::single: return sizeof(void*);
        case Links::both: return 2 * sizeof(void*);
        case Links::header: return 2 * listHeader(world).tail;
        default: return 0;
    }
}

// The node after one; the first, given the address of the list. nullptr after the last.
inline const std::uint8_t* nextNode(const Value& list, const std::uint8_t* node, std::size_t nodeSize)
{
    return list.mapped(loadPointer(node), nodeSize);
}

// Walks the whole list.
std::uint64_t countNodes(const Value& list, std::size_t nodeSize);

// For walking a list backwards: pushNodes pushes all nodes on a stack and counts them; popNode returns them, then nullptr.
// Nested lists may use the stack in between. After a failure it is freed with the memory manager's call.
std::uint64_t pushNodes(const Value& list, std::size_t nodeSize);
const std::uint8_t* popNode(VyrGlobal& world, std::size_t nodeSize);

} // namespace vyr
