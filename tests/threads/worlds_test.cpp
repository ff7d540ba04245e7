// Worlds on several threads. Races show under ThreadSanitizer: scripts/test tsan.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <functional>
#include <latch>
#include <thread>

#include "tests/support/rules.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// The latch counts on this number and the arrays of duplicates have this size, so each thread has
// a duplicate of its own.
constexpr int threads = 4;

struct Reading
{
    std::int32_t number;
    Contained<double> value;
};

// Reading ::= SEQUENCE { number INTEGER (0..100), value OCTET STRING (CONTAINING REAL) }
void describeReading(TableBuilder& t)
{
    t.flags(VYR_TABLE_CONSTRAINTS);
    const Type value = t.containing(t.octetString(), t.real().as<double>());
    t.pdu(t.sequence<Reading>(
        "Reading", {t.field("number", t.integer().range(0, 100), &Reading::number), t.field("value", value, &Reading::value)}));
}

// Wraps link functions that take more than a world into the form of a LinkFunction. They come in
// two signatures, hence two loops, and get zeros and null pointers for the rest.
void linkWithoutRoutines(VyrGlobal* world)
{
    for (const auto link : {vyrLinkEOer, vyrLinkDOer, vyrLinkEXer, vyrLinkDXer}) link(world, 0, nullptr, nullptr);
    for (const auto link : {vyrLink_EExer, vyrLink_DExer}) link(world, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr);
}

// Every link function that fills a library-wide slot belongs here.
const std::vector<LinkFunction> allLinks = {vyrLinkPer,        vyrLinkPerReal,     vyrLinkBer,
                                            vyrLinkDer,        vyrLinkBerReal,     vyrLinkOerReal,
                                            vyrLinkXerReal,    vyrLink_ExerReal,   vyrLinkUserConstraint,
                                            vyrLinkConstraint, linkWithoutRoutines};

// Returns when all threads are done, because the jthreads join as running is destroyed. The work
// may therefore refer to the caller's locals. start is declared before running, so it outlives the
// threads that wait on it.
void sideBySide(const std::function<void(int thread)>& work)
{
    std::latch start{threads};
    std::vector<std::jthread> running;
    for (int thread = 0; thread < threads; ++thread) {
        // thread is copied, since the loop goes on counting while the threads run.
        running.emplace_back([&, thread] {
            // No thread begins its work before the last one has arrived, which makes the calls
            // overlap as much as possible.
            start.arrive_and_wait();
            work(thread);
        });
    }
}

// A full round trip on one world: encode, decode, print, compare and free. A failing ASSERT
// returns from this function only, so the caller still reaches its vyrterm.
void useWorld(VyrGlobal& world, int pdu)
{
    double half = 0.5;
    // The encoded form is left empty, so the encoder has to work from the decoded number.
    const Reading reading{7, {{}, &half}};
    VyrBuf encoding{};
    vyrSetEncodingRules(&world, VYR_DER);
    ASSERT_EQ(vyrEncode(&world, pdu, &reading, &encoding), 0) << vyrGetErrMsg(&world);
    // 30 0A holds ten octets: 02 01 07 is the number, and 04 05 wraps the REAL 09 03 80 FF 01.
    // There, 80 says binary with base 2, FF is the exponent -1 and 01 the mantissa: 1 * 2^-1 =
    // 0.5.
    EXPECT_EQ(Octets(encoding.value, encoding.length), hex("30 0A 02 01 07 04 05 09 03 80 FF 01"));
    void* decoded = nullptr;
    EXPECT_EQ(vyrDecode(&world, &pdu, &encoding, &decoded), 0) << vyrGetErrMsg(&world);
    world.printStream = nullptr;
    EXPECT_EQ(vyrPrintPDU(&world, pdu, decoded), 0);
    EXPECT_EQ(vyrCmpValue(&world, pdu, &reading, decoded), 0);
    vyrFreePDU(&world, pdu, decoded);
    vyrFreeBuf(&world, encoding.value);
}

TEST(Threads, StartWorldsOfOneTable)
{
    TableBuilder types;
    describeReading(types);
    // Made once, before the threads start; they all begin their worlds from this one object.
    const VyrControlTable& table = types.table(allLinks);
    sideBySide([&](int) {
        // With five rounds a thread, the start of one world can fall on the use or end of another.
        for (int round = 0; round < 5; ++round) {
            VyrGlobal world;
            ASSERT_EQ(vyrinit(&world, &table), 0);
            // Rounds 1 and 3 trap access violations, the others do not, so both settings meet
            // across the threads.
            vyrSetFlags(&world, round % 2 ? VYR_TRAP_ACCESS_VIOLATIONS : 0);
            useWorld(world, types.pduNumber(shapeOf<Reading>));
            vyrterm(&world);
        }
    });
}

// The coder and the printer look for the checker and for REAL's routines, whether their own world has linked them or not.
TEST(Threads, WorkWhileAnotherLinksMore)
{
    TableBuilder types;
    describeReading(types);
    World plain(types, vyrLinkBer);
    plain.printStream = nullptr;
    const VyrControlTable& table = types.table(allLinks);
    sideBySide([&](int thread) {
        // Thread 0 prints and encodes with the world that linked BER alone, while the other
        // threads run all link functions in vyrinit. Its results are not checked: the test is
        // about the threads getting in each other's way.
        if (thread == 0) {
            double half = 0.5;
            vyrPrintPDU(&plain, types.pduNumber(shapeOf<double>), &half);
            plain.encode(VYR_BER, half);
            return;
        }
        VyrGlobal world;
        ASSERT_EQ(vyrinit(&world, &table), 0);
        vyrterm(&world);
    });
}

