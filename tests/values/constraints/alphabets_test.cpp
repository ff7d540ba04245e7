/*
 * Checks which strings a permitted alphabet refuses and which character the verdict blames. A
 * Judge holds the table in which a test builds its type, text() wraps a literal as a counted
 * string, and the judge answers "ok" or an error code with its message. The alphabets come from
 * the string type itself or from FROM constraints, alone or combined by union and EXCEPT.
 */
#include "tests/values/constraints/verdict.hpp"

namespace vyr::test {
namespace {

template <class T, std::size_t size>
Counted<T> text(const T (&characters)[size])
{
    // The terminating null of the literal is not counted: "AB" is an array of 3 and a text of 2.
    return {size - 1, const_cast<T*>(characters)};
}

TEST(PermittedAlphabet, OfTheTypeItself)
{
    Judge judge;
    TableBuilder& t = judge.types;
    EXPECT_EQ(judge(t.numericString(), text("12 34")), "ok");
    EXPECT_EQ(judge(t.numericString(), text("12-34")), "72: bad character: '-'");
    EXPECT_EQ(judge(t.printableString(), text("a@b")), "72: bad character: '@'");
    EXPECT_EQ(judge(t.ia5String(), text("\xC3")), "72: bad character: {0,0,0,195}");
    EXPECT_EQ(judge(t.visibleString(), text("a\tb")), "72: bad character: {0,0,0,9}");
}

TEST(PermittedAlphabet, OfAConstraint)
{
    Judge judge;
    TableBuilder& t = judge.types;
    EXPECT_EQ(judge(t.printableString().from("ABC"), text("AB")), "ok");
    EXPECT_EQ(judge(t.printableString().from("ABC"), text("AB!")), "72: bad character: '!'");
    EXPECT_EQ(judge(t.utf8String().from("ABC"), text("A\xC3")), "72: bad character: '?'");
    // The union is one of sets of strings, not of letters: "AC" mixes both alphabets and so
    // belongs to neither.
    EXPECT_EQ(judge(t.visibleString().constrained(from("AB") | from("CD")), text("AC")),
              "72: bad character: 'A'"); // the last word
    // Likewise a string of this difference needs at least one C. "AB" lies in both sets, and so
    // does the empty string below, which has no character to blame.
    EXPECT_EQ(judge(t.visibleString().constrained(from("ABC").except(from("AB"))), text("AB")), "72: bad character: 'B'");
    EXPECT_EQ(judge(t.visibleString().constrained(from("ABC").except(from("AB"))), text("")), "78: ");

    const Type greek = t.bmpString().constrained(from(U"\u03B1\u03B2\u03B3"));
    EXPECT_EQ(judge(greek, text(u"\u03B2\u03B1")), "ok");
    // U+02B1 ends in the octet B1 (177) just as alpha, U+03B1, does, so comparing low octets alone
    // would let it pass.
    EXPECT_EQ(judge(greek, text(u"\u02B1")), "72: bad character: {0,0,2,177}"); // 256 below
    EXPECT_EQ(judge(greek, text(u"\u04B1")), "72: bad character: {0,0,4,177}"); // 256 above

    const Type anyRow = t.bmpString().constrained(from(U"ab\u03B1\u2603"));
    EXPECT_EQ(judge(anyRow, text(u"a\u2603")), "ok");
    EXPECT_EQ(judge(anyRow, text(u"a\u2604")), "72: bad character: {0,0,38,4}");
}

// C1 81 is no "A" to an application that looks at the octets.
TEST(PermittedAlphabet, HasNoOverlongForms)
{
    Judge judge;
    TableBuilder& t = judge.types;
    EXPECT_EQ(judge(t.utf8String().from("ABC"), text("B\xC1\x81")), "72: bad character: '?'");
    EXPECT_EQ(judge(t.utf8String().from("ABC"), text("\xE0\x81\x81")), "72: bad character: '?'");
    // C1 81 would decode to 1 * 64 + 1 = 65, an "A". Failing FROM("A") behind EXCEPT would
    // normally make a value valid, but malformed octets are refused here as well.
    const Type notOnlyA = t.utf8String().constrained(sizeIs(range(0, 9)).except(from("A")));
    EXPECT_EQ(judge(notOnlyA, text("\xC1\x81")), "72: bad character: '?'");
}

} // namespace
} // namespace vyr::test
