// Strings in every form. The octets come from X.690: its examples are named by their clause.
#include <gtest/gtest.h>

#include "tests/ber/encoding_cases.hpp"

namespace vyr::test {
namespace {

// The same octet count times.
std::string repeated(const char* octet, int count)
{
    std::string octets;
    while (count-- > 0) octets += octet;
    return octets;
}

using Bits = Counted<std::uint8_t>;

Bits bits(std::uint32_t count, std::string_view octets) { return {count, pointingTo<std::uint8_t>(octets).elements}; }

// 8.6, 11.2
TEST(BerEncoder, writesBitStrings)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    const Type string = t.bitString();
    cases.add("8.6.4.2 '0A3B5F291CD'H", string, bits(44, "\x0A\x3B\x5F\x29\x1C\xD7"), "03 07 04 0A 3B 5F 29 1C D0");
    cases.add("none", string, bits(0, ""), "03 01 00");
    cases.add("in place", string, Varying<std::uint8_t, 2>{9, {0xFF, 0xFF}}, "03 03 07 FF 80");
    cases.add("of fixed length", string.size(12), Array<std::uint8_t, 2>{0xAB, 0xCD}, "03 03 04 AB C0");
    cases.add("in an integer", string.size(12), std::uint16_t{0xABCD}, "03 03 04 AB C0");

    // Zeros behind the last named bit are no part of the value.
    const Type flags = string.names({{"first", 0}, {"last", 7}});
    cases.add("named bits", flags, bits(16, std::string_view{"\x40\x00", 2}),
              {"03 03 00 40 00", "03 03 00 40 00", "03 02 06 40", "03 02 06 40"});
    cases.add("named bits in an integer", flags, std::uint8_t{0x40},
              {"03 02 00 40", "03 02 00 40", "03 02 06 40", "03 02 06 40"});
    cases.add("no named bit", flags, bits(8, std::string_view{"\0", 1}),
              {"03 02 00 00", "03 02 00 00", "03 01 00", "03 01 00"});

    cases.refuse("more than there is room for", string, Varying<std::uint8_t, 2>{17, {}}, VYR_RC_SIZE_EXCEEDED,
                 "E0016S: Size constraint exceeded, length of value = 17");
    cases.refuse("missing", string, Bits{3, nullptr}, VYR_RC_NULL_IN_INPUT, "E0011S: Unexpected NULL pointer in input");
    cases.run();
}

TEST(BerEncoder, writesOctetAndCharacterStrings)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    cases.add("8.7", t.octetString(), Varying<std::uint8_t, 4>{2, {0x01, 0xFF}}, "04 02 01 FF");
    cases.add("empty, without pointer", t.octetString(), Counted<std::uint8_t>{}, "04 00");
    cases.add("8.23.6.1 Jones", t.visibleString(), pointingTo("Jones"), "1A 05 4A 6F 6E 65 73");
    cases.add("in place", t.ia5String(), Varying<char, 5, std::uint8_t>{3, {'a', 'b', 'c'}}, "16 03 61 62 63");
    cases.add("ended by a NUL", t.printableString(), Array<char, 6>{'a', 'b'}, "13 02 61 62");
    cases.add("filled up", t.numericString().padded(), Array<char, 5>{'1', '2', ' ', ' ', '\0'}, "12 02 31 32");
    cases.add("only filling", t.numericString().padded(), Array<char, 3>{' ', ' ', ' '}, "12 01 20");
    cases.add("UTF8String", t.utf8String(), pointingTo("\xC3\xA9t\xC3\xA9"), "0C 05 C3 A9 74 C3 A9");

    static const std::string text = repeated("x", 256);
    const auto first = [](std::size_t count) { return pointingTo<std::uint8_t>(std::string_view{text}.substr(0, count)); };
    cases.add("127 octets", t.octetString(), first(127), "04 7F" + repeated("78", 127));
    cases.add("128 octets", t.octetString(), first(128), "04 81 80" + repeated("78", 128));
    cases.add("256 octets", t.octetString(), first(256), "04 82 01 00" + repeated("78", 256));

