/*
 * Writes one trial after another to a text file: its octets, the decoder's answer, both constraint
 * checks, the copy, the comparisons and the encodings under related rules. A trial passes through
 * Transcript twice, first with the memory manager as it is, then with the test manager in small
 * blocks. transcribe keeps the file, the counter and the previous encoding in static variables, so
 * a trial's text also depends on the one before it, whose value is the second operand of
 * vyrCmpValue.
 */
#include "fuzz/transcript.hpp"

#include <cstdio>
#include <cstdlib>
#include <span>
#include <vector>

#include "fuzz/answer.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/printed_by.hpp"

namespace vyr::fuzz {
namespace {

using test::BlockManager;
using test::Rules;
using Octets = std::vector<std::uint8_t>;

class Transcript
{
public:
    Transcript(std::FILE* file, const VyrControlTable& table, const Rules& rules, const Trial& trial)
        : file_{file}, rules_{rules}, trial_{trial}, decoding_{table, rules, trial}, world_{decoding_.world}
    {
    }

    // other: an encoding whose value is compared with the trial's.
    void write(std::span<const std::uint8_t> other)
    {
        // The other encoding goes first, so that the world's counts and the value to be discarded
        // are the trial's. Its value, which may be null, outlives the second decoding and is freed
        // by hand at the end.
        decoding_.decode(other);
        void* const otherValue = decoding_.value();
        decoding_.decode(trial_.encoding);
        if (const void* const value = decoding_.value()) {
            writeValue(value);
            check(value);
            copyAndCompare(value, otherValue);
            for (const Rules* const rules : relativesOf(rules_)) encode(*rules, value);
        }
        const Answer answer = decoding_.discard();
        std::fprintf(file_, "decode %d %s\n%s", answer.code, answer.message.c_str(), answer.printed.c_str());
        if (otherValue) vyrFreePDU(&world_, pdu, otherValue);
    }

    void writeOctets(std::span<const std::uint8_t> octets)
    {
        for (const std::uint8_t octet : octets) std::fprintf(file_, "%02X", octet);
        std::fputc('\n', file_);
    }

private:
    template <class Call>
    bool run(const char* what, Call call)
    {
        int code = 0;
        const std::string printed = test::printedBy(world_, [&] { code = call(); });
        std::fprintf(file_, "%s %d %s\n%s", what, code, code ? vyrGetErrMsg(&world_) : "", printed.c_str());
        return code == 0;
    }

    void writeValue(const void* value)
    {
        std::fprintf(file_, "%u octets, %u deep: ", vyrGetBytesReadByDecoder(&world_), vyrGetMaxNesting(&world_));
        std::fprintf(file_, "%s\n", imageOf(world_, pdu, value).text.c_str());
    }

    void check(const void* value)
    {
        for (const std::uint32_t flags : {0, STRICT_CONSTRAINT_CHECKING}) {
            vyrSetEncodingFlags(&world_, flags);
            run("check", [&] { return vyrCheckConstraints(&world_, pdu, value); });
        }
    }

    void copyAndCompare(const void* value, const void* other)
    {
        void* copy = nullptr;
        if (run("copy", [&] { return vyrCpyValue(&world_, pdu, value, &copy); })) {
            std::fprintf(file_, "%s\n", imageOf(world_, pdu, copy).text.c_str());
            run("compare with the copy", [&] { return vyrCmpValue(&world_, pdu, value, copy); });
            vyrFreePDU(&world_, pdu, copy);
        }
        if (other) run("compare with another", [&] { return vyrCmpValue(&world_, pdu, value, other); });
    }

    void encode(const Rules& rules, const void* value)
    {
        vyrSetEncodingRules(&world_, rules.number);
        const auto encodeInto = [&](const char* what, std::uint32_t flags, Octets room = {}) {
            const std::uint32_t automatic = trial_.has(leavesOpenTypes) ? 0 : AUTOMATIC_ENCDEC;
            vyrSetEncodingFlags(&world_, rules.flags | automatic | DEFER | flags);
            // Without room the encoder gets a null buffer and allocates one, which vyrFreeBuf
            // releases below. With room it writes into the octets given, and the place of the
            // result is shown as an offset, since an address could differ from run to run.
            VyrBuf buffer{static_cast<std::uint32_t>(room.size()), room.empty() ? nullptr : room.data()};
            if (!run(what, [&] { return vyrEncode(&world_, pdu, value, &buffer); })) return 0u;
            if (!room.empty()) std::fprintf(file_, "at %td: ", buffer.value - room.data());
            writeOctets({buffer.value, buffer.length});
            if (room.empty()) vyrFreeBuf(&world_, buffer.value);
            return buffer.length;
        };
        encodeInto(rules.name, 0);
        encodeInto("traced", NOCONSTRAIN | DEBUGPDU);
        const std::uint32_t length = encodeInto("unchecked", NOCONSTRAIN);
        // With a length of 10 the rooms have 19, 10 and 5 octets. After a failure the length is 0
        // and only the room of 9 is tried, for an empty room would make the encoder allocate.
        for (const std::uint32_t size : {length + 9, length, length / 2})
            if (size != 0) encodeInto("into a buffer", NOCONSTRAIN, Octets(size));
    }

    std::FILE* const file_;
    const Rules& rules_;
    const Trial& trial_;
    // Has to stand before world_, which refers to the world in it: members are initialized in the
    // order of declaration.
    Decoding decoding_;
    VyrGlobal& world_;
};

} // namespace

void transcribe(const VyrControlTable& table, const Rules& rules, const Trial& trial)
{
    static const char* const name = std::getenv("VYR_FUZZ_TRANSCRIPT");
    static std::FILE* const file = name ? std::fopen(name, "w") : nullptr;
    if (!file) return;

    static long count = 0;
    static Octets previous; // mostly of the same types
    std::fprintf(file, "==== %ld: %s, types %u, options 0x%X: ", ++count, rules.name, trial.seed, trial.options);
    {
        // The block ends this Transcript, and its world, before the test manager is put to use
        // below.
        Transcript transcript{file, table, rules, trial};
        transcript.writeOctets(trial.encoding);
        transcript.write(previous);
    }
    std::fputs("---- in small blocks\n", file);
    const BlockManager::InUse manager;
    BlockManager::inputBlock = BlockManager::outputBlock = trial.blockSize;
    Transcript{file, table, rules, trial}.write(previous);
    // Copied, since the trial has only a view of its input. It comes after both passes, so that
    // both compare with the same earlier encoding.
    previous.assign(trial.encoding.begin(), trial.encoding.end());
    std::fflush(file); // the checks that follow may abort
}

} // namespace vyr::fuzz
