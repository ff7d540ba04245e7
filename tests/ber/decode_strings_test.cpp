// Strings as the BER decoder reads them into values of every form. Octets with a clause are examples of X.690.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/ber/decoding_cases.hpp"
#include "tests/support/block_manager.hpp"

namespace vyr::test {
namespace {

using testing::ElementsAre;
using Octets8 = Counted<std::uint8_t>;
using OctetsInPlace = Varying<std::uint8_t, 8>;

// Decodes hand-written BER into strings held behind pointers, in place, in linked nodes or as
// null-terminated text, and checks the values, messages and memory use. Most tests collect cases
// in a DecodingCases, whose type builder also makes their types, and decode nothing until run is
// called with the flags to use. Tests that look at elements, node lengths or return codes build a
// World from a TableBuilder instead. A Form carries a C++ type as its template argument and a
// label, so that a generic lambda can deduce the type and name its cases. Later tests turn to size
// limits, segments, allocation and object handles.
template <class String>
struct Form
{
    const char* name;
};

// Calls use with every form that holds octets.
template <class Use>
void forEachForm(Use use)
{
    // The lambda handed in must be generic, because each call passes another Form type. A form
    // added here joins both the bit string and the octet string test, so each input there has to
    // suit it.
    use(Form<Octets8>{"behind a pointer"});
    use(Form<OctetsInPlace>{"in place"});
    use(Form<Trailing<std::uint8_t>*>{"in a block of its own"});
    use(Form<Node<Octets8>*>{"linked"});
    use(Form<DoubleNode<Octets8>*>{"doubly linked"});
    use(Form<Node<OctetsInPlace>*>{"linked, in place"});
    use(Form<DoubleNode<OctetsInPlace>*>{"doubly linked, in place"});
}

// 8.6
TEST(BerDecoderStrings, readsBitStringsOfEveryForm)
{
    // Cases for all forms gather here and are decoded together by the one run at the end. An add
    // or refuse without that run would check nothing.
    DecodingCases cases;
    const Type type = cases.types.bitString();
    forEachForm([&]<class String>(Form<String> form) {
        const std::string name = form.name;
        // Being a default argument, Line::here() belongs to the call of add, so a case is tied to
        // the line that lists it and not to this lambda.
        const auto add = [&](const char* what, const char* input, const char* der, Line line = Line::here()) {
            cases.add<String>(name + ", " + what, type, input, der, line);
        };
        // The first content octet counts the unused bits of the last octet: 04 before six octets
        // leaves 48 - 4 = 44 bits.
        add("8.6.4.2", "03 07 04 0A 3B 5F 29 1C D0", "03 07 04 0A 3B 5F 29 1C D0");
        // Each segment brings a first octet of its own. Those are taken out and the bits joined,
        // so 0A 3B and 5F 29 1C D0 end up behind a single 04.
        add("8.6.4.2 in segments", "23 80 03 03 00 0A 3B 03 05 04 5F 29 1C D0 00 00", "03 07 04 0A 3B 5F 29 1C D0");
        // The inner segment gives the 8 bits of 0A. The last one has 7 unused bits, so only the
        // top bit of FF counts. That makes 9 bits, or 0A 80 with 7 unused.
        add("segments in a segment", "23 0C 23 80 03 02 00 0A 00 00 03 02 07 FF", "03 03 07 0A 80");
        // Unused bits may be set in BER but are cleared on the way: FF with 3 unused bits becomes
        // F8.
        add("bits that don't count", "03 02 03 FF", "03 02 03 F8");
        add("empty", "03 01 00", "03 01 00");
        // Without strict rules a BIT STRING that lacks even its first octet passes as empty. The
        // next test refuses the same input.
        add("nothing at all", "03 00", "03 01 00");
        add("no segment", "23 80 00 00", "03 01 00");

        const auto refuse = [&](const char* what, const char* input, const char* message, Line line = Line::here()) {
            cases.refuse<String>(name + ", " + what, type, input, message, line);
        };
        refuse("8 bits that don't count", "03 02 08 FF", "D0035E: The first octet is not in the range 0-7; check");
        // Five unused bits need an octet to be missing from, so the count is refused here although
        // 5 itself is in the range.
        refuse("bits missing from nothing", "03 01 05", "D0035E: The first octet is not in the range 0-7; check");
        // Only the last segment may have unused bits. With 4 of them in the first one, the bits of
        // the second would not join on to it.
        refuse("bits missing in the middle", "23 08 03 02 04 F0 03 02 00 FF", "D0036E: The first octet is not 0; check");
        // Segments of a BIT STRING must be BIT STRINGs themselves, tag 3. An OCTET STRING is wrong
        // here, while character strings below are made of just those.
        refuse("an octet string in it", "23 04 04 02 00 FF",
               "D0033E: Tag mismatch or tag not expected: [UNIVERSAL 4] (expected tag [UNIVERSAL 3]); check");
        // The leniency for 03 00 ends at segments: two of them without a first octet are an error.
        refuse("empty segments", "23 04 03 00 03 00", "D0031S: Inconsistent lengths; check");
    });
    cases.run();
}

TEST(BerDecoderStrings, wantsTheFirstOctetOfABitStringUnderStrictRules)
{
    DecodingCases cases;
    const Type type = cases.types.bitString();
    // One message is expected for all four representations, so that the strict check doesn't
    // depend on where the bits are kept.
    const char* const message = "D0037E: Value misencoded or length wrong for value; check";
    cases.add<Octets8>("empty", type, "03 01 00");
    cases.refuse<Octets8>("nothing at all", type, "03 00", message);
    cases.refuse<OctetsInPlace>("nothing at all, in place", type, "03 00", message);
    cases.refuse<std::uint16_t>("nothing at all, in an integer", type, "03 00", message);
    cases.refuse<Node<Octets8>*>("nothing at all, linked", type, "03 00", message);
    // The flag is what turns 03 00 into an error. The first case shows that 03 01 00, the proper
    // empty string, still passes with it.
    cases.run(STRICT_ENCODING_DECODING_RULES);
}

// 8.7
TEST(BerDecoderStrings, readsOctetStringsOfEveryForm)
{
    DecodingCases cases;
    const Type type = cases.types.octetString();
    forEachForm([&]<class String>(Form<String> form) {
        const std::string name = form.name;
        const auto add = [&](const char* what, const char* input, const char* der, Line line = Line::here()) {
            cases.add<String>(name + ", " + what, type, input, der, line);
        };
        add("in one piece", "04 02 01 FF", "04 02 01 FF");
        // An empty segment in the middle adds nothing and doesn't end the string: 01, nothing and
        // 02 03 give three octets.
        add("in segments", "24 80 04 01 01 04 00 04 02 02 03 00 00", "04 03 01 02 03");
        // The outer length 9 covers an inner segment of 2 + 5 octets and an empty one of 2. Only
        // the 01 remains after joining.
        add("segments in a segment", "24 09 24 05 04 01 01 04 00 04 00", "04 01 01");
        add("empty", "04 00", "04 00");
        add("no segment", "24 00", "04 00");
        // The mirror image of the bit string case: here tag 4 is expected and tag 3 refused.
        cases.refuse<String>(name + ", a bit string in it", type, "24 04 03 02 00 FF",
                             "D0033E: Tag mismatch or tag not expected: [UNIVERSAL 3] (expected tag [UNIVERSAL 4]); check");
        // The outer length allows 3 octets, but the segment takes 2 for tag and length and 2 for
        // its contents.
        cases.refuse<String>(name + ", a segment too long", type, "24 03 04 02 01 02", "D0031S: Inconsistent lengths; check");
        // An indefinite length needs the closing 00 00. Input that stops after a complete segment
        // is therefore still too short.
        cases.refuse<String>(name + ", no end", type, "24 80 04 01 01", VYR_RC_INPUT_TOO_SHORT, "D0081S: End of input reached");
    });
    cases.run();
}

// 8.23
TEST(BerDecoderStrings, readsCharacterStringsOfEveryForm)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    // The type is a parameter of its own because one form, the padded one, needs another type than
    // the rest.
    const auto add = [&]<class String>(Form<String> form, const Type& type) {
        const std::string name = form.name;
        cases.add<String>(name + ", 8.23.6.1", type, "1A 05 4A 6F 6E 65 73");
        // Segments of a character string carry the OCTET STRING tag 04, not 1A. The outer 09
        // counts 2 + 3 and 2 + 2 octets.
        cases.add<String>(name + ", 8.23.6.2", type, "3A 09 04 03 4A 6F 6E 04 02 65 73", "1A 05 4A 6F 6E 65 73");
        cases.add<String>(name + ", 8.23.6.3", type, "3A 80 04 03 4A 6F 6E 04 02 65 73 00 00", "1A 05 4A 6F 6E 65 73");
    };
    const Type type = t.visibleString();
    add(Form<Counted<char>>{"behind a pointer"}, type);
    add(Form<Varying<char, 8>>{"in place"}, type);
    add(Form<char*>{"a text"}, type);
    // Five characters and the closing NUL fill char[6] exactly.
    add(Form<char[6]>{"a text in place"}, type);
    // Five characters leave three places to fill up with blanks. The DER still has length 05, so
    // the blanks must not be encoded again.
    add(Form<char[8]>{"filled up"}, type.padded());
    add(Form<Node<Counted<char>>*>{"linked"}, type);
    add(Form<Node<char[8]>*>{"linked texts"}, type);
    add(Form<DoubleNode<char[8]>*>{"doubly linked texts"}, type);

