// Logs the blocks that a value gets during attempts (tentative decodes), so that those of a failed attempt can be freed again.
//
//     const Restore manager{world.memMgr, log.table()};
//     const std::size_t before = log.size();
//     ...
//     log.freeTo(world, before);
//
// It stands between the world and its memory manager. So it also sees what the copier allocates, and the decoders of other
// rules that a CONTAINING value calls.
#pragma once

#include <cstddef>

#include "coder/scratch.hpp"
#include "vyr/memory_manager.h"

namespace vyr::exer::decode {

class BlockLog
{
public:
    explicit BlockLog(VyrGlobal& world);

    // The log in front of the world's manager, or nullptr. Nested decodes share the log of the outer call.
    static BlockLog* active(const VyrGlobal& world);

    const VyrMemMgrTable* table() const { return &table_; }

    std::size_t size() const { return blocks_.size(); }
    void freeTo(VyrGlobal& world, std::size_t size);

    // For an outermost attempt. inCallMemory: the blocks are working memory, not the value's.
    void restart(bool inCallMemory);

private:
    struct Entry
    {
        void* block;
        std::size_t size;
    };

    static void* allocate(VyrGlobal* world, std::size_t size, int root);

    VyrMemMgrTable table_; // first, so that its address is the log's
    const VyrMemMgrTable* manager_;
    Scratch blocks_;
    std::uint64_t octets_ = 0;
    bool inCallMemory_ = false;
};

} // namespace vyr::exer::decode
