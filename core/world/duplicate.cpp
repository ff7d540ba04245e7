/*
 * Builds a second world from an existing one, in the middle of a call too. duplicateWorld clears
 * the destination, starts its memory manager and lets duplicate do the rest. There, whatever can
 * fail comes first: the new block, the namespaces and the shared holds are obtained before the
 * copy takes over any member. Linked tables, object sets made at run time and the trace file are
 * then held in common, while the block and its namespaces belong to the copy alone.
 */
#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <new>

#include "core/base/shared_blocks.hpp"
#include "core/memory/manager_loading.hpp"
#include "core/table/plan.hpp"
#include "core/world/kind_tables.hpp"
#include "core/world/life.hpp"
#include "core/world/program_settings.hpp"
#include "vyr/exer_table.h"
#include "vyr/messages.h"
#include "vyr/settings.h"

namespace vyr {
namespace {

using LibraryBlock = std::unique_ptr<void, void (*)(void*)>;

// The members that a duplicate takes over as they are.
void copyMembers(const VyrGlobal& source, VyrGlobal& copy)
{
    const auto take = [&](auto... members) { ((copy.*members = source.*members), ...); };
    take(&VyrGlobal::allocHook, &VyrGlobal::reallocHook, &VyrGlobal::freeHook, &VyrGlobal::libAlloc, &VyrGlobal::libFree);
    take(&VyrGlobal::mmModule, &VyrGlobal::pointerTable, &VyrGlobal::critSect);
    take(&VyrGlobal::printStream, &VyrGlobal::traceFile, &VyrGlobal::savedPrintStream);
    take(&VyrGlobal::printFunc, &VyrGlobal::defaultPrintFunc, &VyrGlobal::userPrint);
    take(&VyrGlobal::controlTable, &VyrGlobal::objectSets, &VyrGlobal::objectSetFlags);
    take(&VyrGlobal::traceLimit, &VyrGlobal::blockSize, &VyrGlobal::apiFlags, &VyrGlobal::presetDecFlags);
    take(&VyrGlobal::compatFlags, &VyrGlobal::dupCopied, &VyrGlobal::dupCopied2);
    take(&VyrGlobal::userFieldCopy, &VyrGlobal::userFieldCompare);
    // Only these three marks pass to the copy. The source's other internal flags are dropped.
    copy.internalFlags =
        VYR_IF_DUPLICATE | (source.internalFlags & (VYR_IF_OBJSET_READY | VYR_IF_DER_LINKED | VYR_IF_CER_LINKED));
    if (copy.traceFile) copy.internalFlags |= VYR_IF_INHERITED_TRACE;
}

// Clears what a duplicate must not inherit: the state of a running call, memory that the source owns, an active memory handle.
void clearUninherited(VyrWorldBlock& block)
{
    const auto clear = [&](auto... members) { ((block.*members = {}), ...); };
    const std::uint32_t state = block.state; // for the encoder of a contained value
    // Assigning through the base class resets the call state and leaves the rest of the block,
    // linked tables included, as copied.
    static_cast<VyrCallState&>(block) = {};
    block.state = state;
    clear(&VyrWorldBlock::extErrMsg, &VyrWorldBlock::scratch, &VyrWorldBlock::namespaces, &VyrWorldBlock::dupCleared);
    clear(&VyrWorldBlock::activeMemoryHandle, &VyrWorldBlock::pendingMalloc, &VyrWorldBlock::pendingRealloc,
          &VyrWorldBlock::pendingFree);
}

// The linked tables, object sets made at run time and an open trace file serve both worlds from now on.
bool shareWithCopy(const VyrGlobal& source)
{
    const VyrWorldBlock& block = *source.block;
    // Object sets that belong to the control table are not counted, only a replacement for them.
    const bool ownObjectSets = source.objectSets != source.controlTable->objectSets;
    std::array<const void*, std::size(kindTables) + 3> things{block.runTimeCopy, source.traceFile,
                                                              ownObjectSets ? source.objectSets : nullptr};
    // The first three places are filled above, so the kind tables start at 3. One more shared
    // thing means raising both this offset and the array's size.
    std::ranges::transform(kindTables, things.begin() + 3, [&](auto table) { return block.*table; });
    return share(things);
}

int duplicate(VyrGlobal& source, VyrGlobal& copy, const ProgramSettings& settings)
{
    if (!source.controlTable || !source.block) return VYR_RC_NO_CONTROL_TABLE;
    if (source.controlTable->version != VYR_TABLE_VERSION) return VYR_RC_VERSION_MISMATCH;

    // Until release() the two LibraryBlocks free their memory on every early return.
    LibraryBlock block{source.libAlloc(sizeof(VyrWorldBlock)), source.libFree};
    if (!block) return VYR_RC_OUT_OF_MEMORY;
    LibraryBlock namespaces{nullptr, source.libFree};
    if (source.block->namespaces) {
        const auto& table = *static_cast<const VyrExerTable*>(source.block->exerTable);
        const std::size_t size = table.nsCount * sizeof(VyrExerNamespace);
        namespaces.reset(source.libAlloc(size));
        if (!namespaces) return VYR_RC_OUT_OF_MEMORY;
        std::memcpy(namespaces.get(), source.block->namespaces, size);
    }
    // The last step that can fail. Nothing after it returns an error, so the holds taken here
    // never have to be given back in this function.
    if (!shareWithCopy(source)) return VYR_RC_OUT_OF_MEMORY;

    sharePlan(source);
    copyMembers(source, copy);
    // The whole block is copied and then cleaned, so a new member of VyrWorldBlock is inherited
    // unless clearUninherited clears it.
    copy.block = new (block.release()) VyrWorldBlock{*source.block};
    clearUninherited(*copy.block);
    // Must follow clearUninherited, which sets this member to null.
    copy.block->namespaces = namespaces.release();
    // The copied pointer still leads into the source's block if the rules are kept there. A
    // pointer to an outside array stays as it is.
    if (source.block->linkedRulesPtr == &source.block->linkedRules) copy.block->linkedRulesPtr = &copy.block->linkedRules;

    if (source.memMgr != settings.memMgr) takeAllocHooks(copy);

    // Needs copy.block, so it comes after the block is in place. Its result is ignored: rules that
    // are not linked are stored all the same and do not make the duplicate fail.
    vyrSetEncodingRules(&copy, settings.encRules);
    vyrSetEncodingFlags(&copy, settings.encFlags);
    vyrSetDecodingFlags(&copy, settings.decFlags);
    const VyrWorldBlock& model = *source.block;
    // While a memory handle is active, the routines to pass on are the pending ones. They are read
    // from the source, as the copy's have been cleared.
    setUserRoutines(copy, model.activeMemoryHandle ? UserRoutines{model.pendingMalloc, model.pendingFree, model.pendingRealloc}
                                                   : userRoutines(source));
    copy.memMgr->setMinFileSize(&copy, source.memMgr->getMinFileSize(&source));
    return 0;
}

} // namespace

int duplicateWorld(VyrGlobal& source, VyrGlobal& destination, const ProgramSettings& settings)
{
    // Comes before every check, so a failed call leaves the destination cleared too. What it held
    // before is not released.
    clearWorld(destination, source.userVar);
    // A world that was ended still knows the library of its manager.
    if (!source.memMgr) return source.mmModule ? VYR_RC_NO_CONTROL_TABLE : VYR_RC_NO_MEMORY_MANAGER;
    if (const int code = startManager(destination, *settings.memMgr)) return code;
    const int code = duplicate(source, destination, settings);
    // duplicate fails only before it has changed the copy, so the manager is all there is to undo.
    if (code) endManager(destination);
    return code;
}

} // namespace vyr

using namespace vyr;

int vyrDupWorld(VyrGlobal* source, VyrGlobal* destination)
{
    // A world cannot be its own destination, since clearing the destination would wipe the source
    // before it is read.
    if (!source || !destination || source == destination) return VYR_RC_BAD_ARGUMENT;
    // If a running call has switched encRules to VYR_BER for its own use, a duplicate made in a
    // callback still gets the rules that the program chose.
    const int code = duplicateWorld(*source, *destination, programSettings(*source));
    if (code) return code;
    VyrWorldBlock& block = *destination->block;
    block.state = block.errorLine = block.errorColumn = 0; // a callback's source is in the middle of a call
    return 0;
}