    cases.add<char*>("UTF8String", t.utf8String(), "0C 03 C3 A9 74");
    // C3 A9 is one character. UTF-8 has to be checked across the border of the segments, because
    // neither segment is valid alone.
    cases.add<Node<Counted<char>>*>("a character in two segments", t.utf8String(), "2C 06 04 01 C3 04 01 A9", "0C 02 C3 A9");
    cases.refuse<Counted<char>>("half a character", t.utf8String(), "0C 01 C3",
                                "D0120S: Incorrect sequence of octets in UTF8String; check");
    cases.refuse<char*>("half a character in a text", t.utf8String(), "0C 01 C3", "D0120S: Incorrect sequence of octets");
    cases.refuse<Varying<char, 8>>("half a character in place", t.utf8String(), "0C 01 C3", "D0120S: Incorrect sequence");
    // The counterpart to the split character: C3 needs a following octet from 80 to BF, and the
    // next segment starts with 41.
    cases.refuse<Node<Counted<char>>*>("half a character in segments", t.utf8String(), "2C 06 04 01 C3 04 01 41",
                                       "D0120S: Incorrect sequence");
    // A null-terminated text can't hold a 00 as a character, since the text would seem to end
    // after the A.
    cases.refuse<char*>("a NUL in a text", type, "1A 03 41 00 42",
                        "D0046E: Found NULL embedded in null-terminated STRING; check");

