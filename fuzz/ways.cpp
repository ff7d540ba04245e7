/*
 * Decodes a trial in the usual way and holds that answer against those of other ways: in a memory
 * handle, compressed, short of memory and with small blocks. checkEncoding runs the first of these
 * in one Decoding, so a later way meets a world that others have used, and the small blocks in a
 * second one under the test manager. compare prints a difference and ends the process. Campaign
 * lives around these calls and counts how many encodings were accepted.
 */
#include "fuzz/ways.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "fuzz/answer.hpp"
#include "fuzz/callbacks.hpp"
#include "fuzz/excuses.hpp"
#include "fuzz/proportion.hpp"
#include "fuzz/transcript.hpp"
#include "tests/support/block_manager.hpp"

namespace vyr::fuzz {
namespace {

using test::BlockManager;
using test::Rules;

void compare(const Answer& usual, const Answer& other, const char* where)
{
    if (usual == other) return;
    usual.print();
    std::fprintf(stderr, "but %s:\n", where);
    other.print();
    std::abort();
}

Answer usually(Decoding& decoding, const Trial& trial)
{
    decoding.decode(trial.encoding);
    return decoding.answer();
}

Answer inMemoryHandle(Decoding& decoding, const Trial& trial)
{
    // The answer is complete before the handle is deleted, so the value is read while the handle
    // still exists.
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&decoding.world, 256);
    const Answer answer = usually(decoding, trial);
    vyrDeleteMemoryHandle(&decoding.world, handle);
    return answer;
}

// Compresses and expands without changing an octet.
int copyAll(VyrGlobal*, unsigned char* output, std::uint32_t* room, const unsigned char* input, std::uint32_t length,
            std::uintptr_t*)
{
    // room holds the size of the output on entry and the number of octets written on return.
    // Nothing is written if the input doesn't fit.
    if (length > *room) return -1;
    std::copy_n(input, length, output);
    *room = length;
    return 0;
}

void checkCompressed(Decoding& decoding, const Trial& trial, const Answer& usual)
{
    VyrGlobal* const world = &decoding.world;
    vyrSetCompressDecompressFunctions(world, copyAll, copyAll);
    VyrBuf plain{static_cast<std::uint32_t>(trial.encoding.size()), const_cast<std::uint8_t*>(trial.encoding.data())};
    VyrBuf packed{};
    // A failure to compress says nothing about decoding, so it is no finding.
    if (vyrCompress(world, &plain, &packed, 0) != 0) return;
    decoding.decode({packed.value, packed.length}, COMPRESS);
    vyrFreeBuf(world, packed.value);

    Answer answer = decoding.answer();
    answer.octetsRead = usual.octetsRead; // they are counted as they came
    compare(usual, answer, "compressed");
}

// The application's allocation routines. One allocation fails, as with BlockManager::failAt.
struct Failing
{
    static inline long at = 0;

