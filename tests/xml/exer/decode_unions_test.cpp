// Which type a text is taken for: under USE-UNION, and among elements of the same name.
#include <string>
#include <vector>

#include "tests/xml/exer/decode_cases.hpp"

namespace vyr::test {
namespace {

using namespace documents;
using Text = Counted<char>;

// Decodes short texts against a type T that stands before a UTF8String as one of two alternatives,
// and checks which is chosen: 1 for T, 2 for the string, which takes what T refuses. expect()
// turns two lists of texts into up to three documents and passes them to decode(), which replaces
// world, so messages and budgets belong to the latest call. Other tests build elements of the same
// name by hand, compare generated texts with T decoded alone, or check the nesting depth and the
// charge for failed attempts.
class ExerDecodeUnions : public testing::Test
{
protected:
    ExerDecodeUnions()
    {
        t.automaticTags();
        // Constraints decide between alternatives too: range(1, 5) leaves "0" to the string
        // although an int can hold it, so they have to be in the table.
        t.flags(VYR_TABLE_CONSTRAINTS);
    }

    template <class T>
    Decoded<T> decode(const Type& type, const std::string& document)
    {
        const int pdu = t.requirePdu(type);
        // The World is kept in a member, not in a local variable, because callers read its message
        // and its budgets after this function has returned.
        world.emplace(t, linkOf(rulesNamed("E-XER"), t), vyrLinkConstraint);
        return world->decode<T>(VYR_EXER, Octets{document.data(), document.size()}, pdu);
    }

    // Words that are values of the type, and others, which are left to the alternative after it.
    template <class T>
    void expect(const Type& type, const std::vector<std::string>& values, const std::vector<std::string>& others,
                Line line = Line::here())
    {
        using Union = Either<T, Text>;
        const Type utf8 = t.utf8String();
        const Type choice = either<T, Text>(t, type, utf8);
        // In words, white space parts the items of one element. In contents, each text has its own
        // <n> and the union decides within it. In elements, both alternatives are called n, so the
        // name tells nothing and the content has to decide.
        const Type words = t.sequenceOf(choice.useUnion()).list().named("Words").as<Counted<Union>>();
        const Type contents = t.sequenceOf(choice.useUnion().xmlName("n")).named("Contents").as<Counted<Union>>();
        const Type element = either<T, Text>(t, type.xmlName("n"), utf8.xmlName("n"));
        const Type elements = t.sequenceOf(element.untagged()).named("Elements").as<Counted<Union>>();
        std::string separate, tagged;
        bool areWords = true;
        for (const auto* list : {&values, &others})
            for (const std::string& word : *list) {
                separate += word + ' ';
                tagged += "<n>" + word + "</n>";
                // A space within a text would split it into two items and shift the positions that
                // check() compares. One such text drops the list form for the whole call, so the
                // tests of white space use the two tagged forms.
                areWords &= word.find(' ') == word.npos;
            }
        const auto check = [&](const Type& list, const std::string& document) {
            const testing::ScopedTrace trace{line.file, line.number, document};
            const auto value = decode<Counted<Union>>(list, document);
            // A failed ASSERT returns from this lambda alone, so the remaining documents are still
            // checked.
            ASSERT_TRUE(value) << world->message();
            ASSERT_EQ(value->count, values.size() + others.size());
            // The values stand first in the document, so the index alone tells what to expect: two
            // values and three others must give the choices 1, 1, 2, 2, 2.
            for (std::size_t i = 0; i < value->count; ++i)
                EXPECT_EQ(value->elements[i].choice, i < values.size() ? 1 : 2)
                    << (i < values.size() ? values[i] : others[i - values.size()]);
        };
        if (areWords) check(words, "<Words>" + separate + "</Words>");
        check(contents, "<Contents>" + tagged + "</Contents>");
        check(elements, "<Elements>" + tagged + "</Elements>");
    }