    // Tag number 35 is above 30 and so takes a second octet: 1F announces it and 23 is 35 in
    // hexadecimal. The contents are "/ISO".
    cases.add<Counted<char>>("OID-IRI", t.string(35), "1F 23 04 2F 49 53 4F");
    // The tag octet 3F differs from 1F only in the bit for constructed encodings. This type is
    // refused in segments, unlike the strings above.
    cases.refuse<Counted<char>>("OID-IRI in segments", t.string(35), "3F 23 06 04 04 2F 49 53 4F",
                                "D0053S: Expected primitive type but found constructed; check");
    // The value must begin with a slash. "ISO" alone is refused.
    cases.refuse<Counted<char>>("OID-IRI without root", t.string(35), "1F 23 03 49 53 4F",
                                "D0334E: Invalid OID internationalized resource identifier value");
    cases.run();
}

TEST(BerDecoderStrings, readsWideCharacters)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    using Wide = Counted<std::uint16_t>;
    using Wider = Counted<std::uint32_t>;
    cases.add<Wide>("BMPString", t.bmpString(), "1E 04 03 B1 00 42");
    // The first character, 03 B1, is cut between its octets, so octets must be joined before they
    // are made into 16-bit elements.
    cases.add<Wide>("BMPString, a character in two segments", t.bmpString(), "3E 08 04 01 03 04 03 B1 00 42",
                    "1E 04 03 B1 00 42");
    cases.add<Wide>("no character", t.bmpString(), "1E 00");
    cases.add<Wider>("UniversalString", t.universalString(), "1C 08 00 01 F6 00 00 00 00 42");
    // Elements hold character codes, not UTF-8 octets: CE B1 becomes the single element 0x3B1.
    cases.add<Wide>("UTF8String", t.utf8String(), "0C 03 CE B1 42");
    cases.add<Wider>("UTF8String, wider", t.utf8String(), "0C 05 F0 9F 98 80 42");
    // Five octets make two characters and a half. The message gives the length in octets.
    cases.refuse<Wide>("half a character", t.bmpString(), "1E 05 03 B1 00 42 00",
                       "D0136E: Length not a multiple of character width, length: 5; check");
    // F0 9F 98 80 is U+1F600, which needs more than 16 bits. It is refused rather than split into
    // two elements; the 32-bit form above takes it.
    cases.refuse<Wide>("a character that is too wide", t.utf8String(), "0C 04 F0 9F 98 80", VYR_RC_LIMIT_EXCEEDED,
                       "D0261E: Character code too long");
    cases.refuse<Wide>("no UTF-8", t.utf8String(), "0C 01 80", "D0120S: Incorrect sequence of octets in UTF8String");
    // Sizes count characters: four octets are two characters, one more than allowed, and the
    // message says 2.
    cases.refuse<Wide>("too many", t.bmpString().size(0, 1), "1E 04 03 B1 00 42", VYR_RC_CONSTRAINT_VIOLATED,
                       "D0063S: Size constraint violated, length of value = 2; check");
    cases.run();

