// Values without components.
#include <cfloat>
#include <cmath>

#include "tests/xml/exer/documents.hpp"

namespace vyr::test::documents {

using namespace std::string_view_literals;

namespace {

// A literal that holds a zero octet needs the suffix sv, because a view made from a plain
// character pointer ends at the first zero.
OctetString octets(std::string_view text) { return pointingTo<std::uint8_t>(text); }
// The count is in bits, so the one that octets() finds is dropped and just the pointer is kept.
// The text must hold enough octets: 10 bits take two.
OctetString bits(std::uint32_t count, std::string_view text) { return {count, octets(text).elements}; }

} // namespace

void numbers(Documents& d)
{
    TableBuilder& t = d.types;
    // This value has no positive counterpart in 64 bits, so its digits can't be had by negating it
    // first.
    d.add("the least INTEGER", t.integer(), INT64_MIN, "<V>-9223372036854775808</V>");
    d.add("the greatest without sign", t.integer(), UINT64_MAX, "<V>18446744073709551615</V>");
    // The octets stand highest first: a 1 and eight zeros are 2 to the power of 64, one more than
    // the value before.
    d.add("a huge one", t.integer(), octets("\x01\0\0\0\0\0\0\0\0"sv), "<V>18446744073709551616</V>");
    d.refuse("a huge one without octets", t.integer(), OctetString{}, "0037E");
    d.add("NULL", t.null(), char{}, "<V/>");

    const Type named = t.integer().names({{"low", -1}, {"high", 9}});
    d.add("a named number", named, 9, "<V>9</V>");
    // The -1 is stored in one octet and must be widened with its sign. Taken as 255, it would
    // match no name.
    d.add("TEXT names it", named.text(), std::int8_t{-1}, "<V>low</V>");
    d.add("so do modified encodings", named.modifiedEncodings(), 9, "<V>high</V>");
    d.add("TEXT without a name", named.text(), 5, "<V>5</V>");

    // The numbers have a gap, so 5 finds green by its number and not by its position, and 4 is
    // refused although it lies between the two.
    const Type colour = t.enumerated({{"red", 0}, {"green", 5}});
    d.add("ENUMERATED", colour, 5, "<V><green/></V>");
    d.add("TEXT AS", colour.text({{"green", "R&G"}}), 5, "<V>R&amp;G</V>");
    d.add("USE-NUMBER", colour.useNumber(), 5u, "<V>5</V>");
    d.refuse("no enumerator", colour, 4, VYR_RC_CONSTRAINT_VIOLATED, "0071S: Value not among the ENUMERATED: 4");
    d.refuse("no enumerator as a number", colour.useNumber(), 4, VYR_RC_CONSTRAINT_VIOLATED, "0071S");
    // The second list holds additions. Such a type accepts the unlisted 7, but the element for an
    // unknown one doesn't tell the number, so that document goes one way. With USE-NUMBER the
    // number survives.
    const Type growing = t.enumerated({{"a", 0}}, {{"b", 1}});
    d.add("an addition", growing, 1, "<V><b/></V>");
    d.addOneWay("an unknown addition", growing, 7, "<V><unknown/></V>");
    d.add("its number", growing.useNumber(), 7, "<V>7</V>");

    d.add("BOOLEAN", t.boolean(), true, "<V><true/></V>");
    d.add("modified", t.boolean().modifiedEncodings(), false, "<V>false</V>");
    d.add("with other texts", t.boolean().text({{"true", "yes"}, {"false", "no"}}), true, "<V>yes</V>");
    d.add("as a digit", t.boolean().text().withExerFlags(0, VYR_EXER_BOOLEAN_DIGITS), true, "<V>1</V>");

    using enum PiPosition;
    // The letters run in the order in which the document must show them, so a misplaced
    // instruction is seen at once.
    const auto commented = [](const Type& type) {
        return type.piOrComment(beforeTag, "<!--a-->")
            .piOrComment(beforeValue, "<?b?>")
            .piOrComment(afterValue, "<!--c-->")
            .piOrComment(afterTag, "<!--d-->");
    };
    d.addOneWay("PI-OR-COMMENT", commented(t.integer()), 1, "<!--a--><V><?b?>1<!--c--></V><!--d-->");
    d.addOneWay("in an empty element", commented(t.null()), char{}, "<!--a--><V><?b?><!--c--></V><!--d-->");
    d.add("NAME", t.integer().xmlName("n-1"), 1, "<n-1>1</n-1>");
    d.add("a root element is never UNTAGGED", t.integer().untagged(), 1, "<V>1</V>");
    // The cast gives the null pointer the type int*. A bare nullptr has a type of its own.
    d.refuse("a NULL pointer", t.integer(), static_cast<int*>(nullptr), VYR_RC_NULL_IN_INPUT, "0011S");
}

void enumeratorPositions(Documents& d)
{
    // With this flag a value is an enumerator's position, counted from 0, and not its number: 1 is
    // middle, whose number is 0.
    TableBuilder& t = d.types.flags(VYR_TABLE_ENUM_INDEXES);
    const Type level = t.enumerated({{"low", -3}, {"middle", 0}, {"high", 1}});
    d.add("by name", level, 1, "<V><middle/></V>");
    d.add("by number", level.useNumber(), 1, "<V>0</V>");
    d.add("a number with a sign in a value without", level.useNumber(), 0u, "<V>-3</V>");
    // Positions run on into the additions: a has position 0 and b has 1, which gives the number 9.
    d.add("an addition", t.enumerated({{"a", 4}}, {{"b", 9}}).useNumber(), 1, "<V>9</V>");
    d.refuse("no such position", level.useNumber(), 3, VYR_RC_CONSTRAINT_VIOLATED, "0071S");
}

void reals(Documents& d)
{
    TableBuilder& t = d.types;
    const Type normal = t.real(), modified = t.real().modifiedEncodings(), decimal = t.real().decimal();
    d.add("a double", normal, 12.5, "<V>1.25E1</V>");
    d.add("one that needs 17 digits", normal, 0.1 + 0.2, "<V>3.0000000000000004E-1</V>");
    // The digits are the fewest that identify a float. Widened to double first, the value would
    // need 0.10000000149011612.
    d.add("a float", modified, 0.1f, "<V>0.1</V>");
    d.add("a negative one", modified, -12.5, "<V>-1.25E1</V>");
    d.add("infinity", normal, -HUGE_VAL, "<V><MINUS-INFINITY/></V>");
    d.addOneWay("the greatest double", modified, DBL_MAX, "<V>INF</V>");
    // NaN is unequal even to itself, so a value read back could not be compared with it.
    d.addOneWay("no number", modified, std::nan(""), "<V>NaN</V>");

    // The unary plus turns the literal from an array into a pointer, so the value is a text that
    // ends at its zero. It keeps its last 0, which a double would lose.
    d.add("a text", normal, +"12.50", "<V>12.50</V>");
    d.addOneWay("with a plus sign", normal, +"+12.50", "<V>1.25E1</V>");
    d.addOneWay("which modified encodings allow", modified, +"+12.50", "<V>+12.50</V>");
    d.add("a special text", modified, +"MINUS_INFINITY", "<V>-INF</V>");
    d.addOneWay("DECIMAL", decimal, +"1.25E3", "<V>1250</V>");
    d.refuse("DECIMAL minus zero", decimal, +"-0.0", "0243S");
    d.refuse("DECIMAL infinity", decimal, +"PLUS_INFINITY", "0244S");
    const std::string zeros(254, '0');
    // The zeros are made from the exponent in the text. No double could hold this number.
    d.addOneWay("a great exponent", decimal, +"1E1099", "<V>1" + std::string(1099, '0') + "</V>");
    // The exponent still fits 32 bits, but the document would not fit memory, so this must fail
    // before zeros are written.
    d.refuse("one that takes gigabytes of zeros", decimal, +"1E2147483000", VYR_RC_LIMIT_EXCEEDED,
             "0021E: Exponent too long: 2147483000");
    d.refuse("one that takes as many before the first digit", decimal, +"-1E-2147483000", VYR_RC_LIMIT_EXCEEDED, "0021E");
    d.add("DECIMAL as a double", decimal, -12.5, "<V>-12.5</V>");
    d.add("in modified encodings", decimal.modifiedEncodings(), 1E15, "<V>1000000000000000</V>");
    d.add("as a float", decimal, 0.001f, "<V>0.001</V>");
    d.add("with the most digits that are read", decimal, 1E254, "<V>1" + zeros + "</V>");
    // The value before takes 255 characters. The minus sign makes it 256, and the exponent form is
    // used instead.
    d.add("with more", decimal, -1E254, "<V>-1.0E254</V>");
    // A double loses its sign here, while the text "-0.0" above is refused.
    d.addOneWay("as minus zero", decimal, -0.0, "<V>0</V>");
    d.refuse("as infinity", decimal.modifiedEncodings(), HUGE_VAL, "0244S");

    // The first member tells which member of the union is in use: 0 the number, 1 the text. Any
    // other value selects neither.
    d.addOneWay("mixed, the number", modified, MixedReal{0, {.number = 2.5}}, "<V>2.5</V>");
    d.addOneWay("mixed, DECIMAL", decimal, MixedReal{0, {.number = 12.5}}, "<V>12.5</V>");
    d.addOneWay("mixed, the text", decimal, MixedReal{1, {.text = const_cast<char*>("25E-1")}}, "<V>2.5</V>");
    d.refuse("mixed, neither", normal, MixedReal{2}, "0092E");
    d.refuse("mixed, no text", normal, MixedReal{1, {.text = nullptr}}, VYR_RC_NULL_IN_INPUT, "0011S");
}

void characters(Documents& d)
{
    TableBuilder& t = d.types;
    const Type utf8 = t.utf8String(), ia5 = t.ia5String();
    d.add("markup", utf8, pointingTo("<a b=\"&'\">]]>"), "<V>&lt;a b=&quot;&amp;'&quot;&gt;]]&gt;</V>");
    // A carriage return needs a character reference, because an XML parser turns a bare one with
    // its line feed into a line feed alone.
    d.add("line ends", ia5, +"a\t\r\nb", "<V>a\t&#xD;\nb</V>");
    // XML 1.0 has no way to write these characters, not even as references, so they become
    // elements.
    d.add("control characters", ia5, pointingTo("\0a\a"sv), "<V><nul/>a<bel/></V>");
    d.add("nothing", ia5, +"", "<V/>");
    d.add("in place", ia5, Varying<char, 4>{2, "ab"}, "<V>ab</V>");
    d.add("Latin-1", t.string(20), +"\xE9", "<V>\xC3\xA9</V>");
    d.add("wide", t.bmpString(), d.list<char16_t>({u'<', 0x20AC}), "<V>&lt;\xE2\x82\xAC</V>");
    d.refuse("beyond Unicode", t.universalString(), d.list<char32_t>({0x110000}), "0175E");
    // The two octets would decode to a less-than sign, but UTF-8 permits just the shortest form,
    // which is one octet.
    d.refuse("overlong UTF-8", utf8, +"\xC0\xBC", "0120S");
    d.refuse("a surrogate", utf8, +"\xED\xA0\x80", "0175E");
    d.refuse("a length without characters", utf8, Text{3, nullptr}, VYR_RC_NULL_IN_INPUT, "0011S");
    // The count must be checked before the characters are read, or reading would run past the
    // array of 4.
    d.refuse("more than fits", ia5, Varying<char, 4>{5, "abc"}, VYR_RC_SIZE_EXCEEDED,
             "0016S: Size constraint exceeded, length of value = 5");
    d.refuse("more than SIZE", ia5.size(0, 2), +"abc", VYR_RC_SIZE_EXCEEDED, "0016S");
    d.add("an extensible SIZE", ia5.size(0, 2).extensible(), pointingTo("abc"), "<V>abc</V>");

    // The arrays have no count and no final zero. Spaces fill them up, so the last ones are
    // dropped and leading ones stay.
    struct Padded
    {
        char a[4], b[2];
    };
    const Type padded =
        t.sequence<Padded>("P", {t.field("a", ia5.padded(), &Padded::a), t.field("b", ia5.padded(), &Padded::b)});
    d.add("padding", padded, Padded{{' ', 'x', ' ', ' '}, {' ', ' '}}, "<P><a> x</a><b/></P>");

    d.add("BASE64", utf8.base64(), +"ABCD", "<V>QUJDRA==</V>");
    // The text is that of the octets C3 A9: characters are converted to UTF-8 before BASE64 is
    // applied.
    d.add("of Latin-1", t.string(20).base64(), pointingTo("\xE9"), "<V>w6k=</V>");
    d.add("of wide characters", t.bmpString().base64(), d.list<char16_t>({0x20AC}), "<V>4oKs</V>");

    d.add("COLLAPSE", utf8.whitespaceCollapse(), +"a b c", "<V>a b c</V>");
    // A reader that collapses white space would change these texts, so they are refused.
    for (const char* const text : {" a", "a ", "a  b"}) d.refuse(text, utf8.whitespaceCollapse(), text, "0249S");
    d.refuse("wide, with a last space", t.bmpString().whitespaceCollapse(), d.list<char16_t>({0x2020, u' '}), "0249S");
    d.add("REPLACE", utf8.whitespaceReplace(), +" a  ", "<V> a  </V>");
    d.refuse("REPLACE and a TAB", utf8.whitespaceReplace(), +"a\tb", "0175E");
}

void bitsAndOctets(Documents& d)
{
    TableBuilder& t = d.types;
    d.add("hexadecimal", t.octetString(), octets("\x01\xAB\x03\x04\x05"), "<V>01AB030405</V>");
    d.add("BASE64", t.octetString().base64(), Varying<std::uint8_t, 4>{2, {0xFB, 0xFF}}, "<V>+/8=</V>");
    d.add("no octets", t.octetString(), OctetString{}, "<V/>");
    d.refuse("a length without octets", t.octetString(), OctetString{1, nullptr}, VYR_RC_NULL_IN_INPUT, "0011S");

    d.add("bits", t.bitString(), bits(10, "\xA5\xFF"), "<V>1010010111</V>");
    // The first bit is the highest of the integer: 12 bits of 0x8010 are 1000 0000 0001, and the
    // low four are left over.
    d.add("in an integer", t.bitString().size(12), std::uint16_t{0x8010}, "<V>100000000001</V>");
    d.refuse("a length without bits", t.bitString(), OctetString{1, nullptr}, VYR_RC_NULL_IN_INPUT, "0011S");

    // Bit 1 has no name. A value that sets it, such as 0xE0, can't be written as names and falls
    // back to digits.
    const Type named = t.bitString().names({{"read", 0}, {"write", 2}});
    d.add("named bits lose their last zeros", named, bits(8, "\xA0"), "<V>101</V>");
    d.add("TEXT names them", named.text(), bits(3, "\xA0"), "<V>read write</V>");
    d.add("unless one has no name", named.modifiedEncodings(), bits(3, "\xE0"), "<V>111</V>");
    d.add("or one reads as two", named.text({{"write", "write all"}}), bits(3, "\xA0"), "<V>101</V>");
    d.add("or the first as digits", named.text({{"read", "1st"}}), bits(3, "\xA0"), "<V>101</V>");
    d.add("which a later one does not", named.text({{"write", "1st"}}), bits(3, "\xA0"), "<V>read 1st</V>");
    d.add("none is set", named.text(), bits(3, "\0"sv), "<V/>");
    // An empty element would read as the default, whose bit is set, so one zero is written.
    d.add("which must not read as the default", named.text().defaultForEmpty(bits(1, "\x80")), bits(3, "\0"sv), "<V>0</V>");
}

void identifiersAndTimes(Documents& d)
{
    TableBuilder& t = d.types;
    const Type oid = t.objectIdentifier();
    using Arcs = Varying<std::uint64_t, 4, std::uint16_t>;
    // The second arc may exceed 39 under 2, but not under 0 or 1, which is why 0.40 is refused
    // below.
    d.add("arcs of 64 bits", oid, Arcs{3, {2, 999, UINT64_MAX}}, "<V>2.999.18446744073709551615</V>");
    d.add("linked arcs", oid, d.keep(Node<std::uint32_t>{d.keep(Node<std::uint32_t>{nullptr, 2}), 1}), "<V>1.2</V>");
    // The first octet holds two arcs: 0x2A is 42, or 1 * 40 + 2. Then 0x86 0x48 gives 6 * 128 + 72
    // = 840. A relative one keeps the 42.
    d.add("encoded", oid, octets("\x2A\x86\x48"), "<V>1.2.840</V>");
    d.add("relative", t.relativeOid(), octets("\x2A\x86\x48"), "<V>42.840</V>");
    d.refuse("no arcs", oid, Arcs{}, VYR_RC_OID_TOO_LARGE, "0010S");
    d.refuse("a bad second arc", oid, Arcs{2, {0, 40}}, VYR_RC_OID_TOO_LARGE, "0010S: Bad OBJECT IDENTIFIER: 1");
    d.refuse("a count without arcs", oid, Counted<std::uint32_t, std::uint16_t>{2, nullptr}, VYR_RC_NULL_IN_INPUT, "0011S");
    d.add("an IRI", t.string(35), +"/ISO/Member-Body", "<V>/ISO/Member-Body</V>");
    d.refuse("an IRI that is not absolute", t.string(35), +"ISO", "E0");

    const VyrTimeStruct time{.year = 2024, .month = 2, .day = 29, .hour = 10, .minute = 30, .second = 5, .utc = 1};
    d.add("a time", t.generalizedTime(), time, "<V>20240229103005Z</V>");
    d.add("as text", t.utcTime(), +"240229103005Z", "<V>240229103005Z</V>");
    d.refuse("a month too many", t.utcTime(), +"241329103005Z", VYR_RC_TIME_RANGE, "E0");
    d.add("a date", t.date(), +"2024-02-29", "<V>2024-02-29</V>");
}

} // namespace vyr::test::documents
