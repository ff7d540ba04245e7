// The coders under random types and random octets. What a decoder accepts must encode again, and decode to the same value;
// excuses.cpp tells when it need not. Memory and time must be in proportion: proportion.hpp.
//
// Decoders have fast paths for input that they see whole, and the memory manager has one for memory handles. So each encoding
// is decoded in several ways, which must agree in the value, the code, the messages and the trace. trial.hpp tells what an
// input consists of. It is tried under each of the rules that VYR_FUZZ_RULES names ("PER,UPER"), else under all.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>
#include <string>

#include "fuzz/answer.hpp"
#include "fuzz/excuses.hpp"
#include "fuzz/mutations.hpp"
#include "fuzz/proportion.hpp"
#include "fuzz/random_encoding.hpp"
#include "fuzz/random_types.hpp"
#include "fuzz/target.hpp"
#include "tests/support/block_manager.hpp"

namespace vyr::fuzz {
namespace {

using test::BlockManager;
using test::Rules;
using Octets = std::vector<std::uint8_t>;

const std::vector<const Rules*>& chosenRules()
{
    static const std::vector<const Rules*> chosen = [] {
        std::vector<const Rules*> some;
        const char* const variable = std::getenv("VYR_FUZZ_RULES");
        for (std::string_view names = variable ? variable : ""; !names.empty();) {
            const std::string_view name = names.substr(0, names.find(','));
            some.push_back(&test::rulesNamed(name));
            names.remove_prefix(std::min(name.size() + 1, names.size()));
        }
        if (!some.empty()) return some;
        for (const Rules* const rules : test::allRules())
            if (!rules->has(Rules::encodesOnly) && (some.empty() || some.back()->number != rules->number))
                some.push_back(rules);
        return some;
    }();
    return chosen;
}

class Table
{
public:
    Table(std::uint32_t seed, const Rules& rules)
        : seed{seed},
          random_{seed},
          types_{builder_.flags(VYR_TABLE_AUTO_OPEN_TYPES).withoutPduTags().anyOrder(), random_, rules}
    {
        types_.addPdu();
        table_ = &builder_.table({linkOf(rules, builder_), vyrLinkConstraint});
    }

    const VyrControlTable& operator*() const { return *table_; }
    bool hasObjectHandles() const { return types_.hasObjectHandles(); }

    const std::uint32_t seed;

private:
    Random random_;
    test::TableBuilder builder_;
    RandomTypes types_;
    const VyrControlTable* table_;
};

// A table takes much longer to make than to try, so the last one is kept.
const Table& tableOf(std::uint32_t seed, const Rules& rules)
{
    static std::map<const Rules*, std::optional<Table>> tables;
    std::optional<Table>& last = tables[&rules];
    if (!last || last->seed != seed) last.emplace(seed, rules);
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

// Whether the encoding was accepted.
bool checkEncoding(const Table& table, const Rules& rules, const Trial& trial)
{
    checkProportion(*table, rules, trial);
    const bool isTestManagerShort = trial.shortage == Shortage::testManagerFails;
    Answer usual;
    {
        Decoding decoding{*table, rules, trial};
        usual = usually(decoding, trial);
        if (usual.value.text.size() > 1'000'000) return true; // of elements without bits; the other ways would take long
        compare(usual, inMemoryHandle(decoding, trial), "in a memory handle");
        // What was compressed never becomes an object, and nobody checks or traces the contents of objects.
        if (trial.has(compressed) && !table.hasObjectHandles()) checkCompressed(decoding, trial, usual);
        if (!isTestManagerShort) checkShortage(decoding, trial, usual);
    }
    const BlockManager::InUse manager;
    BlockManager::inputBlock = BlockManager::outputBlock = trial.blockSize;
    Decoding decoding{*table, rules, trial};
    compare(usual, usually(decoding, trial), "in small blocks");
    if (isTestManagerShort) checkShortage(decoding, trial, usual);
    return usual.code == 0;
}

// ---- Rules without a maker of random encodings ----

// The value is decoded as far as can be: what stays encoded is BER.
std::optional<Octets> encodingOfValue(const Table& table, const Rules& rules, Trial trial)
{
    trial.options = undeferred;
    Decoding decoding{*table, test::rulesNamed("BER"), trial};
    decoding.decode(trial.encoding);
    return decoding.encodedBy(rules);
}

void mutate(Octets& octets, const Rules& rules, Random random)
{
    if (random.chance(25)) return;
    if (rules.has(Rules::isXml)) return mutateXml(octets, random);
    return rules.has(Rules::hasTags) ? damage(octets, random) : mutatePacked(octets, random);
}

// How far the inputs get. A run in which few are accepted has shown little.
struct Tally
{
    long tried = 0, accepted = 0;
};

void check(const Rules& rules, Trial trial, Tally& tally)
{
    const Table& table = tableOf(trial.seed, rules);
    std::optional<Octets> encoding;
    if (rules.number != VYR_BER && trial.has(isValue)) {
        encoding = encodingOfValue(table, rules, trial);
        if (!encoding) return;
        mutate(*encoding, rules, Random{trial.mutationSeed});
        trial.encoding = *encoding;
    }
    ++tally.tried;
    tally.accepted += checkEncoding(table, rules, trial);
}

bool isBerOfValue(const Table& table, const Octets& input)
{
    Trial trial{input};
    trial.options = undeferred;
    Decoding decoding{*table, test::rulesNamed("BER"), trial};
    decoding.decode(trial.encoding);
    return decoding.discard().code == 0;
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
    ~Process()
    {
        vyrterm(&world);
        for (const auto& [name, tally] : tallies)
            std::printf("%s: %ld encodings, %ld accepted\n", name.c_str(), tally.tried, tally.accepted);
    }

    std::map<std::string, Tally> tallies;
    const Table table{0, test::rulesNamed("BER")};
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
    options = random.chance(90) ? options | isValue : options & ~isValue;
    store<std::uint16_t>(&header[Trial::optionsAt], options);

    // Several inputs in a row have the same types.
    static std::uint32_t seed = Trial{header}.seed;
    if (random.chance(8)) seed = Trial{header}.seed;
    store<std::uint32_t>(header.data(), seed);

    const Rules& rules = *random.among(chosenRules());
    const Table& table = tableOf(seed, rules);
    const bool wantsValue = rules.number != VYR_BER && options & isValue;
    for (int triesLeft = 10;; --triesLeft) {
        Octets input = randomBer(*table, random, rules.has(Rules::isXml));
        if (!wantsValue && random.chance(40)) damage(input, random);
        input.insert(input.begin(), header.begin(), header.end());
        if (!wantsValue || triesLeft == 0 || isBerOfValue(table, input)) return input;
    }
}

} // namespace vyr::fuzz

int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    using namespace vyr::fuzz;
    static Process process;
    if (size < Trial::headerSize) return 0;
    for (const auto* const rules : chosenRules()) check(*rules, Trial{{data, size}}, process.tallies[rules->name]);
    return 0;
}