    // A round trip through DER would not show elements stored with their octets swapped, if the
    // encoder swapped them back. So the elements themselves are compared with the character codes.
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.bmpString().as<Wide>()).pdu(t.utf8String().as<Wider>()), vyrLinkBer);
        const auto wide = world.decode<Wide>(VYR_BER, hex("1E 04 03 B1 00 42"));
        ASSERT_TRUE(wide) << world.message();
        EXPECT_THAT(elementsOf(*wide), ElementsAre(0x3B1, 0x42));
        const auto wider = world.decode<Wider>(VYR_BER, hex("0C 05 F0 9F 98 80 42"));
        ASSERT_TRUE(wider) << world.message();
        EXPECT_THAT(elementsOf(*wider), ElementsAre(0x1F600u, 0x42u));
    });
}

TEST(BerDecoderStrings, fillsFixedPlacesUp)
{
    // Four places of fixed size without a count, so the decoder has to fill what the input leaves
    // open.
    struct Fixed
    {
        std::uint16_t bits;
        std::uint8_t flags[3];
        char name[5];
        char text[5];
    };
    inAnyMemory([] {
        TableBuilder t;
        const Type type = t.sequence<Fixed>(
            "Fixed",
            {t.field("bits", t.bitString().size(16), &Fixed::bits), t.field("flags", t.bitString().size(20), &Fixed::flags),
             t.field("name", t.ia5String().padded(), &Fixed::name), t.field("text", t.printableString(), &Fixed::text)});
        World world(t.pdu(type), vyrLinkBer);
        // The record's length 11 is hexadecimal for 17: 5 octets for bits, and 4 each for flags,
        // name and text.
        const auto value = world.decode<Fixed>(VYR_BER, hex("30 11 03 03 00 80 01 03 02 00 AB 16 02 41 42 13 02 41 42"));
        ASSERT_TRUE(value) << world.message();
        // The first bit of the string becomes the highest bit of the integer, so 80 01 reads as
        // 0x8001 whatever the byte order of the machine.
        EXPECT_EQ(value->bits, 0x8001);
        // Only 8 bits come for a place of 20. The other two octets must be zero, not left as they
        // were.
        EXPECT_THAT(value->flags, ElementsAre(0xAB, 0, 0));
        // A padded string gets blanks and no NUL at the end, which is why it is compared with a
        // given length.
        EXPECT_EQ(std::string_view(value->name, 5), "AB   ");
        // The literal has two NULs written out and the one that ends it, which makes five
        // characters. The rest of the field must be NULs up to its end.
        EXPECT_EQ(std::string_view(value->text, 5), std::string_view("AB\0\0", 5));
    });
}

// While messages are printed, decoding goes on. A caller's own memory shows with what.
TEST(BerDecoderStrings, putsAnotherCharacterInPlaceOfNuls)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.ia5String().as<char[8]>()), vyrLinkBer);
        vyrSetDecodingFlags(&world, VYR_PRINT_MESSAGES);
        Octets input = hex("16 05 41 00 7F 7E 00");
        VyrBuf buffer{static_cast<std::uint32_t>(input.size()), input.data()};
        alignas(8) char area[64]{};
        // A pointer that isn't null makes the decoder write into the caller's area, so the text
        // can be looked at even though decoding fails.
        void* value = area;
        int pdu = 1;
        // The decoder has to be told how large the caller's area is before vyrDecode.
        vyrSetDecodingLength(&world, sizeof area);
        // The error is still reported, with code 5, although the whole text has been written.
        EXPECT_EQ(vyrDecode(&world, &pdu, &buffer, &value), 5);
        // Both 00 octets turn into FF, while 7F and 7E stay. An unreplaced NUL would end the
        // comparison after the A.
        EXPECT_STREQ(area, "A\xFF\x7F\x7E\xFF");
    });
}

// ---- How much a type has room for ----

// A string in place, and something behind it that must stay as it is.
template <class String>
struct Guarded
{
    String string;
    // Inputs for this record end with 02 01 05, so a decoded record has 5 here.
    std::uint32_t behind;
};

// One row of the test below: an encoded record that fits exactly, one that doesn't, and what is
// expected of the second.
struct Room
{
    const char* fits;
    const char* over;
    // The length of the string in the second record, as the message must give it: bits for a BIT
    // STRING, characters for UTF-8 text.
    int length;
    const char* cut = nullptr; // what an extensible type keeps of it
};

