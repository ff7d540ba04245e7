/*
 * Ends a world. vyrterm stops tracing, closes the trace files and puts the print function back,
 * then releaseWorld frees what hangs on the world block and at last the block itself. releaseWorld
 * also serves vyrinit when a start fails halfway, so it copes with a world that has no block yet.
 * Clearing controlTable at the end makes a second vyrterm return at once.
 */
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "core/base/shared_blocks.hpp"
#include "core/memory/manager_loading.hpp"
#include "core/memory/pointer_set.hpp"
#include "core/notes/notes.hpp"
#include "core/print/print.hpp"
#include "core/table/plan.hpp"
#include "core/world/kind_tables.hpp"
#include "core/world/life.hpp"
#include "vyr/memory.h"
#include "vyr/print.h"
#include "vyr/world_block.h"

namespace vyr {
namespace {

// A list of the run-time tables: its nodes begin with the link, and some hold a block.
struct ListNode
{
    ListNode* next;
    void* block;
};

void freeList(VyrGlobal& world, void* list, bool withBlocks)
{
    for (auto* node = static_cast<ListNode*>(list); node;) {
        if (withBlocks) vyrFree(&world, node->block);
        // The exchange reads the link and moves on before vyrFree gets the old node, so no freed
        // node is read.
        vyrFree(&world, std::exchange(node, node->next));
    }
}

void freeRunTimeTables(VyrGlobal& world)
{
    for (auto* table = static_cast<RunTimeTable*>(world.runTimeTables); table;) {
        switch (table->kind) {
            case 0:
            case 3:
            case 4: freeList(world, table->data, false); break;
            case 1: freeList(world, table->data, true); break;
            case RunTimeTable::pointerSet: freePointerSet(world, table->data); break;
            case 5: vyrFree(&world, table->data); break;
        }
        vyrFree(&world, std::exchange(table, table->next));
    }
    world.runTimeTables = nullptr;
    world.walkSpare = nullptr;
    world.walkCallback = nullptr;
}

} // namespace

void removeTemporaryTrace(VyrGlobal& world)
{
    if (!world.tempTraceFile) return;
    std::fclose(std::exchange(world.tempTraceFile, nullptr));
    // Removed after the close, since some platforms refuse to delete an open file.
    if (world.tempTraceName) std::remove(world.tempTraceName);
    // The name goes back through std::free, so it has to come from the C library's allocator and
    // not from the world's hooks.
    std::free(std::exchange(world.tempTraceName, nullptr));
}

void releaseWorld(VyrGlobal& world)
{
    VyrWorldBlock* const block = world.block;
    if (block) {
        // The hook runs first, while the tables, notes and plan still exist.
        if (block->termHook) block->termHook(&world);
        freeRunTimeTables(world);
        freeNotes(world);
        releaseKindTables(world);
        releasePlan(world);
        // The copy is freed here only when letGo answers true.
        if (block->runTimeCopy && letGo(block->runTimeCopy)) world.libFree(block->runTimeCopy);
        for (void* own : {block->namespaces, static_cast<void*>(block->extErrMsg), block->scratch}) {
            if (own) world.libFree(own);
        }
    }
    // The manager may free through the routines of an active memory handle, and those need the block.
    endManager(world);
    if (block) world.libFree(std::exchange(world.block, nullptr));
}

} // namespace vyr

using namespace vyr;

void vyrterm(VyrGlobal* world)
{
    if (!world || !world->controlTable) return;
    if (world->traceWindow && traceWindow.end) traceWindow.end(*world);
    removeTemporaryTrace(*world);
    vyrCloseTraceFile(world);
    world->printFunc = world->defaultPrintFunc;
    releaseWorld(*world);
    world->controlTable = nullptr;
}
