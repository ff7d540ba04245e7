// The functions of memory.h. Most of them ask the world's memory manager.
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <type_traits>

#include "core/base/undo.hpp"
#include "core/memory/manager_loading.hpp"
#include "vyr/memory.h"
#include "vyr/messages.h"

using namespace vyr;

namespace {

// Calls a slot of the world's manager; returns `otherwise` when there is no manager.
template <class Result, class... Parameters>
Result ask(VyrGlobal* world, std::type_identity_t<Result> otherwise, Result (*VyrMemMgrTable::*slot)(VyrGlobal*, Parameters...),
           std::type_identity_t<Parameters>... arguments)
{
    // Result and Parameters are deduced from the slot alone, because type_identity_t keeps the
    // other arguments out of the deduction. So nullptr or -1 simply converts to what the slot
    // returns.
    return world && world->memMgr ? (world->memMgr->*slot)(world, arguments...) : otherwise;
}

// Callers evaluate this before ask tests the world, so it must accept a null one. Its value counts
// only when ask finds no manager.
int refusal(const VyrGlobal* world) { return world ? VYR_RC_NO_MEMORY_MANAGER : VYR_RC_BAD_ARGUMENT; }

} // namespace

void* vyrLoadMemoryManager(VyrGlobal* world, int kind, const char* name)
{
    if (!world) return nullptr;
    // A null module means failure: libAlloc and libFree then stay as they were.
    void* const module = switchManager(*world, kind, name);
    // An initialised world keeps its allocator: a block must be freed by the counterpart of the routine that allocated it.
    if (module && !world->libAlloc) {
        world->libAlloc = vyrGetMem;
        world->libFree = vyrReleaseMem;
    }
    return module;
}

void* vyrGetMem(std::size_t size) { return std::malloc(size); }
void vyrReleaseMem(void* block) { std::free(block); }
void* vyrReallocMem(void*, std::size_t) { return nullptr; }

void* vyrMalloc(VyrGlobal* world, std::size_t size)
{
    if (!world || !world->memMgr) return nullptr;
    // The routines are looked up at each call, so while a memory handle is active the request goes
    // to its arena.
    const VyrUserMalloc allocate = userRoutines(*world).allocate;
    return allocate ? allocate(world, size) : nullptr;
}

// Uses the release routine that is set now, not the one that was set when the block was allocated.
// A block must therefore be freed while the routines that produced it are in force.
void vyrFree(VyrGlobal* world, void* block)
{
    if (!world || !world->memMgr) return;
    const VyrUserFree release = userRoutines(*world).release;
    if (release) release(world, block);
}

void* vyrGetMemory(VyrGlobal* world, std::uint32_t size)
{
    // Takes the routine straight from the world and does not look at memMgr. Slot 0 must hold a
    // VyrUserMalloc or null, as the cast cannot check it.
    const auto allocate = world ? reinterpret_cast<VyrUserMalloc>(world->mmPrivate[0]) : nullptr;
    return allocate ? allocate(world, size) : nullptr;
}

void* vyrGetInitializedMemory(VyrGlobal* world, std::uint32_t size)
{
    void* const block = vyrGetMemory(world, size);
    // After a failed allocation there is no block to clear, and memset must not be given null.
    return block ? std::memset(block, 0, size) : nullptr;
}

void vyrFreeMemory(VyrGlobal* world, void* block)
{
    // Slot 1 must hold the counterpart of the routine in slot 0, or blocks of vyrGetMemory end in
    // a foreign routine.
    const auto release = world ? reinterpret_cast<VyrUserFree>(world->mmPrivate[1]) : nullptr;
    if (release) release(world, block);
}

int vyrFreePDU(VyrGlobal* world, int pdu, void* value)
{
    // The arguments of ask are evaluated before it tests the world, so reading controlTable needs
    // this check first. A world with neither control table nor manager gets
    // VYR_RC_NO_CONTROL_TABLE.
    if (!world) return VYR_RC_BAD_ARGUMENT;
    if (!world->controlTable) return VYR_RC_NO_CONTROL_TABLE;
    return ask(world, refusal(world), &VyrMemMgrTable::freePDU, pdu, value, world->controlTable);
}
int freePDU(VyrGlobal* world, int pdu, void* value, void*) { return vyrFreePDU(world, pdu, value); }

