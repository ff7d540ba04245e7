#include "xml/exer/decode/block_log.hpp"

#include "core/memory/manager.hpp"

namespace vyr::dex {

BlockLog::BlockLog(VyrGlobal& world) : table_{*world.memMgr}, manager_{world.memMgr}, blocks_{world}
{
    table_.allocDecoded = allocate;
}

BlockLog* BlockLog::active(const VyrGlobal& world)
{
    return world.memMgr->allocDecoded == allocate ? reinterpret_cast<BlockLog*>(const_cast<VyrMemMgrTable*>(world.memMgr))
                                                  : nullptr;
}

void* BlockLog::allocate(VyrGlobal* world, std::size_t size, int root)
{
    BlockLog& log = *active(*world);
    log.blocks_.reserve(sizeof(void*));
    void* const block = log.manager_->allocDecoded(world, size, root);
    store<void*>(log.blocks_.extend(sizeof(void*)), block);
    return block;
}

// The youngest first, which costs a manager least.
void BlockLog::freeTo(VyrGlobal& world, std::size_t size)
{
    while (blocks_.size() > size) {
        blocks_.shorten(blocks_.size() - sizeof(void*));
        memory::freeHandle(world, load<void*>(blocks_.data() + blocks_.size()));
    }
}

} // namespace vyr::dex