TEST(Threads, UseAndEndDuplicates)
{
    TableBuilder types;
    describeReading(types);
    // Declared outside the block, because the duplicates must outlive their source. The source
    // ends at the closing brace, before any thread starts.
    VyrGlobal duplicates[threads];
    {
        World source(types, allLinks);
        for (VyrGlobal& duplicate : duplicates) ASSERT_EQ(vyrDupWorld(&source, &duplicate), 0);
    }
    sideBySide([&](int thread) {
        useWorld(duplicates[thread], types.pduNumber(shapeOf<Reading>));
        vyrterm(&duplicates[thread]);
    });
}

// A coder makes its part of the plan at its first call, and the duplicates of a world share it.
TEST(Threads, firstUseEveryCoderSideBySide)
{
    for (const Rules* const rules : allRules()) {
        SCOPED_TRACE(rules->name);
        TableBuilder types;
        describeReading(types);
        // A new source for each set of rules, so that the first call of its coder is a first call
        // again.
        World source(types, linkOf(*rules, types));
        VyrGlobal duplicates[threads];
        for (VyrGlobal& duplicate : duplicates) ASSERT_EQ(vyrDupWorld(&source, &duplicate), 0);
        const int pdu = types.pduNumber(shapeOf<Reading>);
        sideBySide([&](int thread) {
            VyrGlobal& world = duplicates[thread];
            double half = 0.5;
            const Reading reading{7, {{}, &half}};
            // vyrDecode writes through this pointer, so each thread needs its own copy; pdu is
            // shared by reference.
            int decodedPdu = pdu;
            VyrBuf encoding{};
            void* decoded = nullptr;
            ASSERT_EQ(vyrSetEncodingRules(&world, rules->number), 0);
            ASSERT_EQ(vyrEncode(&world, pdu, &reading, &encoding), 0) << vyrGetErrMsg(&world);
            EXPECT_EQ(vyrDecode(&world, &decodedPdu, &encoding, &decoded), 0) << vyrGetErrMsg(&world);
            vyrFreePDU(&world, pdu, decoded);
            vyrFreeBuf(&world, encoding.value);
            vyrterm(&world);
        });
    }
}

// ---- Worker processes, made while other threads are in calls ----

// How a child ends: its exit status, or minus the signal that killed it. One that hangs is killed by SIGALRM.
int inChild(const std::function<int()>& work)
{
    const pid_t child = ::fork();
    // The child leaves through _exit, so it runs none of the parent's exit handlers and does not
    // flush the parent's buffered output a second time.
    if (child == 0) {
        // A handler taken over from the parent could swallow the alarm; with the default action it
        // ends the child.
        std::signal(SIGALRM, SIG_DFL);
        ::alarm(10);
        ::_exit(work());
    }
    int status = 0;
    ::waitpid(child, &status, 0);
    // An exit status keeps only the low eight bits, so work must return codes from 0 to 255. A
    // child killed by signal 11 gives -11, which cannot be mistaken for a code.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}

int encodeTrapped(VyrGlobal& world, const Reading& reading)
{
    VyrBuf encoding{};
    vyrSetEncodingRules(&world, VYR_BER);
    vyrSetFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
    const int code = vyrEncode(&world, 1, &reading, &encoding);
    // A trapped encode may end without a buffer.
    if (encoding.value) vyrFreeBuf(&world, encoding.value);
    return code;
}

TEST(WorkerProcesses, neitherHangNorDieOfFaults)
{
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer's own allocator stays locked in the child";
#endif
    TableBuilder types;
    describeReading(types);
    World source(types, allLinks);
    double half = 0.5;
    const Reading reading{7, {{}, &half}};
    // 16 is not null, so the pointer counts as a value that is there, and following it faults.
    const Reading broken{7, {{}, reinterpret_cast<double*>(16)}};
    std::atomic<bool> ended = false;
    std::vector<std::jthread> running;
    // These threads stay in library calls until ended is set, so that a fork can come at any point
    // of a call, even while another thread holds a lock.
    for (int thread = 0; thread < threads; ++thread)
        running.emplace_back([&] {
            while (!ended) {
                VyrGlobal world;
                ASSERT_EQ(vyrDupWorld(&source, &world), 0);
                EXPECT_EQ(encodeTrapped(world, reading), 0);
                vyrterm(&world);
            }
        });
    const auto work = [&] {
        // The library's own handler is gone after this. The broken value must still give
        // VYR_RC_ACCESS_VIOLATION, not a child killed by the signal.
        std::signal(SIGSEGV, SIG_DFL); // as process managers see to
        const int code = encodeTrapped(source, reading);
        // The good value has to pass first; if it fails, its code is the child's result and the
        // broken value is not tried.
        return code ? code : encodeTrapped(source, broken);
    };
    int result = VYR_RC_ACCESS_VIOLATION;
    // One fork may miss the bad moment, so up to 100 are tried. The loop stops at the first other
    // result, which the check below then shows.
    for (int i = 0; i < 100 && result == VYR_RC_ACCESS_VIOLATION; ++i) result = inChild(work);
    // Must come before the end of the scope, where the jthreads are joined: without it they would
    // loop on and the join would never return.
    ended = true;
    EXPECT_EQ(result, VYR_RC_ACCESS_VIOLATION);
}

} // namespace
} // namespace vyr::test
