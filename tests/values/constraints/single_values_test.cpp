/*
 * Judges values against constraints that allow one given value, from integers and strings to
 * structures, lists and open types. Each test makes a type with an equalTo or value constraint,
 * often by including another type that holds its constant in a different C++ form, and compares
 * the Judge's text with what is expected. Simple values are shown in that text; for structures and
 * lists nothing follows the number. EXCEPT is used to tell a kind that is never compared from one
 * that is compared and found equal.
 */
#include "tests/values/constraints/verdict.hpp"

namespace vyr::test {
namespace {

// The octet before the numbers holds presence bits. It counts only for a field tied to a bit with
// present(); other fields are compared whatever it holds.
struct Pair
{
    static constexpr std::uint8_t hasB = 0x80;

    std::uint8_t present;
    Int a;
    Int b;
};

TEST(SingleValue, OfSimpleTypes)
{
    Judge judge;
    TableBuilder& t = judge.types;
    const Type integer = t.integer();
    EXPECT_EQ(judge(integer.constrained(value(1) | value(3)), Int{3}), "ok");
    EXPECT_EQ(judge(integer.constrained(value(1) | value(3)), Int{2}), "82: value = 2");
    // As with ranges, the number follows the holder: 81 for an unsigned one, 82 for Int.
    EXPECT_EQ(judge(integer.constrained(value(1)), std::uint8_t{2}), "81: value = 2");
    EXPECT_EQ(judge(integer.constrained(range(0, 9).except(value(3))), Int{3}), "82: value = 3");
    EXPECT_EQ(judge(t.boolean().constrained(equalTo(std::uint8_t{1})), std::uint8_t{1}), "ok");
    EXPECT_EQ(judge(t.boolean().constrained(equalTo(std::uint8_t{1})), std::uint8_t{0}), "82: value = 0");
    // Booleans are compared as truth values, not as octets, so 0xFF equals 1.
    EXPECT_EQ(judge(t.boolean().constrained(equalTo(std::uint8_t{1})), std::uint8_t{0xFF}), "ok");
    EXPECT_EQ(judge(t.real().constrained(equalTo(0.5)), 0.5), "ok");
    EXPECT_EQ(judge(t.real().constrained(equalTo(0.5)), 0.25), "80: value = 0.250000");
}

TEST(SingleValue, OfStrings)
{
    Judge judge;
    TableBuilder& t = judge.types;
    char yes[] = "yes";
    char no[] = "no, and the rest of it is longer";
    const Counted<char> constant{3, yes};
    const Type answer = t.ia5String().constrained(equalTo(constant));
    EXPECT_EQ(judge(answer, constant), "ok");
    // A text of 32 characters is shown by its first 20 and three dots.
    EXPECT_EQ(judge(answer, Counted<char>{32, no}), "79: value = 'no, and the rest of ...'");

    std::uint16_t wide[] = {'y', 'e', 's'};
    const Type wideAnswer = t.bmpString().as<Counted<std::uint16_t>>().constrained(equalTo(Counted<std::uint16_t>{3, wide}));
    // The constant has 16-bit characters and the value 8-bit ones, so they are compared character
    // by character, not as memory.
    EXPECT_EQ(judge(t.ia5String().constrained(included(wideAnswer)), constant), "ok");
    EXPECT_EQ(judge(t.ia5String().constrained(included(wideAnswer)), Counted<char>{2, no}), "79: value = 'no'");
}

TEST(SingleValue, OfAnotherTypeIsReadAsThatTypeHoldsIt)
{
    Judge judge;
    const Type integer = judge.types.integer();
    const Type octet = integer.as<std::uint8_t>().constrained(value(200));
    EXPECT_EQ(judge(integer.constrained(included(octet)), Int{200}), "ok");
    // The octet C8 is 200 unsigned and -56 signed; the constant must be read as its own type holds
    // it, or -56 would match.
    EXPECT_EQ(judge(integer.constrained(included(octet)), Int{-56}), "82: value = -56");
}

TEST(SingleValue, OfComponents)
{
    Judge judge;
    TableBuilder& t = judge.types;
    const Type plain =
        t.sequence<Pair>("Pair", {t.field("a", t.integer(), &Pair::a),
                                  t.field("b", t.integer().implicitTag(0), &Pair::b).defaultsTo(7).present(Pair::hasB)});
    const Type pair = plain.constrained(equalTo(Pair{Pair::hasB, 1, 7}));
    EXPECT_EQ(judge(pair, Pair{Pair::hasB, 1, 7}), "ok");
    EXPECT_EQ(judge(pair, Pair{0, 1, 99}), "ok"); // 99 is not there, the DEFAULT value is
    EXPECT_EQ(judge(pair, Pair{Pair::hasB, 1, 8}), "78: ");
    // Here b equals the default 7, so only a makes the difference.
    EXPECT_EQ(judge(pair, Pair{0, 2, 7}), "78: ");
}

TEST(SingleValue, OfEmbeddedPdvsAndCharacterStrings)
{
    Judge judge;
    TableBuilder& t = judge.types;
    // The same Pair serves both kinds. No presence bit is tied to b, so it is compared although
    // present is 0, and 8 against 7 fails.
    for (const Type& plain : {t.embeddedPdv<Pair>("Pdv"), t.characterString<Pair>("String")}) {
        plain.fields({t.field("a", t.integer(), &Pair::a), t.field("b", t.integer().implicitTag(0), &Pair::b)});
        const Type pair = plain.constrained(equalTo(Pair{0, 1, 7}));
        EXPECT_EQ(judge(pair, Pair{0, 1, 7}), "ok");
        EXPECT_EQ(judge(pair, Pair{0, 1, 8}), "78: ");
    }
}

TEST(SingleValue, OfAlternativesLinkedListsAndOpenTypes)
{
    // The number in choice counts the alternatives from 1 in the order of the field list: 1 is
    // numbers, 2 is open.
    struct Choice
    {
        std::uint16_t choice;
        union
        {
            Node<Int>* numbers;
            VyrOpenTypeValue open;
        };
    };
    Judge judge;
    TableBuilder& t = judge.types;
    // The number given here goes into each open value and tells which type its decoded pointer
    // leads to.
    const int pdu = t.requirePdu(t.integer().as<Int>());
    const Type plain = t.choice<Choice>("Choice", {t.field("numbers", t.sequenceOf(t.integer()), &Choice::numbers),
                                                   t.field("open", t.openType().explicitTag(0), &Choice::open)});
    // Each tail is declared before the node that points to it. The lists are 1 2, 1 and 1 1, so
    // one differs from the constant in its last element and one ends early.
    Node<Int> two{nullptr, 2}, oneTwo{&two, 1}, one{nullptr, 1}, oneOne{&one, 1};
    const auto numbers = [](Node<Int>* first) { return Choice{.choice = 1, .numbers = first}; };
    const auto open = [pdu](Int* number) { return Choice{.choice = 2, .open = {.pduNumber = pdu, .decoded = number}}; };

    const Type list = plain.constrained(equalTo(numbers(&oneTwo)));
    EXPECT_EQ(judge(list, numbers(&oneTwo)), "ok");
    EXPECT_EQ(judge(list, numbers(&oneOne)), "78: ");
    EXPECT_EQ(judge(list, numbers(&one)), "78: ");
    EXPECT_EQ(judge(list, open(&one.element), AUTOMATIC_ENCDEC), "78: ");

    const Type holdsOne = plain.constrained(equalTo(open(&one.element)));
    // Both pointers lead to a 1, but in different nodes: open values are compared by their
    // contents, not by address.
    EXPECT_EQ(judge(holdsOne, open(&oneTwo.element), AUTOMATIC_ENCDEC), "ok");
    EXPECT_EQ(judge(holdsOne, open(&two.element), AUTOMATIC_ENCDEC), "78: ");
}

TEST(SingleValue, OfARealThatIsHeldAsText)
{
    Judge judge;
    const Type hundred = judge.types.real().as<double>().constrained(equalTo(100.0));
    // The constant is a double and the value is text, so they are compared as numbers: 1.0E2 is
    // 100 and matches, 1.1E2 is 110.
    const Type text = judge.types.real().constrained(included(hundred));
    EXPECT_EQ(judge(text, static_cast<const char*>("1.0E2")), "ok");
    EXPECT_EQ(judge(text, static_cast<const char*>("1.1E2")), "80: value = '1.1E2'");
}

TEST(SingleValue, OfAKindThatIsNeverComparedExcludesNothing)
{
    Judge judge;
    TableBuilder& t = judge.types;
    // The constraint allows one value and takes the same value away. Where the kind is compared,
    // nothing is left and the value fails; where it is not, the exclusion must take nothing away
    // and the value passes.
    const auto eitherWay = [](const auto& value) { return equalTo(value).except(equalTo(value)); };
    const VyrTimeStruct noon{.year = 2024, .month = 2, .day = 29, .hour = 12, .utc = 1};
    EXPECT_EQ(judge(t.generalizedTime().constrained(eitherWay(noon)), noon), "ok");

    MixedReal half{.selector = 0, .number = 0.5};
    const Type reals = t.sequenceOf(t.real());
    EXPECT_EQ(judge(reals.constrained(withComponent(eitherWay(half))), Counted<MixedReal>{1, &half}), "ok");
    EXPECT_EQ(judge(reals.constrained(eitherWay(Counted<MixedReal>{1, &half})), Counted<MixedReal>{1, &half}), "ok");
    EXPECT_NE(judge(t.null().constrained(eitherWay(char{})), char{}), "ok") << "there is but one NULL";
}

TEST(SingleValue, OfElements)
{
    Judge judge;
    TableBuilder& t = judge.types;
    Int numbers[] = {1, 2, 3};
    Int others[] = {1, 2, 4};
    const Counted<Int> three{3, numbers};
    const Type list = t.sequenceOf(t.integer()).constrained(equalTo(three));
    EXPECT_EQ(judge(list, three), "ok");
    // The first two elements agree, so only the count tells these lists apart.
    EXPECT_EQ(judge(list, Counted<Int>{2, numbers}), "78: ");
    EXPECT_EQ(judge(list, Counted<Int>{3, others}), "78: ");

    // Sets are not compared, also not behind EXCEPT.
    const Type set = t.setOf(t.integer()).constrained(sizeIs(range(0, 9)).except(equalTo(three)));
    EXPECT_EQ(judge(set, three), "ok");
}

TEST(SingleValue, OfBitsInAnIntegerAgainstBitsInOctets)
{
    Judge judge;
    TableBuilder& t = judge.types;
    // The first bit is the highest one of the integer, so 0x1234 equals the octets 12 34. The
    // reversed octets must fail, even where the integer lies in memory as 34 12.
    const Type inInteger = t.bitString().size(16).as<std::uint16_t>().constrained(equalTo(std::uint16_t{0x1234}));
    const Type inOctets = t.bitString().constrained(included(inInteger));
    EXPECT_EQ(judge(inOctets, Varying<std::uint8_t, 2>{16, {0x12, 0x34}}), "ok");
    EXPECT_NE(judge(inOctets, Varying<std::uint8_t, 2>{16, {0x34, 0x12}}), "ok");
}

TEST(SingleValue, ShowsArcsOfAnyWidth)
{
    Judge judge;
    using Encoded = Counted<std::uint8_t, std::uint16_t>;
    // One octet 2A is the identifier 1.2. The values shown below differ from it, since only a
    // refused value is quoted in the verdict.
    std::uint8_t allowed[] = {0x2A};
    const Type type = judge.types.objectIdentifier().constrained(equalTo(Encoded{1, allowed}));
    // Cuts out what stands between the first and the last quote. Without quotes, as in "ok", npos
    // + 1 wraps to 0 and the whole text comes back.
    const auto shown = [&](Octets contents) {
        const std::string said = judge(type, Encoded{static_cast<std::uint16_t>(contents.size()), contents.data()});
        return said.substr(said.find('\'') + 1, said.rfind('\'') - said.find('\'') - 1);
    };
    // X.667's example of a UUID.
    EXPECT_EQ(shown(hex("69 83 F0 9D A7 EB CF DE E0 C7 A1 A7 B2 C0 94 8C C8 F9 D7 76")),
              "2.25.329800735698586629295641978511506172918");
    // The octets 88 37 give 8 * 128 + 55 = 1079, and less 80 the second arc is 999.
    EXPECT_EQ(shown(hex("88 37 00 03")), "2.999.0.3");
    EXPECT_EQ(shown(hex("28 81 00")), "1.0.128");
    // Thirty-one octets of seven bits make an arc of 217 bits, which is shown as a question mark.
    EXPECT_EQ(shown(hex("27") + Octets(30, 0xFF) + hex("01")), "0.39.?");
}

} // namespace
} // namespace vyr::test