TEST(BerDecoderStrings, writesNoMoreThanFits)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const auto add = [&]<class String>(Form<String> form, const Type& type, const Room& room) {
        using Record = Guarded<String>;
        // Builds the record around whichever string type it gets, so the plain and the extensible
        // type share one layout.
        const auto record = [&](const Type& string) {
            return t.sequence<Record>(
                form.name, {t.field("string", string, &Record::string), t.field("behind", t.integer(), &Record::behind)});
        };
        const std::string name = form.name;
        cases.add<Record>(name, record(type), room.fits);
        // The message must also name the field, which shows that the string was refused and not
        // the integer behind it.
        cases.refuse<Record>(
            name, record(type), room.over, VYR_RC_CONSTRAINT_VIOLATED,
            "D0063S: Size constraint violated, length of value = " + std::to_string(room.length) + "; check field 'string'");
        // With an extensible type the same long input is accepted and shortened. A row without a
        // cut has no such case.
        if (room.cut) cases.add<Record>(name + ", extensible", record(type.extensible()), room.over, room.cut);
    };
    using Octets3 = Varying<std::uint8_t, 3>;
    // The type has no size here, so the limit of 3 comes from the array alone.
    add(Form<Octets3>{"octets"}, t.octetString(), {"30 08 04 03 01 02 03 02 01 05", "30 09 04 04 01 02 03 04 02 01 05", 4});
    // The extensible type keeps three octets, not two: the string is cut to the room in the struct
    // and not to the size in the type.
    add(Form<Octets3>{"octets with a size"}, t.octetString().size(0, 2),
        {"30 07 04 02 01 02 02 01 05", "30 09 04 04 01 02 03 04 02 01 05", 4, "30 08 04 03 01 02 03 02 01 05"});
    // The limit falls inside the second segment: of 01 02 and 03 04, the first three octets are
    // kept.
    add(Form<Octets3>{"octets in segments"}, t.octetString().size(0, 3),
        {"30 08 04 03 01 02 03 02 01 05", "30 0D 24 08 04 02 01 02 04 02 03 04 02 01 05", 4, "30 08 04 03 01 02 03 02 01 05"});
    // 16 bits less 6 unused ones are 10. One octet has room for 8, so that many remain after the
    // cut although the size says 5.
    add(Form<Varying<std::uint8_t, 1>>{"bits"}, t.bitString().size(0, 5),
        {"30 07 03 02 03 F8 02 01 05", "30 08 03 03 06 FF C0 02 01 05", 10, "30 07 03 02 00 FF 02 01 05"});
    // Six bits would go into the octet as well as five, but the size of 5 still decides.
    add(Form<std::uint8_t[1]>{"fixed bits"}, t.bitString().size(5),
        {"30 07 03 02 03 F8 02 01 05", "30 07 03 02 02 F8 02 01 05", 6});
    add(Form<std::uint8_t>{"bits in an integer"}, t.bitString(),
        {"30 07 03 02 00 81 02 01 05", "30 08 03 03 00 81 00 02 01 05", 16});
    // One of the four places is for the NUL, so three characters fit. The padded text that follows
    // has no NUL and gets three into char[3].
    add(Form<char[4]>{"a text"}, t.ia5String(), {"30 08 16 03 41 42 43 02 01 05", "30 09 16 04 41 42 43 44 02 01 05", 4});
    add(Form<char[3]>{"filled up"}, t.ia5String().padded(),
        {"30 08 16 03 41 42 43 02 01 05", "30 09 16 04 41 42 43 44 02 01 05", 4});
    // Room is counted in octets, the message in characters. Three characters of two octets each
    // need 6 and the NUL, and are reported as 3.
    add(Form<char[6]>{"a text in UTF-8"}, t.utf8String(),
        {"30 0A 0C 05 CE B1 CE B2 42 02 01 05", "30 0B 0C 06 CE B1 CE B2 CE B3 02 01 05", 3});
    add(Form<char[10]>{"a date"}, t.time(),
        {"30 09 0E 04 32 30 32 34 02 01 05", "30 0F 0E 0A 32 30 32 34 2D 30 32 2D 32 39 02 01 05", 10});
    // Thirteen characters with the NUL fill the 14 places. Writing the zone as +0100 instead of Z
    // makes it 17 characters.
    add(Form<char[14]>{"a UTCTime"}, t.utcTime(),
        {"30 12 17 0D 32 34 30 32 32 39 31 30 33 30 30 30 5A 02 01 05",
         "30 16 17 11 32 34 30 32 32 39 31 30 33 30 30 30 2B 30 31 30 30 02 01 05", 17});
    add(Form<Varying<std::uint8_t, 2>>{"identifier"}, t.relativeOid(),
        {"30 07 0D 02 01 02 02 01 05", "30 08 0D 03 01 02 03 02 01 05", 3});
    // The refusals must also come under NOCONSTRAIN. Switching off constraint checks doesn't lift
    // the limits of strings in place.
    for (const std::uint32_t flags : {0, NOCONSTRAIN}) cases.run(flags);
}

