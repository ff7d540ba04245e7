#include "memory_manager/block_list.hpp"

#include <algorithm>
#include <new>

namespace vyr::dmem {

std::optional<std::uint64_t> BlockList::removeOlder(const void* address)
{
    const std::optional<std::size_t> position = find(address);
    if (!position) return std::nullopt;
    lastRemoved_ = *position;
    const std::uint32_t units = blocks_[*position].units;
    blocks_[*position] = blocks_.back();
    blocks_.pop();
    if (index_) {
        index_->erase(address);
        indexed_ = blocks_.size();
        if (*position < blocks_.size()) note(*position);
    }
    return units * unit;
}

// Looks near the end, and near the last one: open types that were decoded late give up their encodings list by list, each in
// about the order in which they came. The few that are far away may take some steps for each block of the list, all together.
std::optional<std::size_t> BlockList::find(const void* address)
{
    constexpr std::size_t near = 16, stepsForEach = 32;
    if (!index_) {
        const std::size_t size = blocks_.size();
        std::size_t distance = 0;
        for (; distance < size && (distance < near || steps_++ < stepsForEach * size); ++distance) {
            for (const std::size_t position : {size - 1 - distance, lastRemoved_ - distance, lastRemoved_ + distance})
                if (position < size && blocks_[position].address == address) return position; // differences may wrap
        }
        if (distance == size) return std::nullopt;
        index_.reset(new (std::nothrow) Index);
        indexed_ = 0;
    }
    updateIndex();
    if (!index_) return search(address);
    const auto found = index_->find(address);
    return found == index_->end() ? std::nullopt : std::optional{found->second};
}

std::optional<std::size_t> BlockList::search(const void* address)
{
    for (std::size_t end = blocks_.size(); end-- > 0;) {
        if (blocks_[end].address == address) return end;
    }
    return std::nullopt;
}

void BlockList::dropIndex() { index_.reset(); }

void BlockList::updateIndex()
{
    for (; index_ && indexed_ < blocks_.size(); ++indexed_) note(indexed_);
}

void BlockList::forgetLast()
{
    index_->erase(blocks_.back().address);
    indexed_ = std::min(indexed_, blocks_.size() - 1);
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