    cases.refuse("no UTF-8", t.utf8String(), pointingTo("\xC3"), "E0120S: Incorrect sequence of octets in UTF8String");
    cases.refuse("missing", t.octetString(), Counted<std::uint8_t>{1, nullptr}, VYR_RC_NULL_IN_INPUT,
                 "E0011S: Unexpected NULL");
    cases.refuse("no room", t.octetString(), Varying<std::uint8_t, 4>{5, {}}, VYR_RC_SIZE_EXCEEDED, "length of value = 5");
    cases.refuse("no NUL", t.ia5String(), Array<char, 2>{'a', 'b'}, VYR_RC_SIZE_EXCEEDED, "length of value = 2");
    cases.refuse("too long", t.ia5String().size(0, 2), pointingTo("abc"), VYR_RC_SIZE_EXCEEDED, "length of value = 3");
    cases.run();
}

TEST(BerEncoder, writesWideCharacters)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    static std::uint16_t two[] = {0x41, 0x20AC};
    static std::uint32_t four[] = {0x41, 0xE9, 0x1F600};
    static std::uint16_t half[] = {0x41, 0xD800};
    cases.add("BMPString", t.bmpString(), Counted<std::uint16_t>{2, two}, "1E 04 00 41 20 AC");
    cases.add("UniversalString", t.universalString(), Counted<std::uint32_t>{3, four},
              "1C 0C 00 00 00 41 00 00 00 E9 00 01 F6 00");
    cases.add("UTF8String of 16 bits", t.utf8String(), Counted<std::uint16_t>{2, two}, "0C 04 41 E2 82 AC");
    cases.add("UTF8String of 32 bits", t.utf8String(), Counted<std::uint32_t>{3, four}, "0C 07 41 C3 A9 F0 9F 98 80");
    cases.refuse("half a character", t.utf8String(), Counted<std::uint16_t>{2, half},
                 "E0119S: Error converting character to UTF8 format at position 1");
    cases.run();
}

// 8.6.4 and 8.7.3: the segments of a value become those of the encoding where the rules leave the choice.
TEST(BerEncoder, writesStringsInSegments)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;

    static Node<Bits> rest{nullptr, bits(28, "\x5F\x29\x1C\xD0")}, start{&rest, bits(16, "\x0A\x3B")};
    const char* const whole = "03 07 04 0A 3B 5F 29 1C D0";
    cases.add("8.6.4.2 '0A3B5F291CD'H", t.bitString(), &start,
              {whole, "23 80 03 03 00 0A 3B 03 05 04 5F 29 1C D0 00 00", whole, whole});

    static Node<Counted<char>> es{nullptr, pointingTo("es")}, jon{&es, pointingTo("Jon")};
    const char* const jones = "1A 05 4A 6F 6E 65 73";
    cases.add("8.23.6.1 Jones", t.visibleString(), &jon, {jones, "3A 80 04 03 4A 6F 6E 04 02 65 73 00 00", jones, jones});

    // A character may be cut in two.
    static DoubleNode<Counted<char>> tail{nullptr, nullptr, pointingTo("\xA9")}, head{&tail, nullptr, pointingTo("\xC3")};
    cases.add("UTF8String", t.utf8String(), &head,
              {"0C 02 C3 A9", "2C 80 04 01 C3 04 01 A9 00 00", "0C 02 C3 A9", "0C 02 C3 A9"});

    using None = Node<Counted<std::uint8_t>>*;
    cases.add("no segment", t.octetString(), None{}, {"24 00", "24 80 00 00", "04 00", "04 00"});
    cases.add("no segment of bits", t.bitString(), None{}, {"23 00", "23 80 00 00", "03 01 00", "03 01 00"});

    const Type flags = t.bitString().names({{"first", 0}});
    static Node<Bits> zeros{nullptr, bits(9, std::string_view{"\0\0", 2})}, one{&zeros, bits(8, "\x20")};
    cases.add("named bits", flags, &one,
              {"03 04 07 20 00 00", "23 80 03 02 00 20 03 03 07 00 00 00 00", "03 02 05 20", "03 02 05 20"});

    static Node<Bits> last{nullptr, bits(8, "\x5F")}, nine{&last, bits(9, "\x0A\x3B")};
    cases.refuse("a segment of nine bits", t.bitString(), &nine,
                 "The number of bits is not multiple of eight in the bitstring's segment #1");
    cases.run();
}

