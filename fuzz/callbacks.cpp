/*
 * Runs the same sequence of library calls twice and compares the text of what they gave. Before
 * the first run, each action of the callbacks is carried out on its own and its result kept; in
 * that run the callbacks just do their plain work. In the second, the routines for allocating,
 * printing and compressing start library calls in the middle of the running one, at random
 * moments, and results under the same settings must equal those kept. The callbacks find their
 * Program through a static pointer, so one Program at a time can be in use, and its quiet run must
 * come first.
 */
#include "fuzz/callbacks.hpp"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "fuzz/answer.hpp"
#include "fuzz/random.hpp"
#include "tests/support/printed_by.hpp"

namespace vyr::fuzz {
namespace {

using test::Rules;
using Octets = std::vector<std::uint8_t>;

// Where the program's messages come from.
enum Source
{
    memory,
    compressedMemory,
    markedFile,
    openFile,
    intoMemoryHandle
};
// Indexed by Source, so the order must be the same.
constexpr const char* sourceNames[] = {"memory", "compressed memory", "a marked file", "the input file",
                                       "memory into a memory handle"};

// What a callback does.
enum Action
{
    decodes,
    encodes,
    copies,
    checks,
    prints,
    decodesOnDuplicate,
    actionCount
};
// Indexed by Action, as is expected_; a new action needs its name here, in the place that the enum
// gives it.
constexpr const char* actionNames[] = {"decoding", "encoding", "copying", "checking", "printing", "decoding on a duplicate"};

std::string textOf(VyrGlobal& world, int code)
{
    return std::to_string(code) + ' ' + (code ? vyrGetErrMsg(&world) : "") + '\n';
}

std::string textOf(std::span<const std::uint8_t> octets)
{
    std::string text;
    for (const std::uint8_t octet : octets) text += "0123456789ABCDEF"[octet / 16], text += "0123456789ABCDEF"[octet % 16];
    return text + '\n';
}

// Two equal messages, one after the other.
class File
{
public:
    // The process number in the name keeps fuzzers that run side by side from overwriting each
    // other's file. Within one process the name is the same each time, so a File must be gone
    // before the next is made.
    explicit File(std::span<const std::uint8_t> message)
        : name{std::filesystem::temp_directory_path() / ("vyr-fuzz-" + std::to_string(getpid()))}
    {
        std::ofstream file{name, std::ios::binary};
        for (int i = 0; i < 2; ++i)
            file.write(reinterpret_cast<const char*>(message.data()), static_cast<std::streamsize>(message.size()));
    }
    ~File() { std::filesystem::remove(name); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    std::string name;
};

// A program that decodes two messages and does everything with their values. Its routines for printing, allocating and
// compressing are the callbacks.
class Program
{
public:
    Program(const VyrControlTable& table, const Rules& rules, const Trial& trial, Source source)
        : rules_{rules},
          source_{source},
          decFlags_{AUTOMATIC_ENCDEC | DEBUGPDU | (source == compressedMemory ? std::uint32_t{COMPRESS} : 0)},
          encFlags_{decFlags_ | rules.flags | DEFER | NO_XML_DECLARATION},
          file_{trial.encoding},
          message_{trial.encoding.begin(), trial.encoding.end()},
          other_{table, rules, trial},
          decoding_{table, rules, trial},
          world_{decoding_.world}
    {
        // Must be set before the callbacks are installed, because they follow this pointer. They
        // stay passive during construction, as random_ is still null.
        running = this;
        other_.decode(trial.encoding);
        vyrSetUserVprint(&world_, stdout, print);
        vyrSetUserMallocFreeRealloc(&world_, allocate, release, nullptr);
        vyrSetCompressDecompressFunctions(&world_, copyOctets, copyOctets);
        // Comes after the callbacks are set, since compressing goes through copyOctets.
        if (source == compressedMemory) pack();
        vyrSetEncodingRules(&world_, rules.number);
        vyrSetEncodingFlags(&world_, encFlags_);
        vyrSetDecodingFlags(&world_, decFlags_);
    }
    // The value in other_ has to outlive both runs, because callbacks work on it at any moment of
    // them.
    ~Program() { other_.discard(); }
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    // What the program sees. random: the callbacks act, and when.
    std::string run(Random* random)
    {
        seen_.clear();
        // Done between calls and with random_ null, so these results show what the actions give
        // when nothing else is running. The later run with a Random compares with them.
        if (!random)
            for (int action = 0; action < actionCount; ++action) expected_[action] = act(world_, Action(action));
        random_ = random;
        // Set back for each run, since the pauses have grown during the one before.
        longestPause_ = 30;
        if (random) pause(*random);

        VyrMemoryHandle* const handle = source_ == intoMemoryHandle ? vyrCreateMemoryHandle(&world_, 256) : nullptr;
        void* const object = source_ == markedFile ? vyrMarkObj(&world_, VYR_FILE, file_.name.data()) : message_.data();
        if (source_ == openFile) vyrOpenDecoderInputFile(&world_, file_.name.c_str());
        // Twice, because the file holds two messages; from memory the same octets are decoded
        // again.
        for (int i = 0; i < 2; ++i) {
            void* value = nullptr;
            seen_ += "decode " + textOf(world_, decode(world_, object, value));
            seen_ += std::to_string(vyrGetBytesReadByDecoder(&world_)) + " octets\n";
            // Depends on the value and not on the code, so whatever a failing decoder hands over
            // is used and freed too.
            if (value) use(value);
        }
        if (source_ == openFile) vyrCloseDecoderInputFile(&world_);
        if (source_ == markedFile) vyrUnmarkObj(&world_, object);
        if (handle) vyrDeleteMemoryHandle(&world_, handle);
        // Callbacks after the run do nothing more.
        random_ = nullptr;
        return seen_;
    }

