// Encodes and decodes each message, in both its forms in memory, by each row of tests/support/rules.cpp.
//
//     cmake --preset release -DVYR_BENCH=ON
//     cmake --build --preset release --target vyr_bench
//     build/release/bin/vyr_bench --benchmark_filter=/DER/
//
// Names are task/rules/message, such as decode-into-handle/DER/records-linked. Times differ from run to run, instructions
// don't: scripts/instructions counts those.
#include <benchmark/benchmark.h>

#include <cctype>
#include <string>

#include "bench/allocations.hpp"
#include "bench/coder.hpp"

namespace vyr::bench {

// scripts/instructions counts what runs in here.
extern "C" [[gnu::noinline, gnu::noclone]] void countedRun(void (*run)(void*), void* task)
{
    run(task);
    benchmark::ClobberMemory(); // so that the call is no jump
}

namespace {

template <class Task>
void measure(benchmark::State& state, Coder& coder, std::uint32_t octets, Task task)
{
    task(); // a world's first call makes the working memory that it keeps
    if (state.thread_index() == 0) countedRun([](void* counted) { (*static_cast<Task*>(counted))(); }, &task);
    const std::uint64_t before = allocations();
    for (auto _ : state) task();
    const auto allocated = static_cast<double>(allocations() - before);
    state.counters["allocations"] = {allocated, benchmark::Counter::kAvgIterations};
    state.counters["octets"] = {static_cast<double>(octets), benchmark::Counter::kAvgThreads};
    state.SetBytesProcessed(state.iterations() * octets);
    if (const std::uint32_t values = coder.valueCount())
        state.counters["values"] = {static_cast<double>(values), benchmark::Counter::kAvgThreads};
}

void encode(benchmark::State& state, Coder& coder)
{
    measure(state, coder, coder.encode().length, [&] { coder.encode(); });
}

// The library allocates the buffer, and the application frees it.
void encodeAllocating(benchmark::State& state, Coder& coder)
{
    measure(state, coder, coder.encode().length, [&] { coder.encodeAllocating(); });
}

void decode(benchmark::State& state, Coder& coder)
{
    const VyrBuf encoding = coder.encode();
    measure(state, coder, encoding.length, [&] { coder.free(coder.decode(encoding)); });
}

// Values lie in a memory handle, which is cleaned after each.
void decodeIntoHandle(benchmark::State& state, Coder& coder)
{
    const VyrBuf encoding = coder.encode();
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(coder.world(), 1 << 16);
    measure(state, coder, encoding.length, [&] {
        coder.decode(encoding);
        vyrCleanMemoryHandle(coder.world(), handle);
    });
    vyrDeleteMemoryHandle(coder.world(), handle);
}

// The last octet is missing, so nearly all of the value is built and freed again.
void refuse(benchmark::State& state, Coder& coder)
{
    VyrBuf cut = coder.encode();
    while (coder.rules().has(Rules::isXml) && std::isspace(cut.value[cut.length - 1])) --cut.length;
    --cut.length;
    measure(state, coder, cut.length, [&] {
        void* value = nullptr;
        coder.expect(coder.tryDecode(cut, value) == 0);
    });
}

// The time is that of the system calls which install the signal handlers and restore the program's.
void encodeTrapping(benchmark::State& state, Coder& coder)
{
    vyrSetEncodingFlags(coder.world(), vyrGetEncodingFlags(coder.world()) | VYR_TRAP_ACCESS_VIOLATIONS);
    encode(state, coder);
}

void roundTrip(benchmark::State& state, Coder& coder)
{
    measure(state, coder, coder.encode().length, [&] { coder.free(coder.decode(coder.encode())); });
}

void copy(benchmark::State& state, Coder& coder)
{
    measure(state, coder, 0, [&] {
        void* value = nullptr;
        coder.expect(vyrCpyValue(coder.world(), Coder::pdu, coder.value(), &value));
        coder.free(value);
    });
}

void compare(benchmark::State& state, Coder& coder)
{
    void* const equal = coder.decode(coder.encode());
    measure(state, coder, 0, [&] { coder.expect(vyrCmpValue(coder.world(), Coder::pdu, coder.value(), equal)); });
    coder.free(equal);
}

using Run = void (*)(benchmark::State&, Coder&);

// Tables and worlds are made only for the benchmarks that are chosen.
void add(const std::string& task, Run run, const Message& message, const Rules& rules, bool isChecked = false)
{
    for (const bool isLinked : {false, true}) {
        const std::string name = task + '/' + message.name + (isLinked ? "-linked" : "");
        benchmark::RegisterBenchmark(name.c_str(), [=, &message, &rules](benchmark::State& state) {
            Coder coder{{message, rules, isLinked, isChecked}};
            run(state, coder);
        });
    }
}

// Each thread has a world of its own. The CPU time of a run stays the same unless threads slow each other.
void addForThreads(const std::string& task, Run run, const Message& message, const Rules& rules)
{
    const std::string name = task + '/' + rules.name + '/' + message.name;
    const auto runInThread = [=, &message, &rules](benchmark::State& state) {
        Coder coder{{message, rules}};
        run(state, coder);
    };
    benchmark::RegisterBenchmark(name.c_str(), runInThread)->Threads(1)->Threads(4);
}

void addAll()
{
    static const Message signallingMessage = signalling();
    static const Message messages[] = {oneInteger(), personnelRecord(), certificate(), smallRecords(), signallingMessage};
    constexpr struct
    {
        const char* name;
        Run run;
        bool isChecked;
    } tasks[] = {{"encode/", encode, false},        {"encode-allocating/", encodeAllocating, false},
                 {"decode/", decode, false},        {"decode-into-handle/", decodeIntoHandle, false},
                 {"encode-checked/", encode, true}, {"decode-checked/", decode, true}};

    for (const Rules* const rules : test::allRules()) {
        const bool decodes = !rules->has(Rules::encodesOnly);
        for (const auto& task : tasks)
            for (const Message& message : messages)
                if (decodes || task.run == encode || task.run == encodeAllocating)
                    add(task.name + std::string{rules->name}, task.run, message, *rules, task.isChecked);
        if (rules->number == VYR_EXER) {
            static const Message attributes = recordsWithAttributes();
            add("encode/E-XER", encode, attributes, *rules);
            if (decodes) add("decode/E-XER", decode, attributes, *rules);
        }
        if (decodes) add("refuse/" + std::string{rules->name}, refuse, signallingMessage, *rules);
    }
    for (const Message* const message : {&messages[0], &signallingMessage}) {
        add("encode-trapping/PER", encodeTrapping, *message, test::rulesNamed("PER"));
        addForThreads("round-trip", roundTrip, *message, test::rulesNamed("PER"));
    }
    addForThreads("refuse-in-threads", refuse, signallingMessage, test::rulesNamed("PER"));
    add("copy", copy, signallingMessage, test::rulesNamed("BER"));
    add("compare", compare, signallingMessage, test::rulesNamed("BER"));
}

} // namespace
} // namespace vyr::bench

int main(int argc, char** argv)
{
    vyr::bench::addAll();
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
    return benchmark::RunSpecifiedBenchmarks() == 0;
}
