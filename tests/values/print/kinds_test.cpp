// How values of each kind are printed.
#include <gtest/gtest.h>

#include <map>

#include "tests/support/all_kinds.hpp"
#include "tests/values/print/printed.hpp"

namespace vyr::test {
namespace {

// Keyed by the names of the samples in AllKinds; each text is what follows "::= " without the last
// line end. Values in braces begin with a line end because the brace stands on a line of its own.
// Binary reals appear as mantissa and exponent: 858993459 times 2 to the -33 is about 0.1. Wide
// characters appear as group, plane, row and cell: {0, 0, 3, 177} is 3 * 256 + 177 = 945, which is
// U+03B1. Bits come in groups of eight, so twelve of them give '10101011 1100'B.
const std::map<std::string, std::string> texts = {
    {"INTEGER, 1 octet", "-5"},
    {"INTEGER", "-5"},
    {"INTEGER, 8 octets", "-9223372036854775808"},
    {"INTEGER, unsigned", "65535"},
    {"INTEGER behind a pointer", "7"},
    {"INTEGER, huge", "'FF80'H"},
    {"INTEGER, huge and unsigned", "'80'H"},
    {"ENUMERATED", "green"},
    {"ENUMERATED, unsigned", "green"},
    {"BOOLEAN", "TRUE"},
    {"NULL", "NULL"},
    {"REAL", "{ mantissa 858993459, base 2, exponent -33 }"},
    {"REAL, 4 octets", "{ mantissa 1, base 2, exponent -1 }"},
    {"REAL as text", "125E-1"},
    {"REAL that may be text", "01E-1"},
    {"REAL that may be text, but is none", "{ mantissa 858993459, base 2, exponent -33 }"},
    {"BIT STRING in an integer", "'10100000 00000000'B"},
    {"BIT STRING, fixed", "'10101011 110'B"},
    {"BIT STRING", "'10101011 1100'B"},
    {"BIT STRING with names", "{ first, third }"},
    {"BIT STRING in place", "'10101011 1100'B"},
    {"BIT STRING in place, with names", "{ first, third }"},
    {"BIT STRING, linked", "'10101011 1100'B"},
    {"BIT STRING, linked, in place", "'10101011 1100'B"},
    {"BIT STRING, doubly linked", "'10110'B"},
    {"BIT STRING, doubly linked, in place", "'10110'B"},
    {"OCTET STRING", "'040178'H"},
    {"OCTET STRING in place", "'040107'H"},
    {"OCTET STRING, linked", "'040178'H"},
    {"OCTET STRING, doubly linked", "'040178'H"},
    {"OCTET STRING, linked, in place", "'010203'H"},
    {"OCTET STRING, doubly linked, in place", "'010203'H"},
    {"OCTET STRING in a block of its own", "'010203040506'H"},
    {"ANY", "'040178'H"},
    {"ANY in place", "'040107'H"},
    {"ANY, linked", "'040178'H"},
    {"ANY, doubly linked", "'040178'H"},
    {"IA5String, padded", "\"ab  \""},
    {"IA5String in an array", "\"ab\""},
    {"IA5String", "\"a long text\""},
    {"IA5String in place", "\"ab\""},
    {"IA5String with a length", "\"ab\""},
    {"IA5String, linked", "\"abc\""},
    {"IA5String, linked, in place", "\"abc\""},
    {"IA5String, linked texts", "\"abc\""},
    {"IA5String, doubly linked texts", "\"abc\""},
    {"IA5String, doubly linked", "\"abc\""},
    {"IA5String, doubly linked, in place", "\"abc\""},
    {"BMPString", "{{0, 0, 3, 177}, {0, 0, 3, 178}}"},
    {"UniversalString", "{{0, 0, 3, 177}, {0, 1, 246, 0}}"},
    {"OBJECT IDENTIFIER", "{ 1 3 6 }"},
    {"OBJECT IDENTIFIER behind a pointer", "{ 1 3 6 }"},
    {"OBJECT IDENTIFIER, linked", "{ 1 3 6 }"},
    {"OBJECT IDENTIFIER, encoded", "{ 1 3 6 }"},
    {"OBJECT IDENTIFIER, encoded in place", "{ 1 3 6 }"},
    {"RELATIVE-OID", "{ 3 6 }"},
    {"RELATIVE-OID in place", "{ 3 6 }"},
    {"UTCTime", "\"240229103000Z\""},
    {"GeneralizedTime", "\"20240229103000.500Z\""},
    {"UTCTime as text", "\"2402291030Z\""},
    {"GeneralizedTime as text", "\"20240229103000.123456Z\""},
    {"TIME", "\"2024-02-29T10:30+01/P1M\""},
    {"DATE", "\"2024-02-29\""},
    {"SEQUENCE", "\n{\n  text \"text\",\n  octets '7879'H,\n  level 1,\n  last 0\n}"},
    {"SET", "\n{\n  text \"text\",\n  octets '7879'H,\n  level 1,\n  last 0\n}"},
    {"EMBEDDED PDV", "\n{\n  text \"text\",\n  octets '7879'H,\n  level 1,\n  last 0\n}"},
    {"CHARACTER STRING", "\n{\n  text \"text\",\n  octets '7879'H,\n  level 1,\n  last 0\n}"},
    {"SEQUENCE behind a pointer", "\n{\n  text \"text\",\n  octets '7879'H,\n  level 1,\n  last 0\n}"},
    {"CHOICE", "text : \"text\""},
    {"SEQUENCE OF in place", "\n{\n  \"a\",\n  \"b\",\n  \"b\"\n}"},
    {"SEQUENCE OF", "\n{\n  \"a\",\n  \"b\",\n  \"b\"\n}"},
    {"SEQUENCE OF, linked", "\n{\n  \"a\",\n  \"b\",\n  \"b\"\n}"},
    {"SEQUENCE OF, doubly linked", "\n{\n  \"a\",\n  \"b\",\n  \"b\"\n}"},
    {"SEQUENCE OF with a header", "\n{\n  \"a\",\n  \"b\",\n  \"b\"\n}"},
    {"SEQUENCE OF, linked, behind a pointer", "\n{\n  \"a\",\n  \"b\",\n  \"b\"\n}"},
    {"SET OF with a header", "\n{\n  \"a\",\n  \"b\",\n  \"b\"\n}"},
    {"open type, encoded", "'020105'H"},
    {"open type, decoded", "INTEGER : 5"},
    {"open type with a pointer", "INTEGER : 5"},
    {"open type with a layout of its own", "INTEGER : 5"},
    {"deferred", "INTEGER : 5"},
    {"deferred, borrowed", "INTEGER : 5"},
    {"CONTAINING", "\n  -- '020105'H\n  CONTAINING\n  5"},
    {"CONTAINING, encoded only", "\n  '78'H"},
    {"BIT STRING CONTAINING", "\n  '1010'B"},
};

TEST(PrintValue, EveryKindInEveryForm)
{
    TableBuilder types;
    // The samples are built on the table and shared by all runs below, so both have to outlive the
    // function given to inAnyMemory.
    const AllKinds kinds(types);
    inAnyMemory([&] {
        // Built inside the function, so that each run of it starts with a new world.
        World world(types, vyrLinkOerReal);
        std::size_t found = 0;
        for (const KindSample& sample : kinds.samples()) {
            const auto text = texts.find(sample.name);
            // A sample without a text is passed over, so a kind added to AllKinds isn't checked
            // here until it gets an entry above.
            if (text == texts.end()) continue;
            ++found;
            EXPECT_EQ(printed(world, sample.pdu, sample.value), text->second) << sample.name;
        }
        // Catches the opposite case: a text whose name fits no sample, after a renaming for
        // example, would otherwise go unchecked without notice. The count works as long as the
        // names of the samples are unique.
        EXPECT_EQ(found, texts.size());
    });
}

// The same zone as encoders send.
TEST(PrintValue, TimesInUtc)
{
    TableBuilder types;
    // UTCTime becomes PDU 1 and GeneralizedTime PDU 2.
    World world(types.pdu(types.utcTime().as<VyrTimeStruct>()).pdu(types.generalizedTime().as<VyrTimeStruct>()));
    // Both are 10:30 on the 29th of February in year 24, and differ just in the last two members,
    // 60 and 1 against 0 and 0. Since 10:30 appears in all four texts, the 60 doesn't shift the
    // hour.
    const VyrTimeStruct marked{24, 2, 29, 10, 30, 0, 0, 60, 1}, unmarked{24, 2, 29, 10, 30, 0, 0, 0, 0};
    EXPECT_EQ(printed(world, 1, &marked), "\"240229103000Z\"");
    // A UTCTime has to name its zone, so the Z appears even for the value that doesn't mark it.
    EXPECT_EQ(printed(world, 1, &unmarked), "\"240229103000Z\"");
    // The same 24 takes two digits in a UTCTime and four here, which makes it the year 0024. The
    // fraction of a second appears with three digits even when it is zero.
    EXPECT_EQ(printed(world, 2, &marked), "\"00240229103000.000Z\"");
    // A GeneralizedTime without a zone is local time, a valid form of its own, so here the Z is
    // left out and the two values differ.
    EXPECT_EQ(printed(world, 2, &unmarked), "\"00240229103000.000\"");
}

} // namespace
} // namespace vyr::test
