/*
 * Tries a coder on a list of samples in ways that go beyond a round trip: cut and damaged input,
 * input in small blocks, allocations that fail, and buffers or areas of the caller. trialsOf first
 * turns the samples into trials, each with its encoding and what may be expected of a decode. The
 * checks then run these through forEach in a world that the trials share, or in new worlds where
 * kept working memory would hide something. Failures are told through GoogleTest, and several
 * steps ask HasFailure in order to stop after the first, so the checks have to run inside a test.
 */
#include "tests/support/sweep.hpp"

#include <gtest/gtest.h>

#include <algorithm>

#include "core/table/kind.hpp"
#include "tests/support/answers.hpp"
#include "tests/support/block_manager.hpp"

namespace vyr::test {

SweepWorld::SweepWorld(const Sweep& sweep) : World(sweep.types, linkOf(sweep.rules, sweep.types)), sweep{sweep}
{
    vyrSetEncodingFlags(this, sweep.rules.flags | sweep.encodingFlags);
    vyrSetDecodingFlags(this, sweep.decodingFlags);
    EXPECT_EQ(vyrSetEncodingRules(this, sweep.rules.number), 0) << sweep.rules.name << " is not linked";
    static constexpr std::uint16_t closedSets[256] = {};
    if (controlTable->objectSetCount != 0) vyrInitObjectSetInfo(this, closedSets);
    // OER copies the encoding of VYR_KIND_OPEN_TYPE_REF_B like any other, and vyrFreePDU frees that only on request.
    if (sweep.rules.number == VYR_OER) vyrSetInternalFlags(this, VYR_API_FREE_BOUND_ENCODINGS);
    // Comes last, so that setUp can overrule the flags and rules set above.
    if (sweep.setUp) sweep.setUp(*this);
}

int SweepWorld::encodeInto(int pdu, const void* value, VyrBuf& buffer) { return vyrEncode(this, pdu, value, &buffer); }

// A failure doesn't stop the test: its code and message go into failure, for the caller to look
// at. The buffer starts out null, so the library provides it, and it is freed once its octets are
// copied.
Octets SweepWorld::encoded(int pdu, const void* value)
{
    VyrBuf buffer{};
    const int code = encodeInto(pdu, value, buffer);
    Octets octets(buffer.value, buffer.length);
    if (code != 0) octets.failure = std::to_string(code) + " " + message();
    vyrFreeBuf(this, buffer.value);
    return octets;
}

int SweepWorld::decodeInto(int pdu, const Octets& input, void*& value)
{
    Octets octets = input; // of exactly this size, so that reading on is noticed
    // data() of an empty container may be null; with room for one octet the decoder gets an
    // address even for no input.
    if (octets.empty()) octets.reserve(1);
    VyrBuf buffer{static_cast<std::uint32_t>(input.size()), octets.data()};
    return vyrDecode(this, &pdu, &buffer, &value);
}

namespace {

using Sample = Sweep::Sample;

constexpr std::uint8_t guardOctet = 0xEE;
constexpr std::size_t guardSize = 16;

// Beyond this many octets, blocks of one octet are tried on the whole encoding only.
constexpr std::size_t longEncoding = 2000;

// All of them, or the first, the last and some between.
std::vector<std::size_t> someOf(std::vector<std::size_t> all, std::size_t most)
{
    if (all.size() <= most) return all;
    // Of 100 elements with most 24, third is 8: this takes 0 to 7, then 8, 18, 29, 39, 50, 60, 71
    // and 81, then 92 to 99. As there are more than most, the steps between are at least 1 and
    // nothing comes twice.
    const std::size_t third = most / 3;
    std::vector<std::size_t> some(all.begin(), all.begin() + third);
    for (std::size_t i = 0; i < third; ++i) some.push_back(all[third + i * (all.size() - 2 * third) / third]);
    some.insert(some.end(), all.end() - third, all.end());
    return some;
}

std::vector<std::size_t> placesIn(const Octets& octets, std::size_t most)
{
    std::vector<std::size_t> places;
    for (std::size_t i = 0; i < octets.size(); ++i)
        if (!isAmidFilling(octets, i)) places.push_back(i);
    return someOf(std::move(places), octets.size() > longEncoding ? 24 : most);
}

bool isGuardWhole(const Octets& memory)
{
    return std::all_of(memory.end() - guardSize, memory.end(), [](std::uint8_t octet) { return octet == guardOctet; });
}

// A sample with what is to be expected of it.
struct Trial : Sample
{
    Trial(SweepWorld& world, const Sample& sample) : Sample{sample}
    {
        const VyrControlTable& table = *world.controlTable;
        const VyrTypeEntry& type = table.types[table.pduMap[pdu - 1]];
        const bool resolves = (world.sweep.decodingFlags & AUTOMATIC_ENCDEC) != 0;
        // An open type counts as resolved only under AUTOMATIC_ENCDEC and with a constraint. One
        // unresolved part anywhere is enough to have encodings compared instead of values.
        staysEncoded = hasPart(table, type, [resolves](const VyrTypeEntry& part) {
            const bool isResolved = resolves && part.kind == VYR_KIND_OPEN_TYPE && part.flags & VYR_TYPE_CONSTRAINED;
            return kindInfo(part).family == Family::openType && !isResolved;
        });
        // Has to be worked out before octets is filled in below, since a missing octets is what
        // shows that the encoding is to be made here.
        mayChange = !octets && std::ranges::any_of(world.sweep.rules.differences, [&](const Rules::Difference& difference) {
            return difference.message.empty() && difference.concerns && hasPart(table, type, difference.concerns);
        });
        hasSegments = hasPart(table, type, [](const VyrTypeEntry& part) {
            return kindInfo(part).links != Links::none && !kindInfo(part).isList();
        });
        if (!octets) octets = world.encoded(pdu, value);
    }