void vyrFreeBuf(VyrGlobal* world, void* encoding)
{
    if (world && world->memMgr && encoding) world->memMgr->freeBuf(world, encoding);
}
void freeBUF(VyrGlobal* world, void* encoding) { vyrFreeBuf(world, encoding); }

int vyrSetUserMallocFreeRealloc(VyrGlobal* world, VyrUserMalloc allocate, VyrUserFree release, VyrUserRealloc resize)
{
    // A null world gives 0 here, unlike in the functions that leave this case to refusal.
    return world ? ask(world, refusal(world), &VyrMemMgrTable::setUserRoutines, allocate, release, resize) : 0;
}
int vyrGetUserMallocFreeRealloc(VyrGlobal* world, VyrUserMalloc* allocate, VyrUserFree* release, VyrUserRealloc* resize)
{
    return world ? ask(world, refusal(world), &VyrMemMgrTable::getUserRoutines, allocate, release, resize) : 0;
}

void* vyrMarkObj(VyrGlobal* world, int kind, void* object)
{
    const auto mark = [&] { return ask(world, nullptr, &VyrMemMgrTable::markObj, kind, object); };
    // Without a world, mark returns null by itself. An error routine that is already set stays in
    // place for the call.
    if (!world || world->errorRoutine) return mark();
    // A NULL result gives no reason, so the manager's error is kept as the world's message.
    const Restore routine{world->errorRoutine, [](VyrGlobal* failing, int row, const void* detail) {
                              return vyr_apiError(failing, failing->errMsg, row, 'E', detail);
                          }};
    return mark();
}
int vyrUnmarkObj(VyrGlobal* world, void* object) { return ask(world, refusal(world), &VyrMemMgrTable::unmarkObj, object); }
void* vyrGetObj(VyrGlobal* world, void* object) { return ask(world, nullptr, &VyrMemMgrTable::getObj, object); }
// Without a world or a manager the answer is VYR_OBJECT_NONE, not a return code.
int vyrTestObj(VyrGlobal* world, const void* object) { return ask(world, VYR_OBJECT_NONE, &VyrMemMgrTable::testObj, object); }
int vyrFreeObjectStack(VyrGlobal* world) { return ask(world, refusal(world), &VyrMemMgrTable::freeObjectStack); }

int vyrOpenDecoderInputFile(VyrGlobal* world, const char* name)
{
    return ask(world, refusal(world), &VyrMemMgrTable::openDecoderInputFile, name);
}
int vyrCloseDecoderInputFile(VyrGlobal* world) { return ask(world, refusal(world), &VyrMemMgrTable::closeDecoderInputFile); }
int vyrOpenEncoderOutputFile(VyrGlobal* world, const char* name)
{
    return ask(world, refusal(world), &VyrMemMgrTable::openEncoderOutputFile, name);
}
int vyrCloseEncoderOutputFile(VyrGlobal* world) { return ask(world, refusal(world), &VyrMemMgrTable::closeEncoderOutputFile); }

int vyrSetMinFileSize(VyrGlobal* world, std::int32_t size)
{
    return ask(world, refusal(world), &VyrMemMgrTable::setMinFileSize, size);
}
// The result is a size, so -1 stands for a missing world or manager.
std::int32_t vyrGetMinFileSize(VyrGlobal* world) { return ask(world, -1, &VyrMemMgrTable::getMinFileSize); }

int vyrGetBuffer(VyrGlobal* world, VyrBuf* buffer) { return ask(world, refusal(world), &VyrMemMgrTable::getBuffer, buffer); }
int vyrSetBuffer(VyrGlobal* world, VyrBuf* buffer) { return ask(world, refusal(world), &VyrMemMgrTable::setBuffer, buffer); }
int vyrSetTimeout(VyrGlobal* world, int timeout) { return ask(world, refusal(world), &VyrMemMgrTable::setTimeout, timeout); }