    // Counts down to the failing call: with 3, the third allocation or resizing fails, and at is
    // then 0, which means that no further one does.
    static bool isDue() { return at != 0 && --at == 0; }
    static void* allocate(VyrGlobal*, std::size_t size) { return isDue() ? nullptr : std::malloc(size); }
    static void* resize(VyrGlobal*, void* block, std::size_t size) { return isDue() ? nullptr : std::realloc(block, size); }
    static void release(VyrGlobal*, void* block) { std::free(block); }
};

Answer shortOfMemory(Decoding& decoding, const Trial& trial)
{
    VyrGlobal* const world = &decoding.world;
    std::vector<std::uint8_t> area;
    switch (trial.shortage) {
        // Filled with 'x', so that a decoder that counts on zeros in the caller's memory may give
        // itself away by another answer.
        case Shortage::callersArea: area.resize(trial.room, 'x'); break;
        case Shortage::restrained: vyrSetDecodingLength(world, trial.room); break;
        case Shortage::defaultManagerFails:
            vyrSetUserMallocFreeRealloc(world, Failing::allocate, Failing::release, Failing::resize);
            Failing::at = trial.failingAllocation;
            break;
        case Shortage::testManagerFails: BlockManager::failAt = trial.failingAllocation; break;
    }
    decoding.decode(trial.encoding, trial.shortage == Shortage::restrained ? RESTRAIN : 0, area);
    // Switched off before the answer is made, since the failure may still be ahead and would hit a
    // later allocation.
    Failing::at = BlockManager::failAt = 0;
    return decoding.answer();
}

// Each way needs memory of its own amount, so any may run out of it. The world has to be as good as new afterwards.
void checkShortage(Decoding& decoding, const Trial& trial, const Answer& usual)
{
    const Answer answer = shortOfMemory(decoding, trial);
    const bool isLimited = trial.shortage == Shortage::callersArea || trial.shortage == Shortage::restrained;
    // The two limits that the caller sets have a code of their own, apart from that of a failed
    // allocation.
    const bool ranOut = answer.code == (isLimited ? VYR_RC_BUFFER_TOO_SMALL : VYR_RC_OUT_OF_MEMORY);
    // A decoder that goes on returns the code of its first message, whatever stops it later.
    const bool mayHaveRunOut = trial.has(goesOn | traced) && usual.code != 0 && answer.code == usual.code;
    if (!ranOut && !mayHaveRunOut) compare(usual, answer, "short of memory");
    if (answer.code != 0) compare(usual, usually(decoding, trial), "after a failure");
}

// GoogleTest by itself only records a failed expectation and goes on, and a fuzzing engine would
// not notice it.
struct AbortOnFailure : testing::EmptyTestEventListener
{
    void OnTestPartResult(const testing::TestPartResult& result) override
    {
        if (result.failed()) std::abort();
    }
};

} // namespace

bool checkEncoding(const VyrControlTable& table, const Rules& rules, const Trial& trial, bool hasObjectHandles)
{
    transcribe(table, rules, trial);
    checkProportion(table, rules, trial);
    // BlockManager::failAt matters only while the test manager is in use, so that shortage is
    // tried in the second half.
    const bool isTestManagerShort = trial.shortage == Shortage::testManagerFails;
    Answer usual;
    {
        Decoding decoding{table, rules, trial};
        usual = usually(decoding, trial);
        if (usual.value.text.size() > 1'000'000) return true; // of elements without bits; the other ways would take long
        compare(usual, inMemoryHandle(decoding, trial), "in a memory handle");
        // What was compressed never becomes an object, and nobody checks or traces the contents of objects.
        if (trial.has(compressed) && !hasObjectHandles) checkCompressed(decoding, trial, usual);
        if (!isTestManagerShort) checkShortage(decoding, trial, usual);
        if (trial.mutationSeed % 4 == 0) checkCallbacks(table, rules, trial); // takes as long as all the rest
    }
    // The first Decoding is gone by now, so its memory isn't left for the test manager to release.
    const BlockManager::InUse manager;
    BlockManager::inputBlock = BlockManager::outputBlock = trial.blockSize;
    Decoding decoding{table, rules, trial};
    compare(usual, usually(decoding, trial), "in small blocks");
    if (isTestManagerShort) checkShortage(decoding, trial, usual);
    return usual.code == 0;
}

Campaign::Campaign(const VyrControlTable& anyTable)
{
    // GoogleTest takes ownership of the listener and deletes it.
    testing::UnitTest::GetInstance()->listeners().Append(new AbortOnFailure);
    if (vyrinit(&world_, &anyTable) != 0) std::abort();
}

Campaign::~Campaign()
{
    vyrterm(&world_);
    for (const auto& [name, tally] : tallies_)
        std::printf("%s: %ld encodings, %ld accepted\n", name.c_str(), tally.tried, tally.accepted);
}

void Campaign::count(const Rules& rules, bool wasAccepted)
{
    Tally& tally = tallies_[rules.name];
    ++tally.tried;
    // The bool adds 1 or 0.
    tally.accepted += wasAccepted;
}

} // namespace vyr::fuzz
