// SEQUENCE as the BER decoder reads it (X.690 8.9 and 8.10).
#include <gtest/gtest.h>

#include "tests/ber/decoding_cases.hpp"

namespace vyr::test {
namespace {

struct Record
{
    // Only b and c have a bit. An absent d is a null pointer instead, which is why its field calls
    // optional() without a mask.
    static constexpr std::uint8_t bPresent = 0x80, cPresent = 0x40;
    std::uint8_t present;
    std::int32_t a;
    std::int16_t b;
    std::int32_t c;
    std::int32_t* d;
    std::uint8_t e;
};

// Record ::= SEQUENCE { a INTEGER, b [0] INTEGER OPTIONAL, c [1] EXPLICIT INTEGER DEFAULT 7, d [2] INTEGER OPTIONAL, e BOOLEAN
// }
Type recordIn(TableBuilder& t)
{
    return t.sequence<Record>("Record").fields({
        t.field("a", t.integer(), &Record::a),
        t.field("b", t.integer().implicitTag(0), &Record::b).optional(Record::bPresent),
        t.field("c", t.integer().explicitTag(1), &Record::c).optional(Record::cPresent).defaultsTo(7),
        t.field("d", t.integer().implicitTag(2), &Record::d).optional(),
        t.field("e", t.boolean(), &Record::e),
    });
}

TEST(BerDecoderSequence, readsComponents)
{
    DecodingCases cases;
    const Type record = recordIn(cases.types);
    // The default argument is evaluated anew at each call of add, and line is then handed on
    // explicitly. Without that, cases.add would fall back on whatever it takes by default inside
    // this lambda.
    const auto add = [&](const char* what, const char* input, const char* der = "", Line line = Line::here()) {
        cases.add<Record>(what, record, input, der, line);
    };
    // The values are a = 5, b = -256 in two octets, c = 9 inside its explicit tag, d = -1 and e =
    // TRUE. Their 3 + 4 + 5 + 3 + 3 octets make the length 0x12.
    add("all", "30 12 02 01 05 80 02 FF 00 A1 03 02 01 09 82 01 FF 01 01 FF");
    add("only what must be", "30 06 02 01 05 01 01 00");
    add("some", "30 09 02 01 05 82 01 04 01 01 FF");
    // The input spells out c = 7. DER leaves out a component that equals its DEFAULT, so the
    // expected octets are five shorter.
    add("a DEFAULT value", "30 0B 02 01 05 A1 03 02 01 07 01 01 FF", "30 06 02 01 05 01 01 FF");
    // The first 00 00 closes only the tag [1], and e follows it. The second pair closes the
    // SEQUENCE.
    add("indefinite lengths", "30 80 02 01 05 A1 80 02 01 09 00 00 01 01 FF 00 00", "30 0B 02 01 05 A1 03 02 01 09 01 01 FF");
    add("an indefinite length in a definite one", "30 0D 02 01 05 A1 80 02 01 09 00 00 01 01 FF",
        "30 0B 02 01 05 A1 03 02 01 09 01 01 FF");
    // BER allows lengths with leading zeros and long forms for small numbers. The outer length 00
    // 0B counts these longer headers too: 7 octets for a and 4 for e.
    add("lengths longer than need be", "30 82 00 0B 02 84 00 00 00 01 05 01 81 01 FF", "30 06 02 01 05 01 01 FF");
    cases.run();
}

TEST(BerDecoderSequence, fillsInDefaultValues)
{
    inAnyMemory([] {
        TableBuilder t;
        World world(t.pdu(recordIn(t)), vyrLinkBer);
        const auto record = world.decode<Record>(VYR_BER, hex("30 06 02 01 05 01 01 FF"));
        ASSERT_TRUE(record) << world.message();
        EXPECT_EQ(record->c, 7);
        // A default that the decoder fills in does not count as present: c is 7 while its bit
        // stays clear.
        EXPECT_EQ(record->present, 0);
        EXPECT_EQ(record->d, nullptr);
    });
}

TEST(BerDecoderSequence, saysWhatIsWrong)
{
    DecodingCases cases;
    const Type record = recordIn(cases.types);
    // Most cases expect the same code, so it comes behind the message here and has a default,
    // while cases.refuse takes it before the message.
    const auto refuse = [&](const char* what, const char* input, const char* message, int code = VYR_RC_INVALID_ENCODING,
                            Line line = Line::here()) { cases.refuse<Record>(what, record, input, code, message, line); };
    // After a, the components b, c and d may all be missing, so the one reported is e, the first
    // that may not.
    refuse("a missing component at the end", "30 03 02 01 05", "D0049E: Field omitted: e; check PDU #1 'Record'.");
    // At the start only a can come, so the message can name the tag it expected. In the next case
    // the tags of b to e are all possible, and it names only the one it found.
    refuse("a missing component before others", "30 06 01 01 FF 02 01 05",
           "D0033E: Tag mismatch or tag not expected: [UNIVERSAL 1] (expected tag [UNIVERSAL 2]); check field 'a' (type: "
           "INTEGER) of "
           "PDU #1 'Record'.");
    refuse("a tag of no component", "30 09 02 01 05 85 01 00 01 01 FF",
           "D0047E: Tag not recognized: [5]; check PDU #1 'Record'.");
    // Tag [0] belongs to b, but b has to come before e. Behind e it counts as unknown.
    refuse("a component behind its place", "30 09 02 01 05 01 01 FF 80 01 00", "D0047E: Tag not recognized: [0]");
    // The last FF is there in the input but lies outside the 6 octets of the SEQUENCE. So it is
    // the check against the enclosing length that fails, not the one for the end of input.
    refuse("a component longer than the whole", "30 06 02 01 05 01 02 FF FF",
           "D0031S: Inconsistent lengths; check field 'e' (type: BOOLEAN) of PDU #1 'Record'.");
    // The tag [1] leaves room for one octet of contents, yet the INTEGER claims two. Without the
    // check it would swallow the first octet of e.
    refuse("a component longer than its tag allows", "30 0B 02 01 05 A1 03 02 02 09 01 01 FF", "D0031S: Inconsistent lengths");
    refuse("a tag around less than a component", "30 08 02 01 05 A1 00 01 01 FF", "D0031S: Inconsistent lengths");
    refuse("a tag around more than a component", "30 0C 02 01 05 A1 04 02 01 09 00 01 01 FF", "D0031S: Inconsistent lengths");
    refuse("the same with indefinite length", "30 0F 02 01 05 A1 80 02 01 09 05 00 00 00 01 01 FF",
           "D0050S: Expected EOC octets; check field 'c' (type: INTEGER) of PDU #1 'Record'.");
    refuse("another type behind a tag", "30 0B 02 01 05 A1 03 01 01 09 01 01 FF",
           "D0033E: Tag mismatch or tag not expected: [UNIVERSAL 1] (expected tag [UNIVERSAL 2]); check field 'c'");
    // 81 instead of A1: the bit 0x20 that marks the constructed form is missing. The next two
    // cases have the same bit wrong in 10 and in 22.
    refuse("an explicit tag with primitive form", "30 0B 02 01 05 81 03 02 01 09 01 01 FF",
           "D0052S: Expected constructed type but found primitive; check field 'c'");
    refuse("a SEQUENCE with primitive form", "10 06 02 01 05 01 01 FF", "D0052S: Expected constructed type");
    refuse("an INTEGER with constructed form", "30 08 22 03 02 01 05 01 01 FF", "D0053S: Expected primitive type");
    refuse("a primitive form of indefinite length", "30 80 02 80 05 00 00 00 00", "D0051S: Found primitive encoding");
    // The length 4 ends the SEQUENCE right behind the tag octet of e, so the header has no length
    // octet although the input goes on.
    refuse("half a header at the end", "30 04 02 01 05 01 01 FF",
           "D0122S: End of input reached before PDU was fully decoded; additional bytes expected: 0", VYR_RC_SERIOUS_ERROR);
    refuse("less input than the length says", "30 07 02 01 05 01 01 FF", "D0081S: End of input reached before message",
           VYR_RC_INPUT_TOO_SHORT);
    refuse("no end-of-contents octets", "30 80 02 01 05 01 01 FF", "D0081S: End of input reached before message",
           VYR_RC_INPUT_TOO_SHORT);
    // One zero octet where a tag could stand already announces the end-of-contents octets, so the
    // second has to be zero as well.
    refuse("half of them", "30 80 02 01 05 01 01 FF 00 01", "D0028E: Non-standard EOC octets; check PDU #1 'Record'.");
    refuse("end-of-contents octets in a definite length", "30 08 02 01 05 00 00 01 01 FF", "D0058E: Expected tag, found EOC");
    // 80 00 00 00 is 2147483648, the first length beyond 31 bits. The next case has the greatest
    // one allowed, 7F FF FF FF, which passes this check and fails only because ten octets follow.
    refuse("a length of more than 31 bits", "30 84 80 00 00 00", "D0026S: Length too long: 2147483648.", VYR_RC_LIMIT_EXCEEDED);
    refuse("a length with ten octets behind it", "30 84 7F FF FF FF 02 01 05 82 01 04 01 01 FF 01", "D0081S: End of input",
           VYR_RC_INPUT_TOO_SHORT);
    cases.run();
}

// X.690 8.17 and 8.24: the SEQUENCE that X.680 associates with them, under their own tags.
TEST(BerDecoderSequence, readsEmbeddedValuesAndUnrestrictedStrings)
{
    struct Identification
    {
        std::uint16_t choice;
        std::uint8_t fixed;
    };
    struct Identified
    {
        Identification identification;
        Counted<std::uint8_t> data;
    };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    const Type identification =
        t.choice<Identification>("Identification", {t.field("fixed", t.null().implicitTag(5), &Identification::fixed)});
    // Both types below share these fields and differ only in their own tag: 2B is the constructed
    // universal 11, 3D the constructed universal 29. The CHOICE has no tag to replace, so [0] is
    // explicit.
    const std::vector<Field> fields{t.field("identification", identification.explicitTag(0), &Identified::identification),
                                    t.field("data-value", t.octetString().implicitTag(2), &Identified::data)};
    cases.add<Identified>("EMBEDDED PDV", t.embeddedPdv<Identified>("Pdv").fields(fields), "2B 07 A0 02 85 00 82 01 41");
    cases.add<Identified>("CHARACTER STRING", t.characterString<Identified>("Text").fields(fields),
                          "3D 07 A0 02 85 00 82 01 41");
    cases.run();
}

// X.690 8.1.2.4
TEST(BerDecoderSequence, readsTagsOfAnyLength)
{
    struct Tags
    {
        std::int8_t a, b, c, d;
    };
    DecodingCases cases;
    TableBuilder& t = cases.types;
    // The numbers lie at the borders of the tag forms. 30 is the last that fits into one octet,
    // 9E, and 31 needs a further one, 9F 1F. 255 is 1 * 128 + 127, hence 81 7F, and 16383 fills
    // two groups of seven bits, FF 7F.
    const Type tags = t.sequence<Tags>(
        "Tags", {t.field("a", t.integer().implicitTag(30), &Tags::a), t.field("b", t.integer().implicitTag(31), &Tags::b),
                 t.field("c", t.integer().implicitTag(255), &Tags::c), t.field("d", t.integer().implicitTag(16383), &Tags::d)});
    cases.add<Tags>("1 to 3 octets", tags, "30 11 9E 01 01 9F 1F 01 02 9F 81 7F 01 03 9F FF 7F 01 04");
    // 9F 1E is tag 30 in the long form, though one octet would do. The case after it has a first
    // group of seven zero bits, 80, in front of 31.
    cases.refuse<Tags>("a needlessly long tag", tags, "30 12 9F 1E 01 01 9F 1F 01 02 9F 81 7F 01 03 9F FF 7F 01 04",
                       "D0018E: Tag needlessly long; check PDU #1 'Tags'.");
    cases.refuse<Tags>("zeros in front", tags, "30 12 9E 01 01 9F 80 1F 01 02 9F 81 7F 01 03 9F FF 7F 01 04",
                       "D0018E: Tag needlessly long");
    // 81 80 00 is 1 * 128 * 128 = 16384, one more than the greatest tag that is read.
    cases.refuse<Tags>("a tag above 16383", tags, "30 0A 9E 01 01 9F 81 80 00 01 00 00", VYR_RC_LIMIT_EXCEEDED,
                       "D0019E: Tag too long: 16384");
    std::string zeros;
    // The length announces 255 octets and 200 zeros really come, so neither ends the search: the
    // decoder itself has to give up after a limited number of them.
    for (int i = 0; i < 200; ++i) zeros += " 80";
    cases.refuse<Tags>("zeros without end", tags, "30 81 FF 9F" + zeros, VYR_RC_LIMIT_EXCEEDED,
                       "D0055E: Tag encoding has too many leading nonsignificant octets: 130");
    cases.run();
}

} // namespace
} // namespace vyr::test
