// The memory manager's operations, one inline call each. memory_manager.h tells what they do.
//
// Managers whose handles are plain addresses say so; the calls that map a handle to its address then cost a test.
#pragma once

#include "core/base/access.hpp"
#include "vyr/memory_manager.h"
#include "vyr/world_block.h"

namespace vyr::memory {

inline bool plainHandles(const VyrGlobal& world) { return world.mmPlainHandles != 0; }

// Call blocks: working memory that is freed, at the latest, when the call ends.
inline void* allocHandle(VyrGlobal& world, std::size_t size) { return world.memMgr->allocHandle(&world, size); }
inline void* lockHandle(VyrGlobal& world, void* handle)
{
    return plainHandles(world) ? handle : world.memMgr->lockHandle(&world, handle);
}
inline void endAccess(VyrGlobal& world, void* handle)
{
    if (!plainHandles(world)) world.memMgr->releaseHandle(&world, handle, 0);
}
inline void freeHandle(VyrGlobal& world, void* handle) { world.memMgr->releaseHandle(&world, handle, 1); }
inline void beginCall(VyrGlobal& world) { world.memMgr->beginCall(&world); }
inline void endCall(VyrGlobal& world) { world.memMgr->endCall(&world); }

// Values that are being built.
inline void beginDecodeMemory(VyrGlobal& world, void* area, std::uint32_t size, const std::uint32_t* limit)
{
    world.memMgr->beginDecodeMemory(&world, area, size, limit);
}
inline void* allocUnset(VyrGlobal& world, std::size_t size, bool root = false) // the caller sets every octet
{
    return world.memMgr->allocDecoded(&world, size, root);
}
inline void* allocDecoded(VyrGlobal& world, std::size_t size, bool root = false) // zeroed
{
    void* const block = allocUnset(world, size, root);
    clearShort(static_cast<std::uint8_t*>(lockHandle(world, block)), size);
    endAccess(world, block);
    return block;
}
inline std::uint32_t memoryUsed(VyrGlobal& world, void** value) { return world.memMgr->memoryUsed(&world, value); }
inline void freePartial(VyrGlobal& world, int pdu, void* value)
{
    world.memMgr->freePartial(&world, pdu, value, world.controlTable);
}
inline int freePDU(VyrGlobal& world, int pdu, void* value)
{
    return world.memMgr->freePDU(&world, pdu, value, world.controlTable);
}
inline void freeDeferred(VyrGlobal& world, void* part) { world.memMgr->freeDeferred(&world, part); }

// Values that are being read.
inline const void* beginValueWalk(VyrGlobal& world, const void* value, std::uint32_t size)
{
    return plainHandles(world) ? value : world.memMgr->beginValueWalk(&world, value, size);
}
inline const void* readHandlePart(VyrGlobal& world, const void* base, const void* part, std::uint32_t size)
{
    return plainHandles(world) || !part ? part : world.memMgr->readHandlePart(&world, base, part, size);
}
inline void endValueWalk(VyrGlobal& world, const void* value)
{
    if (!plainHandles(world)) world.memMgr->endValueWalk(&world, value);
}
inline void pushListNode(VyrGlobal& world, void* node) { world.memMgr->pushListNode(&world, node); }
inline void* popListNode(VyrGlobal& world, void** handle, std::uint32_t size)
{
    return world.memMgr->popListNode(&world, handle, size);
}

// Decoder input.
inline unsigned char* openDecoderInput(VyrGlobal& world, void** handle, std::uint32_t* length)
{
    return world.memMgr->openDecoderInput(&world, handle, length);
}
inline std::int32_t closeDecoderInput(VyrGlobal& world, void** handle, std::uint32_t position)
{
    return world.memMgr->closeDecoderInput(&world, handle, position);
}
inline unsigned char* nextInputBlock(VyrGlobal& world, void** handle, std::uint32_t* size)
{
    return world.memMgr->nextInputBlock(&world, handle, size);
}
inline unsigned char* takeSegment(VyrGlobal& world, void** handle, void** object, std::uint32_t* position, std::uint32_t* count)
{
    return world.memMgr->takeSegment(&world, handle, object, position, count);
}
inline unsigned char* addSegment(VyrGlobal& world, void** handle, void** object, std::uint32_t* position, std::uint32_t* count,
                                 void** state)
{
    return world.memMgr->addSegment(&world, handle, object, position, count, state);
}
inline int completeSegment(VyrGlobal& world, void** object) { return world.memMgr->completeSegment(&world, object); }

// Encoder output.
inline unsigned char* beginOutput(VyrGlobal& world, void** handle, std::uint32_t* size, bool forward)
{
    return world.memMgr->beginOutput(&world, handle, size, forward);
}
inline unsigned char* flushOutputBlock(VyrGlobal& world, void** handle, std::uint32_t used, std::uint32_t* size)
{
    return world.memMgr->flushOutputBlock(&world, handle, used, size);
}
inline std::uint32_t finishOutput(VyrGlobal& world, void** handle, std::uint32_t used, int keep)
{
    return world.memMgr->finishOutput(&world, handle, used, keep);
}
inline void discardOutput(VyrGlobal& world) { world.memMgr->discardOutput(&world); }
inline void freeBuf(VyrGlobal& world, void* encoding) { world.memMgr->freeBuf(&world, encoding); }
inline unsigned char* copyObjectContents(VyrGlobal& world, void* object, void** handle, std::uint32_t* used,
                                         std::uint32_t count)
{
    return world.memMgr->copyObjectContents(&world, object, handle, used, count);
}
inline std::uint8_t readObjectOctet(VyrGlobal& world, void* object, std::uint32_t index)
{
    return world.memMgr->readObjectOctet(&world, object, index);
}

// Parts of an output in canonical order.
inline unsigned char* sortBegin(VyrGlobal& world, void** handle, std::uint32_t used, std::uint32_t* size)
{
    return world.memMgr->sortBegin(&world, handle, used, size);
}
inline unsigned char* sortNext(VyrGlobal& world, void** handle, std::uint32_t used, std::uint32_t* size)
{
    return world.memMgr->sortNext(&world, handle, used, size);
}
inline void* sortFinish(VyrGlobal& world, void* handle, std::uint32_t used)
{
    return world.memMgr->sortFinish(&world, handle, used);
}
inline void sortOrder(VyrGlobal& world, void* collection, int mask) { world.memMgr->sortOrder(&world, collection, mask); }
inline unsigned char* sortResume(VyrGlobal& world, void** handle, void* collection, std::uint32_t* size)
{
    return world.memMgr->sortResume(&world, handle, collection, size);
}

// Marked objects.
inline void* markObj(VyrGlobal& world, int kind, void* what) { return world.memMgr->markObj(&world, kind, what); }
inline int unmarkObj(VyrGlobal& world, void* object) { return world.memMgr->unmarkObj(&world, object); }
inline void* getObj(VyrGlobal& world, void* object) { return world.memMgr->getObj(&world, object); }
inline int testObj(VyrGlobal& world, const void* object) { return world.memMgr->testObj(&world, object); }

} // namespace vyr::memory
