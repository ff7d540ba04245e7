// Numbers, strings, identifiers and times in OER. The octets are worked out by hand from X.696.
#include <gtest/gtest.h>

#include <cfloat>

#include "core/base/errors.hpp"
#include "tests/support/coder_cases.hpp"

namespace vyr::test {
namespace {

using Data = Counted<std::uint8_t>;

Data octetsOf(std::string_view text) { return pointingTo<std::uint8_t>(text); }
// The count is in bits, not octets, so it is passed separately: 12 bits of AA FF take the first
// octet and the upper half of the second.
Data bitsOf(std::string_view text, std::uint32_t count) { return {count, octetsOf(text).elements}; }

using namespace std::string_view_literals;

// Bounds decide the form. A range that fits a fixed width drops the length octet and a lower bound
// of 0 makes the contents unsigned. Without bounds there is a length, then two's complement in as
// few octets as will do.
TEST(Oer, integers)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    cases.add("zero", t.integer(), std::int32_t{0}, "01 00");
    // 80 alone would be read as -128, so 128 needs the leading 00. The next case is its mirror: FF
    // 7F is -129, while 7F alone would be 127.
    cases.add("a sign octet", t.integer(), std::int32_t{128}, "02 00 80");
    cases.add("negative", t.integer(), std::int32_t{-129}, "02 FF 7F");
    cases.add("the least", t.integer(), INT64_MIN, "08 80 00 00 00 00 00 00 00");
    cases.add("unsigned", t.integer().range(0, {}), std::uint32_t{128}, "01 80");
    cases.add("the greatest", t.integer().range(0, {}), UINT64_MAX, "08 FF FF FF FF FF FF FF FF");
    // A lower bound of -1 makes the octets signed, and one signed octet ends at 127. The upper
    // bound of 200 therefore asks for two, even for the value 5.
    cases.add("two octets", t.integer().range(-1, 200), std::int16_t{5}, "00 05");
    cases.add("the range gives the sign", t.integer().range(0, 255), std::int32_t{200}, "C8");
    cases.add("also with a length", t.integer().range(0, {}), std::int32_t{200}, "01 C8");
    // An extensible range may be exceeded, so it doesn't shape the encoding: 200 gets a length and
    // a sign octet, as if there were no bounds.
    cases.add("an extensible one doesn't", t.integer().range(0, 255).extensible(), std::int32_t{200}, "02 00 C8");
    cases.accept("a long length", t.integer(), std::int32_t{5}, "81 01 05");

