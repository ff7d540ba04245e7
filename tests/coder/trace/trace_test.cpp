// Texts of traces, and the lines of PER, XER and OER. BER's are in tests/ber.
#include <gtest/gtest.h>

#include "coder/trace/record.hpp"
#include "coder/trace/text.hpp"
#include "core/base/errors.hpp"
#include "core/base/globals.hpp"
#include "tests/support/printed_by.hpp"
#include "tests/support/world.hpp"

namespace vyr::test {
namespace {

// Each test gets a fresh world over a table with one PDU, the INTEGER type Age, so limits and
// error routines set in one test don't reach the next.
class Traces : public testing::Test
{
protected:
    Traces() : world{types.pdu(types.integer().named("Age").as<std::int32_t>())} {}

    // Has to stand before world: members are built in the order of their declaration, and world's
    // initializer uses it.
    TableBuilder types;
    World world;
};

// The expected figures follow one pattern: the room is the limit plus 5, at most the block size
// less 72 where one is set, and at least 40. With limit 100 and blocks of 150 that is 150 - 72 =
// 78, of which two quotes and the mark of four characters leave 72 for the text. With neither set,
// the room is still 40, yet the text is shown whole.
TEST_F(Traces, LimitTheirTexts)
{
    struct
    {
        std::uint32_t limit, blockSize, room, shown; // of a text of 100 characters
    } constexpr cases[] = {{10, 0, 40, 10},      {0, 100, 40, 34},   {0, 200, 40, 34},   {100, 0, 105, 100},
                           {100, 177, 105, 100}, {100, 150, 78, 72}, {100, 100, 40, 34}, {0, 0, 40, 100}};
    const std::string text(100, 'x');
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "limit " << c.limit << ", blocks of " << c.blockSize);
        world.traceLimit = c.limit;
        world.blockSize = c.blockSize;
        TraceText trace{world};
        // Read before anything is quoted, as construction alone has to settle the room.
        EXPECT_EQ(world.traceCapacity, c.room);
        const std::string mark = c.shown < text.size() ? " ..." : "";
        EXPECT_EQ(trace.quoted(text), '"' + text.substr(0, c.shown) + mark + '"');
    }
}

TEST_F(Traces, TakeAllTheRoomThatLimitAndBlockSizeAllow)
{
    const std::string text(9000, 'x');
    world.traceLimit = 20000;
    world.blockSize = 30000;
    EXPECT_EQ(std::strlen(TraceText{world}.quoted(text)), 9002u);
    // The room is now 8072 - 72 = 8000, and the cut text fills it to the last character, quotes
    // and mark included.
    world.blockSize = 8072;
    EXPECT_EQ(std::strlen(TraceText{world}.quoted(text)), 8000u);
}

TEST_F(Traces, ShowContents)
{
    TraceText text{world};
    const std::uint8_t octets[] = {0x0A, 0xFF, 0x00};
    EXPECT_STREQ(text.hex(octets), "0x0aff00");
    EXPECT_STREQ(text.hex({}), "<no content>");
    // Two characters of two octets each, shown high octet first and with leading zeros: 0x41 gives
    // 0041.
    const std::uint16_t characters[] = {0x41, 0x20AC};
    EXPECT_STREQ(text.characters(characters, 2, 2), "0x004120ac");
    EXPECT_STREQ(text.quoted("a\tb"), "\"a?b\"");
    // The lowest value has no positive counterpart in 64 bits, so negating it first would
    // overflow.
    EXPECT_STREQ(text.number(INT64_MIN), "-9223372036854775808");

    // Sign and magnitude are passed apart, and the magnitude may exceed 64 bits: nine octets make
    // 72.
    const std::uint8_t ten[] = {0x0A}, large[] = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
    EXPECT_STREQ(text.real(false, ten, -3), "10 * 2^-3");
    EXPECT_STREQ(text.real(true, ten, -3), "-10 * 2^-3");
    EXPECT_STREQ(text.real(false, {}, 0), "0 * 2^0");
    EXPECT_STREQ(text.real(true, large, 1), "-4722366482869645213695 * 2^1"); // 2^72 - 1
}

