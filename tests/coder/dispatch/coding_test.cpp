#include "vyr/coding.h"

#include <gtest/gtest.h>

#include <cstring>
#include <tuple>

#include "coder/nested/nested_decode.hpp"
#include "core/base/errors.hpp"
#include "core/base/undo.hpp"
#include "core/world/settings.hpp"
#include "tests/support/block_manager.hpp"
#include "tests/support/small_coder.hpp"
#include "tests/support/world.hpp"

namespace vyr {
namespace {

using test::hex;
using test::Octets;
using test::SmallCoder;

struct Note
{
    std::int16_t number;
    char* text;
};

test::TableBuilder& notes()
{
    static test::TableBuilder types;
    if (types.pduCount() == 0) {
        types.pdu(types.sequence<Note>("Note").fields({
            types.field("number", types.integer(), &Note::number),
            types.field("text", types.ia5String(), &Note::text).optional(),
        }));
    }
    return types;
}

// Entries that answer with a code of their own and remember what they were called with.
struct Called
{
    std::uint32_t flags;
    VyrBuf buffer;
    void* value;
    std::uint32_t decLength;
};
Called called;

template <int Code>
int encodeEntry(VyrGlobal* world, int, const void*, VyrBuf* output, std::uint32_t flags)
{
    called = {flags, *output, nullptr, world->decLength};
    world->encFlags = 0;
    output->length = 77;
    return Code;
}

template <int Code>
int decodeEntry(VyrGlobal* world, int*, VyrBuf* input, void** value, std::uint32_t flags)
{
    called = {flags, *input, *value, world->decLength};
    world->decFlags = 0;
    return Code;
}

class Coding : public testing::Test
{
protected:
    static void link(VyrGlobal* world)
    {
        VyrWorldBlock& block = *world->block;
        block.berEncode = encodeEntry<100>;
        block.perEncode = encodeEntry<101>;
        block.xerEncode = encodeEntry<102>;
        block.exerEncode = encodeEntry<103>;
        block.oerEncode = encodeEntry<0>;
        block.berDecode = decodeEntry<100>;
        block.perDecode = decodeEntry<101>;
        block.xerDecode = decodeEntry<102>;
        block.exerDecode = decodeEntry<103>;
        block.oerDecode = decodeEntry<0>;
    }

    int encodeNote()
    {
        output = {};
        return vyrEncode(&world, 1, &note, &output);
    }
    int decodeNote()
    {
        int pdu = 1;
        VyrBuf input{sizeof octets, octets};
        value = nullptr;
        return vyrDecode(&world, &pdu, &input, &value);
    }

