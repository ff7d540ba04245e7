// Builds linked lists, strings in segments and linked OBJECT IDENTIFIERs: sets the links to the next and the previous node, and
// the tail and count of a header.
//
//     ListBuilder builder{world, listType, place};
//     std::uint8_t* element = builder.append(memory::allocDecoded(world, builder.nodeSize()));
//
// The list is complete after every step, so a failure leaves nothing half linked.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

#include "core/memory/locked.hpp"
#include "core/model/nodes.hpp"

namespace vyr {

class ListBuilder
{
public:
    // list: where the value lies, zeroed.
    ListBuilder(VyrGlobal& world, const VyrTypeEntry& type, std::uint8_t* list) : world_{world}, type_{type}, list_{list} {}

    // Links a node that the caller allocated. The result is the place for its data, valid until the next node.
    std::uint8_t* append(void* node);

    // Octets of a node with an element or an arc; segments of strings take what their data need.
    std::size_t nodeSize() const { return type_.dataOffset + type_.count; }
    std::uint32_t count() const { return count_; }

private:
    VyrGlobal& world_;
    const VyrTypeEntry& type_;
    std::uint8_t* list_;
    std::optional<Locked> last_;
    std::uint32_t count_ = 0;
};

} // namespace vyr