TEST_F(Traces, ShowIdentifiers)
{
    // 0x2A is 42 = 40 * 1 + 2, two arcs in one octet; 86 48 is 6 * 128 + 72 = 840.
    const Octets rsa = hex("2A 86 48 86 F7 0D"); // 1.2.840.113549
    std::vector<std::uint8_t> arcs(24, 1);       // 25 arcs
    TraceText text{world};
    EXPECT_STREQ(text.arcs(Arcs{rsa, false}), "{ 1 2 840 113549 }");
    EXPECT_STREQ(text.identifier(rsa, false), "{ 1 2 840 113549 }");
    // The top bit of 0x86 announces another octet, but none follows, so the octets are shown as
    // they are.
    EXPECT_STREQ(text.identifier(hex("86"), true), "0x86") << "no identifier";
    EXPECT_STREQ(text.identifier(hex("2B 06 01 04 01 82 37 15 08 CB AD 07 83 D3 97 31 C3 E8 47"), false),
                 "{ 1 3 6 1 4 1 311 21 8 1234567 7654321 1111111 }");
    EXPECT_STREQ(text.arcs(Arcs{arcs, false}), "{ 0 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 ... }") << "19 arcs";

    world.blockSize = 100; // room for 40 characters
    TraceText small{world};
    // Sixteen arcs of one digit take 39 characters with braces and dots; a seventeenth would need
    // 41.
    EXPECT_STREQ(small.arcs(Arcs{arcs, false}), "{ 0 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 ... }");
    EXPECT_STREQ(small.identifier(arcs, false), "{ 0 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 ... }");
}

TEST_F(Traces, HavePrintersForPerXerAndOer)
{
    using About = TraceRecord::About;
    // The PER printer shows a length as octets and bits, so 13 becomes 1.5, where the other one
    // shows the plain number. A length of -1 reports an error, but notEncoded with -1 adds
    // nothing.
    struct
    {
        About about;
        std::int64_t value;
        std::int32_t fragment;
        bool isEncoded;
        const char* per;
        const char* others;
    } constexpr cases[] = {
        {About::length, 13, -1, true, "  age Age INTEGER [length = 1.5]\n", "  age Age INTEGER [length = 13]\n"},
        {About::length, 16, 2, false, "  age Age INTEGER [length (not encoded) = 2.0 fragment = 2]\n",
         "  age Age INTEGER [length = 16]\n"},
        {About::count, 3, -1, true, "  age Age INTEGER [count = 3]\n", "  age Age INTEGER\n"},
        {About::fieldCount, 3, -1, true, "  age Age INTEGER [fieldcount (not encoded) = 3]\n", "  age Age INTEGER\n"},
        {About::index, 1, -1, true, "  age Age INTEGER [index = 1]\n", "  age Age INTEGER [index = 1]\n"},
        {About::notEncoded, 0, -1, true, "  age Age INTEGER [not encoded]\n", "  age Age INTEGER [not encoded]\n"},
        {About::notEncoded, -1, -1, true, "  age Age INTEGER\n", "  age Age INTEGER\n"},
        {About::length, -1, -1, true, "  age Age INTEGER [encode/decode error]\n", "  age Age INTEGER [encode/decode error]\n"},
        {About::total, 13, -1, true, "Total encoded length = 1.5\n", "Total encoded length = 13\n"},
        {About::encodedLength, 4, -1, true, "  age Age INTEGER\n", "  age encoded [length = 4]\n"},
        {About::userLength, 4, -1, true, "  age Age INTEGER\n", "  age Age INTEGER [user formatted, length = 4]\n"},
    };
    for (const auto& c : cases) {
        TraceRecord record;
        record.fieldName = "age";
        record.typeName = "Age";
        record.kindName = "INTEGER";
        record.level = 1;
        record.about = c.about;
        record.value = c.value;
        record.fragment = c.fragment;
        record.isEncoded = c.isEncoded;
        EXPECT_EQ(printedBy(world, [&] { printPerTrace(&world, &record); }), c.per);
        EXPECT_EQ(printedBy(world, [&] { printXerOerTrace(&world, &record); }), c.others);
    }
    TraceRecord numbered;
    numbered.fieldNumber = 2;
    numbered.text = "\"x\"";
    EXPECT_EQ(printedBy(world, [&] { printPerTrace(&world, &numbered); }), "#2 \n  \"x\"\n");
}

TEST_F(Traces, NeedAPrinterForTheRules)
{
    // No runCall surrounds printTrace here, so the test installs the error routine itself and
    // catches the failure as an exception.
    world.errorRoutine = failSilently;
    vyrSetEncodingRules(&world, VYR_ECN);
    world.encRules = VYR_ECN;
    try {
        printTrace(world, {});
        ADD_FAILURE() << "printed all the same";
    } catch (const CallFailure& failure) {
        EXPECT_EQ(failure.code, 39);
    }
    world.errorRoutine = nullptr;
}

} // namespace
} // namespace vyr::test
