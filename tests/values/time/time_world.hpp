// A world for conversions: encoding rules, and memory that may run out.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "vyr/flags.h"
#include "vyr/memory.h"
#include "vyr/messages.h"
#include "vyr/time.h"
#include "vyr/world.h"

namespace vyr::test {

// Supplies the world with malloc and free, both through the table of the memory manager and
// through its private slots. The world points to a member of this object, so the two have to stay
// together.
class TimeTest : public testing::Test
{
protected:
    TimeTest()
    {
        manager_.getUserRoutines = [](VyrGlobal*, VyrUserMalloc* allocate, VyrUserFree* release, VyrUserRealloc*) {
            *allocate = allocateBlock;
            *release = freeBlock;
            return 0;
        };
        world.memMgr = &manager_;
        world.mmPrivate[0] = reinterpret_cast<void*>(allocateBlock);
        world.mmPrivate[1] = reinterpret_cast<void*>(freeBlock);
    }

    // The world's userVar is the switch: allocateBlock returns null once it is not 0.
    void failAllocations() { world.userVar = 1; }

    // Calls convert(..., &text) and returns the text that it makes, or "code n".
    template <class Convert>
    std::string textOf(Convert&& convert)
    {
        // Null asks the converter to allocate. On failure it has to be null still.
        char* text = nullptr;
        const int code = convert(&text);
        if (code) {
            EXPECT_EQ(text, nullptr);
            return "code " + std::to_string(code);
        }
        // Copied first, since vyrFree takes the block away.
        const std::string result = text;
        vyrFree(&world, text);
        return result;
    }

    VyrGlobal world{};

private:
    static void* allocateBlock(VyrGlobal* world, std::size_t size) { return world->userVar ? nullptr : std::malloc(size); }
    static void freeBlock(VyrGlobal*, void* block) { std::free(block); }

    VyrMemMgrTable manager_{};
};

} // namespace vyr::test