    cases.refuse<std::int32_t>("no octets", t.integer(), "00", "D0037E");
    cases.refuse<std::int32_t>("a length of no octets", t.integer(), "80", "D0037E");
    // The length still comes to 1. It is refused for the number of its octets.
    cases.refuse<std::int32_t>("five length octets", t.integer(), "85 00 00 00 00 01 05", "D0037E");
    cases.refuse<std::int16_t>("longer than its field", t.integer(), "03 01 00 00", "D0037E");
    // 2 to the power 63 fits the unsigned contents but is one more than INT64_MAX, so the signed
    // field can't hold it.
    cases.refuse<std::int64_t>("unsigned, and too great", t.integer().range(0, {}), "08 80 00 00 00 00 00 00 00",
                               VYR_RC_LIMIT_EXCEEDED, "too long: 9223372036854775808");
    // There is no length that could grow with the value. Cut to one octet, 256 would go out as 00
    // and the -1 below as FF, which means 255.
    cases.refuseValue("more than its octets hold", t.integer().range(0, 255), std::int32_t{256}, VYR_RC_LIMIT_EXCEEDED,
                      "too long: 256");
    cases.refuseValue("negative in unsigned octets", t.integer().range(0, 255), std::int32_t{-1}, VYR_RC_LIMIT_EXCEEDED,
                      "too long: -1");
    cases.run(NOCONSTRAIN, NOCONSTRAIN);
}

// The value is a string of big-endian octets. Redundant leading octets are stripped, but the first
// bit left has to give the same sign as before.
TEST(Oer, hugeIntegers)
{
    // Parentheses ask for 4096 characters of value 1, where braces would mean a list of two
    // characters. A leading 01 isn't redundant, so nothing is stripped and the length stays
    // exactly at the limit.
    const std::string longest(4096, 1);
    const std::string tooLong(4097, 1);
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    // The sv suffix keeps the length of the literal. As a plain const char* it would end at the
    // first NUL and be empty.
    cases.add("leading zeros", t.integer(), octetsOf("\0\0\x7F"sv), "01 7F");
    cases.add("a sign octet", t.integer(), octetsOf("\0\x80"sv), "02 00 80");
    // FF in front of an octet whose top bit is set adds nothing to a negative number: FF FF 80 and
    // 80 are both -128.
    cases.add("leading ones", t.integer(), octetsOf("\xFF\xFF\x80"), "01 80");
    // As a magnitude the same octets are 16777088, so nothing is stripped and no 00 is put in
    // front.
    cases.add("without a sign", t.integer().magnitude(), octetsOf("\xFF\xFF\x80"), "03 FF FF 80");
    // 100000 doesn't fit two signed octets, and the next fixed width is four. The value -128 is
    // filled up with its sign.
    cases.add("four octets", t.integer().range(-100000, 100000), octetsOf("\xFF\x80"), "FF FF FF 80");
    cases.add("the range gives the sign", t.integer().range(0, 255), octetsOf("\0\xC8"sv), "C8");
    cases.add("the longest", t.integer(), octetsOf(longest), hex("82 10 00") + Octets(4096, 1));
    cases.refuseValue("too long", t.integer(), octetsOf(tooLong), VYR_RC_LIMIT_EXCEEDED, "length = 4097");
    cases.refuseValue("longer than its size", t.integer().range(0, 255), octetsOf("\1\1"), VYR_RC_LIMIT_EXCEEDED, "length = 2");
    cases.refuseValue("no octets", t.integer(), Data{}, "E0037E");
    // No contents follow the length, so the limit has to be applied before the octets are looked
    // for.
    cases.refuse<Data>("too long", t.integer(), "82 10 01", VYR_RC_LIMIT_EXCEEDED, "length = 4097");
    cases.refuse<Data>("no octets", t.integer(), "00", "D0037E");
    cases.run(NOCONSTRAIN, NOCONSTRAIN);
}

// 0 to 127 take one octet. Other values get a first octet of 80 plus the number of octets that
// follow, and these are signed.
TEST(Oer, enumerations)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    // 0 is the one value listed. The other numbers below have to pass as well, unlike in the next
    // test, where a number without an enumerator is refused.
    const Type any = t.enumerated({{"a", 0}}, {});
    cases.add("short", any, std::int32_t{127}, "7F");
    cases.add("long", any, std::int32_t{128}, "82 00 80");
    cases.add("negative", any, std::int32_t{-1}, "81 FF");
    // The field is unsigned but the encoding is signed: C8 alone would be -56.
    cases.add("in an unsigned octet", any, std::uint8_t{200}, "82 00 C8");
    cases.add("the greatest", any, UINT32_MAX, "85 00 FF FF FF FF");
    cases.refuse<std::int8_t>("too great for its field", any, "82 01 2C", VYR_RC_LIMIT_EXCEEDED, "too long: 300");
    // The number is 5 plus 2 to the power 32. Keeping just the lower 32 bits would yield a
    // plausible 5.
    cases.refuse<std::int32_t>("bits above the field's", any, "85 01 00 00 00 05", VYR_RC_LIMIT_EXCEEDED,
                               "too long: 4294967301");
    cases.refuse<std::uint32_t>("negative in an unsigned field", any, "81 FF", VYR_RC_LIMIT_EXCEEDED, "too long: -1");
    cases.refuse<std::int32_t>("no octets", any, "80", "D0037E");
    cases.run();
}

// The field holds the place in the list, counted from 0, while the encoding holds the number, so
// both directions have to translate.
TEST(Oer, enumerationsHeldAsPositions)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types.flags(VYR_TABLE_ENUM_INDEXES);
    const Type level = t.enumerated({{"low", -5}, {"middle", 7}, {"high", 300}});
    cases.add("the first", level, std::int32_t{0}, "81 FB");
    cases.add("the second", level, std::int32_t{1}, "07");
    cases.refuseValue("no position", level, std::int32_t{3}, VYR_RC_CONSTRAINT_VIOLATED, "E0071S");
    // 1 is a valid place but not a number in the list. A decoder that forgot to translate would
    // take it for "middle".
    cases.refuse<std::int32_t>("no enumerator", level, "01", VYR_RC_CONSTRAINT_VIOLATED, "D0071S");
    cases.run();
}

