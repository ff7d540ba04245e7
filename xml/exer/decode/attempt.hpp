// Tentative decoding: where a document does not say which alternative or component it means, the candidates are tried in turn.
//
//     for (const Component& candidate : candidates)
//         if (Attempt{frame, candidate, place}.succeeds([&] { return tryPart(frame, type, place); })) return;
//
// An attempt that fails leaves nothing behind: no message, no block, no note of a component relation, no embedded text; the
// place is zeroed and the scanner stands where it stood. One that succeeds keeps what it has built.
//
// A caller's area can't reuse freed blocks, and must hold any value that fits. So there the outermost attempt is a dry run in
// working memory, and a candidate that succeeds and owns blocks is decoded once more. A memory handle grows instead: it keeps
// the blocks of failed attempts until it is cleaned.
//
// An exception takes some thirty times as long as all the rest of an attempt. So a SEQUENCE, SET, CHOICE or list in a candidate
// answers its errors by a return, and so does an unknown identifier: see ValueFrame::fits. Else the routines of simple types
// raise errors, but most texts that can't fit are ruled out before (glance.hpp).
//
// One that has failed inside of another is not repeated when the other fails too (failed_attempts.hpp). Failures and what is
// read again count against the scanner's budgets.
#pragma once

#include <cstdint>

#include "core/call/call.hpp"
#include "core/notes/relocation.hpp"
#include "core/world/program_settings.hpp"
#include "xml/exer/decode/decoder.hpp"

namespace vyr::exer::decode {

class Attempt
{
public:
    // candidate: the component or alternative of the frame's value that the work reads. place: its own, still zeroed.
    Attempt(const ValueFrame& whole, const Component& candidate, std::uint8_t* place);

    // The work returns whether the candidate fits, or raises an error. A failure that no other candidate could avoid (memory,
    // the nesting limit, input) is raised again. Work that has failed here before is not called.
    template <class Work>
    bool succeeds(Work&& work)
    {
        if (decoder_.failedAttempts && isKnownToFail()) return false;
        int code;
        bool fits = false;
        {
            const Silence silence{*this};
            code = attempt([&] { fits = work(); });
        }
        if (!fits) {
            recover(code);
            return false;
        }
        if (isDryRun_ && log_.size() != blocks_) repeat(work);
        return true;
    }

private:
    // While the work runs, failures make no message and the value's blocks are logged.
    class Silence
    {
    public:
        explicit Silence(Attempt& attempt);

    private:
        const KeepSettings settings_;
        const Restore<VyrErrorRoutine> errorRoutine_;
        const Restore<const VyrMemMgrTable*> manager_;
        const Restore<decltype(VyrWorldBlock::allocHooks.allocValue)> copierAllocates_;
        const Restore<std::uint32_t> openAttempts_;
    };

    // After a dry run that succeeded: once more, into the caller's area. No attempt is open now, so an error is raised.
    template <class Work>
    [[gnu::noinline]] void repeat(Work& work)
    {
        undo();
        const Restore repeating{decoder_.repeatsAttempt, true};
        work();
    }

    bool isKnownToFail() const;
    void remember() const;
    void recover(int code); // 0: refused by a return
    std::uint64_t undo(std::uint64_t cost = 64);

    Decoder& decoder_;
    const ValueFrame& whole_;
    const Component& candidate_;
    std::uint8_t* const place_;
    const bool isDryRun_;
    BlockLog& log_;
    xml::Bookmark bookmark_;
    const NotesSince notes_;
    void* const root_;
    const std::size_t blocks_;
    const std::size_t keptEncodings_;
    const std::uint64_t embeddedTexts_;
    const std::uint64_t elementsRead_;
    const std::uint64_t openTypesRead_;
};

// Raises again, with a message, what no other candidate could avoid.
void raiseIfFatal(const Decoder& decoder, int code);

// Inside an attempt: whether the value at the place meets the constraints of its type.
bool meetsConstraints(Decoder& decoder, const Type& type, const std::uint8_t* place);

} // namespace vyr::exer::decode