    test::World world{notes(), link};
    Note note{};
    VyrBuf output{};
    unsigned char octets[8]{};
    void* value = nullptr;
};

// ---- Dispatch ----

TEST_F(Coding, GoesToTheCoderOfTheRules)
{
    struct
    {
        std::uint32_t rules;
        int code;
    } const cases[] = {
        {VYR_BER, 100}, {VYR_DER, 100},  {VYR_CER, 100},  {VYR_PER_ALIGNED, 101}, {VYR_PER_UNALIGNED, 101},
        {VYR_XER, 102}, {VYR_CXER, 102}, {VYR_EXER, 103}, {VYR_OER, 0},
    };
    vyrLinkDer(&world);
    vyrLinkCer(&world);
    for (const auto& [rules, code] : cases) {
        SCOPED_TRACE(rules);
        world.encRules = rules;
        EXPECT_EQ(encodeNote(), code);
        EXPECT_EQ(decodeNote(), code);
    }
}

TEST_F(Coding, SaysWhatIsMissing)
{
    const std::string notLinked = "0103S: The requested encoding rules were not linked: ";
    const std::string unknown = "0100S: Unknown encoding rules were requested, use BER/DER/CER/PER/XER only";
    struct
    {
        std::uint32_t rules;
        int code;
        std::string message;
    } const cases[] = {
        {VYR_PER_ALIGNED, 23, notLinked + "'PER'"},
        {VYR_PER_UNALIGNED, 23, notLinked + "'PER'"},
        {VYR_DER, 23, notLinked + "'DER'"},   // has a coder, but vyrLinkDer was not called
        {VYR_CER, 23, notLinked + "'CER'"},   // likewise
        {VYR_CXER, 23, notLinked + "'CXER'"}, // has a coder, but its bit is not set
        {VYR_EXER, 23, notLinked + "'EXER'"},
        {VYR_ECN, 22, unknown},
        {10, 22, unknown},
    };
    std::uint32_t noRules = 0;
    const Restore bits{world.block->linkedRulesPtr, &noRules};
    world.block->perEncode = world.block->exerEncode = nullptr;
    world.block->perDecode = world.block->exerDecode = nullptr;
    for (const auto& [rules, code, message] : cases) {
        SCOPED_TRACE(rules);
        world.encRules = rules;
        EXPECT_EQ(encodeNote(), code);
        EXPECT_EQ(world.message(), "E" + message + ".\n");
        EXPECT_EQ(decodeNote(), code);
        EXPECT_EQ(world.message(), "D" + message + ".\n");
    }
}

TEST(RefusedDecodes, ReadNothing)
{
    test::TableBuilder types;
    test::World world(types.pdu(types.integer().as<std::int32_t>()), vyrLinkBer);
    test::Octets octets = test::hex("02 01 05");
    VyrBuf input{3, octets.data()}, nothing{};
    std::uint64_t area = 0;
    for (VyrBuf* const refused : {&input, &nothing}) {
        ASSERT_TRUE(world.decode<std::int32_t>(VYR_BER, octets));
        EXPECT_EQ(vyrGetBytesReadByDecoder(&world), 3u);
        vyrSetDecodingLength(&world, 0);
        void* value = &area;
        int pdu = 1;
        EXPECT_NE(vyrDecode(&world, &pdu, refused, &value), 0);
        EXPECT_EQ(vyrGetBytesReadByDecoder(&world), 0u);
    }
}

TEST_F(Coding, RefusesNullArguments)
{
    const std::string message = "0006S: Unexpected NULL pointer as argument to encoder/decoder.\n";
    int pdu = 1;
    VyrBuf input{sizeof octets, octets};
    VyrBuf noInput{};
    EXPECT_EQ(vyrEncode(nullptr, 1, &note, &output), 6);
    EXPECT_EQ(vyrDecode(nullptr, &pdu, &input, &value), 6);
    EXPECT_EQ(vyrEncode(&world, 1, nullptr, &output), 6);
    EXPECT_EQ(world.message(), "E" + message);
    EXPECT_EQ(vyrEncode(&world, 1, &note, nullptr), 6);
    EXPECT_EQ(vyrDecode(&world, nullptr, &input, &value), 6);
    EXPECT_EQ(world.message(), "D" + message);
    EXPECT_EQ(vyrDecode(&world, &pdu, nullptr, &value), 6);
    EXPECT_EQ(vyrDecode(&world, &pdu, &noInput, &value), 6);
    EXPECT_EQ(vyrDecode(&world, &pdu, &input, nullptr), 6);
}

TEST_F(Coding, NeedsAWorldThatIsSetUp)
{
    VyrGlobal blank{};
    VyrBuf input{sizeof octets, octets};
    int pdu = 1;
    EXPECT_EQ(vyrEncode(&blank, 1, &note, &output), 20);
    EXPECT_STREQ(blank.errMsg, "E0073S: Attempt made to pass a NULL control table pointer.\n");
    EXPECT_EQ(vyrDecode(&blank, &pdu, &input, &value), 20);
    blank.encRules = VYR_ECN;
    EXPECT_EQ(vyrEncode(&blank, 1, &note, &output), 22);
    EXPECT_EQ(vyrDetermineEncodingLength(&blank, 1, &note), 0u);

    const Restore controlTable{world.controlTable, nullptr};
    EXPECT_EQ(encodeNote(), 20);
    EXPECT_EQ(decodeNote(), 20);
}

// ---- What coders are called with, and what they leave ----

TEST_F(Coding, TellsTheEncoderWhoseMemoryItWritesTo)
{
    world.encRules = VYR_OER;
    vyrSetEncodingFlags(&world, DEFINITE | BUFFER_PROVIDED);
    EXPECT_EQ(encodeNote(), 0);
    EXPECT_EQ(called.flags, std::uint32_t{DEFINITE | TRAPPING});
    EXPECT_EQ(output.length, 77u);

    output = {sizeof octets, octets};
    EXPECT_EQ(vyrEncode(&world, 1, &note, &output), 0);
    EXPECT_EQ(called.flags, std::uint32_t{DEFINITE | TRAPPING | BUFFER_PROVIDED});
    EXPECT_EQ(called.buffer.length, sizeof octets);
    EXPECT_EQ(vyrGetEncodingFlags(&world), std::uint32_t{DEFINITE | BUFFER_PROVIDED | TRAPPING}) << "not put back";

    world.encRules = VYR_BER;
    EXPECT_EQ(encodeNote(), 100);
    EXPECT_EQ(output.length, 0u) << "an encoding that failed has no octets";
}

TEST_F(Coding, AlignsTheCallersAreaForTheValue)
{
    world.encRules = VYR_OER;
    alignas(8) unsigned char area[16];
    int pdu = 1;
    VyrBuf input{sizeof octets, octets};
    const auto decodeAt = [&](int offset, std::uint32_t length) {
        world.decLength = length;
        value = area + offset;
        return vyrDecode(&world, &pdu, &input, &value);
    };
    EXPECT_EQ(decodeAt(3, 5), 1);
    EXPECT_EQ(world.message(), "D0001S: Output buffer too small; total buffer size: 5.\n");
    EXPECT_EQ(value, area + 3);
    EXPECT_EQ(decodeAt(3, 6), 0);
    EXPECT_EQ(called.decLength, 1u);
    EXPECT_EQ(called.value, area + 8);
    EXPECT_EQ(called.flags, std::uint32_t{TRAPPING | BUFFER_PROVIDED});
    EXPECT_EQ(value, area + 8);
    EXPECT_EQ(decodeAt(0, 0), 1) << "no room at all";
    EXPECT_EQ(decodeAt(8, 1), 0);

    vyrSetDecodingFlags(&world, BUFFER_PROVIDED);
    EXPECT_EQ(decodeNote(), 0);
    EXPECT_EQ(called.flags, std::uint32_t{TRAPPING}) << "the caller gave no area";
}

TEST_F(Coding, NeverRelaxesDer)
{
    vyrLinkDer(&world);
    vyrSetDecodingFlags(&world, VYR_RELAXED);
    decodeNote();
    EXPECT_EQ(called.flags, std::uint32_t{TRAPPING | VYR_RELAXED});
    world.encRules = VYR_DER;
    decodeNote();
    EXPECT_EQ(called.flags, std::uint32_t{TRAPPING});
    EXPECT_EQ(vyrGetDecodingFlags(&world), std::uint32_t{TRAPPING | VYR_RELAXED}) << "not put back";
}

TEST_F(Coding, PassesAContainedValueOnAsItIs)
{
    world.encRules = VYR_OER;
    world.block->nestedCall = 1;
    world.errorRoutine = failAroundNested;
    world.nestedDecFlags = RESTRAIN | BUFFER_PROVIDED;
    world.decLength = 0;
    int pdu = 1;
    VyrBuf input{};
    value = octets + 3;
    EXPECT_EQ(vyrDecode(&world, &pdu, &input, &value), 0);
    EXPECT_EQ(called.flags, std::uint32_t{RESTRAIN | BUFFER_PROVIDED});
    EXPECT_EQ(called.value, octets + 3);
    world.errorRoutine = nullptr;
    world.block->nestedCall = 0;
}

// ---- The older calls ----

TEST_F(Coding, OldEncodeTakesLooseArguments)
{
    world.encRules = VYR_OER;
    unsigned char* encoding = octets;
    std::uint32_t length = sizeof octets;
    char message[512] = "old";
    EXPECT_EQ(encode(&world, 1, &note, &encoding, &length, nullptr, DEFINITE | BUFFER_PROVIDED, message), 0);
    EXPECT_EQ(called.flags, std::uint32_t{DEFINITE | BUFFER_PROVIDED});
    EXPECT_EQ(called.buffer.value, octets);
    EXPECT_EQ(length, 77u);
    EXPECT_STREQ(message, "");
    EXPECT_EQ(vyrGetEncodingFlags(&world), std::uint32_t{TRAPPING});

    EXPECT_EQ(encode(&world, 1, &note, &encoding, &length, nullptr, 0, nullptr), 0);
    EXPECT_EQ(called.buffer.value, nullptr) << "without BUFFER_PROVIDED nothing is written to the caller's memory";

    EXPECT_EQ(encode(&world, 1, &note, nullptr, &length, nullptr, 0, message), 6);
    EXPECT_STREQ(message, "E0006S: Unexpected NULL pointer as argument to encoder/decoder.\n");
    EXPECT_EQ(encode(&world, 1, &note, &encoding, nullptr, nullptr, 0, message), 1);
    EXPECT_STREQ(message, "E0001S: Output buffer too small; total buffer size: 0.\n");
    EXPECT_EQ(encode(nullptr, 1, &note, &encoding, &length, nullptr, 0, message), 6);
    EXPECT_EQ(encode(&world, 1, nullptr, &encoding, &length, nullptr, 0, world.errMsg), 6);
    EXPECT_EQ(world.message(), "E0006S: Unexpected NULL pointer as argument to encoder/decoder.\n");
}

TEST_F(Coding, OldDecodeTakesLooseArguments)
{
    world.encRules = VYR_OER;
    alignas(8) unsigned char area[16];
    int pdu = 1;
    unsigned char* encoding = octets;
    std::uint32_t length = sizeof octets;
    std::uint32_t size = sizeof area;
    char message[512] = "old";
    value = area;
    const auto decodeNow = [&](std::uint32_t* room, std::uint32_t flags) {
        return decode(&world, &pdu, &encoding, &length, &value, room, nullptr, flags, message);
    };
    EXPECT_EQ(decodeNow(&size, BUFFER_PROVIDED | IGNORE_PDU_TAG), 0);
    EXPECT_EQ(called.flags, std::uint32_t{BUFFER_PROVIDED | IGNORE_PDU_TAG});
    EXPECT_EQ(called.decLength, sizeof area);
    EXPECT_EQ(called.value, area);
    EXPECT_STREQ(message, "");
    EXPECT_EQ(vyrGetDecodingFlags(&world), std::uint32_t{TRAPPING});

    EXPECT_EQ(decodeNow(&size, 0), 0);
    EXPECT_EQ(called.value, nullptr) << "what stands in *value is no area";
    EXPECT_EQ(size, 0u);

    vyrSetDecodingLength(&world, 300);
    EXPECT_EQ(decodeNow(&size, RESTRAIN), 0);
    EXPECT_EQ(called.decLength, 300u);
    EXPECT_EQ(decodeNow(nullptr, RESTRAIN), 0);
    EXPECT_EQ(called.decLength, 0u);

    EXPECT_EQ(decode(&world, &pdu, nullptr, &length, &value, nullptr, nullptr, 0, message), 6);
    EXPECT_STREQ(message, "D0006S: Unexpected NULL pointer as argument to encoder/decoder.\n");
    EXPECT_EQ(decode(&world, &pdu, &encoding, nullptr, &value, nullptr, nullptr, 0, message), 6);
    EXPECT_EQ(decode(&world, &pdu, &encoding, &length, nullptr, nullptr, nullptr, 0, message), 6);
    EXPECT_EQ(decode(nullptr, &pdu, &encoding, &length, &value, nullptr, nullptr, 0, message), 6);
}

// ---- Lengths ----

TEST_F(Coding, CountsAnEncodingWithoutWritingIt)
{
    world.encRules = VYR_OER;
    vyrSetEncodingFlags(&world, DEBUGPDU | DEFINITE);
    EXPECT_EQ(vyrDetermineEncodingLength(&world, 1, &note), 77u);
    EXPECT_EQ(called.flags, std::uint32_t{DETERMINE_ENC_LENGTH | DEFINITE | TRAPPING});
    world.encRules = VYR_BER;
    EXPECT_EQ(vyrDetermineEncodingLength(&world, 1, &note), 0u) << "the encoder fails";
    EXPECT_EQ(vyrGetEncodingFlags(&world), std::uint32_t{DEBUGPDU | DEFINITE | TRAPPING});
    EXPECT_EQ(vyrDetermineEncodingLength(nullptr, 1, &note), 0u);
}

TEST(MessageLength, IsToldByTheFirstOctets)
{
    struct
    {
        const char* octets;
        std::uint32_t length;
    } const cases[] = {
        {"30 03 01 01 FF", 5},
        {"30 03", 5},
        {"05 00", 2},
        {"1F 81 00 02 01 02", 6},
        {"04 84 00 00 00 05 01", 11},
        {"04 81 80", 131},
        {"04 82 01 00", 260},
        {"04 84 FF FF FF F9", 0xFFFFFFFF},
        // Not to be told:
        {"30 80 00 00", 0}, // indefinite
        {"30", 0},          // cut off behind the tag
        {"1F", 0},          // inside the tag
        {"1F 81", 0},
        {"1F 81 00", 0},             // behind a long tag
        {"04 82 01", 0},             // inside the length
        {"04 85 00 00 00 00 01", 0}, // a length of more than four octets
        {"04 84 FF FF FF FA", 0},    // more than a length can say
    };
    for (const auto& [text, length] : cases) {
        Octets octets = hex(text);
        const VyrBuf buffer{static_cast<std::uint32_t>(octets.size()), octets.data()};
        EXPECT_EQ(vyrDetermineMessageLength(nullptr, &buffer), length) << text;
    }
    const VyrBuf empty{0, reinterpret_cast<unsigned char*>(1)};
    const VyrBuf null{5, nullptr};
    EXPECT_EQ(vyrDetermineMessageLength(nullptr, &empty), 0u);
    EXPECT_EQ(vyrDetermineMessageLength(nullptr, &null), 0u);
    EXPECT_EQ(vyrDetermineMessageLength(nullptr, nullptr), 0u);
}

// ---- Whole calls ----

TEST(WholeCalls, EndAtABadPointerInTheValue)
{
    test::inAnyMemory([] {
        test::World world(notes(), SmallCoder::link);
        vyrSetFlags(&world, VYR_TRAP_ACCESS_VIOLATIONS);
        const Note bad{1, reinterpret_cast<char*>(16)};
        for (int time = 0; time < 2; ++time) {
            world.encode(VYR_BER, bad);
            EXPECT_EQ(world.code(), 14);
            EXPECT_EQ(world.message(),
                      "E0014S: A memory-violation error occurred, signal 11; check field 'text' (type: "
                      "IA5String) of PDU #1 'Note'.\n");
        }
        char text[] = "fine";
        EXPECT_EQ(world.encode(VYR_BER, Note{1, text}), hex("00 00 00 00 00 00 00 01  01 04 66 69 6E 65"));
    });
}

// While these two slots run, the world's decoding flags carry SMART_POINTER.
TEST(WholeCalls, RestoreTheFlagsWhenOpeningFails)
{
    test::World world(notes(), vyrLinkBer);
    VyrMemMgrTable failing = *world.memMgr;
    failing.beginOutput = [](VyrGlobal* world, void**, std::uint32_t*, int) -> unsigned char* {
        raise(*world, Row::outOfMemory);
    };
    failing.openDecoderInput = [](VyrGlobal* world, void**, std::uint32_t*) -> unsigned char* {
        raise(*world, Row::outOfMemory);
    };
    const Restore manager{world.memMgr, &failing};
    const auto flags = [&] { return std::tuple{world.encFlags, world.decFlags, world.nestedDecFlags, world.block->state}; };
    const auto before = flags();

    world.encode(VYR_BER, Note{1, nullptr});
    EXPECT_EQ(world.code(), VYR_RC_OUT_OF_MEMORY);
    EXPECT_EQ(flags(), before);
    EXPECT_FALSE(world.decode<Note>(VYR_BER, hex("30 03 02 01 01")));
    EXPECT_EQ(world.code(), VYR_RC_OUT_OF_MEMORY);
    EXPECT_EQ(flags(), before);
}

TEST(WholeCalls, LeaveNothingOfAnInputThatIsCutOff)
{
    const Octets whole = hex("00 00 00 00 00 00 01 02  01 03 61 62 63");
    test::inAnyMemory([&] {
        test::World world(notes(), SmallCoder::link);
        for (std::size_t size = 1; size < whole.size(); ++size) {
            EXPECT_FALSE(world.decode<Note>(VYR_BER, Octets(whole.data(), size)));
            EXPECT_EQ(world.code(), 4);
        }
        EXPECT_TRUE(world.decode<Note>(VYR_BER, whole));
        EXPECT_EQ(vyrGetBytesReadByDecoder(&world), whole.size());
        EXPECT_EQ(vyrCallerIsDecoder(&world), 1u);
    });
}

} // namespace
} // namespace vyr