TEST(Oer, booleansAndNulls)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    cases.add("TRUE", t.boolean(), true, "FF");
    cases.add("FALSE", t.boolean(), false, "00");
    cases.accept("any other octet", t.boolean(), true, "01");
    // A NULL has no octets of its own, so as the whole encoding it becomes a single 00. As an
    // element of a list it adds nothing.
    cases.add("an encoding is never empty", t.null(), std::uint8_t{}, "00");
    cases.run();
}

Octets textWithLength(std::string_view text)
{
    // A single octet holds the length, which is right up to 127 characters; from 128 on it would
    // announce a long form. An empty text gives just 00.
    return Octets(1, static_cast<std::uint8_t>(text.size())) + Octets(text.data(), text.size());
}

TEST(Oer, realsAreText)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    // The text serves both as name and as expected contents. Zero has no contents at all, minus
    // zero has to be spelt out to keep its sign, and the largest finite values stand for the
    // infinities.
    const std::pair<double, const char*> numbers[] = {{1.5, "1.5"},
                                                      {0.0, ""},
                                                      {-0.0, "-0"},
                                                      {1e100, "1e+100"},
                                                      {3.14159265, "3.14159265"},
                                                      {1e5, "100000"},
                                                      {1e-5, "1e-05"},
                                                      {DBL_MAX, "PLUS-INFINITY"},
                                                      {-DBL_MAX, "MINUS-INFINITY"}};
    for (const auto& [number, text] : numbers) cases.add(text, t.real(), number, textWithLength(text));
    // Converted to double first, 0.1f would need the digits 0.10000000149011612. The digits have
    // to be chosen for the type of the field.
    cases.add("a float has fewer digits", t.real(), 0.1f, textWithLength("0.1"));
    // This is 2 to the power 24. Six digits would give 16777200, which is another float.
    cases.add("but all that it needs", t.real(), 16777216.0f, textWithLength("16777216"));
    cases.add("the greatest float", t.real(), FLT_MAX, textWithLength("PLUS-INFINITY"));
    for (const char* text : {".5", "+.5", "5.e-1", "0000.50"}) cases.accept(text, t.real(), 0.5, textWithLength(text));
    // An exponent too small for a double gives 0, whereas one too large is refused further down.
    cases.accept("too small", t.real(), 0.0, textWithLength("1e-99999999999999999999"));
    cases.accept("a blank and a sign", t.real(), 150.0, textWithLength(" 1.5E+2"));

    // A REAL held as text goes out with its digits as they are. By way of a double the last 0
    // would be lost.
    cases.add<const char*>("decimal", t.real(), "12.50", textWithLength("12.50"));
    cases.add<const char*>("decimal zero", t.real(), "0", "00");
    cases.add<const char*>("decimal, special", t.real(), "NOT_A_NUMBER", textWithLength("NOT-A-NUMBER"));
    MixedReal mixed{1, {}};
    mixed.text = const_cast<char*>("2.5");
    cases.add("mixed", t.real(), mixed, textWithLength("2.5"));
    cases.refuseValue("mixed, neither form", t.real(), MixedReal{2, {}}, "kind = 2");
    // "Price 1234567" shares its first letter and its 13 characters with PLUS-INFINITY, and
    // "Monday morning" its first letter and 14 characters with MINUS-INFINITY. A test of letter
    // and length would let them through.
    for (const char* text : {"1,5", "Price 1234567", "No such number", "Monday morning", "-."})
        cases.refuseValue<const char*>(text, t.real(), text, "E0037E");

    // strtod would read 0x10 and inf whole, and would stop quietly after the 1.5 of "1.5e". The
    // text therefore has to follow the number syntax up to its last character.
    for (const char* text :
         {"1.5e", "e5", "1..5", "1e5.0", "1-", "-e5", "1 ", "0x10", "inf", "1e5e5", ".", " ", "-.", "-.e5", " e5"})
        cases.refuse<double>(text, t.real(), textWithLength(text), "D0037E");
    // Well-formed numbers out of range have an error of their own. 1e99 in the next case fits a
    // double, but a float ends near 3.4e38.
    cases.refuse<double>("too large", t.real(), textWithLength("1e999"), "D0099E");
    cases.refuse<float>("too large for a float", t.real(), textWithLength("1e99"), "D0099E");
    cases.refuse<char[4]>("no room", t.real(), textWithLength("12.5"), "D0037E");
    cases.run();
}

