// Strings in value notation, whole and cut.
#include <gtest/gtest.h>

#include <string_view>

#include "tests/values/print/printed.hpp"

namespace vyr::test {
namespace {

using namespace std::string_view_literals;

class PrintStrings : public ::testing::Test
{
protected:
    // Each call has a table of its own, so the value is PDU 1. A limit of 0 prints the whole
    // value.
    template <class T>
    std::string text(const Type& type, const T& value, std::uint32_t limit = 0)
    {
        TableBuilder table;
        World world(table.pdu(type.as<T>()));
        world.traceLimit = limit;
        return printed(world, 1, &value);
    }

    TableBuilder types;
};

TEST_F(PrintStrings, Characters)
{
    struct Case
    {
        std::string_view characters;
        std::string_view text;
        std::uint32_t limit = 0;
    };
    // A quote inside a text is doubled. A character that can't be printed becomes column and row:
    // 0x7F is 7 * 16 + 15, so {7, 15}. Braces surround the parts as soon as there are several. A
    // limit of 10 leaves a text of ten characters whole and cuts one of 26. A doubled quote or a
    // pair in braces isn't split by the limit: it appears whole or gives way to the dots.
    const Case cases[] = {
        {"", R"("")"},
        {"say \"x\"", R"("say ""x""")"},
        {"\"\"", R"(""" ...")", 3},
        {"\7", "{0, 7}"},
        {"\7\x7F", "{{0, 7}, {7, 15}}"},
        {"AB\r\n", R"({"AB", {0, 13}, {0, 10}})"},
        {"\xE9z", R"({{14, 9}, "z"})"},
        {"abcdefghijklmnopqrstuvwxyz", R"("abcdefghij ...")", 10},
        {"abcdefghij", R"("abcdefghij")", 10},
        {"a\nb", R"({"a", {0, 10}, ...})", 13},
        {"a\nb", R"({"a", {0, 10}, "b"})", 15},
        {"a\nb", R"({"a", ...})", 10},
        {"abc", "...", 1},
    };
    for (const Case& c : cases)
        EXPECT_EQ(text(types.ia5String(), pointingTo(c.characters), c.limit), c.text) << c.characters << ", " << c.limit;
}

TEST_F(PrintStrings, WideCharacters)
{
    // 0x263A is row 0x26 = 38 and cell 0x3A = 58. The counts below choose how much of the array
    // belongs to the value.
    std::uint16_t bmp[] = {'H', 'i', 0x263A};
    EXPECT_EQ(text(types.bmpString(), Counted<std::uint16_t>{2, bmp}), R"("Hi")");
    EXPECT_EQ(text(types.bmpString(), Counted<std::uint16_t>{3, bmp}), R"({"Hi", {0, 0, 38, 58}})");
    EXPECT_EQ(text(types.bmpString(), Counted<std::uint16_t>{3, bmp}, 18), R"({"Hi", ...})");
    EXPECT_EQ(text(types.bmpString(), Counted<std::uint16_t>{1, bmp + 2}), "{0, 0, 38, 58}");
}

TEST_F(PrintStrings, Utf8)
{
    const auto utf8 = [&](std::string_view characters, std::uint32_t limit = 0) {
        return text(types.utf8String(), pointingTo(characters), limit);
    };
    // Two octets, C3 A9, but one character, 233. In a UTF8String it takes four numbers, where the
    // IA5String above shows the same code as {14, 9}.
    EXPECT_EQ(utf8("a\u00E9"), R"({"a", {0, 0, 0, 233}})");
    EXPECT_EQ(utf8("\U0001F600"), "{0, 1, 246, 0}");
    // The suffix keeps the zero; as a plain literal it would make an empty string.
    EXPECT_EQ(utf8("\0"sv), "{0, 0, 0, 0}");
    // One incomplete character turns the whole string into octets, including the letters that are
    // good.
    EXPECT_EQ(utf8("ab\xC3"), "'6162C3'H");
    EXPECT_EQ(utf8("ab\x80\x80", 5), "'6162 ...'H");
}

// Input arrives in blocks, so a segment may end inside a character.
TEST_F(PrintStrings, Utf8InSegments)
{
    using Segment = Node<Counted<char>>;
    // The segments are declared from last to first since each one points to the next. The two
    // octets of the character 233 are split, with an empty segment between them.
    Segment last{nullptr, pointingTo("\xA9!")};
    Segment empty{&last, {0, nullptr}};
    Segment first{&empty, pointingTo("caf\xC3")};
    EXPECT_EQ(text(types.utf8String(), &first), R"({"caf", {0, 0, 0, 233}, "!"})");
    EXPECT_EQ(text(types.utf8String(), &first, 4), R"({"caf", ...})");
    // The count stays 2. Now C3 is followed by 61, which can't continue a character, so the text
    // falls back to octets.
    last.element.elements = const_cast<char*>("ab");
    EXPECT_EQ(text(types.utf8String(), &first), "'636166C36162'H");
    // A null head is an empty list. The type has to be named since nullptr alone doesn't tell
    // which pointer is meant.
    EXPECT_EQ(text<Segment*>(types.utf8String(), nullptr), R"("")");
}

TEST_F(PrintStrings, OctetsAndBits)
{
    using Octets8 = Counted<std::uint8_t>;
    const Octets8 octets = pointingTo<std::uint8_t>("\x01\xAB\xFF");
    const Type string = types.octetString();
    EXPECT_EQ(text(string, octets), "'01ABFF'H");
    EXPECT_EQ(text(string, octets, 4), "'01AB ...'H");
    // In one block the limit counts hexadecimal digits and keeps octets whole: 5 gives the same
    // four digits as 4, and 1 gives none.
    EXPECT_EQ(text(string, octets, 5), "'01AB ...'H");
    EXPECT_EQ(text(string, octets, 6), "'01ABFF'H");
    EXPECT_EQ(text(string, octets, 1), "' ...'H");
    EXPECT_EQ(text(string, Octets8{0, nullptr}), "''H");
    EXPECT_EQ(text(string, Octets8{3, nullptr}), "''H") << "a bad value is still worth printing";

    // Starts at the second octet: AB and the upper two bits of FF make ten bits.
    const Octets8 bits{10, octets.elements + 1};
    EXPECT_EQ(text(types.bitString(), bits), "'10101011 11'B");
    EXPECT_EQ(text(types.bitString(), bits, 9), "'10101011 1 ...'B");
    EXPECT_EQ(text(types.bitString(), Octets8{0, nullptr}), "''B");

    // Ten thousand digits, so that a text put together from pieces would show a gap or a
    // repetition where they meet.
    const std::string many(5000, '\x5A');
    std::string expected = "'";
    for (std::size_t i = 0; i < many.size(); ++i) expected += "5A";
    EXPECT_EQ(text(string, pointingTo<std::uint8_t>(many)), expected + "'H");
}

TEST_F(PrintStrings, OctetsAndBitsInSegments)
{
    using Segment = Node<Counted<std::uint8_t>>;
    Segment last{nullptr, pointingTo<std::uint8_t>("\xFF\x01")};
    Segment first{&last, pointingTo<std::uint8_t>("\xAB")};
    EXPECT_EQ(text(types.octetString(), &first), "'ABFF01'H");
    // Across segments the cut can fall inside an octet: 3 gives ABF, while one block rounds down
    // to whole octets.
    EXPECT_EQ(text(types.octetString(), &first, 3), "'ABF ...'H");
    EXPECT_EQ(text(types.octetString(), &first, 2), "'AB ...'H");
    EXPECT_EQ(text<Segment*>(types.octetString(), nullptr), "''H");

    // The counts are now bits. The 7 bits of the first segment and the 16 of the last run on
    // without a gap, so the first group of eight takes its last bit from FF.
    first.element.count = 7;
    last.element.count = 16;
    EXPECT_EQ(text(types.bitString(), &first), "'10101011 11111110 0000001'B");
    // Here the blank between groups counts as well: 8 bits, a blank and 1 bit make 10. In one
    // block a limit of 9 gave the same text.
    EXPECT_EQ(text(types.bitString(), &first, 10), "'10101011 1 ...'B");
    EXPECT_EQ(text(types.bitString(), &first, 9), "'10101011 ...'B");
}

TEST_F(PrintStrings, ValuesInFiles)
{
    using Octets8 = Counted<std::uint8_t>;
    TableBuilder table;
    const Type string = types.octetString().with(VYR_TYPE_OBJECT_HANDLE);
    table.withoutPduTags().pdu(string.as<Octets8>()).pdu(string.as<Node<Octets8>*>());
    inAnyMemory([&] {
        World world(table);
        std::uint8_t octets[] = {1, 2};
        char name[] = "/tmp/large";
        // The pointer is what vyrMarkObj returns for the name, not the address of octets. The text
        // shows the name and the length in place of the contents, and nothing here creates such a
        // file.
        const Octets8 inFile{70000, static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_FILE, name))};
        const Octets8 inMemory{2, static_cast<std::uint8_t*>(vyrMarkObj(&world, VYR_MEMORY, octets))};
        const std::string fileText = R"("/tmp/large" -- OBJHANDLE-file: length = 70000, byteOffset = 0 --)";
        EXPECT_EQ(printed(world, 1, &inFile), fileText);
        EXPECT_EQ(printed(world, 1, &inMemory), "'0102'H");

        // This segment holds a plain pointer without a mark, and it prints like the marked one in
        // memory.
        Node<Octets8> last{nullptr, {2, octets}};
        Node<Octets8> middle{&last, inFile};
        Node<Octets8> first{&middle, inMemory};
        const Node<Octets8>* list = &first;
        // The parts of a mixed list follow each other directly, each in its own notation, with
        // nothing between them.
        EXPECT_EQ(printed(world, 2, &list), "'0102'H" + fileText + "'0102'H");
        list = &middle;
        last.next = nullptr;
        EXPECT_EQ(printed(world, 2, &list), fileText + "'0102'H");
        vyrFreeObjectStack(&world);
    });
}

} // namespace
} // namespace vyr::test
