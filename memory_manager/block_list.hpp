// The blocks that somebody may want to free all at once. They are mostly taken out one by one before that, the youngest first,
// so that is what costs least.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <unordered_map>

#include "memory_manager/growing.hpp"

namespace vyr::dmem {

class BlockList
{
public:
    struct Block
    {
        void* address;
        std::size_t size;
    };

    bool empty() const { return blocks_.empty(); }

    // False when there is no memory for the entry.
    bool add(const Block& block)
    {
        if (!blocks_.push(block)) return false;
        if (index_) note(blocks_.size() - 1);
        return true;
    }
    // The same, but gives up when that takes more than a moment.
    bool addQuickly(const Block& block) { return !index_ && blocks_.pushWithin(block); }

    // Takes a block out and gives its size; nothing when it is not in the list.
    std::optional<std::size_t> remove(const void* address)
    {
        if (blocks_.empty()) return std::nullopt;
        if (index_ || blocks_.back().address != address) return removeOlder(address);
        const std::size_t size = blocks_.back().size;
        blocks_.pop();
        return size;
    }

    // Empties the list, the youngest block first. release(block) must not change it.
    template <class Release>
    void releaseAll(Release&& release)
    {
        while (!blocks_.empty()) {
            const Block block = blocks_.back();
            blocks_.pop();
            release(block);
        }
        clear();
    }

    void clear()
    {
        blocks_.clear();
        if (index_) dropIndex();
    }

private:
    using Index = std::unordered_map<const void*, std::size_t>;

    std::optional<std::size_t> removeOlder(const void* address);
    std::optional<std::size_t> find(const void* address);
    std::optional<std::size_t> search(const void* address, std::size_t first, std::size_t end);
    void buildIndex();
    [[gnu::cold]] void dropIndex();
    void note(std::size_t position);

    Growing<Block> blocks_;

    // Where each block stands, once a search has gone deep. Without it, an input that has thousands of blocks freed in an
    // unlucky order would cost the square of their number.
    std::unique_ptr<Index> index_;
};

} // namespace vyr::dmem