// Without a fixed size there is a length, then an octet that counts the unused bits at the end,
// then the bits from the highest down. A fixed size leaves out the first two.
TEST(Oer, bitStrings)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    const Type named = t.bitString().names({{"a", 0}, {"b", 1}});
    // The last four bits of FF are set in memory but don't belong to the value, so they go out as
    // zeros.
    cases.add("12 bits", t.bitString(), bitsOf("\xAA\xFF", 12), "03 04 AA F0");
    cases.add("none", t.bitString(), Data{}, "01 00");
    cases.add("a fixed size", t.bitString().size(12), bitsOf("\xAA\xF0", 12), "AA F0");
    // The first bit of the string is the highest of the integer, whatever the byte order of the
    // machine.
    cases.add("in an integer", t.bitString().size(12), std::uint16_t{0xAAF0}, "AA F0");
    cases.add("named bits lose their zeros", named, bitsOf("\xC0", 8), "02 06 C0");
    // Cut to its two set bits the value would fall below the least size. 9 bits take two octets
    // and leave 7 bits unused.
    cases.add("down to the least size", named.size(9, 20), bitsOf("\xC0\0"sv, 16), "03 07 C0 00");
    cases.add("and gain them up to a fixed one", named.size(20), bitsOf("\xC0", 2), "C0 00 00");
    // 16 bits arrive and there is room for 8. The rest are zeros, which mean nothing with named
    // bits, so they may be dropped and the count comes out as 2. With the last bit set, as in the
    // refused case below, something would be lost.
    cases.accept("zeros beyond the room", named.size(0, 8), Varying<std::uint8_t, 1>{2, {0xC0}}, "03 00 C0 00");

    cases.refuseValue("another size", t.bitString().size(12), bitsOf("\xAA", 8), VYR_RC_CONSTRAINT_VIOLATED,
                      "length of value = 8");
    cases.refuse<Data>("no first octet", t.bitString(), "00", "D0037E");
    cases.refuse<Data>("unused bits of nothing", t.bitString(), "01 05", "D0035E");
    cases.refuse<Data>("eight unused bits", t.bitString(), "02 08 00", "D0035E");
    cases.refuse<Data>("an unused bit is set", t.bitString(), "03 07 FF 81", VYR_RC_CONSTRAINT_VIOLATED, "D0063S");
    cases.refuse<Varying<std::uint8_t, 1>>("a bit beyond the room", named.size(0, 8), "03 00 C0 01", VYR_RC_CONSTRAINT_VIOLATED,
                                           "D0063S");
    cases.run(NOCONSTRAIN, NOCONSTRAIN);
}