TEST(BerDecoderStrings, writesNoMoreThanFitsWhereTheTableNamesNoBound)
{
    using Record = Guarded<Varying<std::uint8_t, 4>>;
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type string = t.octetString().as<decltype(Record::string)>();
    const Type record = t.sequence<Record>(
        "Record", {t.field("string", string, &Record::string), t.field("behind", t.integer(), &Record::behind)});
    cases.add<Record>("full", record, "30 09 04 04 01 02 03 04 02 01 05");
    cases.refuse<Record>("over", record, "30 0A 04 05 01 02 03 04 05 02 01 05", VYR_RC_CONSTRAINT_VIOLATED,
                         "D0063S: Size constraint violated");
    // The entry is a reference, so the changes reach the table itself. They come after the types
    // are built and before run, which decodes with them.
    VyrTypeEntry& entry = t.records().types[t.index(string)];
    entry.flags &= ~(VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE);
    // Flags and bound no longer say that four octets fit, yet a fifth must still be refused.
    entry.bound = -1;
    cases.run();
}

// Strings in memory of their own are held to the sizes of their types, unless the application wants no checks.
TEST(BerDecoderStrings, holdsStringsToTheirSize)
{
    // Two sets are needed because the same input must fail in one run and pass in the other.
    DecodingCases strict;
    DecodingCases lenient;
    const auto addBoth = [&]<class String>(Form<String>, const char* what, auto type, const char* input, int length) {
        // The type is built twice by calling type with each set's own builder, since a type
        // belongs to the table it was made in.
        strict.refuse<String>(what, type(strict.types), input, VYR_RC_CONSTRAINT_VIOLATED,
                              "D0063S: Size constraint violated, length of value = " + std::to_string(length) + "; check");
        lenient.add<String>(what, type(lenient.types), input);
    };
    const auto octets = [](TableBuilder& t) { return t.octetString().size(0, 4); };
    addBoth(Form<Octets8>{}, "behind a pointer", octets, "04 06 01 02 03 04 05 06", 6);
    addBoth(Form<Trailing<std::uint8_t>*>{}, "in a block of its own", octets, "04 06 01 02 03 04 05 06", 6);
    addBoth(Form<Node<Octets8>*>{}, "linked", octets, "04 06 01 02 03 04 05 06", 6);
    // Two octets without unused bits are 16 bits, more than the 12 allowed.
    addBoth(
        Form<Octets8>{}, "bits", [](TableBuilder& t) { return t.bitString().size(0, 12); }, "03 03 00 01 02", 16);
    addBoth(
        Form<char*>{}, "a text", [](TableBuilder& t) { return t.ia5String().size(0, 2); }, "16 03 41 42 43", 3);
    strict.run();
    lenient.run(NOCONSTRAIN);
}