// 9.2
TEST(BerEncoder, cutsLongStringsUnderCer)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    static const std::string text = repeated("x", 1001);
    const std::string thousand = repeated("78", 1000);
    const auto first = [](std::size_t count) { return pointingTo<std::uint8_t>(std::string_view{text}.substr(0, count)); };
    cases.add("1000 octets", t.octetString(), first(1000), "04 82 03 E8" + thousand);
    const std::string whole = "04 82 03 E9" + thousand + "78";
    cases.add("1001 octets", t.octetString(), first(1001),
              {whole, whole, whole, "24 80 04 82 03 E8" + thousand + "04 01 78 00 00"});

    static Node<Counted<char>> rest{nullptr, pointingTo(std::string_view{text}.substr(0, 999))}, start{&rest, pointingTo("yz")};
    const std::string joined = "8C 82 03 E9 79 7A" + repeated("78", 999);
    cases.add("in other segments", t.utf8String().implicitTag(12), &start,
              {joined, "AC 80 04 02 79 7A 04 82 03 E7" + repeated("78", 999) + "00 00", joined,
               "AC 80 04 82 03 E8 79 7A" + repeated("78", 998) + "04 01 78 00 00"});

    const std::string octets = repeated("78", 999);
    cases.add("7992 bits", t.bitString(), Bits{7992, first(0).elements}, "03 82 03 E8 00" + octets);
    const std::string allBits = "03 82 03 E9 07" + octets + "00";
    cases.add("7993 bits", t.bitString(), Bits{7993, first(0).elements},
              {allBits, allBits, allBits, "23 80 03 82 03 E8 00" + octets + "03 02 07 00 00 00"});

    static std::vector<std::uint16_t> wide(501, 0x2078);
    const std::string characters = repeated("20 78", 500);
    const std::string wideWhole = "1E 82 03 EA" + characters + "20 78";
    cases.add("501 wide characters", t.bmpString(), Counted<std::uint16_t>{501, wide.data()},
              {wideWhole, wideWhole, wideWhole, "3E 80 04 82 03 E8" + characters + "04 02 20 78 00 00"});
    cases.run();
}

// Linked lists and segments are both read from their ends, through the one stack that the memory manager has for nodes.
TEST(BerEncoder, trimsNamedBitsInSegmentsInsideALinkedList)
{
    EncodingCases cases;
    TableBuilder& t = cases.types;
    static Node<Bits> low{nullptr, bits(8, "\x40")}, high{&low, bits(8, "\x01")}, only{nullptr, bits(8, "\x80")};
    static Node<Node<Bits>*> second{nullptr, &high}, first{&second, &only};
    cases.add("two strings", t.sequenceOf(t.bitString().names({{"first", 0}})), &first,
              {"30 09 03 02 00 80 03 03 00 01 40", "30 80 23 80 03 02 00 80 00 00 23 80 03 02 00 01 03 02 00 40 00 00 00 00",
               "30 09 03 02 07 80 03 03 06 01 40", "30 80 03 02 07 80 03 03 06 01 40 00 00"});
    cases.run();
}

// Each segment ends with its own NUL, so the size of the whole is only a matter of the constraint.
TEST(BerEncoder, holdsTextsInSegmentsAgainstTheirConstraintOnly)
{
    using Segment = Node<Array<char, 8>>;
    static Segment de{nullptr, {'d', 'e'}}, abc{&de, {'a', 'b', 'c'}};
    const char* const whole = "16 05 61 62 63 64 65";
    const Expected abcde{whole, "36 80 04 03 61 62 63 04 02 64 65 00 00", whole, whole};

    EncodingCases checked;
    checked.add("as long as it may be", checked.types.ia5String().size(0, 5), &abc, abcde);
    checked.refuse("one more", checked.types.ia5String().size(0, 4), &abc, VYR_RC_SIZE_EXCEEDED, "length of value = 5");
    checked.add("no segment of UTF-8", checked.types.utf8String(), static_cast<Segment*>(nullptr),
                {"2C 00", "2C 80 00 00", "0C 00", "0C 00"});
    checked.run();

    EncodingCases unchecked;
    unchecked.add("too long", unchecked.types.ia5String().size(0, 2), &abc, abcde);
    unchecked.run(NOCONSTRAIN);
}

// A decoder gives each segment a block of its own, as long as what has arrived.
TEST(BerEncoder, holdsNoStringInSegmentsAgainstTheRoomOfOne)
{
    using Segment = Node<Varying<std::uint8_t, 3>>;
    static Segment last{nullptr, {2, {3, 4}}}, first{&last, {3, {0, 1, 2}}};
    const char* const whole = "04 05 00 01 02 03 04";
    EncodingCases cases;
    cases.add("five octets", cases.types.octetString(), &first,
              {whole, "24 80 04 03 00 01 02 04 02 03 04 00 00", whole, whole});
    cases.run();
}

} // namespace
} // namespace vyr::test
