#include "xml/exer/decode/attempt.hpp"

#include <cstring>

#include "coder/decode/budgets.hpp"
#include "core/notes/notes.hpp"
#include "core/table/types.hpp"
#include "values/constraints/candidate.hpp"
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

Attempt::Attempt(const ValueFrame& whole, const Component& candidate, std::uint8_t* place)
    : decoder_{whole.decoder},
      whole_{whole},
      candidate_{candidate},
      place_{place},
      isDryRun_{decoder_.has(BUFFER_PROVIDED) && !BlockLog::active(decoder_.world)},
      log_{logFor(decoder_)},
      bookmark_{decoder_.scanner},
      notes_{decoder_.world},
      root_{decoder_.builder.root},
      blocks_{log_.size()},
      keptEncodings_{keptEncodings(decoder_.world).size()},
      embeddedTexts_{whole.embedded ? whole.embedded->count() : 0},
      elementsRead_{decoder_.elementsRead},
      openTypesRead_{decoder_.openTypesRead}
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

void raiseIfFatal(const Decoder& decoder, int code)
{
    const xml::Scanner& scanner = decoder.scanner;
    const std::uint32_t memoryLimit = decoder.world.block->budgets.memoryLimit;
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
    raiseIfFatal(decoder_, code);

    // An exception takes the time of some hundred octets, any other refusal that of a few.
    const bool hasThrown = code != 0;
    const std::uint64_t cost = hasThrown ? 128 : 8;
    const std::uint64_t again = undo(decoder_.openAttempts != 0 ? cost : cost / 2);
    const bool isInAttempt = BlockLog::active(world) != nullptr; // unlike openAttempts, also in one of an outer call
    decoder_.scanner.chargeRetry(cost + again, isInAttempt);

    // To check a word again takes less time than to remember it, and there are no levels in it that would multiply.
    const bool isCheckedWord = !hasThrown && decoder_.scanner.isCharacter() && !candidate_.type->isConstructed;
    if (decoder_.openAttempts != 0 && !isCheckedWord) remember();
}

// ---- Failures that are known ----

bool Attempt::isKnownToFail() const
{
    std::optional<FailedAttempts>& failed = decoder_.failedAttempts;
    const std::optional<std::uint64_t> offset = decoder_.scanner.documentOffset();
    if (!offset) return false;
    if (decoder_.openAttempts == 0 && failed->areAllBefore(*offset)) { // nothing leads back to them
        failed.reset();
        return false;
    }
    return failed->contains(whole_, candidate_, *offset);
}

void Attempt::remember() const
{
    const std::optional<std::uint64_t> offset = decoder_.scanner.documentOffset();
    if (!offset) return;

    // A component outside of the attempt may have told how to decode an open type in it, and may be another one next time.
    const WorldNotes* const notes = findNotes(decoder_.world);
    if (decoder_.openTypesRead != openTypesRead_ && notes && notes->scopes.anyOpen()) return;
    if (!decoder_.failedAttempts) decoder_.failedAttempts.emplace(decoder_.world);
    decoder_.failedAttempts->add(whole_, candidate_, *offset);
}

// ---- Undoing ----

// Returns the octets that are read again.
std::uint64_t Attempt::undo(std::uint64_t cost)
{
    VyrGlobal& world = decoder_.world;
    for (const KeptEncoding& kept : keptEncodings(world).subspan(keptEncodings_)) {
        if (kept.data) memory::freeHandle(world, kept.data);
        notesOf(world).containedOctets -= kept.heldOctets;
    }
    notes_.forget();
    if (whole_.embedded) whole_.embedded->shorten(embeddedTexts_);
    std::memset(place_, 0, placeSize(candidate_.type->entry()));
    log_.freeTo(world, blocks_);
    decoder_.builder.root = root_;
    decoder_.elementsRead = elementsRead_;
    return bookmark_.rewind(cost);
}

bool meetsConstraints(Decoder& decoder, const Type& type, const std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const Restore flags{world.internalFlags, world.internalFlags | VYR_IF_NO_POSITION};
    const Restore elementScope{world.elementScope};
    // Outside of an attempt, the candidate has already fitted and is being decoded once more.
    const OnViolation onViolation = decoder.openAttempts != 0 ? OnViolation::answerFalse : OnViolation::raise;
    return candidateMeetsConstraints(world, *type.plan->entry, place, onViolation);
}

} // namespace vyr::exer::decode
