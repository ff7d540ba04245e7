#include "values/real/decimal.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>
#include <string>

namespace vyr::test {
namespace {

// Sizes the buffer by lengthOf plus one place for the terminator, so both directions are checked:
// too small a length cuts the text, too large a one leaves out.size() short of it. pop_back then
// drops the terminator's place before the comparison.
std::string textOf(const Decimal& number, DecimalForm form)
{
    std::string text(lengthOf(number, form) + 1, '?');
    TextOut out{text};
    write(out, number, form);
    EXPECT_FALSE(out.cut());
    EXPECT_EQ(out.size(), text.size() - 1) << "lengthOf is exact";
    text.pop_back();
    return text;
}

TEST(DecimalText, readsAndWritesEveryForm)
{
    struct Case
    {
        const char* text;
        // One digit other than zero, a point and at least one decimal, so 7 becomes 7.0E0. A zero
        // has no exponent but keeps its sign.
        const char* exponentForm;
        const char* positional;
    };
    // Leading and trailing zeros vanish and the exponent is adjusted: 12345678901234567890E-40 has
    // 20 digits, so its first one stands for 10^19, and 19 - 40 gives E-21. A comma serves as the
    // decimal mark, and blanks may stand around the sign and the E.
    for (const Case& c : std::initializer_list<Case>{
             {"0", "0", "0"},
             {"-0.000", "-0", "-0"},
             {"0E5", "0", "0"},
             {"7", "7.0E0", "7"},
             {"+7.", "7.0E0", "7"},
             {"0012.500", "1.25E1", "12.5"},
             {"  - 12,50", "-1.25E1", "-12.5"},
             {".05", "5.0E-2", "0.05"},
             {"0.00125", "1.25E-3", "0.00125"},
             {"1200", "1.2E3", "1200"},
             {"1.2 E 3", "1.2E3", "1200"},
             {"100.00", "1.0E2", "100"},
             {"10203e-2", "1.0203E2", "102.03"},
             {"12.5E-0003 ", "1.25E-2", "0.0125"},
             {"12345678901234567890E-40", "1.234567890123456789E-21", "0.000000000000000000001234567890123456789"},
         }) {
        const DecimalText decimal{c.text};
        EXPECT_EQ(decimal.fault(), Row::noMessage) << c.text;
        EXPECT_EQ(textOf(decimal.number, DecimalForm::exponent), c.exponentForm) << c.text;
        EXPECT_EQ(textOf(decimal.number, DecimalForm::positional), c.positional) << c.text;
    }
}

TEST(DecimalText, tellsWhatIsWrong)
{
    struct Case
    {
        const char* text;
        Row fault;
    };
    // The limit of 32 bits holds for the exponent after the point has moved behind the first
    // digit. So 0.1E-2147483648 fails, being 1E-2147483649. 4294967297 is 2^32 + 1 and would pass
    // as 1 if it wrapped around.
    for (const Case& c : std::initializer_list<Case>{
             {"", Row::badDecimalReal},
             {"   ", Row::badDecimalReal},
             {"-", Row::badDecimalReal},
             {".", Row::badDecimalReal},
             {"1.2.3", Row::badDecimalReal},
             {"0x1A", Row::badDecimalReal},
             {"1E5x", Row::badDecimalReal},
             {"1Ex", Row::badDecimalReal},
             {"NOT_A_NUMBER", Row::badDecimalReal},
             {"E5", Row::mantissaDigitsExpected},
             {"1E", Row::exponentDigitsExpected},
             {"1E+", Row::exponentDigitsExpected},
             {"1E99999999999", Row::exponentTooLong},
             {"1E2147483647", Row::noMessage},
             {"10E2147483647", Row::exponentTooLong}, // 1.0E2147483648
             {"1E-2147483648", Row::noMessage},
             {"0.1E-2147483648", Row::exponentTooLong},
             {"1E4294967297", Row::exponentTooLong},
             {"1E99999999999999999999999999999999999", Row::exponentTooLong},
         })
        EXPECT_EQ(DecimalText{c.text}.fault(), c.fault) << c.text;
}

TEST(DecimalText, knowsTheFormsOfIso6093)
{
    struct Case
    {
        const char* text;
        int form;
    };
    // Stricter than reading: leading blanks are allowed, but a blank before the E or at the end
    // gives 0, although DecimalText reads such texts without a fault. A mark or an exponent raises
    // the form, and the exponent outweighs the mark.
    for (const Case& c : std::initializer_list<Case>{
             {"12", 1},
             {"  -12", 1},
             {"12.", 2},
             {",5", 2},
             {"1E3", 3},
             {"1.5E-3", 3},
             {"", 0},
             {".", 0},
             {"E5", 0},
             {"1E", 0},
             {"1 E3", 0},
             {"12 ", 0},
             {"1x", 0},
         })
        EXPECT_EQ(DecimalText{c.text}.form(), c.form) << c.text;
}

TEST(DecimalText, becomesTheNearestDouble)
{
    using Double = std::numeric_limits<double>;
    // Far more digits than a double can hold, so that neither long runs of zeros nor a large
    // exponent that cancels them may upset the result.
    const std::string manyZeros(5000, '0');
    // Halfway between 1 and the next double, and that with something behind it.
    const std::string halfway = "1.00000000000000011102230246251565404236316680908203125";

    struct Case
    {
        std::string text;
        double number;
    };
    // The exact halfway text goes to the even neighbour, 1, while a single digit behind 5000 more
    // zeros tips it to the next double, so no digit may be ignored. Half of denorm_min is about
    // 2.47E-324, which is why 2.5E-324 rounds up and 2.4E-324 becomes 0. An exponent reported as
    // too long still gives infinity.
    for (const Case& c : std::initializer_list<Case>{
             {"0", 0},
             {"-0.0", -0.0},
             {"12.50", 12.5},
             {"-12,50", -12.5},
             {"0.1", 0.1},
             {"1.5E3", 1500},
             {"123456789012345678901234567890", 123456789012345678901234567890.0},
             {"1.7976931348623157E308", Double::max()},
             {"1.7976931348623159E308", Double::infinity()},
             {"-1E309", -Double::infinity()},
             {"1E4294967297", Double::infinity()},
             {"1" + std::string(400, '0'), Double::infinity()},
             {"2.2250738585072014E-308", Double::min()},
             {"4.9406564584124654E-324", Double::denorm_min()},
             {"2.5E-324", Double::denorm_min()},
             {"2.4E-324", 0},
             {"-1E-620", -0.0},
             {"0." + manyZeros + "1E5001", 1},
             {"1" + manyZeros + "E-5000", 1},
             {halfway, 1},
             {halfway + manyZeros + "1", 1 + Double::epsilon()},
         }) {
        const double number = toDouble(DecimalText{c.text}.number);
        EXPECT_EQ(number, c.number) << c.text.substr(0, 80);
        // -0.0 and 0.0 compare equal, so the sign needs a check of its own.
        EXPECT_EQ(std::signbit(number), std::signbit(c.number)) << c.text.substr(0, 80);
    }
}

TEST(WriteDouble, keepsShortTextsAndLosesNothing)
{
    struct Case
    {
        double number;
        const char* text;
    };
    // Six digits are used where they suffice, as for denorm_min, and more where the number would
    // otherwise change: 0.1 + 0.2 needs 17 of them to stay apart from 0.3.
    for (const Case& c : std::initializer_list<Case>{
             {258, "258"},
             {-0.1, "-0.1"},
             {1e100, "1e+100"},
             {1234567, "1234567"},
             {3.14159265, "3.14159265"},
             {0.1 + 0.2, "0.30000000000000004"},
             {std::numeric_limits<double>::max(), "1.7976931348623157e+308"},
             {-std::numeric_limits<double>::denorm_min(), "-4.94066e-324"},
         }) {
        char room[32];
        TextOut out{room};
        write(out, c.number);
        EXPECT_STREQ(room, c.text);
        EXPECT_EQ(toDouble(DecimalText{room}.number), c.number);
    }
}

TEST(CompareReals, ordersNumbersAndSpecialValues)
{
    // Ascending; equal ones in one row.
    const std::vector<std::vector<std::string>> order = {
        {"MINUS_INFINITY"},
        {"-1E300"},
        {"-12.6"},
        {"-12.5", "-1.25E1", "-0012,500"},
        {"-1"},
        {"-0", "-0.0E7"},
        {"0", "0.00", "+0"},
        {"5E-3", "0.005"},
        {"0.00501"},
        {"1", "1.0", "10E-1"},
        {"9.99"},
        {"10"},
        {"1E300"},
        {"PLUS_INFINITY"},
        {"NOT_A_NUMBER"},
    };
    // Takes all pairs in both directions, and each text with itself. Hence -0 sorts below 0, and
    // NOT_A_NUMBER equals itself and follows PLUS_INFINITY, unlike in comparisons of doubles.
    for (std::size_t i = 0; i < order.size(); ++i)
        for (std::size_t j = 0; j < order.size(); ++j)
            for (const std::string& a : order[i])
                for (const std::string& b : order[j]) {
                    const RealOrder expected = i < j ? RealOrder::less : i > j ? RealOrder::greater : RealOrder::equal;
                    EXPECT_EQ(compareReals(a, b), expected) << a << " and " << b;
                }

    EXPECT_EQ(compareReals("abc", "1"), RealOrder::unknown);
    // The spelling with a hyphen belongs to value notation and is not accepted here, only the one
    // with an underscore.
    EXPECT_EQ(compareReals("1", "PLUS-INFINITY"), RealOrder::unknown);
    EXPECT_EQ(compareReals({}, "1"), RealOrder::unknown);
    EXPECT_EQ(compareReals({}, {}), RealOrder::equal);
}

} // namespace
} // namespace vyr::test
