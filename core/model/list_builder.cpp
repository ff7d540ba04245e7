/*
 * Appends nodes at the end of a list. The last node stays in last_ so that the next call can write
 * its link; the first node is linked from the list itself.
 */
#include "core/model/list_builder.hpp"

namespace vyr {

std::uint8_t* ListBuilder::append(void* node)
{
    const Links links = kindInfo(type_).links;
    // Must be read before emplace replaces last_.
    void* const previous = last_ ? last_->handle() : nullptr;
    store<void*>(last_ ? last_->at() : list_, node);
    last_.emplace(world_, node);
    ++count_;

    store<void*>(last_->at(), nullptr);
    if (links == Links::both) store<void*>(last_->at() + sizeof(void*), previous);
    if (links == Links::header) {
        const ListHeader header = listHeader(world_);
        store<void*>(last_->at() + header.tail, previous);
        store<void*>(list_ + header.tail, node);
        store<std::uint32_t>(list_ + header.count, count_);
    }
    return last_->at() + type_.dataOffset;
}

} // namespace vyr