// X.680 22.7: zeros behind named bits mean nothing.
TEST(BerDecoderStrings, addsAndDropsZerosBehindNamedBits)
{
    const auto named = [](TableBuilder& t) { return t.bitString().names({{"first", 0}, {"last", 15}}); };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    // A0 00 has 16 bits, but the last one set is the third. Without the zeros behind it 3 bits
    // remain, which is A0 with 5 unused, and the size of 8 is met.
    cases.add<Octets8>("zeros beyond the size", named(t).size(0, 8), "03 03 00 A0 00", "03 02 05 A0");
    cases.add<Octets8>("zeros in the last octet", named(t).size(0, 5), "03 02 00 A0", "03 02 05 A0");
    // Here bit 15 is set, so nothing can be dropped and the length stays 16.
    cases.refuse<Octets8>("a bit beyond the size", named(t).size(0, 8), "03 03 00 A0 01", VYR_RC_CONSTRAINT_VIOLATED,
                          "D0063S: Size constraint violated, length of value = 16");
    cases.run();

    inAnyMemory([&named] {
        TableBuilder t;
        const Type atLeast16 = named(t).size(16, 32);
        using InPlace = Varying<std::uint8_t, 4>;
        World world(t.pdu(atLeast16.as<Octets8>()).pdu(atLeast16.as<InPlace>()).pdu(atLeast16.as<Node<Octets8>*>()),
                    vyrLinkBer);
        // Three bits arrive, fewer than the 16 required. BF has ones among its 5 unused bits; they
        // must be cleared before zeros are added, or they would turn into set bits of the value.
        const Octets input = hex("23 80 03 02 05 BF 00 00");
        const auto pointed = world.decode<Octets8>(VYR_BER, input);
        ASSERT_TRUE(pointed) << world.message();
        EXPECT_EQ(pointed->count, 16u);
        // The added octet must really be there and be zero; a count of 16 alone would not show
        // that.
        EXPECT_THAT(std::span(pointed->elements, 2), ElementsAre(0xA0, 0));
        const auto inPlace = world.decode<InPlace>(VYR_BER, input);
        ASSERT_TRUE(inPlace) << world.message();
        EXPECT_EQ(inPlace->count, 16u);
        EXPECT_THAT(inPlace->elements, ElementsAre(0xA0, 0, 0, 0));
        const auto linked = world.decode<Node<Octets8>*>(VYR_BER, input);
        ASSERT_TRUE(linked) << world.message();
        EXPECT_EQ((*linked)->element.count, 16u);
    });
}

// ---- Segments ----

template <class String>
std::vector<std::size_t> lengthsOf(const Node<String>* node)
{
    std::vector<std::size_t> lengths;
    // Walks the nodes in order, so the result also shows the order of the segments. A null list
    // gives an empty vector.
    for (; node; node = node->next) lengths.push_back(node->element.count);
    return lengths;
}

TEST(BerDecoderStrings, makesANodeOfEachSegment)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.octetString().as<Node<Octets8>*>()), vyrLinkBer);
        const auto lengths = [&world](const Octets& input) {
            const auto value = world.decode<Node<Octets8>*>(VYR_BER, input);
            EXPECT_TRUE(value) << world.message();
            // EXPECT is used because ASSERT can't leave a function that returns a value. After a
            // failure the empty vector matches none of the expectations.
            return value ? lengthsOf(*value) : std::vector<std::size_t>{};
        };
        // An empty segment gets a node too.
        EXPECT_THAT(lengths(hex("24 80 04 02 01 02 04 01 03 04 00 00 00")), ElementsAre(2, 1, 0));
        EXPECT_THAT(lengths(hex("04 03 01 02 03")), ElementsAre(3));
        // No segment at all still gives one node with count 0, not a null list.
        EXPECT_THAT(lengths(hex("24 00")), ElementsAre(0));

        // With a block size, a node with its data fits into a block.
        const Octets longString = hex("04 82 0B B8") + Octets(3000, 'x');
        EXPECT_THAT(lengths(longString), ElementsAre(3000));
        constexpr std::size_t dataOffset = offsetof(Node<Octets8>, element.elements);
        // The most octets a node can hold when it shares a block of 1024 with its data. If
        // dataOffset were 16, that would be 984: three full nodes hold 2952 of the 3000 octets and
        // a fourth the remaining 48.
        constexpr std::size_t most = 1024 - dataOffset - 24;
        // Set only now, so that the same string is first seen in one node of 3000.
        world.blockSize = 1024;
        EXPECT_THAT(lengths(longString), ElementsAre(most, most, most, 3000 - 3 * most));
    });
}

TEST(BerDecoderStrings, nestsSegmentsNoDeeperThanTheLimit)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(t.octetString().as<Octets8>()).pdu(t.octetString().as<Node<Octets8>*>()), vyrLinkBer);
        const auto nested = [](std::size_t levels) {
            Octets octets;
            // Each level opens with 24 80. The resize then appends two zeros per level to close
            // them: two levels give 24 80 24 80 00 00 00 00.
            for (std::size_t i = 0; i < levels; ++i) octets.insert(octets.end(), {0x24, 0x80});
            octets.resize(4 * levels);
            return octets;
        };
        for (const int pdu : {1, 2}) {
            EXPECT_TRUE(world.decode<Octets8>(VYR_BER, nested(10), pdu)) << world.message();
            // Eleven is the first depth past the limit. A million shows that decoding stops there
            // and doesn't go on nesting until the stack is used up.
            for (const std::size_t tooMany : {11, 1'000'000}) {
                EXPECT_FALSE(world.decode<Octets8>(VYR_BER, nested(tooMany), pdu));
                EXPECT_EQ(world.code(), 108);
            }
        }
    });
}

