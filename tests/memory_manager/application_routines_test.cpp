// What the default memory manager takes from the application's own routines, and what it keeps away from them.
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <utility>

#include "core/call/call_of_callback.hpp"
#include "tests/memory_manager/managed_world.hpp"
#include "vyr/messages.h"

using namespace vyr;
using namespace vyr::test;

namespace {

// Counts what the application's routines hand out; the one after `left` more fails.
struct Counts
{
    int live = 0;
    int made = 0;
    int left = -1;
};
Counts counts;

void* allocate(VyrGlobal*, std::size_t size)
{
    if (counts.left == 0) return nullptr;
    --counts.left;
    ++counts.live;
    ++counts.made;
    return std::malloc(size);
}

void release(VyrGlobal*, void* block)
{
    if (block) --counts.live;
    std::free(block);
}

class ApplicationRoutines : public testing::Test
{
protected:
    ApplicationRoutines()
    {
        counts = {};
        vyrSetUserMallocFreeRealloc(&world_, allocate, release, nullptr);
    }
    ~ApplicationRoutines() override { EXPECT_EQ(counts.live, 0); }

    const VyrMemMgrTable& mm() { return *world_.mm; }

    // A value of three blocks; nullptr when the call failed, with its code.
    void* buildValue(int& code)
    {
        void* value = nullptr;
        code = world_.call([&] {
            mm().beginDecodeMemory(&world_, nullptr, 0, nullptr);
            for (int count = 0; count < 3; ++count) {
                void** const block = static_cast<void**>(mm().allocDecoded(&world_, sizeof(void*), value == nullptr));
                *block = value;
                value = block;
                mm().allocHandle(&world_, 100);
            }
        });
        if (code != 0) mm().freePartial(&world_, 1, value, nullptr);
        mm().memoryUsed(&world_, &value);
        return code == 0 ? value : nullptr;
    }