TEST(Oer, strings)
{
    const std::string long128(128, 'x');
    char16_t accent[] = {0xE9};
    char16_t surrogate[] = {'a', 0xD800};
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    cases.add("octets", t.octetString(), octetsOf("ab"), "02 61 62");
    cases.add("a long length", t.octetString(), octetsOf(long128), hex("81 80") + Octets(128, 'x'));
    cases.add("a fixed size", t.octetString().size(2), octetsOf("ab"), "61 62");
    cases.add<const char*>("a text of fixed size", t.ia5String().size(3), "abc", "61 62 63");
    cases.add("a length for want of a known multiplier", t.string(27).size(2), octetsOf("ab"), "02 61 62"); // GeneralString
    cases.add("BMPString", t.bmpString(), Counted<char16_t>{1, accent}, "02 00 E9");
    // The length counts octets, not characters: U+00E9 takes two in UTF-8, as it does in the
    // BMPString above.
    cases.add("UTF8String held wide", t.utf8String(), Counted<char16_t>{1, accent}, "02 C3 A9");

    // Sending as many as the type says would read behind the value.
    cases.refuseValue("too few octets", t.octetString().size(4), octetsOf("abc"), VYR_RC_CONSTRAINT_VIOLATED,
                      "length of value = 3");
    cases.refuseValue("too few characters", t.ia5String().size(4), pointingTo("abc"), VYR_RC_CONSTRAINT_VIOLATED,
                      "length of value = 3");
    cases.refuseValue<const char*>("too short a text", t.ia5String().size(4), "abc", VYR_RC_CONSTRAINT_VIOLATED,
                                   "length of value = 3");
    cases.refuseValue("more than there is room for", t.ia5String().size(0, 2), Varying<char, 2>{3, {}}, VYR_RC_SIZE_EXCEEDED,
                      "E0016S");
    cases.refuseValue("NULL with a length", t.octetString(), Data{1, nullptr}, VYR_RC_NULL_IN_INPUT, "E0011S");
    // D800 is the first half of a pair and nothing follows it. The position counts from 0.
    cases.refuseValue("a surrogate", t.utf8String(), Counted<char16_t>{2, surrogate}, "at position 1");

    cases.refuse<Data>("above the bound", t.octetString().size(0, 2), "03 61 62 63", VYR_RC_CONSTRAINT_VIOLATED,
                       "length of value = 3");
    // The type is extensible and allows a third character; it is the array of 2 that can't take
    // it.
    cases.refuse<Varying<char, 2>>("above the room", t.ia5String().size(0, 2).extensible(), "03 61 62 63",
                                   VYR_RC_CONSTRAINT_VIOLATED, "D0063S");
    cases.refuse<char[3]>("no room for the NUL", t.ia5String().size(0, 2), "03 61 62 63", VYR_RC_CONSTRAINT_VIOLATED, "D0063S");
    cases.refuse<char[2]>("above the padded array", t.ia5String().size(0, 2).padded(), "03 61 62 63", VYR_RC_SIZE_EXCEEDED,
                          "D0016S");
    // Whoever reads the char* would see the text end after its first character.
    cases.refuse<char*>("a NUL in a text", t.ia5String(), "03 61 00 63", codeOf(Row::embeddedNul), "D0");
    cases.refuse<Counted<char16_t>>("half a character", t.bmpString(), "03 00 61 00", "D0136E");
    cases.refuse<Counted<char16_t>>("broken UTF-8", t.utf8String(), "02 61 C3", "D0120S");
    // The count is a std::uint8_t. 256 would wrap round to 0 and the value would look empty.
    cases.refuse<Counted<std::uint8_t, std::uint8_t>>("too long for its field", t.octetString(), hex("82 01 00") + Octets(256),
                                                      VYR_RC_LIMIT_EXCEEDED, "D0027S");
    cases.run(NOCONSTRAIN, NOCONSTRAIN);
}