    // Returns only if the texts are equal. Otherwise it prints an extract of up to 400 characters
    // of both and aborts, which a fuzzer records as a crash with its input.
    void require(const std::string& result, const std::string& expected, const char* what) const
    {
        if (result == expected) return;
        const auto difference = std::ranges::mismatch(expected, result).in1 - expected.begin();
        const std::size_t line = expected.rfind('\n', static_cast<std::size_t>(difference)) + 1;
        std::fprintf(stderr, "callbacks, %s, messages from %s: %s gives\n%s\nin place of\n%s\n", rules_.name,
                     sourceNames[source_], what, result.substr(line, 400).c_str(), expected.substr(line, 400).c_str());
        std::abort();
    }

private:
    void pack()
    {
        // message_ is replaced by the packed octets, so the program and the decoding callbacks
        // read the same form. The file keeps the plain ones, which is no matter: it is not read
        // with this source.
        VyrBuf plain{static_cast<std::uint32_t>(message_.size()), message_.data()}, packed{};
        if (vyrCompress(&world_, &plain, &packed, 0) != 0) std::abort();
        message_.assign(packed.value, packed.value + packed.length);
        vyrFreeBuf(&world_, packed.value);
    }

    int decode(VyrGlobal& world, void* octets, void*& value) const
    {
        // The octets are message_ or the handle of the marked file; the length is that of message_
        // in both cases.
        VyrBuf input{static_cast<std::uint32_t>(message_.size()), static_cast<unsigned char*>(octets)};
        int number = pdu;
        return vyrDecode(&world, &number, &input, &value);
    }

    static std::string encode(VyrGlobal& world, const void* value)
    {
        VyrBuf buffer{};
        // The code is turned into text at once, so that an error message is fetched before another
        // call is made on this world.
        const std::string code = textOf(world, vyrEncode(&world, pdu, value, &buffer));
        const std::string text = code + textOf({buffer.value, buffer.length});
        vyrFreeBuf(&world, buffer.value);
        return text;
    }

    static std::string copy(VyrGlobal& world, const void* value)
    {
        void* copied = nullptr;
        std::string text = textOf(world, vyrCpyValue(&world, pdu, value, &copied));
        // Without a copy the text ends with the code. Otherwise it also holds the image of the
        // copy and the outcome of comparing it with the original.
        if (!copied) return text;
        text += imageOf(world, pdu, copied).text + '\n' + textOf(world, vyrCmpValue(&world, pdu, value, copied));
        vyrFreePDU(&world, pdu, copied);
        return text;
    }

    void use(void* value)
    {
        seen_ += imageOf(world_, pdu, value).text + '\n';
        seen_ += "check " + std::to_string(vyrCheckConstraints(&world_, pdu, value)) + '\n';
        seen_ += "copy " + copy(world_, value);
        seen_ += "encode " + encode(world_, value);
        // The output reaches seen_ through print(), not through a result here.
        vyrPrintPDU(&world_, pdu, value);
        vyrFreePDU(&world_, pdu, value);
    }

    // ---- Callbacks ----