    ManagedWorld world_;
};

TEST_F(ApplicationRoutines, ProvideTheBlocksOfValuesAndNothingElse)
{
    int code;
    void* value = buildValue(code);
    EXPECT_EQ(counts.made, 3);
    while (value) { // the application may take a value apart itself
        void* const next = *static_cast<void**>(value);
        vyrFree(&world_, value);
        value = next;
    }
}

TEST_F(ApplicationRoutines, ProvideOneBlockForAnEncodingAndNoneForTheCallersBuffer)
{
    char buffer[100];
    for (void* const place : {static_cast<void*>(nullptr), static_cast<void*>(buffer)}) {
        counts.made = 0;
        EXPECT_EQ(world_.call([&] {
            Writer writer{world_, false, place, sizeof buffer};
            writer.put("text");
            writer.beginParts();
            writer.put("b");
            writer.nextPart();
            writer.put("a");
            writer.endParts(0);
            const std::string_view encoding = writer.finish();
            if (!place) vyrFree(&world_, const_cast<char*>(encoding.data()));
        }),
                  0);
        EXPECT_EQ(counts.made, place ? 0 : 1);
    }
}

TEST_F(ApplicationRoutines, MayFailAtAnyTime)
{
    int failures = 0;
    for (int code = VYR_RC_OUT_OF_MEMORY; code != 0; ++failures) {
        counts.left = failures;
        void* value = buildValue(code);
        EXPECT_EQ(code, failures < 3 ? VYR_RC_OUT_OF_MEMORY : 0);
        for (; value; value = nullptr) {
            void** const second = *static_cast<void***>(value);
            mm().releaseHandle(&world_, *second, 1);
            mm().freeDeferred(&world_, second);
            mm().freeBuf(&world_, value);
        }
    }
    EXPECT_EQ(failures, 4);

    counts.left = 0;
    EXPECT_EQ(world_.call([&] {
        Writer writer{world_, true};
        writer.put("x");
        writer.finish();
    }),
              VYR_RC_OUT_OF_MEMORY);
    mm().discardOutput(&world_);
}

// It gets the addresses of blocks of the value that are freed already.
TEST_F(ApplicationRoutines, MayUseMemoryWhileAValueIsDropped)
{
    const auto useMemory = [](VyrGlobal* world, void* block) {
        static bool isInside = false;
        if (!std::exchange(isInside, true)) {
            for (int i = 0; i < 500; ++i) vyrFreeMemory(world, vyrGetMemory(world, 8));
            isInside = false;
        }
        release(world, block);
    };
    vyrSetUserMallocFreeRealloc(&world_, allocate, useMemory, nullptr);
    mm().beginDecodeMemory(&world_, nullptr, 0, nullptr);
    for (int i = 0; i < 40; ++i) mm().allocDecoded(&world_, 8, i == 0);
    mm().freePartial(&world_, 1, nullptr, nullptr);
    mm().memoryUsed(&world_, nullptr);
    EXPECT_EQ(counts.live, 0);
}

TEST_F(ApplicationRoutines, AreNotNeeded)
{
    vyrSetUserMallocFreeRealloc(&world_, nullptr, release, nullptr);
    EXPECT_EQ(vyrMalloc(&world_, 1), nullptr);
    int code;
    void* value = buildValue(code);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(counts.made, 0);
    for (void* next; value; value = next) {
        next = *static_cast<void**>(value);
        mm().freeBuf(&world_, value);
    }
}

// The copier allocates a copy of an object's octets or name and marks that.
TEST_F(ApplicationRoutines, AMarkedObjectGoesWithTheValueItWasMadeFor)
{
    for (const int kind : {VYR_MEMORY, VYR_FILE}) {
        for (const bool fails : {false, true}) {
            void* token = nullptr;
            EXPECT_EQ(world_.call([&] {
                mm().beginDecodeMemory(&world_, nullptr, 0, nullptr);
                void* const copy = mm().allocDecoded(&world_, 10, 0);
                std::memcpy(copy, "some name", 10);
                token = mm().markObj(&world_, kind, copy);
                if (fails) unwind(5);
            }),
                      fails ? 5 : 0);
            if (fails) mm().freePartial(&world_, 1, nullptr, nullptr);
            mm().memoryUsed(&world_, &token);
            EXPECT_EQ(vyrTestObj(&world_, token), fails ? 0 : kind);
            EXPECT_EQ(counts.live, fails ? 0 : 1);
            if (!fails) mm().freeDeferred(&world_, token); // as freeing the value does
        }
    }
}

// A duplicate encodes what its source has marked; the object ends with the world that marked it.
TEST_F(ApplicationRoutines, OtherWorldsKnowMarkedObjects)
{
    char octets[] = "octets";
    void* token;
    {
        ManagedWorld source;
        token = vyrMarkObj(&source, VYR_MEMORY, octets);
        EXPECT_EQ(vyrFreeObjectStack(&world_), 0); // only its own
        EXPECT_EQ(vyrGetObj(&world_, token), octets);
    }
    EXPECT_EQ(vyrTestObj(&world_, token), VYR_OBJECT_NONE);
}

TEST_F(ApplicationRoutines, GetBackABlockThatLiesWhereAnAreaWas)
{
    void* const block = vyrMalloc(&world_, 100);
    void* value = nullptr;
    world_.call([&] {
        mm().beginDecodeMemory(&world_, block, 100, nullptr);
        value = mm().allocDecoded(&world_, 10, 1);
    });
    mm().memoryUsed(&world_, &value);
    EXPECT_EQ(mm().freePDU(&world_, 1, value, nullptr), 0) << "freeing the value itself does nothing";
    EXPECT_EQ(counts.live, 1);
    vyrFreeBuf(&world_, block);
    EXPECT_EQ(counts.live, 0);
}

TEST_F(ApplicationRoutines, AreNotNeededForAnAreaOfExactlyTheSize)
{
    alignas(8) char area[16];
    for (const std::uint32_t size : {11, 10}) {
        void* value = nullptr;
        const int code = world_.call([&] {
            mm().beginDecodeMemory(&world_, area, size, nullptr);
            value = mm().allocDecoded(&world_, 4, 1);
            mm().allocDecoded(&world_, 3, 0);
        });
        EXPECT_EQ(code, size == 11 ? 0 : VYR_RC_BUFFER_TOO_SMALL);
        EXPECT_EQ(mm().memoryUsed(&world_, &value), size == 11 ? 11u : 4u);
    }
}

// A decoder may free such blocks again.
TEST_F(ApplicationRoutines, MayHaveGivenMoreThan32BitsCount)
{
    if (sizeof(std::size_t) == 4) GTEST_SKIP();
    const auto allocateLittle = [](VyrGlobal* world, std::size_t) { return allocate(world, 1); };
    vyrSetUserMallocFreeRealloc(&world_, allocateLittle, release, nullptr);
    void* value = nullptr;
    world_.call([&] {
        mm().beginDecodeMemory(&world_, nullptr, 0, nullptr);
        value = mm().allocDecoded(&world_, 16, 1);
        mm().freeBuf(&world_, mm().allocDecoded(&world_, static_cast<std::size_t>(5ull << 30), 0));
    });
    EXPECT_EQ(mm().memoryUsed(&world_, &value), 16u);
    mm().freeBuf(&world_, value);
}

TEST(MarkedObjects, StayWhenTheCallOfACallbackEnds)
{
    char octets[] = "octets";
    void* token = nullptr;
    ManagedWorld other;
    {
        ManagedWorld world;
        const auto mark = [&] { return token = vyrMarkObj(&world, VYR_MEMORY, octets), 0; };
        runApart(world, [&] { return runApart(world, mark); });
        EXPECT_EQ(vyrGetObj(&other, token), octets);
    }
    EXPECT_EQ(vyrTestObj(&other, token), VYR_OBJECT_NONE);
}

TEST(MarkedObjects, OfAKindThatIsNotServedLeaveAMessage)
{
    ManagedWorld world;
    int socket = 3;
    EXPECT_EQ(vyrMarkObj(&world, VYR_SOCKET, &socket), nullptr);
    EXPECT_TRUE(std::strstr(vyrGetErrMsg(&world), "0002S")) << vyrGetErrMsg(&world);
    EXPECT_EQ(world.errorRoutine, nullptr);
}

} // namespace
