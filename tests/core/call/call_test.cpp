/*
 * Runs pieces of work through runCall and checks the code it answers with, whether the work
 * returns, raises an error, throws or touches bad memory. A CallWorld supplies the table, lock,
 * block and memory manager that a call looks at, and after each test the fixture checks that
 * nothing of the call is left in the world, the registry or the undo list. Faults are made by
 * reading badPointer in the work, the clean-up, a hook or another thread. Signal handlers belong
 * to the whole process, so tests that replace them put the former ones back, and what must kill
 * the process runs in a death test.
 */
#include "core/call/call.hpp"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <barrier>
#include <csetjmp>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string>
#include <thread>
#include <vector>

#include "coder/check_constraints.hpp"
#include "core/base/globals.hpp"
#include "core/base/undo.hpp"
#include "core/call/frame.hpp"
#include "vyr/coding.h"
#include "vyr/link.h"
#include "vyr/memory_manager.h"

namespace vyr {
namespace {

constexpr CallKind encoder{Registry::berEncoder, Direction::encode};
constexpr CallKind decoder{Registry::berDecoder, Direction::decode};
// Names its own error routine; the encoder and decoder above get vyrDenError by default.
constexpr CallKind service{Registry::copier, Direction::service, Trap::onRequest, failSilently};

// To the compiler it might point anywhere, as pointers from applications do.
const char* volatile badPointer = reinterpret_cast<const char*>(16);

// The volatile access has to be carried out although callers drop the result; a plain load could
// be optimized away, and no fault would occur.
char read(const char* pointer) { return *static_cast<const volatile char*>(pointer); }

VyrTypeEntry typeNamed(const char* name)
{
    VyrTypeEntry type{};
    type.name = name;
    return type;
}

// A world with as much around it as a call needs. Its memory manager only counts calls.
struct CallWorld : VyrGlobal
{
    // Stores addresses of the object's own members, so a copy would still point into the original.
    // Each test therefore declares its worlds in place.
    CallWorld() : VyrGlobal{}
    {
        static constexpr VyrMemMgrTable manager = [] {
            VyrMemMgrTable table{};
            // The cast holds because every world that gets this table is a CallWorld. The count is
            // thus 1 inside a call that uses the memory manager and 0 again once it has ended.
            table.beginCall = [](VyrGlobal* world) { ++static_cast<CallWorld*>(world)->memoryCalls; };
            table.endCall = [](VyrGlobal* world) { --static_cast<CallWorld*>(world)->memoryCalls; };
            return table;
        }();
        memMgr = &manager;
        critSect = &libraryLock();
        controlTable = &table;
        block = &innerBlock;
    }

    // Runs work in a call that traps memory faults.
    template <class Work>
    int trap(Work&& work)
    {
        return runCall(*this, encoder, VYR_TRAP_ACCESS_VIOLATIONS, work, [](Call&) {});
    }

    // Names are kept as integers in the table's values; title finds its own through valueSlot 0. A
    // test swaps in a bad address here to make the writing of a message fault.
    std::uintptr_t names[1]{reinterpret_cast<std::uintptr_t>("title")};
    VyrFieldEntry title{.offset = 0, .type = 0, .presenceBit = 0, .valueSlot = 0, .flags = VYR_FIELD_NAMED, .unused = 0};
    VyrTypeEntry book = typeNamed("Book");
    VyrTypeEntry text = typeNamed("Text");
    // PDU 1 is type 0, the book. PDU 2 is within the map but has no type, which is a different
    // case from a number beyond the map.
    std::uint16_t pdus[2]{0, VYR_NO_TYPE};
    // Takes the addresses of pdus, book and names, so changes to those members during a test show
    // through the table.
    VyrControlTable table = [this] {
        VyrControlTable made{};
        made.version = VYR_TABLE_VERSION;
        made.pduCount = 2;
        made.typeCount = 1;
        made.pduMap = pdus;
        made.types = &book;
        made.values = names;
        return made;
    }();
    VyrWorldBlock innerBlock{};
    int memoryCalls = 0;
};

class Calls : public testing::Test
{
protected:
    // Runs after tests that faulted as well as after those that ended normally, so each way out of
    // a call has to restore the same state. Worlds that a test declares itself aren't covered;
    // such tests check them on their own.
    void TearDown() override
    {
        for (int list = 0; list < static_cast<int>(Registry::count); ++list) {
            EXPECT_EQ(runningCalls(static_cast<Registry>(list)), nullptr);
        }
        EXPECT_EQ(world.errorRoutine, nullptr);
        EXPECT_EQ(world.frames, nullptr);
        EXPECT_EQ(world.walkTable, nullptr);
        EXPECT_EQ(world.internalFlags, 0u);
        EXPECT_EQ(world.memoryCalls, 0);
        EXPECT_EQ(Undo::mark(), nullptr);
    }