    std::string act(VyrGlobal& world, Action action)
    {
        // A value decoded beforehand, not the one that the running call may be in the middle of
        // building. If it is null, encoding, copying, checking and printing give an empty result,
        // between calls as well as within them.
        const void* const value = other_.value();
        std::string result;
        const auto work = [&] {
            if (action == decodes) {
                void* decoded = nullptr;
                result = textOf(world, decode(world, message_.data(), decoded));
                if (decoded) result += imageOf(world, pdu, decoded).text;
                vyrFreePDU(&world, pdu, decoded);
            } else if (action == decodesOnDuplicate) {
                // The same decoding, but on a world of its own that is ended right after. Its
                // result is compared whatever the settings of the running call are.
                VyrGlobal duplicate;
                if (vyrDupWorld(&world, &duplicate) != 0) std::abort();
                result = act(duplicate, decodes);
                vyrterm(&duplicate);
            } else if (value) {
                switch (action) {
                    case encodes: result = encode(world, value); break;
                    case copies: result = copy(world, value); break;
                    case checks: result = std::to_string(vyrCheckConstraints(&world, pdu, value)); break;
                    default: result = std::to_string(vyrPrintPDU(&world, pdu, value));
                }
            }
        };
        // What an action prints must not end up in seen_, or the two runs would differ by it.
        test::printedBy(world, work);
        return result;
    }

    // A call on the world itself goes by the settings of the running one, which may be another than the program's.
    bool hasOwnSettings(const VyrGlobal& world) const
    {
        // These two flags are set on both sides before comparing, so a difference in them does not
        // count; any other does.
        constexpr std::uint32_t ofCoders = TRAPPING | SMART_POINTER;
        return world.encRules == rules_.number && (world.encFlags | ofCoders) == (encFlags_ | ofCoders) &&
               (world.decFlags | ofCoders) == (decFlags_ | ofCoders);
    }

    // Longer and longer, or the time would grow with the square of a message's length.
    void pause(Random& random) { callsLeft_ = random.below(longestPause_ += longestPause_ / 8); }

    static void mayAct(VyrGlobal* world)
    {
        Program& program = *running;
        Random* const random = program.random_;
        // Counts down only while callbacks may act: with 2 left, two calls return here and the
        // third acts. The counter wraps around then, and pause() sets it anew.
        if (!random || program.callsLeft_-- != 0) return;
        program.random_ = nullptr; // the callbacks of what a callback does do nothing
        const auto action = static_cast<Action>(random->below(actionCount));
        const std::string result = program.act(*world, action);
        // A result under other settings is not compared, yet the action was still worth doing: it
        // must not disturb the running call, which the text of the whole run shows.
        const bool isComparable = action == decodesOnDuplicate || program.hasOwnSettings(*world);
        if (isComparable) program.require(result, program.expected_[action], actionNames[action]);
        program.pause(*random);
        program.random_ = random;
    }

    // Acts before the block exists, while the library is still waiting for its memory.
    static void* allocate(VyrGlobal* world, std::size_t size) { return mayAct(world), std::malloc(size); }
    static void release(VyrGlobal*, void* block) { std::free(block); }
    static int print(VyrGlobal* world, const char* format, std::va_list arguments)
    {
        char* text = nullptr;
        const int length = vasprintf(&text, format, arguments);
        // Recorded before acting, so the program's output stands in seen_ before anything that a
        // callback does.
        running->seen_ += text;
        std::free(text);
        mayAct(world);
        return length;
    }
    // Serves for compressing and decompressing alike, as it changes nothing. room holds the
    // capacity on entry and the octets written on return; if it is too small, nothing is written
    // and the result is -1.
    static int copyOctets(VyrGlobal* world, unsigned char* output, std::uint32_t* room, const unsigned char* input,
                          std::uint32_t length, std::uintptr_t*)
    {
        mayAct(world);
        if (length > *room) return -1;
        std::copy_n(input, length, output);
        *room = length;
        return 0;
    }

    static inline Program* running = nullptr;

    // The order of these members matters: encFlags_ is computed from decFlags_, and world_ refers
    // into decoding_.
    const Rules& rules_;
    const Source source_;
    const std::uint32_t decFlags_;
    const std::uint32_t encFlags_;
    File file_;
    Octets message_;
    Decoding other_; // holds a value for the callbacks
    Decoding decoding_;
    VyrGlobal& world_;
    std::string seen_;
    std::array<std::string, actionCount> expected_; // of each action between calls
    Random* random_ = nullptr;
    std::uint32_t callsLeft_ = 0; // until a callback acts
    // Grows by an eighth with each pause, in whole numbers: from 30 to 33, 37 and 41.
    std::uint32_t longestPause_ = 0;
};

} // namespace

void checkCallbacks(const VyrControlTable& table, const Rules& rules, const Trial& trial)
{
    // Source, rules and the moments of the callbacks follow from this seed, so a failing trial can
    // be repeated.
    Random random{trial.mutationSeed};
    const auto source = static_cast<Source>(random.below(intoMemoryHandle + 1));
    Program program{table, *random.among(relativesOf(rules)), trial, source};
    // The quiet run has to be first, as it fills expected_ and gives the text that the second must
    // match.
    const std::string expected = program.run(nullptr);
    program.require(program.run(&random), expected, "the program");
}

} // namespace vyr::fuzz
