// A list of blocks that may have to be freed all at once. Most are removed one by one before that, newest first, so that is the
// cheapest order.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <unordered_map>

#include "memory_manager/growing.hpp"

namespace vyr::dmem {

class BlockList
{
public:
    static constexpr std::uint64_t unit = 8;

    // Packed: small blocks take little more themselves.
    struct [[gnu::packed, gnu::aligned(4)]] Block
    {
        void* address;
        std::uint32_t units; // of its size, which may take more than 32 bits
    };

    static constexpr std::uint32_t unitsFor(std::uint64_t size) { return static_cast<std::uint32_t>((size + unit - 1) / unit); }

    bool empty() const { return blocks_.empty(); }
    bool isFull() const { return blocks_.isFull(); } // it must grow for the next block

    // False when there is no memory for the entry.
    bool add(const Block& block) { return blocks_.push(block); }
    // Fast path of add: returns false rather than grow the list.
    bool addQuickly(const Block& block) { return blocks_.pushWithin(block); }

    // Takes a block out and gives its size, rounded up to units; nothing when it is not in the list.
    std::optional<std::uint64_t> remove(const void* address)
    {
        if (blocks_.empty()) return std::nullopt;
        if (index_ || blocks_.back().address != address) return removeOlder(address);
        const std::uint32_t units = blocks_.back().units;
        blocks_.pop();
        return units * unit;
    }

    bool holds(const void* address) { return !blocks_.empty() && find(address).has_value(); }

    // Empties the list, the newest block first. release(block) must not add to it, but may look blocks up: the application's
    // free routine may free others meanwhile.
    template <class Release>
    void releaseAll(Release&& release)
    {
        while (!blocks_.empty()) {
            const Block block = blocks_.back();
            if (index_) [[unlikely]]
                forgetLast();
            blocks_.pop();
            release(block);
        }
        clear();
    }

    void clear()
    {
        blocks_.clear();
        lastRemoved_ = steps_ = 0;
        if (index_) dropIndex();
    }

private:
    using Index = std::unordered_map<const void*, std::size_t>;

    std::optional<std::uint64_t> removeOlder(const void* address);
    std::optional<std::size_t> find(const void* address);
    std::optional<std::size_t> search(const void* address);
    void updateIndex();
    void forgetLast();
    [[gnu::cold]] void dropIndex();
    void note(std::size_t position);

    Growing<Block> blocks_;
    std::size_t lastRemoved_ = 0; // the position of the block that was removed last, other than from the end
    std::size_t steps_ = 0;       // that searches for far blocks have taken

    // The position of each block; built when they take too many. Without it, an input that makes thousands of blocks be
    // freed in an unlucky order would take quadratic time. It takes more memory than small blocks do.
    std::unique_ptr<Index> index_;
    std::size_t indexed_ = 0; // the blocks from here on were added after the last search, and are not in the index yet
};

} // namespace vyr::dmem