TEST(Oer, identifiers)
{
    using Arcs = Varying<std::uint32_t, 4, std::uint16_t>;
    using WideArcs = Varying<std::uint64_t, 4, std::uint16_t>;
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    const Type oid = t.objectIdentifier();
    // The first two arcs share one number, 40 times 1 plus 2, which is 2A. The others go in groups
    // of 7 bits, with the top bit set on octets that aren't the last: 840 is 6 times 128 plus 72,
    // hence 86 48.
    cases.add("arcs", oid, Arcs{4, {1, 2, 840, 113549}}, "06 2A 86 48 86 F7 0D");
    // 80 plus UINT32_MAX is 4294967375, which no longer fits 32 bits, so the sum has to be formed
    // in a wider type.
    cases.add("40 times 2 and 32 bits", oid, Arcs{2, {2, UINT32_MAX}}, "05 90 80 80 80 4F");
    cases.add("64 bits", oid, WideArcs{3, {1, 2, UINT64_MAX}}, "0B 2A 81 FF FF FF FF FF FF FF FF 7F");
    cases.add("as contents", t.relativeOid(), octetsOf("\x86\x48"), "02 86 48");
    cases.refuseValue("as contents without octets", oid, Data{}, "E0037E");
    cases.refuseValue("one arc", oid, Arcs{1, {1}}, VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 1");
    cases.refuseValue("no such root", oid, Arcs{2, {3, 1}}, VYR_RC_OID_TOO_LARGE, "IDENTIFIER: 0");
    cases.refuse<Arcs>("empty", oid, "00", "D0037E");
    cases.refuse<Arcs>("ends inside an arc", oid, "02 2A 86", "D0037E");
    // Four octets give five arcs, because 2A is split into 1 and 2.
    cases.refuse<Arcs>("above the room", oid, "04 2A 01 02 03", VYR_RC_CONSTRAINT_VIOLATED, "length of value = 5");
    // The last arc is 2 to the power 32, one more than the field holds. The next case does the
    // same with 2 to the power 64.
    cases.refuse<Arcs>("an arc above its field", oid, "06 2A 90 80 80 80 00", VYR_RC_LIMIT_EXCEEDED, "D0025E");
    cases.refuse<WideArcs>("an arc above 64 bits", oid, "0B 2A 82 80 80 80 80 80 80 80 80 00", VYR_RC_LIMIT_EXCEEDED, "D0025E");
    // A linked list has no array that could fill up, yet its length is bounded too. The first of
    // the 20 octets gives the arcs 0 and 1, which makes 21.
    cases.refuse<Node<std::uint32_t>*>("21 linked arcs", oid, hex("14") + Octets(20, 1), VYR_RC_CONSTRAINT_VIOLATED,
                                       "length of value = 21");
    cases.run();
}

TEST(Oer, times)
{
    CoderCases cases{"OER"};
    TableBuilder& t = cases.types;
    const Type generalized = t.generalizedTime();
    cases.add("a fraction", generalized, VyrTimeStruct{2021, 7, 14, 12, 0, 0, 500, 0, 1}, textWithLength("20210714120000.5Z"));
    cases.add("local", generalized, VyrTimeStruct{2021, 7, 14, 12}, textWithLength("20210714120000"));
    // The difference from UTC is held in minutes: -90 is an hour and a half, written -0130.
    cases.add("a zone", t.utcTime(), VyrTimeStruct{21, 7, 14, 12, 0, 0, 0, -90}, textWithLength("210714120000-0130"));
    // A fraction belongs to the last unit given. Behind the minutes .5 is 30 seconds; behind the
    // day, in the next case, ,5 is 12 hours.
    cases.accept("half a minute", generalized, VyrTimeStruct{2021, 7, 14, 12, 30, 30, 0, 0, 1},
                 textWithLength("202107141230.5Z"));
    cases.accept("half a day", generalized, VyrTimeStruct{2021, 7, 14, 12}, textWithLength("20210714,5"));
    cases.accept("a small z", t.utcTime(), VyrTimeStruct{21, 7, 14, 12, 0, 0, 0, 0, 1}, textWithLength("2107141200z"));
    cases.accept("a zone of hours", t.utcTime(), VyrTimeStruct{21, 7, 14, 12, 0, 0, 0, 120}, textWithLength("2107141200+02"));
    // One of the literals has a NUL inside. The sv suffix makes sure that it reaches the decoder,
    // which has to refuse it.
    for (const std::string_view text : {"20210714+2400"sv, "20210714Z1"sv, "20210714.Z"sv, "20210714\0"sv, "202107"sv})
        cases.refuse<VyrTimeStruct>(std::string{text}, generalized, textWithLength(text), "D0037E");
    cases.refuseValue("no such month", generalized, VyrTimeStruct{2021, 13, 1}, VYR_RC_TIME_RANGE, "Month = 13");
    cases.refuse<VyrTimeStruct>("no such hour", generalized, textWithLength("2021071425Z"), VYR_RC_TIME_RANGE, "Hour = 25");
    cases.refuse<VyrTimeStruct>("UTCTime needs a zone", t.utcTime(), textWithLength("210714120000"), "D0037E");
    cases.refuse<VyrTimeStruct>("one octet", generalized, "01 32", "D0031S");
    cases.run();
}

} // namespace
} // namespace vyr::test