    CallWorld world;
};

// ---- Results and clean-up ----

TEST_F(Calls, AnswerWithTheCodeOfWhatEndedThem)
{
    // Work may return nothing, which counts as 0, or a code that is passed on unchanged. The later
    // cases leave the work by an error, by unwind and by a C++ exception.
    const auto run = [&](auto work) { return runCall(world, encoder, 0, work, [](Call&) {}); };
    EXPECT_EQ(run([](Call&) {}), 0);
    EXPECT_EQ(run([](Call&) { return 17; }), 17);
    EXPECT_EQ(run([](Call& call) { raise(call.world, Row::badChoiceSelector, 7); }), 9);
    EXPECT_STREQ(world.errMsg, "E0009S: Out-of-range CHOICE selector: 7.\n");
    EXPECT_EQ(run([](Call&) { unwind(44); }), 44);
    EXPECT_EQ(run([](Call&) { unwind(0); }), 18) << "a failure is never reported as success";
    EXPECT_EQ(run([](Call&) { throw std::bad_alloc{}; }), 8);
}

TEST_F(Calls, CleanUpOnlyAfterAFailure)
{
    std::string steps;
    const auto run = [&](int code, auto cleanUp) {
        steps.clear();
        return runCall(
            world, decoder, 0,
            [&](Call&) {
                steps += 'w';
                if (code != 0) unwind(code);
            },
            [&](Call& call) {
                steps += 'c';
                EXPECT_EQ(call.code, code);
                // The frames are already wound back to the call's own when the clean-up runs, so
                // it doesn't see those of the failed work.
                EXPECT_EQ(world.frames, &call.top);
                cleanUp(call);
            });
    };
    EXPECT_EQ(run(0, [](Call&) {}), 0);
    EXPECT_EQ(steps, "w");
    EXPECT_EQ(run(5, [](Call&) {}), 5);
    EXPECT_EQ(steps, "wc");
    EXPECT_EQ(run(5, [](Call& call) { call.code = 4; }), 4) << "a decode that went on after an error keeps its first code";
    // An error in the clean-up replaces the code by 18, not by that of outOfMemory, and the steps
    // show that the clean-up isn't run a second time for it.
    EXPECT_EQ(run(5, [](Call& call) { raise(call.world, Row::outOfMemory); }), 18);
    EXPECT_EQ(steps, "wc");
}

// The defects add up, and each new code hides the one before: a missing lock (19) is found before
// a missing memory manager (38), and that before a wrong table version (7). Neither work nor
// clean-up may run in a refused call.
TEST_F(Calls, AreRefusedBeforeTheyBegin)
{
    const auto run = [&](std::uint32_t flags) {
        return runCall(
            world, encoder, flags, [](Call&) { ADD_FAILURE(); }, [](Call&) { ADD_FAILURE(); });
    };
    world.table.version = 14;
    EXPECT_EQ(run(0), 7);
    EXPECT_EQ(run(VYR_TRAP_ACCESS_VIOLATIONS), 7);
    EXPECT_STREQ(world.errMsg,
                 "E0007S: The files generated by the ASN.1 compiler are incompatible with the runtime library "
                 "version, 15.\n");
    world.memMgr = nullptr;
    EXPECT_EQ(run(0), 38);
    world.critSect = nullptr;
    EXPECT_EQ(run(VYR_TRAP_ACCESS_VIOLATIONS), 19);
    EXPECT_STREQ(world.errMsg, "E0005S: Global data access serialization error.\n");
}

TEST_F(Calls, LeaveMemoryToTheCallAroundAContainedValue)
{
    const auto callsInside = [&](const CallKind& kind) {
        // Would stay -1 if the work never ran, which 0 couldn't tell from a call without memory.
        int inside = -1;
        runCall(
            world, kind, 0, [&](Call&) { inside = world.memoryCalls; }, [](Call&) {});
        return inside;
    };
    EXPECT_EQ(callsInside(decoder), 1);
    EXPECT_EQ(callsInside(service), 0);
    // Marks the block as that of a contained value: the decoder then leaves the memory manager to
    // the call around it, while the encoder still begins a memory call.
    world.block->nestedCall = 1;
    EXPECT_EQ(callsInside(decoder), 0);
    EXPECT_EQ(callsInside(encoder), 1) << "it has a world of its own";
}

TEST_F(Calls, PrepareTheWorldForMessages)
{
    struct
    {
        const CallKind& kind;
        std::uint32_t flags, decoding, printing;
    } const cases[] = {
        {encoder, 0, 0, 0},
        {decoder, 0, 1, 0},
        {decoder, DEBUGPDU, 1, VYR_IF_PRINT_ERRORS},
        {encoder, VYR_PRINT_MESSAGES, 0, VYR_IF_PRINT_ERRORS},
    };
    for (const auto& [kind, flags, decoding, printing] : cases) {
        // Leftovers of an earlier call, which the next one has to clear before its work begins.
        world.firstError = world.perFirstError = 5;
        runCall(
            world, kind, flags,
            [&](Call& call) {
                EXPECT_EQ(world.errorRoutine, vyrDenError);
                EXPECT_EQ(world.walkTable, world.controlTable);
                EXPECT_EQ(world.frames, &call.top);
                EXPECT_EQ(world.decoding, decoding);
                EXPECT_EQ(vyrCallerIsDecoder(&world), decoding);
                // The same world serves all cases, so a print flag that outlived its call would
                // show up in the next one.
                EXPECT_EQ(world.internalFlags, printing);
                EXPECT_EQ(world.firstError + world.perFirstError, 0u);
            },
            [](Call&) {});
    }
}

// ---- Trapping ----

TEST_F(Calls, TrapAsTheirFlagsSay)
{
    // With no flags, the kind decides. TRAPPING alone refuses trapping for both kinds, but an
    // explicit VYR_TRAP_ACCESS_VIOLATIONS wins over it.
    struct
    {
        std::uint32_t flags;
        bool onRequest, unlessRefused;
    } const cases[] = {
        {0, false, true},
        {TRAPPING, false, false},
        {VYR_TRAP_ACCESS_VIOLATIONS, true, true},
        {VYR_TRAP_ACCESS_VIOLATIONS | TRAPPING, true, true},
    };
    for (const auto& [flags, onRequest, unlessRefused] : cases) {
        for (const Trap trap : {Trap::onRequest, Trap::unlessRefused}) {
            const CallKind kind{Registry::xerEncoder, Direction::encode, trap};
            const bool expected = trap == Trap::onRequest ? onRequest : unlessRefused;
            runCall(
                world, kind, flags,
                [&](Call& call) {
                    EXPECT_EQ(call.traps(), expected) << flags;
                    // Inside the call the flag means that this call doesn't trap, whatever was
                    // passed in: with both flags given, it is cleared.
                    EXPECT_EQ((call.flags & TRAPPING) != 0, !expected);
                    // Only a call that traps is entered in the registry.
                    EXPECT_EQ(runningCalls(Registry::xerEncoder) != nullptr, expected);
                },
                [](Call&) {});
        }
    }
}

TEST_F(Calls, EndWithTheWayToABadPointer)
{
    const int code = world.trap([&](Call&) {
        resolvePdu(world, 1);
        // The message is put together from what is on record at the fault: the PDU number, the
        // frame of the book with the field it descended to, and the frame of the title. Both
        // frames are named variables because a temporary would be gone before the read.
        Frame book{world, world.book};
        book.descend(world.title, 1);
        const Frame title{world, world.text};
        read(badPointer);
    });
    EXPECT_EQ(code, 14);
    EXPECT_STREQ(world.errMsg,
                 "E0014S: A memory-violation error occurred, signal 11; check field 'title' (type: Text) of PDU #1 "
                 "'Book'.\n");
    EXPECT_EQ(world.trap([](Call&) {}), 0) << "the world serves on";
}

TEST_F(Calls, EndAtAFaultWhileTheMessageIsWritten)
{
    // The name of the field can't be read now, so a second fault occurs while the first is being
    // described. The message then falls back to the PDU number alone, and the code stays 14.
    world.names[0] = reinterpret_cast<std::uintptr_t>(badPointer);
    const int code = world.trap([&](Call&) {
        resolvePdu(world, 1);
        Frame book{world, world.book};
        book.descend(world.title, 1);
        const Frame title{world, world.text};
        read(badPointer);
    });
    EXPECT_EQ(code, 14);
    EXPECT_STREQ(world.errMsg, "E0014S: A memory-violation error occurred, signal 11; check PDU #1.\n");
}

TEST_F(Calls, EndWhenAFileIsShorterThanItsMapping)
{
    // The new file is empty. Mapping it succeeds, but a page wholly beyond the end of the file
    // raises SIGBUS, not SIGSEGV, when it is read.
    const int file = memfd_create("short", 0);
    void* const page = mmap(nullptr, 1, PROT_READ, MAP_SHARED, file, 0);
    ASSERT_NE(page, MAP_FAILED);
    EXPECT_EQ(world.trap([&](Call&) { read(static_cast<const char*>(page)); }), 14);
    EXPECT_TRUE(std::string_view{world.errMsg}.starts_with("E0014S: A memory-violation error occurred, signal 7"));
    munmap(page, 1);
    close(file);
}

// Each level keeps a page, so that the compiler can't make a loop of it.
int exhaustStack(int levels)
{
    volatile char page[4096];
    page[levels % sizeof page] = 1;
    // Reading page[0] after the inner call keeps this from being a tail call, which could reuse
    // one stack frame for all levels.
    return levels == 0 ? 0 : exhaustStack(levels - 1) + page[0];
}

TEST_F(Calls, EndWhenTheStackIsExhausted)
{
    // A handler can't run on a stack that is used up, so it needs another one. The repetition
    // shows that this other stack and the signal are ready again after each fault.
    for (int time = 0; time < 3; ++time) EXPECT_EQ(world.trap([](Call&) { exhaustStack(1'000'000'000); }), 14);
}

TEST_F(Calls, PutBackWhatAFaultLeftChanged)
{
    world.encRules = VYR_XER;
    const int code = world.trap([&](Call&) {
        // Three changes are open at the fault, two of them to encRules. They have to be undone
        // last first: OER gives way to BER, then BER to XER. The other way round, encRules would
        // end as BER.
        const Restore rules{world.encRules, VYR_BER};
        const Restore block{world.block, nullptr};
        const Restore again{world.encRules, VYR_OER};
        read(badPointer);
    });
    EXPECT_EQ(code, 14);
    EXPECT_EQ(world.encRules, std::uint32_t{VYR_XER});
    EXPECT_EQ(world.block, &world.innerBlock);
}

TEST_F(Calls, CleanUpAfterAFaultAndSurviveOneInIt)
{
    int cleaned = 0;
    // The work always faults; the argument decides whether the clean-up faults too. Its own fault
    // yields 18, and the count of 2 shows one clean-up for each run.
    const auto run = [&](const char* inCleanUp) {
        return runCall(
            world, decoder, VYR_TRAP_ACCESS_VIOLATIONS, [](Call&) { read(badPointer); },
            [&](Call& call) {
                ++cleaned;
                EXPECT_EQ(call.code, 14);
                read(inCleanUp);
            });
    };
    EXPECT_EQ(run("readable"), 14);
    EXPECT_EQ(run(badPointer), 18);
    EXPECT_EQ(cleaned, 2);
}

TEST_F(Calls, EndAtAFaultBeforeTheWorkBegins)
{
    // The fault occurs while the call is still being set up, so trapping has to be in force before
    // the table is first read.
    world.controlTable = reinterpret_cast<const VyrControlTable*>(badPointer);
    EXPECT_EQ(world.trap([](Call&) { ADD_FAILURE(); }), 14);
}

// A call inside another catches its own faults, also when it did not ask for it: else they would pass by its clean-up.
TEST_F(Calls, NestAndEndFromTheInsideOut)
{
    // One inner call asks for trapping and the other refuses it, yet both catch their fault,
    // because the outer call traps.
    for (const std::uint32_t innerFlags : {VYR_TRAP_ACCESS_VIOLATIONS, TRAPPING}) {
        CallWorld inner;
        bool cleaned = false;
        const int code = world.trap([&](Call&) {
            const int innerCode = runCall(
                inner, decoder, innerFlags, [](Call&) { read(badPointer); }, [&](Call&) { cleaned = true; });
            EXPECT_EQ(innerCode, 14);
            EXPECT_EQ(inner.memoryCalls, 0);
            // The inner call has ended by now. This second fault shows that the outer one still
            // traps afterwards.
            read(badPointer);
        });
        EXPECT_EQ(code, 14);
        EXPECT_TRUE(cleaned);
    }
}

TEST_F(Calls, TellTheApplicationOfAFault)
{
    // Static because the hooks are plain function pointers, and a lambda that captures can't
    // become one.
    static std::vector<std::int64_t> heard;
    heard.clear();
    // The hook object starts with the pointer to its routine. The library gets the address of the
    // object, not the routine itself.
    struct
    {
        VyrErrorRoutine routine = [](VyrGlobal* world, int row, const void* detail) {
            std::int64_t signal;
            std::memcpy(&signal, detail, sizeof signal);
            heard = {row, signal};
            // Reports another error from within the report of the fault. Neither errMsg nor
            // firstError may change through it: both still tell of 14 at the end.
            vyr_apiError(world, world->errMsg, static_cast<int>(Row::nullArgument), 'E', nullptr); // as a call would
            return 0;
        };
    } hook;
    world.errorHookObject = &hook;
    world.block->errorHook = [](VyrGlobal* world) {
        heard.push_back(world->block->lastMessage);
        read(badPointer);
    };
    EXPECT_EQ(world.trap([](Call&) { read(badPointer); }), 14) << "a hook that faults changes nothing more";
    // Row 9 with its signal comes first, then lastMessage as the second hook saw it. The row
    // differs from the code 14 that the call answers with.
    EXPECT_EQ(heard, (std::vector<std::int64_t>{9, SIGSEGV, 9}));
    EXPECT_TRUE(std::string_view{world.errMsg}.starts_with("E0014S")) << world.errMsg;
    EXPECT_EQ(world.firstError, 14u);
}

TEST_F(Calls, UseTheErrorRoutineOfTheirService)
{
    // The routine leaves the call at once with 1000 plus the row, so 1004 and 1009 tell which row
    // it was given. Raised errors and faults both come through it, and as it writes no message,
    // errMsg stays empty.
    constexpr CallKind counting{Registry::checker, Direction::service, Trap::onRequest,
                                [](VyrGlobal*, int row, const void*) -> int { unwind(1000 + row); }};
    const auto run = [&](auto work) { return runCall(world, counting, VYR_TRAP_ACCESS_VIOLATIONS, work, [](Call&) {}); };
    EXPECT_EQ(run([&](Call&) { raise(world, Row::nullArgument); }), 1004);
    EXPECT_EQ(run([&](Call&) { read(badPointer); }), 1009);
    EXPECT_STREQ(world.errMsg, "");
}

// ---- Threads and the program's own handlers ----

TEST_F(Calls, FaultInOneThreadAndNotInTheOther)
{
    constexpr int threads = 4;
    // Declared before the threads: each jthread joins when it is destroyed, so the barrier
    // outlives its users.
    std::barrier together{threads};
    std::vector<std::jthread> running;
    for (int thread = 0; thread < threads; ++thread) {
        running.emplace_back([&, thread] {
            CallWorld mine;
            for (int time = 0; time < 200; ++time) {
                // Threads 0 and 2 fault in even rounds, 1 and 3 in odd ones. The barrier holds all
                // four inside their calls until the last arrives, so faults and good reads happen
                // side by side. Every thread has to arrive in each round, or the others would wait
                // for good.
                const bool faults = (time + thread) % 2 == 0;
                const int code = mine.trap([&](Call&) {
                    together.arrive_and_wait();
                    read(faults ? badPointer : "readable");
                });
                EXPECT_EQ(code, faults ? 14 : 0);
                EXPECT_EQ(mine.memoryCalls, 0);
            }
        });
    }
}

TEST_F(Calls, LeaveTheProgramsHandlerInPlace)
{
    // Static so that the handler, a lambda without captures, can reach it.
    static sigjmp_buf here;
    struct sigaction own = {};
    own.sa_handler = [](int) { siglongjmp(here, 1); };
    struct sigaction before;
    sigaction(SIGSEGV, &own, &before);

    EXPECT_EQ(world.trap([](Call&) { read(badPointer); }), 14);
    struct sigaction after;
    // Fetches the handler that the call left behind and takes the test's own out in the same step,
    // so that a failed check doesn't run with it.
    sigaction(SIGSEGV, &before, &after);
    EXPECT_EQ(after.sa_handler, own.sa_handler);
    sigaction(SIGSEGV, &own, nullptr);

    // While a call of another thread traps, a fault on this one belongs to the program.
    std::barrier begun{2};
    std::barrier over{2};
    std::jthread other{[&] {
        CallWorld theirs;
        theirs.trap([&](Call&) {
            begun.arrive_and_wait();
            over.arrive_and_wait();
        });
    }};
    begun.arrive_and_wait();
    // The second return comes from the handler and makes caught true, which skips the read.
    // Passing 1 saves the signal mask as well: SIGSEGV is blocked while its handler runs and would
    // stay so after the jump.
    const bool caught = sigsetjmp(here, 1) != 0;
    if (!caught) read(badPointer);
    // Lets the other call end only now, so that it was trapping throughout the fault above.
    over.arrive_and_wait();
    other.join();
    sigaction(SIGSEGV, &before, nullptr);
    EXPECT_TRUE(caught);
}

TEST_F(Calls, KeepAHandlerInstalledDuringTheCallAndRestoreTheRest)
{
    struct sigaction own = {};
    own.sa_handler = [](int) {};
    struct sigaction segvBefore, busBefore, segvAfter, busAfter;
    stack_t stackBefore, stackAfter;
    sigaction(SIGSEGV, nullptr, &segvBefore);
    sigaction(SIGBUS, nullptr, &busBefore);
    sigaltstack(nullptr, &stackBefore);

    // Only SIGBUS gets a new handler during the call, and that one has to survive it. SIGSEGV and
    // the signal stack were left alone, so they go back to what they were before.
    EXPECT_EQ(world.trap([&](Call&) { sigaction(SIGBUS, &own, nullptr); }), 0);
    sigaction(SIGSEGV, nullptr, &segvAfter);
    sigaction(SIGBUS, &busBefore, &busAfter);
    sigaltstack(nullptr, &stackAfter);
    EXPECT_EQ(busAfter.sa_handler, own.sa_handler);
    EXPECT_EQ(segvAfter.sa_handler, segvBefore.sa_handler);
    EXPECT_EQ(stackAfter.ss_sp, stackBefore.ss_sp);
    EXPECT_EQ(stackAfter.ss_flags, stackBefore.ss_flags);
}

// Whatever the program's handlers need is theirs; ours takes a stack only where there is none, or a small one.
TEST_F(Calls, LeaveTheProgramItsSignalStack)
{
    static char room[64 * 1024];
    // 64 KiB is enough to be used as it is; 16 KiB is too small, and the call puts a stack of its
    // own in place for its duration.
    for (const std::size_t size : {sizeof room, sizeof room / 4}) {
        stack_t own{}, before{}, inside{};
        own.ss_sp = room;
        own.ss_size = size;
        ASSERT_EQ(sigaltstack(&own, &before), 0);
        EXPECT_EQ(world.trap([&](Call&) { sigaltstack(nullptr, &inside); }), 0);
        EXPECT_EQ(inside.ss_sp == room, size == sizeof room);
        EXPECT_EQ(world.trap([](Call&) { read(badPointer); }), 14);
        // Puts back the stack from before the test and fetches the current one, which has to be
        // the program's again in both rounds.
        sigaltstack(&before, &inside);
        EXPECT_EQ(inside.ss_sp, room);
    }
}

// A fault ends the process as it does in any program, without a sanitizer's report.
void withoutSanitizer(auto action)
{
    // Sanitizers install a handler of their own for SIGSEGV; with the default action the process
    // dies by the signal, which the tests look for.
    std::signal(SIGSEGV, SIG_DFL);
    action();
}

// The ending DeathTest makes GoogleTest run this suite ahead of the others, before they have
// started threads.
class CallsDeathTest : public Calls
{
protected:
    // That style starts the program anew, which a program in an emulator can't do.
    CallsDeathTest() { testing::FLAGS_gtest_death_test_style = std::getenv("VYR_TESTS_EMULATED") ? "fast" : "threadsafe"; }

    // While another thread is in a call that traps.
    static void faultBesideACall()
    {
        std::barrier begun{2};
        std::jthread other{[&] {
            CallWorld theirs;
            theirs.trap([&](Call&) {
                begun.arrive_and_wait();
                // Keeps the other call open until the process dies. Nothing wakes it, so the fault
                // below has to end the program.
                pause();
            });
        }};
        begun.arrive_and_wait();
        read(badPointer);
    }
};

TEST_F(CallsDeathTest, AFaultOutsideOfCallsKillsTheProgram)
{
    // The library's handler is in place because of the other thread, but the faulting thread has
    // no call to end. The signal has to take its default effect.
    EXPECT_EXIT(withoutSanitizer(faultBesideACall), testing::KilledBySignal(SIGSEGV), "");
}

// Servers block all signals in their threads. The kernel kills a process that faults with SIGSEGV blocked.
TEST_F(CallsDeathTest, FaultsAreTrappedWhereSignalsAreBlocked)
{
    const auto faultWhileBlocked = [&] {
        sigset_t all, after;
        sigfillset(&all);
        pthread_sigmask(SIG_BLOCK, &all, nullptr);
        const int code = world.trap([](Call&) { read(badPointer); });
        pthread_sigmask(SIG_BLOCK, nullptr, &after);
        // Exits with 14 only if both signals are blocked again after the call, else with 99. The
        // call may thus unblock them while it runs but has to put the thread's mask back.
        std::_Exit(sigismember(&after, SIGSEGV) && sigismember(&after, SIGBUS) ? code : 99);
    };
    EXPECT_EXIT(withoutSanitizer(faultWhileBlocked), testing::ExitedWithCode(14), "");
}

// A crash reporter that is installed while a call traps takes our handler for the one before it.
TEST_F(CallsDeathTest, ACrashIsReportedOnce)
{
    static struct sigaction beforeReporter;
    static int reports = 0;
    const auto crash = [&] {
        world.trap([&](Call&) {
            struct sigaction reporter = {};
            reporter.sa_flags = SA_SIGINFO;
            reporter.sa_sigaction = [](int signal, siginfo_t* info, void* context) {
                // A second report means that the two handlers pass the signal to each other in a
                // circle; 99 makes that fail instead of looping.
                if (++reports > 1) std::_Exit(99);
                beforeReporter.sa_sigaction(signal, info, context);
            };
            sigaction(SIGSEGV, &reporter, &beforeReporter);
        });
        // This call begins with the reporter installed, so each handler could now take the other
        // for its predecessor. The crash that follows has to pass through the reporter once and
        // then kill the process.
        world.trap([](Call&) {});
        faultBesideACall();
    };
    EXPECT_EXIT(withoutSanitizer(crash), testing::KilledBySignal(SIGSEGV), "");
}

TEST_F(CallsDeathTest, ASignalFromOutsideIsNoFault)
{
    // The signal is sent, not caused by a memory access, so the call must not turn it into 14
    // although it traps.
    const auto raiseInACall = [&] { world.trap([](Call&) { std::raise(SIGSEGV); }); };
    EXPECT_EXIT(withoutSanitizer(raiseInACall), testing::KilledBySignal(SIGSEGV), "");
}

// ---- PDU numbers and constraints ----

TEST_F(Calls, FindTheTypeOfAPdu)
{
    // PDU numbers start at 1 and go through the map: 1 gives pdus[0] and so the book, and 3 is
    // beyond its two entries. With VYR_API_TYPE_INDEXES the number is the index of a type: 0 is
    // the book, and 1 is already too high.
    struct
    {
        std::uint32_t apiFlags;
        std::uint16_t presetDecFlags;
        int pdu;
        bool found;
    } const cases[] = {
        {0, 0, 1, true},
        {0, 0, 0, false},
        {0, 0, -1, false},
        {0, 0, 2, false}, // has no type
        {0, 0, 3, false},
        {VYR_API_TYPE_INDEXES, 0, 0, true},
        {VYR_API_TYPE_INDEXES, 0, 1, false},
        {VYR_API_TYPE_INDEXES, 0, -1, false},
        {0, VYR_PRESET_TYPE_INDEXES, 0, false},
        {0, VYR_PRESET_TYPE_INDEXES, 1, false},
    };
    for (const auto& [apiFlags, presetDecFlags, pdu, found] : cases) {
        SCOPED_TRACE(testing::Message() << apiFlags << ' ' << presetDecFlags << ' ' << pdu);
        world.apiFlags = apiFlags;
        world.presetDecFlags = presetDecFlags;
        const int code = runCall(
            world, encoder, 0, [&](Call&) { EXPECT_EQ(&resolvePdu(world, pdu), &world.book); }, [](Call&) {});
        EXPECT_EQ(code, found ? 0 : 3);
        // The number is recorded even when it is refused.
        EXPECT_EQ(world.pduNumber, pdu);
        if (found) continue;
        EXPECT_EQ(world.errMsg, "E0003S: PDU number not in range: " + std::to_string(pdu) + ".\n");
    }
}

TEST_F(Calls, CheckConstraintsWhereTheTableHasSome)
{
    static int checks;
    checks = 0;
    // Replaces the checker in a table shared by the whole program. The Restore ends with the test
    // body, before TearDown looks at the undo list.
    const Restore checker{pointerTbl.constrain, [](VyrGlobal* world, int pdu, const void*, const VyrControlTable*) {
                              ++checks;
                              // The flag is on only during the check. TearDown finds internalFlags
                              // at 0, although one check ended in an error.
                              EXPECT_TRUE(world->internalFlags & VYR_IF_NO_POSITION);
                              if (pdu == 2) raise(*world, Row::presence);
                              return 0;
                          }};
    const auto check = [&](std::uint32_t flags, int pdu = 1) {
        return runCall(
            world, encoder, flags, [&](Call& call) { checkConstraints(call, pdu, "value"); }, [](Call&) {});
    };
    EXPECT_EQ(check(0), 0);
    EXPECT_EQ(checks, 0) << "no constraints in the table";
    world.table.flags = VYR_TABLE_CONSTRAINTS;
    EXPECT_EQ(check(0), 0);
    EXPECT_EQ(check(0, 2), 17);
    EXPECT_EQ(checks, 2);
    // PDU 2 would fail if it were checked, so a result of 0 shows that the check was skipped, as
    // does the count that stays at 2.
    EXPECT_EQ(check(NOCONSTRAIN, 2), 0);
    world.block->nestedCall = 1;
    EXPECT_EQ(check(0, 2), 0);
    EXPECT_EQ(checks, 2);
}

// ---- The registry, as applications may use it ----

TEST_F(Calls, RegisterByThread)
{
    VyrCallRegistration* list = nullptr;
    EXPECT_EQ(vyr_serializeGlobalAccess(nullptr, nullptr, &list), 0) << "an empty list";
    VyrCallRegistration first;
    VyrCallRegistration second;
    VyrCallRegistration foreign;
    EXPECT_EQ(vyr_serializeGlobalAccess(&world, &first, &list), 1);
    // Joined at once, so the foreign entry surely lies between the other two, and it stays listed
    // after its thread has ended.
    std::thread{[&] { vyr_serializeGlobalAccess(&world, &foreign, &list); }}.join();
    EXPECT_EQ(vyr_serializeGlobalAccess(&world, &second, &list), 1);
    EXPECT_EQ(list, &second);
    EXPECT_EQ(second.next, &foreign);
    // An entry's back holds the address of the pointer that leads to it, so it can be taken out
    // without a search from the head.
    EXPECT_EQ(first.back, &foreign.next);

    // Without a world and an entry, the call removes the newest entry of the calling thread:
    // second goes first, then first, past the foreign one between them.
    EXPECT_EQ(vyr_serializeGlobalAccess(nullptr, nullptr, &list), 1);
    EXPECT_EQ(vyr_serializeGlobalAccess(nullptr, nullptr, &list), 1);
    EXPECT_EQ(vyr_serializeGlobalAccess(nullptr, nullptr, &list), 0) << "what is left belongs to another thread";
    EXPECT_EQ(list, &foreign);
    EXPECT_EQ(foreign.next, nullptr);

    world.critSect = nullptr;
    EXPECT_EQ(vyr_serializeGlobalAccess(&world, &first, &list), 0);
}

} // namespace
} // namespace vyr
