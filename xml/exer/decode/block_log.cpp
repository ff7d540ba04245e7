/*
 * Puts a copy of the world's memory table, with its allocation function replaced, in front of the
 * real manager and writes down each block that passes through. A caller notes the log's size,
 * makes an attempt and hands that size back to freeTo if it fails. The sum of octets rises and
 * falls with the entries.
 */
#include "xml/exer/decode/block_log.hpp"

#include <algorithm>

#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"
#include "vyr/world_block.h"

namespace vyr::exer::decode {

BlockLog::BlockLog(VyrGlobal& world) : table_{*world.memMgr}, manager_{world.memMgr}, blocks_{world}
{
    table_.allocDecoded = allocate;
}

BlockLog* BlockLog::active(const VyrGlobal& world)
{
    // The function pointer tells whether the table belongs to a log. Only then may its address be
    // taken for that of a BlockLog.
    return world.memMgr->allocDecoded == allocate ? reinterpret_cast<BlockLog*>(const_cast<VyrMemMgrTable*>(world.memMgr))
                                                  : nullptr;
}

void BlockLog::restart(bool inCallMemory)
{
    blocks_.clear();
    octets_ = 0;
    inCallMemory_ = inCallMemory;
}

void* BlockLog::allocate(VyrGlobal* world, std::size_t size, int root)
{
    BlockLog& log = *active(*world);

    // The manager does not count working memory against the value's limit. A wrong candidate may need more than the right one.
    constexpr std::uint64_t slack = 64 * 1024;
    const std::uint32_t limit = world->block->budgets.memoryLimit;
    if (log.inCallMemory_ && log.octets_ + size > limit + slack) raise(*world, Row::outputBufferTooSmall, limit);

    // Room for the entry comes first. If the log failed to grow after the allocation, freeTo could
    // never find the block.
    log.blocks_.reserve(sizeof(Entry));
    void* const block = log.inCallMemory_ ? log.manager_->allocHandle(world, std::max<std::size_t>(size, 1))
                                          : log.manager_->allocDecoded(world, size, root);
    store<Entry>(log.blocks_.extend(sizeof(Entry)), {block, size});
    log.octets_ += size;
    return block;
}

// Frees the newest first, which is cheapest for the manager.
void BlockLog::freeTo(VyrGlobal& world, std::size_t size)
{
    while (blocks_.size() > size) {
        blocks_.shorten(blocks_.size() - sizeof(Entry));
        const auto entry = load<Entry>(blocks_.data() + blocks_.size());
        octets_ -= entry.size;
        memory::freeHandle(world, entry.block);
    }
}

} // namespace vyr::exer::decode
