/*
 * Exercises memory handles, which take large blocks and cut the pieces of an allocation from them.
 * A handle becomes the active one when it is created, and from then on the world's malloc, free
 * and realloc routines lead to it until another is activated or it is deleted. The tests compare
 * exact sizes and printed layouts, so they depend on the bookkeeping: 20 octets for a handle, 16
 * for a block and 16 in front of a piece, with lengths rounded up to 8.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdint>
#include <cstring>
#include <numeric>
#include <random>
#include <span>
#include <string>
#include <vector>

#include "tests/support/block_manager.hpp"
#include "tests/support/empty_table.hpp"
#include "vyrapi.h"

using namespace vyr::test;

namespace {

// Collects what the world prints. The print routine is a plain function without access to the
// fixture, so the text is kept here.
std::string printed;

int keepPrinted(VyrGlobal*, const char* format, va_list arguments)
{
    char line[200];
    // A line beyond 199 characters would be cut in printed, although the returned length counts it
    // in full.
    const int length = std::vsnprintf(line, sizeof line, format, arguments);
    printed += line;
    return length;
}

class MemoryHandles : public testing::Test
{
protected:
    MemoryHandles()
    {
        EXPECT_EQ(vyrinit(&world_, &emptyTable), 0);
        vyrSetUserVprint(&world_, stdout, keepPrinted);
        printed.clear();
    }
    // This ends the world but not its handles, so each test deletes those it has created.
    ~MemoryHandles() override { vyrterm(&world_); }

    void* allocate(std::size_t size) { return vyrMalloc(&world_, size); }
    void release(void* piece) { vyrFree(&world_, piece); }
    void* resize(void* piece, std::size_t size)
    {
        // The routine is fetched anew for each call, so it is that of the handle active at that
        // moment.
        VyrUserRealloc routine{};
        vyrGetUserMallocFreeRealloc(&world_, nullptr, nullptr, &routine);
        return routine(&world_, piece, size);
    }

    // {blocks, total, internal, allocated, free}; nothing when the handle is damaged.
    std::vector<std::uint32_t> sizes(VyrMemoryHandle* handle)
    {
        VyrMemoryHandleStat is{};
        if (vyrGetMemoryHandleStat(&world_, handle, &is, 1) != 0) return {};
        // Holds for any handle that can be walked to its end: the three parts add up to the total.
        EXPECT_EQ(is.totalSize, is.internalSize + is.allocatedSize + is.freeSize);
        return {is.blockCount, is.totalSize, is.internalSize, is.allocatedSize, is.freeSize};
    }

    // As level 4 prints it.
    std::string layout(VyrMemoryHandle* handle, std::uint32_t options = 4 | VYR_STAT_NO_ADDRESSES)
    {
        printed.clear();
        VyrMemoryHandleStat statistics;
        EXPECT_EQ(vyrGetMemoryHandleStat(&world_, handle, &statistics, options), 0);
        return printed;
    }

    VyrGlobal world_{};
};

using Sizes = std::vector<std::uint32_t>;

TEST_F(MemoryHandles, TakeBlocksAsTheyNeedThem)
{
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 1000);
    ASSERT_TRUE(handle);
    EXPECT_EQ(vyrGetActiveMemoryHandle(&world_), handle);
    // Creating a handle takes no block yet; the 20 octets are its own.
    EXPECT_EQ(sizes(handle), (Sizes{0, 20, 20, 0, 0}));
    allocate(1);
    // 1068 is 20 for the handle, 16 for the block, twice 16 for the used and the free piece, 8 for
    // the rounded request and 992 that are left.
    EXPECT_EQ(sizes(handle), (Sizes{1, 1068, 68, 8, 992}));
    // The new piece needs 16 octets in front of it, so 976 use up the 992 exactly and leave a last
    // piece of length 0.
    allocate(992 - 16); // just fits
    EXPECT_EQ(sizes(handle), (Sizes{1, 1068, 84, 984, 0}));
    allocate(5001); // more than a block has room for
    // The second block is made to measure: 5001 is rounded to 5008, and 48 octets go to the block
    // and its two pieces, the last of them empty.
    EXPECT_EQ(sizes(handle), (Sizes{2, 1068 + 5008 + 48, 132, 984 + 5008, 0}));
    EXPECT_EQ(printed, "");
    EXPECT_EQ(vyrDeleteMemoryHandle(&world_, handle), 0);
}

TEST_F(MemoryHandles, JoinWhatIsReleasedSideBySide)
{
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 1000);
    void* const a = allocate(8);
    void* const b = allocate(16);
    void* const c = allocate(24);
    release(b);
    // The block's length covers the pieces and the 16 octets in front of each: 8 + 16 + 24 + 920 +
    // 4 * 16 = 1032. The handle's summary adds 36 to the internal octets, 20 for itself and 16 for
    // the block.
    EXPECT_EQ(layout(handle),
              "Handle:\n"
              "  Block #1: length = 1032 bytes\n"
              "    Fragment #1: status = 'used', length = 8\n"
              "    Fragment #2: status = 'free', length = 16\n"
              "    Fragment #3: status = 'used', length = 24\n"
              "    Fragment #4: status = 'last/free', length = 920\n"
              "  Block summary (bytes): 32 allocated, 936 free, 64 used internally\n"
              "Handle summary (bytes): 32 allocated, 936 free, 100 used internally\n");
    release(a);
    release(a); // again: nothing happens
    release(b);
    // Joining a and b gives 8 + 16 + 16 = 40 free octets, as the space in front of b becomes
    // usable too. With the 920 at the end that makes 960.
    EXPECT_EQ(layout(handle, 3 | VYR_STAT_NO_ADDRESSES),
              "Handle:\n"
              "  Block #1: length = 1032 bytes\n"
              "  Block summary (bytes): 24 allocated, 960 free, 48 used internally\n"
              "Handle summary (bytes): 24 allocated, 960 free, 84 used internally\n");
    release(c);
    const std::string whole = layout(handle, 4);
    char expected[200];
    // With c gone one free piece remains. It starts where a did and has 1032 - 16 = 1016 octets.
    std::snprintf(expected, sizeof expected, "    Fragment #1 [0x%.8llx]: status = 'last/free', length = 1016\n",
                  static_cast<unsigned long long>(reinterpret_cast<std::uintptr_t>(a)));
    EXPECT_NE(whole.find(expected), std::string::npos) << whole;
    vyrDeleteMemoryHandle(&world_, handle);
}

// Programs free more through the world than what its handle gave them: older values, and parts of them.
TEST_F(MemoryHandles, LeaveForeignMemoryAlone)
{
    void* const older = allocate(100);
    VyrMemoryHandle* const first = vyrCreateMemoryHandle(&world_, 1000);
    void* const ofFirst = allocate(100);
    VyrMemoryHandle* const second = vyrCreateMemoryHandle(&world_, 1000);
    std::array<std::uint32_t, 16> lookalike{};
    // Element 8 lies 16 octets before element 12, just where the letter of a piece would be. A
    // pointer to element 12 therefore looks like a used piece, though nothing was allocated there.
    lookalike[8] = 'a';
    const auto piece = static_cast<std::uint32_t*>(allocate(sizeof lookalike));
    std::ranges::copy(lookalike, piece);

    // In order: a value older than the handles, a piece of the inactive handle, the imitation
    // outside the handle and its copy within a real piece, a pointer off the 8-octet grid, and
    // null.
    for (void* foreign : {older, ofFirst, static_cast<void*>(lookalike.data() + 12), static_cast<void*>(piece + 12),
                          static_cast<void*>(piece + 1), static_cast<void*>(nullptr)}) {
        release(foreign);
        EXPECT_TRUE(!foreign || !resize(foreign, 10));
    }
    // Nothing was released: 100 counts as 104, and the 64 octets of the copy are still in use.
    EXPECT_EQ(sizes(first)[3], 104u);
    EXPECT_EQ(sizes(second)[3], 64u);
    EXPECT_TRUE(std::ranges::equal(lookalike, std::span{piece, lookalike.size()}));

    // Deleting one that is not active leaves the active one in its place.
    EXPECT_EQ(vyrDeleteMemoryHandle(&world_, first), 0);
    EXPECT_EQ(vyrGetActiveMemoryHandle(&world_), second);
    EXPECT_EQ(vyrDeleteMemoryHandle(&world_, second), 0);
    EXPECT_EQ(vyrGetActiveMemoryHandle(&world_), nullptr);
    release(older); // by the routine that was there before
}

TEST_F(MemoryHandles, GiveTheApplicationsRoutinesBack)
{
    static int given;
    const VyrUserMalloc own = [](VyrGlobal*, std::size_t) -> void* { return &given; };
    const VyrUserFree nothing = [](VyrGlobal*, void*) {};
    vyrSetUserMallocFreeRealloc(&world_, own, nothing, nullptr);
    VyrMemoryHandle* const first = vyrCreateMemoryHandle(&world_, 100);
    VyrMemoryHandle* const second = vyrCreateMemoryHandle(&world_, 100);
    // A new handle becomes active, so this piece comes from the second one and the next from the
    // first. Each takes 8 octets, 16 together.
    EXPECT_NE(allocate(1), &given);
    EXPECT_EQ(vyrSetActiveMemoryHandle(&world_, first), 0);
    allocate(1);
    EXPECT_EQ(sizes(first)[3] + sizes(second)[3], 16u);
    EXPECT_EQ(vyrSetActiveMemoryHandle(&world_, nullptr), 0);
    // Without an active handle the routines set before the first handle was created are in force
    // again.
    EXPECT_EQ(allocate(1), &given);
    vyrDeleteMemoryHandle(&world_, first);
    vyrDeleteMemoryHandle(&world_, second);
    vyrSetUserMallocFreeRealloc(&world_, nullptr, nullptr, nullptr);
}

TEST_F(MemoryHandles, SayThatTheyAreDamaged)
{
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 100);
    const auto older = static_cast<unsigned char*>(allocate(80));
    // The 200 octets don't fit beside the 80, so they get a block of their own.
    const auto newer = static_cast<unsigned char*>(allocate(200));
    std::memset(older + 80, 0, 1); // the letter of what comes behind
    VyrMemoryHandleStat is;
    EXPECT_EQ(vyrGetMemoryHandleStat(&world_, handle, &is, 1), VYR_RC_SERIOUS_ERROR);
    // The statistics are filled in as far as the walk came. Both blocks are counted, but the
    // damaged one adds nothing to the sizes: 20 for the handle and 48 for the newer block are all
    // there is.
    EXPECT_EQ(is.blockCount, 2u);
    EXPECT_EQ(is.allocatedSize, 200u) << "the newer block was walked before";
    EXPECT_EQ(is.internalSize, 20u + 48);
    // The length stands 4 octets into what precedes a piece, here the free one behind the 200. Now
    // the newer block can't be walked either, so the allocated size drops to 0.
    std::memset(newer + 204, 0xFF, 4); // a length
    EXPECT_EQ(vyrGetMemoryHandleStat(&world_, handle, &is, 1), VYR_RC_SERIOUS_ERROR);
    EXPECT_EQ(is.allocatedSize, 0u);
    // Cleaning doesn't rely on the damaged pieces; it lays the blocks out afresh, and the handle
    // can be walked again.
    EXPECT_EQ(vyrCleanMemoryHandle(&world_, handle), 0);
    EXPECT_EQ(sizes(handle)[3], 0u);
    vyrDeleteMemoryHandle(&world_, handle);
}

// Pieces of all sizes come and go in any order; each keeps its octets, and the account stays right.
TEST_F(MemoryHandles, KeepManyPiecesApart)
{
    struct Piece
    {
        unsigned char* data;
        std::size_t size;
        unsigned char filling;

        bool isWhole(std::size_t count) const
        {
            return std::all_of(data, data + count, [this](unsigned char octet) { return octet == filling; });
        }
    };
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 3001);
    // The fixed seed gives the same sequence of numbers in each run, so a failure can be repeated.
    std::mt19937 random{1};
    std::vector<Piece> pieces;
    std::uint32_t blocks = 0;
    for (int round = 0; round < 20; ++round) {
        for (int step = 0; step < 3000; ++step) {
            // About one size in fifty may exceed the block size of 3001; the others stay below
            // 200. Zero occurs too and must still give a pointer.
            const std::size_t size = random() % (random() % 50 == 0 ? 5000 : 200);
            const auto filling = static_cast<unsigned char>(random());
            if (pieces.empty() || random() % 3 != 0) {
                pieces.push_back({static_cast<unsigned char*>(allocate(size)), size, filling});
                ASSERT_TRUE(pieces.back().data);
                ASSERT_EQ(reinterpret_cast<std::uintptr_t>(pieces.back().data) % 8, 0u);
                std::memset(pieces.back().data, filling, size);
                continue;
            }
            // Moving the chosen piece to the end lets pop_back() remove it without shifting the
            // rest.
            std::swap(pieces[random() % pieces.size()], pieces.back());
            Piece& piece = pieces.back();
            ASSERT_TRUE(piece.isWhole(piece.size));
            if (random() % 3 == 0) {
                piece.data = static_cast<unsigned char*>(resize(piece.data, size));
                // Resizing keeps the octets up to the smaller of the two sizes. What was added
                // holds no known value, so the whole piece is filled again.
                ASSERT_TRUE(piece.isWhole(std::min(size, piece.size)));
                piece.size = size;
                std::memset(piece.data, piece.filling, size);
            } else {
                release(piece.data);
                pieces.pop_back();
            }
        }
        Sizes now = sizes(handle);
        ASSERT_EQ(now.size(), 5u);
        const std::uint32_t live = std::accumulate(pieces.begin(), pieces.end(), 0u, [](std::uint32_t sum, const Piece& piece) {
            return sum + static_cast<std::uint32_t>((piece.size + 7) / 8 * 8);
        });
        ASSERT_EQ(now[3], live);

        for (const Piece& piece : pieces) release(piece.data);
        pieces.clear();
        now = sizes(handle);
        ASSERT_EQ(now[3], 0u);
        // When everything is released, a block must be a single free piece again: 16 octets for
        // the block and 16 for the piece, 32 in all.
        ASSERT_EQ(now[2], 20 + 32 * now[0]) << "a block is left in pieces";
        // Five rounds let the number of blocks settle. The fifteen that follow may raise it by
        // less than a quarter.
        if (round == 4) blocks = now[0];
    }
    EXPECT_LT(sizes(handle)[0], blocks + blocks / 4) << "memory that was released is not used again";
    vyrDeleteMemoryHandle(&world_, handle);
}

// The default manager cuts most value blocks off the handle itself. Nobody may be able to tell.
TEST_F(MemoryHandles, HoldAValuesBlocksLikeAnyOthers)
{
    const VyrMemMgrTable& manager = *world_.memMgr;
    // Equal seeds make equal sequences of allocations and releases, so two handles filled this way
    // can be compared piece by piece. The result is what the pieces left over occupy, rounded as
    // the handle does it: 1 counts as 8, 200 as 200.
    const auto fill = [&](auto allocate) {
        std::mt19937 random{7};
        std::vector<std::pair<void*, std::uint32_t>> pieces;
        std::uint32_t used = 0;
        for (int step = 0; step < 2000; ++step) {
            if (random() % 3 != 0 || pieces.empty()) {
                const std::uint32_t size = 1 + random() % 200;
                used += pieces.emplace_back(std::memset(allocate(size), 0xFF, size), (size + 7) / 8 * 8).second;
            } else {
                std::swap(pieces[random() % pieces.size()], pieces.back());
                vyrFreeMemory(&world_, pieces.back().first);
                used -= pieces.back().second;
                pieces.pop_back();
            }
        }
        return used;
    };
    VyrMemoryHandle* const model = vyrCreateMemoryHandle(&world_, 1001);
    const std::uint32_t used = fill([&](std::size_t size) { return allocate(size); });

    for (const bool fails : {false, true}) {
        VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 1001);
        manager.beginDecodeMemory(&world_, nullptr, 0, nullptr);
        fill([&](std::size_t size) { return manager.allocDecoded(&world_, size, 0); });
        // The same pieces in the same places, though one handle was filled through vyrMalloc() and
        // the other through allocDecoded().
        EXPECT_EQ(layout(handle), layout(model));
        // Giving up a partly decoded value must return its blocks to the handle, so both accounts
        // go to 0.
        if (fails) manager.freePartial(&world_, 1, nullptr, nullptr);
        EXPECT_EQ(manager.memoryUsed(&world_, nullptr), fails ? 0 : used);
        EXPECT_EQ(sizes(handle).at(3), fails ? 0 : used);
        vyrDeleteMemoryHandle(&world_, handle);
    }
    vyrDeleteMemoryHandle(&world_, model);
}

TEST_F(MemoryHandles, YieldToRoutinesThatAreSetLater)
{
    const VyrMemMgrTable& manager = *world_.memMgr;
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 1000);
    manager.beginDecodeMemory(&world_, nullptr, 0, nullptr);
    manager.allocDecoded(&world_, 8, 1);
    static std::uint64_t own;
    vyrSetUserMallocFreeRealloc(
        &world_, [](VyrGlobal*, std::size_t) -> void* { return &own; }, [](VyrGlobal*, void*) {}, nullptr);
    // Routines set during a decoding take effect at once, even though a handle served the block
    // before. Both blocks count as the value's memory, 8 + 8.
    EXPECT_EQ(manager.allocDecoded(&world_, 8, 0), &own);
    EXPECT_EQ(manager.memoryUsed(&world_, nullptr), 16u);
    vyrDeleteMemoryHandle(&world_, handle);
}

TEST_F(MemoryHandles, CleanAtOneStroke)
{
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 1000);
    for (int i = 0; i < 100; ++i) allocate(static_cast<std::size_t>(i) * 10);
    const Sizes before = sizes(handle);
    EXPECT_EQ(vyrCleanMemoryHandle(&world_, handle), 0);
    const Sizes clean = sizes(handle);
    // Blocks and total stay as they were. A block keeps 32 internal octets, and what was allocated
    // becomes free.
    EXPECT_EQ(clean, (Sizes{before[0], before[1], 20 + before[0] * 32, 0, before[1] - 20 - before[0] * 32}));
    for (int i = 0; i < 100; ++i) allocate(static_cast<std::size_t>(i) * 10);
    EXPECT_EQ(sizes(handle)[0], before[0]);
    vyrDeleteMemoryHandle(&world_, handle);
}

TEST_F(MemoryHandles, RefuseWhatNoMemoryHolds)
{
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 1000);
    allocate(10);
    const Sizes before = sizes(handle);
    // Sizes at which the arithmetic would wrap. SIZE_MAX does so when rounded up to 8, SIZE_MAX -
    // 7 when 16 is added to it, SIZE_MAX - 22 when both are done, and UINT32_MAX - 15 plus 16 no
    // longer fits into 32 bits.
    for (const std::size_t size : {SIZE_MAX, SIZE_MAX - 7, SIZE_MAX - 22, std::size_t{UINT32_MAX} - 15})
        EXPECT_EQ(allocate(size), nullptr) << size;
    EXPECT_EQ(sizes(handle), before);
    VyrMemoryHandle* const greedy = vyrCreateMemoryHandle(&world_, UINT32_MAX);
    // The handle itself can be had, since its first block is only asked for with the first piece.
    ASSERT_TRUE(greedy);
    EXPECT_EQ(allocate(1), nullptr);
    EXPECT_EQ(vyrGetInitializedMemory(&world_, 1), nullptr);
    vyrDeleteMemoryHandle(&world_, greedy);
    vyrDeleteMemoryHandle(&world_, handle);
}

TEST_F(MemoryHandles, OutliveTheirWorldUntilDeleted)
{
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 1000);
    allocate(10);
    vyrterm(&world_);
    EXPECT_EQ(vyrGetActiveMemoryHandle(&world_), nullptr);
    // An ended world takes no handle any more, but one it had can still be deleted. The fixture's
    // destructor then ends this world a second time.
    EXPECT_EQ(vyrSetActiveMemoryHandle(&world_, handle), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCreateMemoryHandle(&world_, 1000), nullptr);
    EXPECT_EQ(vyrDeleteMemoryHandle(&world_, handle), 0);

    VyrMemoryHandleStat statistics;
    EXPECT_EQ(vyrCreateMemoryHandle(nullptr, 1000), nullptr);
    EXPECT_EQ(vyrGetActiveMemoryHandle(nullptr), nullptr);
    EXPECT_EQ(vyrSetActiveMemoryHandle(nullptr, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrCleanMemoryHandle(&world_, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrDeleteMemoryHandle(&world_, nullptr), VYR_RC_BAD_ARGUMENT);
    EXPECT_EQ(vyrGetMemoryHandleStat(&world_, nullptr, &statistics, 1), VYR_RC_BAD_ARGUMENT);
}

// A handle is unchanged by an allocation that fails, and leaves no block behind.
TEST(MemoryHandlesInTestMemory, SurviveEveryFailedAllocation)
{
    const BlockManager::InUse manager;
    VyrGlobal world{};
    ASSERT_EQ(vyrinit(&world, &emptyTable), 0);
    int failures = 0;
    for (bool done = false; !done; ++failures) {
        // Each round lets a later allocation fail, until one gets through all ten blocks.
        BlockManager::failAt = failures + 1;
        VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world, 100);
        // 100 octets fill a block of this handle, so the number of pieces had is also the number
        // of blocks it must report.
        std::uint32_t blocks = 0;
        while (handle && blocks < 10 && vyrMalloc(&world, 100)) ++blocks;
        done = blocks == 10;
        BlockManager::failAt = 0;
        if (!handle) continue;
        VyrMemoryHandleStat is{};
        EXPECT_EQ(vyrGetMemoryHandleStat(&world, handle, &is, 1), 0);
        EXPECT_EQ(is.blockCount, blocks);
        vyrDeleteMemoryHandle(&world, handle);
    }
    // The handle and its ten blocks are at least eleven allocations, and the round that succeeds
    // is counted as well.
    EXPECT_GT(failures, 10);
    vyrterm(&world);
}

TEST_F(MemoryHandles, AllocateNothingWithoutAWorld)
{
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(&world_, 1000);
    VyrUserMalloc ofHandle = nullptr;
    vyrGetUserMallocFreeRealloc(&world_, &ofHandle, nullptr, nullptr);
    // The handle is found through the world, so its routine has to return null when there is none.
    EXPECT_EQ(ofHandle(nullptr, 8), nullptr);
    vyrDeleteMemoryHandle(&world_, handle);
}

} // namespace
