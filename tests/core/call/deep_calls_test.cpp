/*
 * Checks that calls nested deep inside an encoding leave the thread its own stack however they
 * end: by return, by unwinding with an error code, by a memory fault or by cancellation. The tests
 * set a hook that runs while a value is encoded; from there descend() recurses through goDeeper()
 * and runs a chosen ending at the bottom.
 */
#include "core/call/deep_calls.hpp"

#include <gtest/gtest.h>
#include <pthread.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>

#include "core/base/errors.hpp"
#include "core/notes/notes.hpp"
#include "tests/support/cancelled_thread.hpp"
#include "tests/support/small_coder.hpp"
#include "tests/support/stack_use.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// The pointer itself is volatile, so the compiler must load it and can't reason about address 16
// beforehand; the read stays a real fault.
const char* volatile badPointer = reinterpret_cast<const char*>(16);

// A level holds 4000 octets, so 100 levels take about 400,000. Subtracting frame[0], which is 1,
// counts the levels down and also makes the array a real part of the frame.
void descend(VyrGlobal& world, int levels, void (*atBottom)())
{
    if (levels == 0) return atBottom();
    volatile char frame[4000] = {1};
    goDeeper(world, [&] { descend(world, levels - frame[0], atBottom); });
}

TEST(DeepCalls, LeaveTheThreadItsStackHoweverTheyEnd)
{
    TableBuilder types;
    World world(types.pdu(types.integer().as<std::int32_t>()), SmallCoder::link);
    vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    void (*const ends[])() = {
        [] { static_cast<void>(*static_cast<const volatile char*>(badPointer)); },
        [] { unwind(VYR_RC_INVALID_ENCODING); },
        [] {},
    };
    // One world goes through the three endings in turn, so the 0 at the end also shows that the
    // earlier error codes don't stick.
    std::vector<int> codes;
    [[maybe_unused]] const std::size_t used = stackUsedBy([&] {
        for (void (*const end)() : ends) {
            const SmallCoder::Hooks hooks;
            SmallCoder::atValue = [&](VyrGlobal& encoding) { descend(encoding, 100, end); };
            world.encode(VYR_BER, std::int32_t{1});
            codes.push_back(world.code());
        }
    });
    EXPECT_EQ(codes, (std::vector<int>{VYR_RC_ACCESS_VIOLATION, VYR_RC_INVALID_ENCODING, 0}));
#ifndef __SANITIZE_ADDRESS__
    // 112,640 octets are far less than the 400,000 of the 100 levels, so most of these must have
    // lain elsewhere.
    EXPECT_LT(used, 110u * 1024);
#endif
}

// Also after a memory fault, which leaves the spare stack by a jump.
TEST(DeepCalls, LetAThreadBeCancelledWhenTheyEnd)
{
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer reports the end of a cancelled thread itself";
#endif
    // Static, as is end, because a thread routine has to be a lambda without captures.
    static TableBuilder types;
    types.pdu(types.integer().as<std::int32_t>());
    static void (*end)();
    // The first ending is cancelled at the bottom. In the second the request is still pending when
    // the fault comes, and the pthread_testcancel() after encode() acts on it.
    void (*const ends[])() = {
        [] { pthread_cancel(pthread_self()), pthread_testcancel(); },
        [] { pthread_cancel(pthread_self()), static_cast<void>(*static_cast<const volatile char*>(badPointer)); },
    };
    for (auto* const each : ends) {
        end = each;
        const auto encode = [](void*) -> void* {
            World world(types, SmallCoder::link);
            vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
            const SmallCoder::Hooks hooks;
            SmallCoder::atValue = [](VyrGlobal& encoding) { descend(encoding, 100, end); };
            world.encode(VYR_BER, std::int32_t{1});
            pthread_testcancel();
            return nullptr;
        };
        expectCancelled(encode);
    }
}

// What lies below the stack is none of the thread's: where little of it is left, a trapping call ends at the guard page.
TEST(DeepCalls, StepOverNoGuardPage)
{
    // From low to high addresses: 64 KiB of plain memory, one guard page, 32 KiB of stack. The
    // stack grows down, so an overrun meets the guard first.
    static constexpr std::size_t below = 64 * 1024, guard = 4096, stack = 32 * 1024;
    TableBuilder types;
    World world(types.pdu(types.integer().as<std::int32_t>()), SmallCoder::link);
    vyrSetEncodingFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    const auto encode = [](void* own) -> void* {
        static_cast<World*>(own)->encode(VYR_BER, std::int32_t{1});
        return nullptr;
    };
    const auto encodeOnSmallStack = [&] {
        void* const all = mmap(nullptr, below + guard + stack, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        auto* const octets = static_cast<char*>(all);
        mprotect(octets + below, guard, PROT_NONE);
        pthread_attr_t attributes;
        pthread_attr_init(&attributes);
        pthread_attr_setstack(&attributes, octets + below + guard, stack);
        pthread_t thread;
        pthread_create(&thread, &attributes, encode, &world);
        pthread_join(thread, nullptr);
        _exit(std::all_of(octets, octets + below, [](char octet) { return octet == 0; }) ? 0 : 99);
    };
    // Death by a signal at the guard page is accepted. Only 99 fails, which says that an octet
    // below the guard is no longer the zero that mmap() gave.
    const auto isIntact = [](int status) { return !WIFEXITED(status) || WEXITSTATUS(status) != 99; };
    EXPECT_EXIT(encodeOnSmallStack(), isIntact, "");
}

// An encoder makes a world for each contained value.
TEST(DeepCalls, TakeOneStackForAllWorlds)
{
    TableBuilder types;
    types.pdu(types.integer().as<std::int32_t>());
    World outer(types, SmallCoder::link), inner(types, SmallCoder::link);
    // The inner world makes the 100 deep calls, yet only the outer one has notes afterwards.
    goDeeper(outer, [&] { descend(inner, 100, [] {}); });
    EXPECT_NE(findNotes(outer), nullptr);
    EXPECT_EQ(findNotes(inner), nullptr);
}

} // namespace
} // namespace vyr::test