// A length is no reason to allocate anything.
TEST(BerDecoderStrings, allocatesNothingForWhatDoesNotCome)
{
    TableBuilder t;
    const Type string = t.octetString();
    t.pdu(string.as<Octets8>())
        .pdu(string.as<Trailing<std::uint8_t>*>())
        .pdu(string.as<Node<Octets8>*>())
        .pdu(t.ia5String().as<char*>());
    // Declared before the World, so it outlives it: objects are destroyed in reverse order.
    const BlockManager::InUse manager;
    World world(t, vyrLinkBer);
    // The PDU is chosen by number here, and the inputs have tag 04 or 24 even for the IA5String,
    // which would otherwise not match.
    vyrSetDecodingFlags(&world, IGNORE_PDU_TAG);
    for (int pdu = 1; pdu <= 4; ++pdu) {
        // Both lengths promise about two billion octets and a few follow. The first is the length
        // of the whole string, the second that of a segment.
        for (const char* input : {"04 84 7F FF FF FF 01 02 03 04", "24 80 04 84 7F FF FF F0 01 02"}) {
            EXPECT_FALSE(world.decode<Octets8>(VYR_BER, hex(input), pdu));
            // Code 4 stands for input that ends too early, and must come rather than an error
            // about memory.
            EXPECT_EQ(world.code(), 4) << world.message();
        }
    }

    TableBuilder others;
    const Type types[] = {others.any().as<Octets8>(),
                          others.any().explicitTag(1).as<Node<Octets8>*>(),
                          others.real().as<char*>(),
                          others.integer().as<Octets8>(),
                          others.bmpString().as<Counted<std::uint16_t>>(),
                          others.sequenceOf(others.null()).as<Octets8>()};
    // Goes with types by position: entry i starts an encoding of type i, up to where the length
    // follows. A new type needs its entry here too.
    const char* const inputs[] = {"04", "A1 80 04", "09", "02", "1E", "30"};
    for (const Type& type : types) others.pdu(type);
    World other(others.withoutPduTags(), vyrLinkBer, vyrLinkBerReal);
    for (int i = 0; i < others.pduCount(); ++i) {
        // The octets after the length are pairs of 05 00, each a complete NULL, so the SEQUENCE OF
        // finds valid elements before the input ends.
        EXPECT_FALSE(
            other.decode<Octets8>(VYR_BER, hex(inputs[i]) + hex("84 7F FF FF FF 05 00 05 00 05 00 05 00 05 00"), i + 1));
        EXPECT_EQ(other.code(), 4) << other.message();
    }
}

// ---- Marked objects ----

TEST(BerDecoderStrings, readsObjects)
{
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const auto object = [](const Type& type) { return type.with(VYR_TYPE_OBJECT_HANDLE); };
    cases.add<Octets8>("OCTET STRING", object(t.octetString()), "04 03 01 02 03");
    cases.add<Octets8>("nothing in it", object(t.octetString()), "04 00");
    cases.add<Octets8>("BIT STRING", object(t.bitString()), "03 03 03 01 F8");
    cases.add<Counted<char>>("IA5String", object(t.ia5String()), "16 02 41 42");
    // 128 needs the leading 00, because 80 alone would be -128.
    cases.add<Octets8>("huge INTEGER", object(t.integer()), "02 02 00 80");
    // The mark has no effect on wide characters, which are decoded as usual.
    cases.add<Counted<std::uint16_t>>("BMPString, no object all the same", object(t.bmpString()), "1E 04 03 B1 00 42");
    // Linked segments pass with the mark. A single value in segments is refused below, even if
    // there is just one segment.
    cases.add<Node<Octets8>*>("segments", object(t.octetString()), "24 06 04 01 01 04 01 02", "04 02 01 02");
    // An OCTET STRING may be empty, but an INTEGER needs at least one content octet.
    cases.refuse<Octets8>("empty huge INTEGER", object(t.integer()), "02 00", "D0037E: Value misencoded");
    cases.refuse<Octets8>("in segments", object(t.octetString()), "24 03 04 01 01", VYR_RC_OBJHANDLE_FRAGMENTED,
                          "D0165S: The VYR.OBJHANDLE directive was applied to an item that has fragmented encodings; check");
    // Marked strings are held to their size like others.
    cases.refuse<Octets8>("too long", object(t.octetString().size(0, 2)), "04 03 01 02 03", VYR_RC_CONSTRAINT_VIOLATED,
                          "D0063S: Size constraint violated, length of value = 3");
    cases.run();
}

} // namespace
} // namespace vyr::test
