#include "memory_manager/block_list.hpp"

#include <new>

namespace vyr::dmem {

namespace {
constexpr std::size_t shortSearch = 16;
constexpr std::size_t farthestNeighbour = 100;
}

std::optional<std::size_t> BlockList::removeOlder(const void* address)
{
    const std::optional<std::size_t> position = find(address);
    if (!position) return std::nullopt;
    lastRemoved_ = *position;
    const std::size_t size = blocks_[*position].size;
    blocks_[*position] = blocks_.back();
    blocks_.pop();
    if (index_) {
        index_->erase(address);
        indexed_ = blocks_.size();
        if (*position < blocks_.size()) note(*position);
    }
    return size;
}

std::optional<std::size_t> BlockList::find(const void* address)
{
    if (!index_) {
        const std::size_t size = blocks_.size();
        const std::size_t older = size > shortSearch ? size - shortSearch : 0;
        if (const auto position = search(address, older, size)) return position;
        if (older == 0) return std::nullopt;
        if (const auto position = searchNeighbours(address)) return position;
        index_.reset(new (std::nothrow) Index);
        indexed_ = 0;
    }
    updateIndex();
    if (!index_) return search(address, 0, blocks_.size());
    const auto found = index_->find(address);
    return found == index_->end() ? std::nullopt : std::optional{found->second};
}

std::optional<std::size_t> BlockList::search(const void* address, std::size_t first, std::size_t end)
{
    while (end-- > first) {
        if (blocks_[end].address == address) return end;
    }
    return std::nullopt;
}

// Open types that were decoded late give up their encodings in about the order in which they came.
std::optional<std::size_t> BlockList::searchNeighbours(const void* address)
{
    for (std::size_t distance = 0; distance <= farthestNeighbour; ++distance) {
        const std::size_t after = lastRemoved_ + distance, before = lastRemoved_ - distance; // which may wrap
        if (after < blocks_.size() && blocks_[after].address == address) return after;
        if (before < blocks_.size() && blocks_[before].address == address) return before;
    }
    return std::nullopt;
}

void BlockList::dropIndex() { index_.reset(); }

void BlockList::updateIndex()
{
    for (; index_ && indexed_ < blocks_.size(); ++indexed_) note(indexed_);
}

// An index that can't grow is given up: the next deep search is slow, and tries again.
void BlockList::note(std::size_t position)
{
    try {
        (*index_)[blocks_[position].address] = position;
    } catch (const std::bad_alloc&) {
        index_.reset();
    }
}

} // namespace vyr::dmem
