#include "xml/exer/decode/attempt.hpp"

#include <cstring>

#include "coder/decode/budgets.hpp"
#include "core/base/globals.hpp"
#include "core/notes/notes.hpp"
#include "core/table/types.hpp"
#include "vyr/link.h"
#include "xml/exer/decode/collected_list.hpp"

namespace vyr::exer::decode {
namespace {

BlockLog& logFor(Decoder& decoder)
{
    if (BlockLog* const active = BlockLog::active(decoder.world)) return *active;
    if (!decoder.blockLog) decoder.blockLog.emplace(decoder.world);
    decoder.blockLog->restart(decoder.has(BUFFER_PROVIDED));
    return *decoder.blockLog;
}

std::span<const KeptEncoding> keptEncodings(const VyrGlobal& world)
{
    const WorldNotes* const notes = findNotes(world);
    return notes ? std::span{notes->keptEncodings} : std::span<const KeptEncoding>{};
}

} // namespace

Attempt::Attempt(Decoder& decoder, const Type& type, std::uint8_t* place, CollectedList* embedded)
    : decoder_{decoder},
      type_{type},
      place_{place},
      embedded_{embedded},
      isDryRun_{decoder.has(BUFFER_PROVIDED) && !BlockLog::active(decoder.world)},
      log_{logFor(decoder)},
      bookmark_{decoder.scanner},
      notes_{decoder.world},
      root_{decoder.builder.root},
      blocks_{log_.size()},
      keptEncodings_{keptEncodings(decoder.world).size()},
      embeddedTexts_{embedded ? embedded->count() : 0},
      elementsRead_{decoder.elementsRead}
{
}

Attempt::Silence::Silence(Attempt& attempt)
    : settings_{attempt.decoder_.world},
      errorRoutine_{attempt.decoder_.world.errorRoutine, failSilently},
      manager_{attempt.decoder_.world.memMgr, attempt.log_.table()},
      copierAllocates_{attempt.decoder_.world.block->allocHooks.allocValue, attempt.log_.table()->allocDecoded},
      openAttempts_{attempt.decoder_.openAttempts, attempt.decoder_.openAttempts + 1}
{
}

void Attempt::raiseIfFatal(int code) const
{
    const xml::Scanner& scanner = decoder_.scanner;
    const std::uint32_t memoryLimit = decoder_.world.block->budgets.memoryLimit;
    if (code == codeOf(Row::allocationFailed)) scanner.fail(Row::allocationFailed);
    if (code == codeOf(Row::seqSetNesting)) scanner.fail(Row::seqSetNesting);
    if (code == codeOf(Row::outputBufferTooSmall) && memoryLimit != noMemoryLimit)
        scanner.fail(Row::outputBufferTooSmall, memoryLimit);
    if (scanner.isOverBudget()) scanner.fail(Row::xmlTooComplex);
    for (const Row row : {Row::memoryFault, Row::fileReadFailed, Row::socketReadFailed, Row::socketReadTimeout, Row::badSocket,
                          Row::compressionFailed})
        if (code == codeOf(row)) scanner.fail(row);
}

void Attempt::recover(int code)
{
    // The nested call of a CONTAINING value writes its messages even here.
    VyrGlobal& world = decoder_.world;
    world.firstError = world.perFirstError = 0;
    world.errMsg[0] = '\0';
    raiseIfFatal(code);

    // A failure takes the time of some hundred octets. It costs the more, the more attempts around it can repeat it.
    decoder_.scanner.charge(std::uint64_t{64} * decoder_.openAttempts);
    const std::uint64_t again = undo();
    const bool isInAttempt = BlockLog::active(world) != nullptr; // unlike openAttempts, also in one of an outer call
    decoder_.scanner.chargeRetry(again, isInAttempt);
}

// Returns the octets that are read again.
std::uint64_t Attempt::undo()
{
    VyrGlobal& world = decoder_.world;
    for (const KeptEncoding& kept : keptEncodings(world).subspan(keptEncodings_)) {
        if (kept.data) memory::freeHandle(world, kept.data);
        notesOf(world).containedOctets -= kept.heldOctets;
    }
    notes_.forget();
    if (embedded_) embedded_->shorten(embeddedTexts_);
    std::memset(place_, 0, placeSize(type_.entry()));
    log_.freeTo(world, blocks_);
    decoder_.builder.root = root_;
    decoder_.elementsRead = elementsRead_;
    return bookmark_.rewind();
}

void checkCandidate(Decoder& decoder, const Type& type, const std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const VyrConstraintEntry constrain = published(pointerTbl.constrain) ? pointerTbl.constrain : world.block->constraintEntry;
    if (!constrain) return;
    // With VYR_IF_LINKED_COPY the checker takes the number as a type index.
    const Restore flags{world.internalFlags, world.internalFlags | VYR_IF_NO_POSITION | VYR_IF_LINKED_COPY};
    const Restore elementScope{world.elementScope};
    constrain(&world, static_cast<int>(type.plan->index), place, world.controlTable);
}

} // namespace vyr::exer::decode