    TableBuilder t;
    std::optional<World> world;
};

TEST_F(ExerDecodeUnions, TakeNumbers)
{
    const Type number = t.integer();
    // 127 and -128 are the limits of the C++ type, and one step beyond them the string takes over.
    // References and CDATA count as the characters they stand for: "1&#50;" is 12, while "5&#120;"
    // is 5x. The last number is 2 to the power of 64, which would become 0 in 64-bit arithmetic
    // that wraps.
    expect<std::int8_t>(number, {"0", "127", "-128", "1&#50;", "<![CDATA[5]]>"},
                        {"128", "-129", "007", "+5", "-0", "5x", "x", "-", "5&#120;", "5]", "18446744073709551616"});
    // Leading zeros and a plus sign are allowed here, but don't lift the limit: "0128" is still
    // 128 and too large for the int8_t.
    expect<std::int8_t>(number.modifiedEncodings(), {"007", "+5", "-0"}, {"+", "0128"});
    expect<std::uint64_t>(number.range(0, {}), {"18446744073709551615"}, {"18446744073709551616", "-1"});
    expect<int>(number.range(1, 5), {"1", "5"}, {"0", "6"});
    // With names as text, a plus sign is taken but a leading zero isn't, unlike in the two forms
    // above, which take both or neither.
    expect<int>(number.names({{"one", 1}}).text(), {"one", "5", "+5"}, {"two", "05", "5x"});
    // Held in octets, a number has no upper limit, so a refusal can come from the form alone, as
    // with the zero in front of "00".
    expect<OctetString>(number, {"123456789012345678901234567890", "-5"}, {"00", "12345678901234567890x"});
    expect<OctetString>(number.magnitude(), {"5", "0"}, {"-5"});
    // Digits must stand before the point but need not follow it, and the exponent has no leading
    // zero. "1E999" is well formed, but beyond the range of a double.
    expect<double>(t.real(), {"1", "-1.5E3", "5."}, {"INF", "+1", ".5", "1E05", "1.5x", "1E", "1E999"});
    // 38 nines are below the largest float, about 3.4E38, and 40 nines are above it. The zeros
    // test the length: a text of 252 characters is taken, one of 256 isn't, although its value
    // would be 0.
    expect<float>(t.real(), {std::string(38, '9'), std::string(250, '0') + ".5"},
                  {std::string(40, '9'), std::string(256, '0')});
    expect<double>(t.real().modifiedEncodings(), {"-INF", "NaN", "+1", ".5", "1E05"}, {"INFO", "."});
    expect<char*>(t.real().decimal(), {"+1.5", ".5"}, {"1E5", "INF"});
}

TEST_F(ExerDecodeUnions, TakeIdentifiers)
{
    expect<std::uint8_t>(t.boolean().text(), {"true", "false", "1", "0"}, {"yes", "2", "01"});
    // "on" is the beginning of a name and must not pass for it, and "1" is the number of an
    // enumerator, which counts under useNumber() but not here.
    expect<int>(t.enumerated({{"one", 1}, {"five", 5}}).text(), {"one", "five"}, {"six", "on", "1"});
    // An extensible type takes an identifier it doesn't know as one of a newer version, so there
    // is no text left to expect for the string.
    expect<int>(t.enumerated({{"one", 1}}, {{"two", 2}}).text(), {"two", "new"}, {});
    expect<int>(t.enumerated({{"one", 1}, {"five", 5}}).useNumber(), {"1", "5"}, {"2", "-1", "05", "one"});
    // The first arc is 0, 1 or 2, which rules out "3.1", and one arc alone is no identifier.
    expect<OctetString>(t.objectIdentifier(), {"1.2.3", "iso.member-body.840", "joint-iso-itu-t(2).5"},
                        {"1", "1.", "1.2,3", "3.1", "x"});
    // Below 0 and 1 the second arc ends at 39, below 2 it doesn't: "0.39" and "2.40.0" are values,
    // "1.40" isn't. A name without a number is taken only where it is a known one, so x passes in
    // "0.0.x.5" but not in "1.2.x".
    expect<OctetString>(t.objectIdentifier(), {"0.39", "2.40.0", "0.0.x.5", "1.2.a-B(3)", "&#49;.2"},
                        {"1.40", ".1", "1..2", "1.2.x", "1.2.x(3", "iso-.3", "iso-1.3", "itu-t.standard", "1.2&lt;"});
    expect<Varying<std::uint16_t, 3, std::uint16_t>>(t.objectIdentifier(), {"1.2.65535"}, {"1.2.65536", "1.2.3.4"});
    expect<OctetString>(t.relativeOid(), {"5", "5.6", "x(99)"}, {"5.", "-", "iso"});
}

// The value's width is that of a position.
TEST_F(ExerDecodeUnions, TakeNumbersOfEnumeratorsHeldByPosition)
{
    t.flags(VYR_TABLE_ENUM_INDEXES);
    // 1000 doesn't fit into a uint8_t, but its position does. The text still holds the number of
    // the enumerator, so "1", which is just a position, is left to the string.
    expect<std::uint8_t>(t.enumerated({{"low", -3}, {"high", 1000}}).useNumber(), {"-3", "1000"}, {"1", "1001", "x"});
}

TEST_F(ExerDecodeUnions, TakeStrings)
{
    expect<OctetString>(t.octetString(), {"0aFF"}, {"0a1", "0g", "x"});
    // A character outside the alphabet is passed over before the padding, so "Q!UJD" is "QUJD",
    // but not after it, as in "QUI=!". What remains has to make up groups of four: "QUI" lacks one
    // character.
    expect<OctetString>(t.octetString().base64(), {"QUI=", "QUJD", "Q!UJD"}, {"QUI", "QU-=", "x", "=QUJ", "Q===", "QUI=!"});
    expect<Counted<std::uint8_t>>(t.bitString().size(1, 4), {"1", "0101"}, {"01010", "2", "012"});
    // The last text is one character, U+0100, in two octets of UTF-8. Cut to a single octet it
    // would be 0, so it has to be refused as a whole.
    expect<Text>(t.ia5String().from("ab"), {"a", "abba"}, {"abc", "\xC4\x80"});
    // The array's limit counts characters after references are resolved: "a&#98;c" takes seven in
    // the document but is "abc" and fits into three.
    expect<Varying<char, 3>>(t.ia5String().size(0, 3), {"abc", "a&#98;c"}, {"abcd", "a&#98;cd"});
    expect<char*>(t.string(35), {"/ISO/Member-Body/840"}, {"ISO", "/"});
    expect<VyrTimeStruct>(t.utcTime(), {"2402291030Z"}, {"2402291030", "2413291030Z", "x", "2402291030Zx"});
    expect<char*>(t.generalizedTime(), {"20240229103000.5Z", "2024022910"}, {"20240229", "2024022924", "2024022910Zx"});
}

TEST_F(ExerDecodeUnions, TakeContentsWithWhiteSpace)
{
    const Type number = t.integer();
    // White space around a number is dropped, also when it comes from a reference, but none may
    // stand within it. A comment separates nothing, so "5<!---->x" reads as 5x.
    expect<int>(number, {" 5", "5 ", "&#10;5<!-- -->"}, {"5 5", " ", "5 x", "5<!---->x", "- 5"});
    // The name holds a space of its own and is compared exactly, so white space around it makes a
    // difference, while around the number it doesn't.
    expect<int>(number.names({{"a b", 1}}).text({{"a b", "a b"}}), {"a b", " 5 "}, {"a  b", " a b"});
    expect<double>(t.real(), {" 1.5 "}, {"1 .5"});
    expect<std::uint8_t>(t.boolean().modifiedEncodings(), {" true "}, {"true x"});
    expect<OctetString>(t.objectIdentifier(), {" 1.2 "}, {"1. 2"});
    // White space may stand between any two digits, even within an octet: " 0a 0 b " is the two
    // octets 0a 0b. "0a 0" has three digits and is refused. With modified encodings, in the next
    // case, it may only surround them.
    expect<OctetString>(t.octetString(), {" 0a 0 b "}, {"0a 0"});
    expect<OctetString>(t.octetString().modifiedEncodings(), {" 0a "}, {"0a 0b"});
    expect<OctetString>(t.octetString().base64(), {" QU JD ", "QUI= "}, {"QUJ D=", "QUI= x"});
    expect<Counted<std::uint8_t>>(t.bitString().size(1, 4), {" 01 01 "}, {"01 010", "01 2"});
    // The bits are given either by names or by digits, and the two can't be mixed: "a 1" is
    // neither.
    expect<Counted<std::uint8_t>>(t.bitString().names({{"a", 0}, {"b", 1}}).text(), {" a b ", "01"}, {"a c", "a 1"});
    // Without collapsing, each space counts towards the size: "a  b" has four characters.
    // Collapsed, as in the next case, it has three, and "  abc  " loses four of its seven.
    expect<Text>(t.utf8String().size(0, 3), {"a b", " a "}, {"a  b"});
    expect<Text>(t.utf8String().size(0, 3).whitespaceCollapse(), {"a  b", "  abc  "}, {"a bc"});
    expect<VyrTimeStruct>(t.utcTime(), {" 2402291030Z "}, {"2402291030 Z"});
    // A reference to a space parts items like a space itself. One item that is no number makes the
    // whole text a string, even if the items before it are good.
    expect<Counted<int>>(t.sequenceOf(number).list(), {"1 2 3", " 1 ", "1&#32;2"}, {"x", "1 x", "1 2&lt;"});
}

// The first alternative must not be passed over for what it can be without elements.
TEST_F(ExerDecodeUnions, TakeElementsWithoutElements)
{
    using Attributed = Pair<int, Text>;
    const Type number = t.integer(), utf8 = t.utf8String();
    // The parameter decides what the element holds besides the attribute: an untagged string is
    // its text, a tagged one needs a <b>.
    const auto attributed = [&](const Type& b) {
        return t.sequence<Attributed>("A", {t.field("a", number.attribute(), &Attributed::a), t.field("b", b, &Attributed::b)});
    };
    struct Optional
    {
        std::uint8_t present;
        int number;
        Counted<int> list;
    };
    // With the number absent and the list empty, nothing of this value appears in the document, so
    // an element without content is a complete value of it.
    const Type optional = t.sequence<Optional>("O", {t.field("a", number, &Optional::number).optional(0x80),
                                                     t.field("l", t.sequenceOf(number).untagged(), &Optional::list)});
    const Type list = t.sequenceOf(number).as<Counted<int>>();
    const auto check = [&]<class T>(T, const Type& type, const std::vector<std::string>& first,
                                    const std::vector<std::string>& second) {
        // The qualification is needed because the variable hides the function of the same name
        // from its own initializer.
        const Type either = documents::either<T, Text>(t, type.xmlName("n"), utf8.xmlName("n"));
        for (const auto* const elements : {&first, &second})
            for (const std::string& element : *elements) {
                const auto value = decode<Either<T, Text>>(either, "<E>" + element + "</E>");
                ASSERT_TRUE(value) << element << world->message();
                EXPECT_EQ(value->choice, elements == &first ? 1 : 2) << element;
            }
    };
    // The attribute is mandatory and tells the two apart: with it the element fits the first
    // alternative even when empty, without it the string takes over.
    check(Attributed{}, attributed(utf8.untagged()), {"<n a='5'>x</n>", "<n a='5'/>"}, {"<n>x</n>"});
    check(Attributed{}, attributed(utf8), {"<n a='5'><b/></n>"}, {"<n/>", "<n>x</n>"});
    check(Optional{}, optional, {"<n/>", "<n> </n>"}, {"<n>x</n>"});
    // The items of this list are elements, so the bare 5 is no item and the whole content goes to
    // the string.
    check(Counted<int>{}, list, {"<n/>", "<n> </n>"}, {"<n>5</n>"});
}

// No element tells the alternatives of a union in a union apart either.
TEST_F(ExerDecodeUnions, TakeUnions)
{
    using Inner = Either<int, std::uint8_t>;
    const Type inner = either<int, std::uint8_t>(t, t.integer(), t.boolean().text()).useUnion();
    expect<Inner>(inner, {"5", "true"}, {"x", "5x", "5&lt;"});
    // Here the tested value is itself a union within a union, so "5.5" counts as a value although
    // the inner union refuses it: the double takes it.
    expect<Either<Inner, double>>(either<Inner, double>(t, inner, t.real()).useUnion(), {"5", "true", "5.5"}, {"x", "5.x"});

    // A limit on nesting has to allow for alternatives that don't fit, also for those that need no attempt.
    const Type outer = either<Inner, Text>(t, inner, t.utf8String()).useUnion().named("Outer");
    for (const std::string text : {"5", "x", "&#120;"}) {
        const int pdu = t.requirePdu(outer.as<Either<Inner, Text>>());
        // The setting has to be made before decoding, so this can't use decode(), which creates
        // its own World.
        World nesting{t, linkOf(rulesNamed("E-XER"), t)};
        vyrSetCheckForMaxNesting(&nesting, 1);
        const std::string document = "<Outer>" + text + "</Outer>";
        const auto value = nesting.decode<Either<Inner, Text>>(VYR_EXER, Octets{document.data(), document.size()}, pdu);
        ASSERT_TRUE(value) << nesting.message();
        // The depth is the same whether the inner union takes the text, as with 5, or the string
        // does, as with x.
        EXPECT_EQ(vyrGetMaxNesting(&nesting), 2) << text;
    }
}

// All texts of up to three characters, and the samples with one character more, less or another.
std::vector<std::string> textsLike(const std::vector<std::string>& samples, const std::string& characters)
{
    std::vector<std::string> texts = {""};
    // The vector grows while it is walked, which an index survives and an iterator might not.
    // Lengths don't decrease along it, so the first text of three characters ends the loop. Six
    // characters give 1 + 6 + 36 + 216 = 259 texts.
    for (std::size_t i = 0; i < texts.size() && texts[i].size() < 3; ++i)
        for (const char one : characters) texts.push_back(texts[i] + one);
    for (const std::string& sample : samples) {
        texts.push_back(sample);
        // The position behind the last character counts too, for insertions at the end. There,
        // behind is empty and substr(1) would throw, hence the two conditions below.
        for (std::size_t at = 0; at <= sample.size(); ++at) {
            const std::string before = sample.substr(0, at), behind = sample.substr(at);
            if (!behind.empty()) texts.push_back(before + behind.substr(1));
            for (const char one : characters) {
                texts.push_back(before + one + behind);
                if (!behind.empty()) texts.push_back(before + one + behind.substr(1));
            }
        }
    }
    return texts;
}

// A look at the text tells which alternatives need no attempt, so it has to know all that their own readers accept.
TEST_F(ExerDecodeUnions, TakeWhatTheTypeTakesAlone)
{
    // The first argument is there for its type alone, which gives T. None of the characters passed
    // below is < or &, so a text can stand in a document unescaped, and each set has a space in
    // it.
    const auto compare = [this]<class T>(T, const char* what, const Type& type, const std::vector<std::string>& samples,
                                         const std::string& characters) {
        const Type utf8 = t.utf8String();
        const int alone = t.requirePdu(type.as<T>().named("V"));
        const int first = t.requirePdu(either<T, Text>(t, type, utf8).useUnion().named("U").template as<Either<T, Text>>());
        const Type element = either<T, Text>(t, type.xmlName("n"), utf8.xmlName("n"));
        const int named = t.requirePdu(element.named("E").template as<Either<T, Text>>());
        World any{t, linkOf(rulesNamed("E-XER"), t), vyrLinkConstraint};
        const auto read = [&]<class Value>(Value, int pdu, const std::string& document) {
            return any.decode<Value>(VYR_EXER, Octets{document.data(), document.size()}, pdu);
        };
        int taken = 0;
        for (const std::string& text : textsLike(samples, characters)) {
            const auto value = read(T{}, alone, "<V>" + text + "</V>");
            // Decoding alone doesn't settle whether the text is a value, since the result may
            // still violate a constraint, so that is checked separately. This is the measure for
            // both unions.
            const bool isValue = value && vyrCheckConstraints(&any, alone, &*value) == 0;
            taken += isValue;
            const auto content = read(Either<T, Text>{}, first, "<U>" + text + "</U>");
            const auto child = read(Either<T, Text>{}, named, "<E><n>" + text + "</n></E>");
            // The string takes any of these texts, so a failure to decode is an error even where T
            // refuses.
            ASSERT_TRUE(content && child) << what << " '" << text << "': " << any.message();
            EXPECT_EQ(content->choice, isValue ? 1 : 2) << what << ", a union of '" << text << "'";
            EXPECT_EQ(child->choice, isValue ? 1 : 2) << what << ", elements called alike with '" << text << "'";
        }
        // If T refused everything, the comparisons above would hold without testing what it
        // accepts. The samples themselves have to be among the texts taken.
        EXPECT_GE(taken, static_cast<int>(samples.size())) << what;
    };
    const std::string digits = "019+- ";
    const Type number = t.integer(), octets = t.octetString(), bits = t.bitString(), ia5 = t.ia5String(), utf8 = t.utf8String();
    // The characters are chosen to cross the limits: 127 with its last digit replaced by 8 is 128.
    compare(std::int8_t{}, "INTEGER", number, {"127", "-128"}, "01278+- ");
    compare(std::int8_t{}, "INTEGER modified", number.modifiedEncodings(), {"+127", "-0128"}, "01278+- ");
    compare(std::int64_t{}, "INTEGER in 8 octets", number, {"9223372036854775807", "-9223372036854775808"}, digits);
    compare(std::uint64_t{}, "INTEGER without sign", number.range(0, {}), {"18446744073709551615"}, digits);
    compare(OctetString{}, "INTEGER of any length", number, {"-18446744073709551616"}, digits);
    compare(OctetString{}, "magnitude", number.magnitude(), {"18446744073709551616"}, digits);
    compare(int{}, "INTEGER with names", number.names({{"one", 1}}).text(), {"one", "15"}, "one15+- ");
    compare(double{}, "REAL", t.real(), {"1.5E3", "-0.5"}, "015.E+-INF ");
    compare(double{}, "REAL modified", t.real().modifiedEncodings(), {"INF", "-INF", "NaN", "+1.5E-3"}, "015.E+-INFa ");
    compare(static_cast<char*>(nullptr), "decimal REAL", t.real().decimal(), {"1.5", "-0.25"}, "015.E+- ");
    compare(std::uint8_t{}, "BOOLEAN", t.boolean().text(), {"true", "false", "1"}, "truefals01 ");
    const Type named = t.enumerated({{"one", 1}, {"five", 5}});
    compare(int{}, "ENUMERATED", named.text(), {"one", "five"}, "onefiv1 ");
    compare(int{}, "ENUMERATED by number", named.useNumber(), {"1", "5"}, "015+- ");
    compare(int{}, "ENUMERATED by number modified", named.useNumber().modifiedEncodings(), {"+1", "05"}, "015+- ");
    compare(OctetString{}, "OBJECT IDENTIFIER", t.objectIdentifier(),
            {"1.2.3", "iso.standard.8", "2.999", "iso(1).2", "1.2.a(3)"}, "0123.()a- ");
    compare(OctetString{}, "RELATIVE-OID", t.relativeOid(), {"5.6", "x(9)"}, "059.()x- ");
    // Replacing the last digit by 6 turns 65535 into 65536, the first arc that needs more than 16
    // bits.
    compare(Varying<std::uint16_t, 4, std::uint16_t>{}, "arcs in 2 octets", t.objectIdentifier(), {"1.2.65535"}, "0126. ");
    compare(OctetString{}, "OCTET STRING", octets, {"0aFf", "0a 0b"}, "09aFg ");
    compare(OctetString{}, "OCTET STRING with a size", octets.size(1, 2), {"0a", "0aFF"}, "09aFg ");
    compare(OctetString{}, "OCTET STRING modified", octets.modifiedEncodings(), {"0aFF", " 0a "}, "09aFg ");
    compare(OctetString{}, "BASE64", octets.base64(), {"QQ==", "QUI=", "QUJD", "QU/+", "QUJDQQ=="}, "QA=+/-! ");
    compare(Counted<std::uint8_t>{}, "BIT STRING", bits.size(1, 4), {"1", "0101"}, "012 ");
    compare(Counted<std::uint8_t>{}, "BIT STRING with names", bits.names({{"a", 0}, {"b", 1}}).text(), {"a b", "01"}, "abc01 ");
    compare(Text{}, "IA5String with an alphabet", ia5.from("ab"), {"abba"}, "abc ");
    compare(Varying<char, 3>{}, "IA5String in an array", ia5.size(0, 3), {"abc"}, "ab ");
    compare(Text{}, "UTF8String with a size", utf8.size(1, 3), {"a b"}, "ab ");
    compare(Text{}, "collapsed white space", utf8.size(1, 3).whitespaceCollapse(), {" a  b "}, "ab ");
    compare(Text{}, "NumericString", t.numericString(), {"0 1"}, "01a ");
    compare(static_cast<char*>(nullptr), "OID-IRI", t.string(35), {"/ISO/Member-Body/840", "/ISO/a"}, "/1a- ");
    // Replacing the 4 by 1 gives 29 February 2021, a day that doesn't exist. Whatever the type's
    // own reader makes of such a date, the union has to agree.
    compare(VyrTimeStruct{}, "UTCTime", t.utcTime(), {"2402291030Z", "240229103059Z", "2402291030+0100"}, "01269Z+- ");
    compare(static_cast<char*>(nullptr), "UTCTime as text", t.utcTime(), {"2402291030Z", "2402291030-0100"}, "01269Z+- ");
    const std::vector<std::string> times = {"2024022910", "20240229103000.5Z", "202402291030+01"};
    compare(VyrTimeStruct{}, "GeneralizedTime", t.generalizedTime(), times, "01269Z+-., ");
    compare(static_cast<char*>(nullptr), "GeneralizedTime as text", t.generalizedTime(), times, "01269Z+-., ");
    compare(Counted<int>{}, "LIST", t.sequenceOf(number).list(), {"1 2 3"}, "015+- ");
}

// Eleven alternatives share these six members, so choice, not the member, tells which of them was
// taken: a, b and c all use number.
struct Word
{
    std::uint16_t choice;
    union
    {
        int number;
        double real;
        std::uint8_t flag;
        VyrTimeStruct time;
        OctetString octets;
        Text text;
    };
};

// The allowance for failed attempts grows by 100 with each octet of the document, so what takes less is accepted at any length.
// An exception for each of the alternatives would take ten times that.
TEST_F(ExerDecodeUnions, MayFailOftenInLongLists)
{
    using List = Counted<Word>;
    using Outer = Pair<List, int>;
    const Type number = t.integer(), string = t.ia5String();
    // No alternative before k takes x, so that word costs ten refusals. The order matters for 4,
    // which the REAL in d takes before the NumericString in i could.
    const Type word = t.choice<Word>(
        "Word", {t.field("a", number.range(0, 1), &Word::number), t.field("b", number.range(2, 3), &Word::number),
                 t.field("c", t.enumerated({{"one", 1}}).text(), &Word::number), t.field("d", t.real(), &Word::real),
                 t.field("e", t.boolean().text(), &Word::flag), t.field("f", t.generalizedTime(), &Word::time),
                 t.field("g", string.from("a"), &Word::text), t.field("h", string.from("b"), &Word::text),
                 t.field("i", t.numericString(), &Word::text), t.field("j", t.objectIdentifier(), &Word::octets),
                 t.field("k", t.utf8String(), &Word::text)});
    const Type list = t.sequenceOf(word.useUnion()).list().as<List>();
    const Type first = pair<List, int>(t, list, number).xmlName("o");
    const Type second = pair<List, Text>(t, list, t.utf8String()).xmlName("o");
    // Both elements are called o and begin with the same list. That x in <b> is no number shows
    // only after the whole list has been read, so the long list is read for the first alternative
    // and again for the second.
    const Type ambiguous = either<Outer, Pair<List, Text>>(t, first, second);
    for (const std::string text : {"x ", "4 ", "- ", "5x ", "5&lt; ", "5<!---->x ", "3.1.5 "}) {
        std::string document = "<E><o><a>";
        while (document.size() < 20'000) document += text;
        document += "</a><b>x</b></o></E>";
        const auto value = decode<Either<Outer, Pair<List, Text>>>(ambiguous, document);
        ASSERT_TRUE(value) << world->message();
        EXPECT_EQ(value->choice, 2);
        // 4 is neither in 0..1 nor in 2..3 nor an enumerator, which leaves d, the fourth. The
        // other words fall through to k, the eleventh; 3.1.5 does so because no object identifier
        // begins with 3.
        EXPECT_EQ(value->y.a.elements[0].choice, text == "4 " ? 4 : 11) << text;
        EXPECT_LT(world->block->budgets.xmlCharged, 100 * document.size()) << text;
    }
}

} // namespace
} // namespace vyr::test