    // Of a decode that succeeded.
    void expectValue(SweepWorld& world, const void* decoded) const
    {
        if (mayChange) return;
        if (staysEncoded)
            EXPECT_EQ(comparable(world, world.encoded(pdu, decoded)), comparable(world, world.encoded(pdu, value)));
        else
            EXPECT_EQ(vyrCmpValue(&world, pdu, value, decoded), 0) << "another value comes of " << shown();
    }

    void expectDecoded(SweepWorld& world) const
    {
        void* decoded = nullptr;
        ASSERT_EQ(world.decodeInto(pdu, *octets, decoded), 0) << world.message() << shown();
        if (isOurs && world.sweep.rules.has(Rules::countsOctets)) {
            EXPECT_EQ(vyrGetBytesReadByDecoder(&world), octets->size());
        }
        expectValue(world, decoded);
        // Segments may come back cut elsewhere, which is the same value in other octets, so such
        // encodings aren't compared.
        if (isOurs && !mayChange && !hasSegments) {
            EXPECT_EQ(comparable(world, world.encoded(pdu, decoded)), comparable(world, *octets))
                << "when the decoded value is encoded";
        }
        EXPECT_EQ(vyrFreePDU(&world, pdu, decoded), 0);
    }

    // XML that stayed encoded is written back with the line breaks and indentation that it has, not with those of a value.
    Octets comparable(const SweepWorld& world, Octets encoding) const
    {
        if (!staysEncoded || !world.sweep.rules.has(Rules::isXml)) return encoding;
        Octets compact;
        compact.failure = encoding.failure;
        bool isInLayout = false;
        for (const std::uint8_t octet : encoding) {
            // A line break starts layout and the spaces right after it belong to it, while other
            // spaces are kept: "a b", a line break, two spaces and "c d" become "a bc d".
            isInLayout = octet == '\n' || (isInLayout && octet == ' ');
            if (!isInLayout) compact.push_back(octet);
        }
        return compact;
    }

    std::string shown() const { return testing::PrintToString(*octets); }

