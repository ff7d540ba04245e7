// Encodes and decodes each message by each encoding rule.
//
//     cmake --preset release -DVYR_BENCH=ON
//     cmake --build --preset release --target vyr_bench
//     build/release/bin/vyr_bench --benchmark_filter=DER
//
// Times differ from run to run, instructions don't: scripts/instructions counts those.
#include <benchmark/benchmark.h>

#include <stdexcept>

#include "bench/allocations.hpp"
#include "bench/messages.hpp"
#include "vyrapi.h"

namespace vyr::bench {
namespace {

struct Rules
{
    const char* name;
    std::uint32_t rules;
    std::uint32_t encodingFlags;
};

constexpr Rules allRules[] = {
    {"BER", VYR_BER, DEFINITE}, {"BER-indefinite", VYR_BER, 0}, {"DER", VYR_DER, 0}, {"CER", VYR_CER, 0}};

// A world that codes one message. What fails ends the program: figures would mean nothing.
class Coder
{
public:
    Coder(const VyrControlTable& table, const Message& message, const Rules& rules) : message_{message}
    {
        expect(vyrinit(&world_, &table));
        expect(vyrSetEncodingRules(&world_, rules.rules));
        vyrSetEncodingFlags(&world_, rules.encodingFlags);
    }
    ~Coder() { vyrterm(&world_); }
    Coder(const Coder&) = delete;
    Coder& operator=(const Coder&) = delete;

    VyrGlobal* world() { return &world_; }

    // The encoding lies in the coder's buffer.
    VyrBuf encode()
    {
        VyrBuf encoding{static_cast<std::uint32_t>(buffer_.size()), buffer_.data()};
        expect(vyrEncode(&world_, message_.pdu, message_.value, &encoding));
        return encoding;
    }
    void* decode(VyrBuf encoding)
    {
        int pdu = message_.pdu;
        void* value = nullptr;
        expect(vyrDecode(&world_, &pdu, &encoding, &value));
        return value;
    }
    void free(void* value) { expect(vyrFreePDU(&world_, message_.pdu, value)); }

private:
    void expect(int code)
    {
        if (code != 0) throw std::runtime_error(message_.name + ": code " + std::to_string(code));
    }

    VyrGlobal world_{};
    const Message& message_;
    std::vector<unsigned char> buffer_ = std::vector<unsigned char>(1 << 17);
};

// code() codes the message once and returns the length of the encoding.
template <class Code>
void measure(benchmark::State& state, Code&& code)
{
    std::uint32_t octets = code(); // a world's first call makes the working memory that it keeps
    const std::uint64_t before = allocations();
    for (auto _ : state) octets = code();
    const auto allocated = static_cast<double>(allocations() - before);
    state.counters["allocations"] = {allocated, benchmark::Counter::kAvgIterations};
    state.counters["octets"] = octets;
    state.SetBytesProcessed(state.iterations() * octets);
}

void encode(benchmark::State& state, Coder& coder)
{
    measure(state, [&] { return coder.encode().length; });
}

void decode(benchmark::State& state, Coder& coder)
{
    const VyrBuf encoding = coder.encode();
    measure(state, [&] {
        coder.free(coder.decode(encoding));
        return encoding.length;
    });
}

// Values lie in a memory handle, which is cleaned after each.
void decodeIntoHandle(benchmark::State& state, Coder& coder)
{
    const VyrBuf encoding = coder.encode();
    VyrMemoryHandle* const handle = vyrCreateMemoryHandle(coder.world(), 1 << 16);
    measure(state, [&] {
        coder.decode(encoding);
        vyrCleanMemoryHandle(coder.world(), handle);
        return encoding.length;
    });
    vyrDeleteMemoryHandle(coder.world(), handle);
}

constexpr struct
{
    const char* name;
    void (*run)(benchmark::State& state, Coder& coder);
} tasks[] = {{"encode", encode}, {"decode", decode}, {"decode-into-handle", decodeIntoHandle}};

} // namespace
} // namespace vyr::bench

int main(int argc, char** argv)
{
    using namespace vyr::bench;
    vyr::test::TableBuilder types;
    const std::vector<Message> messages = describeMessages(types);
    const VyrControlTable& table = types.table({vyrLinkBer, vyrLinkDer, vyrLinkCer});

    for (const auto& task : tasks)
        for (const Rules& rules : allRules)
            for (const Message& message : messages) {
                const std::string name = std::string(task.name) + '/' + rules.name + '/' + message.name;
                benchmark::RegisterBenchmark(name.c_str(), [&](benchmark::State& state) {
                    Coder coder{table, message, rules};
                    task.run(state, coder);
                });
            }
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
    benchmark::RunSpecifiedBenchmarks();
}
