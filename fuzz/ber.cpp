// The BER decoder under random types and random octets. What it accepts must encode again by all three rules, and decode to the
// same value.
//
// The decoder has a quick way for input that it sees whole, and the memory manager has one for memory handles. So each encoding
// is decoded in several ways, which must agree in the value, the code, the messages and the trace. trial.hpp tells what an
// input consists of.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <optional>

#include "fuzz/answer.hpp"
#include "fuzz/random_encoding.hpp"
#include "fuzz/random_types.hpp"
#include "fuzz/target.hpp"
#include "tests/support/block_manager.hpp"

namespace vyr::fuzz {
namespace {

using test::BlockManager;

class Table
{
public:
    explicit Table(std::uint32_t seed)
        : seed{seed}, random_{seed}, types_{builder_.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags().anyOrder(), random_}
    {
        types_.addPdu();
        table_ = &builder_.table({vyrLinkBer, vyrLinkDer, vyrLinkCer, vyrLinkBerReal, allowCer});
    }

    const VyrControlTable& operator*() const { return *table_; }
    bool hasObjectHandles() const { return types_.hasObjectHandles(); }

    const std::uint32_t seed;

private:
    // CER is none of the rules that a table has from the start.
    static void allowCer(VyrGlobal* world)
    {
        static std::uint32_t rules = 1 << VYR_BER | 1 << VYR_DER | 1 << VYR_CER;
        vyrPrivateSetMoreFlags(world, 7, &rules);
    }

    Random random_;
    test::TableBuilder builder_;
    RandomTypes types_;
    const VyrControlTable* table_;
};

// A table takes much longer to make than to try, so the last one is kept.
const Table& tableOf(std::uint32_t seed)
{
    static std::optional<Table> last;
    if (!last || last->seed != seed) last.emplace(seed);
    return *last;
}

void compare(const Answer& usual, const Answer& other, const char* where)
{
    if (usual == other) return;
    usual.print();
    std::fprintf(stderr, "but %s:\n", where);
    other.print();
    std::abort();
}

// ---- The ways ----

Answer usually(Decoding& decoding, const Trial& trial)
{
    decoding.decode(trial.encoding);
    return decoding.answer();
}

Answer inMemoryHandle(Decoding& decoding, const Trial& trial)
{
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&decoding.world, 256);
    const Answer answer = usually(decoding, trial);
    vyrDeleteMemoryHandle(&decoding.world, handle);
    return answer;
}

// Compresses and expands without changing an octet.
int copyAll(VyrGlobal*, unsigned char* output, std::uint32_t* room, const unsigned char* input, std::uint32_t length,
            std::uintptr_t*)
{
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
        case Shortage::callersArea: area.resize(trial.room, 'x'); break;
        case Shortage::restrained: vyrSetDecodingLength(world, trial.room); break;
        case Shortage::defaultManagerFails:
            vyrSetUserMallocFreeRealloc(world, Failing::allocate, Failing::release, Failing::resize);
            Failing::at = trial.failingAllocation;
            break;
        case Shortage::testManagerFails: BlockManager::failAt = trial.failingAllocation; break;
    }
    decoding.decode(trial.encoding, trial.shortage == Shortage::restrained ? RESTRAIN : 0, area);
    Failing::at = BlockManager::failAt = 0;
    return decoding.answer();
}

// Each way needs memory of its own amount, so any may run out of it. The world has to be as good as new afterwards.
void checkShortage(Decoding& decoding, const Trial& trial, const Answer& usual)
{
    const Answer answer = shortOfMemory(decoding, trial);
    const bool isLimited = trial.shortage == Shortage::callersArea || trial.shortage == Shortage::restrained;
    const bool ranOut = answer.code == (isLimited ? VYR_RC_BUFFER_TOO_SMALL : VYR_RC_OUT_OF_MEMORY);
    // A decoder that goes on returns the code of its first message, whatever stops it later.
    const bool mayHaveRunOut = trial.has(goesOn | traced) && usual.code != 0 && answer.code == usual.code;
    if (!ranOut && !mayHaveRunOut) compare(usual, answer, "short of memory");
    if (answer.code != 0) compare(usual, usually(decoding, trial), "after a failure");
}

void check(const Trial& trial)
{
    const Table& table = tableOf(trial.seed);
    const bool isTestManagerShort = trial.shortage == Shortage::testManagerFails;
    Answer usual;
    {
        Decoding decoding{*table, trial};
        usual = usually(decoding, trial);
        compare(usual, inMemoryHandle(decoding, trial), "in a memory handle");
        // What was compressed never becomes an object, and nobody checks or traces the contents of objects.
        if (trial.has(compressed) && !table.hasObjectHandles()) checkCompressed(decoding, trial, usual);
        if (!isTestManagerShort) checkShortage(decoding, trial, usual);
    }
    const BlockManager::InUse manager;
    BlockManager::inputBlock = BlockManager::outputBlock = trial.blockSize;
    Decoding decoding{*table, trial};
    compare(usual, usually(decoding, trial), "in small blocks");
    if (isTestManagerShort) checkShortage(decoding, trial, usual);
}

// ---- Once for all inputs ----

// BlockManager tells GoogleTest when it is misused.
struct AbortOnFailure : testing::EmptyTestEventListener
{
    void OnTestPartResult(const testing::TestPartResult& result) override
    {
        if (result.failed()) std::abort();
    }
};

struct Process
{
    Process()
    {
        testing::UnitTest::GetInstance()->listeners().Append(new AbortOnFailure);
        if (vyrinit(&world, &*table) != 0) std::abort();
    }
    ~Process() { vyrterm(&world); }

    const Table table{0};
    VyrGlobal world; // keeps the default memory manager loaded: fuzzing engines hold on to the counters in it
};

} // namespace

std::vector<std::uint8_t> randomInput(Random& random)
{
    std::array<std::uint8_t, Trial::headerSize> header;
    for (std::uint8_t& octet : header) octet = static_cast<std::uint8_t>(random.below(256));
    std::uint16_t options = random.chance(20) ? goesOn : 0;
    for (unsigned option = 1; option <= UINT16_MAX; option <<= 1)
        if (random.chance(15)) options |= static_cast<std::uint16_t>(option);
    store<std::uint16_t>(&header[Trial::optionsAt], options);

    // Several inputs in a row have the same types.
    static std::uint32_t seed = Trial{header}.seed;
    if (random.chance(8)) seed = Trial{header}.seed;
    store<std::uint32_t>(header.data(), seed);

    std::vector<std::uint8_t> input = randomBer(*tableOf(seed), random);
    if (random.chance(40)) damage(input, random);
    input.insert(input.begin(), header.begin(), header.end());
    return input;
}

} // namespace vyr::fuzz

int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    using namespace vyr::fuzz;
    static Process process;
    if (size >= Trial::headerSize) check(Trial{{data, size}});
    return 0;
}