    bool staysEncoded; // an open type comes back as its encoding, so values can't be compared
    bool hasSegments;  // which a decoder may cut elsewhere
    // Set where the rules have a difference without a message that concerns some part of the type;
    // expectValue then accepts whatever value came.
    bool mayChange;
};

// Those that can be encoded; the others fail the test.
std::vector<Trial> trialsOf(const Sweep& sweep)
{
    SweepWorld world{sweep};
    std::vector<Trial> trials;
    for (const Sample& sample : sweep.samples) {
        Trial trial{world, sample};
        if (trial.octets->failure.empty())
            trials.push_back(std::move(trial));
        else
            ADD_FAILURE_AT(sample.line.file, sample.line.number)
                << sweep.rules.name << ", " << sample.what << ": " << trial.octets->failure;
    }
    return trials;
}

// Runs a check on each trial, all in one world.
void forEach(const Sweep& sweep, const std::vector<Trial>& trials, const std::function<void(SweepWorld&, const Trial&)>& check)
{
    SweepWorld world{sweep};
    // What one trial leaves in the world meets the next one. An ASSERT that fails in check ends
    // the check of that trial only, and the loop goes on.
    for (const Trial& trial : trials) {
        const testing::ScopedTrace trace{trial.line.file, trial.line.number, std::string{sweep.rules.name} + ", " + trial.what};
        check(world, trial);
    }
}

bool decodes(const Sweep& sweep) { return !sweep.rules.has(Rules::encodesOnly); }
bool isInSmallBlocks() { return BlockManager::inputBlock != 0; }

// One fault is told once, not for each size of blocks.
void inAnyMemoryUntilFailure(const std::function<void()>& test)
{
    // HasFailure also sees what failed earlier in the same test, so a sample that trialsOf could
    // not encode already keeps the test from running here.
    inAnyMemory([&] {
        if (!testing::Test::HasFailure()) test();
    });
}

// Fails the first allocation of a call, then the second, and so on. call returns its code; check looks at a success.
void failInTurn(SweepWorld& world, const std::function<int()>& call, const std::function<void()>& check)
{
    // Up to the 64th, each allocation is failed in turn; then n grows by half, to 96, 144, 216 and
    // so on, so a call with thousands of allocations needs few more tries.
    constexpr long eachUpTo = 64;
    for (long n = 1;; n += n < eachUpTo ? 1 : n / 2) {
        BlockManager::failAt = n;
        const int code = call();
        // failAt is 0 again once the allocation has failed. The exchange also disarms it
        // otherwise, so that check doesn't meet a failure meant for call.
        const bool wasReached = std::exchange(BlockManager::failAt, 0) == 0;
        if (code == 0) check(); // a coder may do without what it could not get
        ASSERT_TRUE(code == 0 || (wasReached && code == VYR_RC_OUT_OF_MEMORY))
            << "allocation " << n << " fails: code " << code << ", " << world.message();
        // The call got by with fewer than n allocations, so greater numbers would change nothing.
        if (!wasReached) return;
    }
}

void failEncoding(SweepWorld& world, const Trial& trial)
{
    VyrBuf buffer{};
    // The last attempt may have left an address that check has freed, so each one starts from an
    // empty buffer.
    const auto encode = [&] { return world.encodeInto(trial.pdu, trial.value, buffer = {}); };
    failInTurn(world, encode, [&] {
        EXPECT_EQ(Octets(buffer.value, buffer.length), *trial.octets);
        vyrFreeBuf(&world, buffer.value);
    });
}

void failDecoding(SweepWorld& world, const Trial& trial)
{
    void* value = nullptr;
    const auto decode = [&] {
        const int code = world.decodeInto(trial.pdu, *trial.octets, value = nullptr);
        EXPECT_TRUE(code == 0 || !value) << "a decode that failed left a value";
        return code;
    };
    failInTurn(world, decode, [&] {
        trial.expectValue(world, value);
        EXPECT_EQ(vyrFreePDU(&world, trial.pdu, value), 0);
    });
}

std::vector<std::uint8_t> othersThan(std::uint8_t octet, const Rules& rules)
{
    // 0x30 is replaced by FF, B0 and 31, or under XML rules by a less-than sign, an ampersand and
    // 31. FF wraps around to 00 here.
    const auto next = static_cast<std::uint8_t>(octet + 1);
    if (rules.has(Rules::isXml)) return {'<', '&', next};
    return {0xFF, static_cast<std::uint8_t>(octet ^ 0x80), next};
}

} // namespace

void Sweep::roundTrips() const
{
    const std::vector<Trial> trials = trialsOf(*this);
    inAnyMemoryUntilFailure([&] {
        forEach(*this, trials, [&](SweepWorld& world, const Trial& trial) {
            const auto thereAndBack = [&] {
                if (trial.isOurs) {
                    EXPECT_EQ(world.encoded(trial.pdu, trial.value), *trial.octets);
                }
                if (decodes(*this)) trial.expectDecoded(world);
            };
            thereAndBack();
            if (trial.isOurs && rules.has(Rules::knowsLength)) {
                EXPECT_EQ(vyrDetermineEncodingLength(&world, trial.pdu, trial.value), trial.octets->size());
            }
            if (testing::Test::HasFailure() || trial.octets->size() > longEncoding) return;
            const std::size_t blocks = BlockManager::liveBlocks(); // with the working memory that the world keeps
            // Everything was done once above, so the world has its working memory by now, and a
            // further block that stays is a leak.
            thereAndBack();
            EXPECT_LE(BlockManager::liveBlocks(), blocks) << "blocks are left";
        });
    });
}

void Sweep::cuts() const
{
    if (!decodes(*this)) return;
    const std::vector<Trial> trials = trialsOf(*this);
    inAnyMemoryUntilFailure([&] {
        forEach(*this, trials, [&](SweepWorld& world, const Trial& trial) {
            const Octets& octets = *trial.octets;
            if (isInSmallBlocks() && octets.size() > longEncoding) return;
            // A value without bits has the encoding 00 in PER and OER, of which nothing needs to be read (X.691 11.1.3).
            const bool mustFail = trial.isOurs && rules.has(Rules::refusesAnyCut) && octets != Octets{0};
            // A place is the index of an octet and serves here as the length before it, so the
            // lengths start at 0 and stay below that of the whole encoding.
            for (const std::size_t length : placesIn(octets, isInSmallBlocks() ? 48 : longEncoding)) {
                void* value = nullptr;
                const int code = world.decodeInto(trial.pdu, Octets(octets.data(), length), value);
                if (code != 0) {
                    ASSERT_EQ(value, nullptr) << "a decode that failed left a value";
                    ASSERT_FALSE(world.message().empty()) << "code " << code << " without a message";
                    continue;
                }
                SCOPED_TRACE("the first " + std::to_string(length) + " of " + trial.shown());
                EXPECT_FALSE(mustFail) << "they are accepted";
                trial.expectValue(world, value);
                vyrFreePDU(&world, trial.pdu, value);
            }
        });
    });
}

void Sweep::damage() const
{
    if (!decodes(*this)) return;
    const std::vector<Trial> trials = trialsOf(*this);
    const auto answers = [&](SweepWorld& world, const Trial& trial) {
        std::vector<std::string> all;
        for (const std::size_t place : placesIn(*trial.octets, 36)) {
            Octets damaged = *trial.octets;
            // othersThan looks at the octet before the loop changes it. It gives three for each
            // place, so entry 7 of the answers, counted from 0, is the second change at the third
            // place.
            for (const std::uint8_t other : othersThan(damaged[place], rules)) {
                damaged[place] = other;
                all.push_back(answer(world, trial.pdu, damaged, rules.number));
            }
        }
        return all;
    };
    std::vector<std::vector<std::string>> whole;
    // Long encodings are taken here too, though the second pass leaves them out, so that whole has
    // an entry for each trial and the index below fits.
    forEach(*this, trials, [&](SweepWorld& world, const Trial& trial) { whole.push_back(answers(world, trial)); });

    const BlockManager::InUse manager;
    BlockManager::inputBlock = 3;
    forEach(*this, trials, [&](SweepWorld& world, const Trial& trial) {
        if (trial.octets->size() > longEncoding) return;
        // forEach passes references to the elements of trials itself, so the distance between
        // addresses is the index; with a copy of the trial this would break.
        const std::vector<std::string>& expected = whole[&trial - trials.data()];
        const std::vector<std::string> inBlocks = answers(world, trial);
        const auto [one, other] = std::ranges::mismatch(expected, inBlocks);
        if (one == expected.end()) return;
        ADD_FAILURE() << "change " << one - expected.begin() << " of " << trial.shown() << " gives\n"
                      << *one << "\nbut in blocks of 3 octets\n"
                      << *other;
    });
}

void Sweep::failingAllocations() const
{
    for (const Trial& trial : trialsOf(*this)) {
        const testing::ScopedTrace trace{trial.line.file, trial.line.number, std::string{rules.name} + ", " + trial.what};
        for (const std::size_t blockSize : {0, 3}) {
            if (blockSize != 0 && trial.octets->size() > longEncoding) continue;
            // Declared before the world and so destroyed after it: the blocks that the world frees
            // at its end are gone when manager looks.
            const BlockManager::InUse manager; // which tells at its end of blocks that are left
            BlockManager::inputBlock = BlockManager::outputBlock = blockSize;
            SweepWorld world{*this}; // a new one, which has no working memory yet
            if (trial.isOurs) failEncoding(world, trial);
            if (decodes(*this)) failDecoding(world, trial);
        }
    }
}

void Sweep::callersBuffer() const
{
    const std::vector<Trial> trials = trialsOf(*this);
    inAnyMemoryUntilFailure([&] {
        forEach(*this, trials, [&](SweepWorld& world, const Trial& trial) {
            if (!trial.isOurs) return;
            const std::size_t length = trial.octets->size();
            const std::size_t enough = length + !rules.has(Rules::fillsBuffer); // text may end with a NUL
            // For a text of 8 octets these are 108, 9, 7 and 4. With a length of 0, length - 1
            // would wrap around, and with a length of 1 the last two are 0; such sizes are passed
            // over.
            for (const std::size_t size : {length + 100, enough, length - 1, length / 2}) {
                if (size == 0 || length == 0) continue;
                SCOPED_TRACE("a buffer of " + std::to_string(size) + " for " + std::to_string(length));
                Octets memory(size + guardSize, guardOctet);
                VyrBuf buffer{static_cast<std::uint32_t>(size), memory.data()};
                const int code = world.encodeInto(trial.pdu, trial.value, buffer);
                EXPECT_EQ(code, size < length ? VYR_RC_BUFFER_TOO_SMALL : 0) << world.message();
                EXPECT_EQ(Octets(buffer.value, buffer.length), size < length ? Octets{} : *trial.octets);
                EXPECT_TRUE(isGuardWhole(memory));
            }
        });
    });
}

void Sweep::callersArea() const
{
    if (!decodes(*this)) return;
    forEach(*this, trialsOf(*this), [&](SweepWorld& world, const Trial& trial) {
        std::size_t used = 0;
        const auto decodeInto = [&](std::size_t size) {
            SCOPED_TRACE("an area of " + std::to_string(size));
            Octets memory(size + guardSize, guardOctet);
            void* value = memory.data();
            vyrSetDecodingLength(&world, static_cast<std::uint32_t>(size));
            const int code = world.decodeInto(trial.pdu, *trial.octets, value);
            EXPECT_TRUE(isGuardWhole(memory));
            if (code != 0) return code;
            used = vyrGetDecodingLength(&world);
            // The value lies in memory, which ends with this lambda, so it is compared here and
            // not freed.
            trial.expectValue(world, value);
            return code;
        };
        // Grows fourfold from 4 KiB to at most 64 MiB until the area is large enough; used stays 0
        // if no decode succeeds.
        std::size_t plenty = 4096;
        while (decodeInto(plenty) == VYR_RC_BUFFER_TOO_SMALL && plenty < 1 << 26) plenty *= 4;
        ASSERT_NE(used, 0u) << world.message();
        const std::size_t needed = used;
        EXPECT_EQ(decodeInto(needed), 0) << world.message();
        std::vector<std::size_t> smaller;
        // For 13 octets needed these are 12, 7 and 2; the minimum keeps the last step from going
        // below 0.
        for (std::size_t size = needed - 1; size != 0; size -= std::min<std::size_t>(size, 5)) smaller.push_back(size);
        for (const std::size_t size : someOf(std::move(smaller), 24))
            EXPECT_EQ(decodeInto(size), VYR_RC_BUFFER_TOO_SMALL) << size << " of " << needed << " octets: " << world.message();
    });
}

void Sweep::memoryHandle() const
{
    if (!decodes(*this)) return;
    forEach(*this, trialsOf(*this), [&](SweepWorld& world, const Trial& trial) {
        const Octets& octets = *trial.octets;
        VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world, 64);
        // The second round shows whether the handle can be used again after it was cleaned.
        for (int round = 0; round < 2; ++round) {
            void *first = nullptr, *cut = nullptr, *second = nullptr;
            EXPECT_EQ(world.decodeInto(trial.pdu, octets, first), 0) << world.message();
            // The code isn't looked at, as a cut may be accepted. The cut stands between two whole
            // decodes, whose values are compared only afterwards, so that damage to the first one
            // shows.
            world.decodeInto(trial.pdu, Octets(octets.data(), octets.size() * 2 / 3), cut);
            EXPECT_EQ(world.decodeInto(trial.pdu, octets, second), 0) << world.message();
            for (const void* const value : {first, second})
                if (value) trial.expectValue(world, value);
            EXPECT_EQ(vyrCleanMemoryHandle(&world, handle), 0);
        }
        EXPECT_EQ(vyrDeleteMemoryHandle(&world, handle), 0);
    });
}

void Sweep::all() const
{
    // Plain round trips come first, and a check that fails keeps the later ones from running.
    for (const auto check : {&Sweep::roundTrips, &Sweep::cuts, &Sweep::damage, &Sweep::failingAllocations,
                             &Sweep::callersBuffer, &Sweep::callersArea, &Sweep::memoryHandle})
        if (!testing::Test::HasFailure()) (this->*check)();
}

} // namespace vyr::test
