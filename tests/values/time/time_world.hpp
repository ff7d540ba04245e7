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

class TimeTest : public testing::Test
{
protected:
    TimeTest()
    {
        manager_.getUserRoutines = [](VyrGlobal*, VyrUserMalloc* allocate, VyrUserFree* release, VyrUserRealloc*) {
            *allocate = [](VyrGlobal* world, std::size_t size) { return world->userVar ? nullptr : std::malloc(size); };
            *release = [](VyrGlobal*, void* block) { std::free(block); };
            return 0;
        };
        world.memMgr = &manager_;
    }

    void failAllocations() { world.userVar = 1; }

    // Calls convert(..., &text) and returns the text that it makes, or "code n".
    template <class Convert>
    std::string textOf(Convert&& convert)
    {
        char* text = nullptr;
        const int code = convert(&text);
        if (code) {
            EXPECT_EQ(text, nullptr);
            return "code " + std::to_string(code);
        }
        const std::string result = text;
        vyrFree(&world, text);
        return result;
    }

    VyrGlobal world{};

private:
    VyrMemMgrTable manager_{};
};

} // namespace vyr::test
