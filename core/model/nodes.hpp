// The nodes of a linked list or of a string in segments. Elements, Pieces and Arcs are built on this.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/model/value.hpp"
#include "vyr/world_block.h"

namespace vyr {

// Where the parts of a list with a header lie, as the application told (vyrSetExtParms).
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

// The node after one; the first, given the address of the list. nullptr behind the last.
inline const std::uint8_t* nextNode(const Value& list, const std::uint8_t* node, std::size_t nodeSize)
{
    return list.mapped(loadPointer(node), nodeSize);
}

// Walks the whole list.
std::uint64_t countNodes(const Value& list, std::size_t nodeSize);

// The way from the last node to the first: pushNodes counts the nodes and keeps them, popNode gives them back, then nullptr.
// Lists may nest in between. What is left after a failure goes with the memory manager's call.
std::uint64_t pushNodes(const Value& list, std::size_t nodeSize);
const std::uint8_t* popNode(VyrGlobal& world, std::size_t nodeSize);

} // namespace vyr
