/*
 * Checks how REAL values are shown to people: printed in value notation, shortened to a limited
 * length, or returned as an allocated display text. The helpers let a RealWorld derive the type
 * entry and the address from a C++ variable, so the same checks serve double, float, char* and
 * MixedReal. Further tests cover the bit patterns that stand for special values and the functions
 * that linking a REAL codec puts into the shared pointerTbl and the world's block.
 */
#include "values/real/display.hpp"

#include <gtest/gtest.h>

#include <cstdio>
#include <limits>
#include <string>

#include "tests/values/real/real_world.hpp"
#include "vyr/link.h"
#include "vyr/memory.h"
#include "vyr/real.h"

namespace vyr::test {
namespace {

using Double = std::numeric_limits<double>;
using Float = std::numeric_limits<float>;

// T selects the REAL type that is printed, so 0.0F and 0.0 take different type entries. Nonzero
// braces put the decimal texts in "{ " and " }".
template <class T>
std::string printed(RealWorld& world, const T& real, int braces = 0)
{
    char text[84];
    vyr_print_real_buffered(&world, text, &world.typeOf(real), world.valueOf(real).at, braces);
    return text;
}

TEST(PrintReal, showsNumbersInValueNotation)
{
    RealWorld world;
    // The mantissa is made odd by moving factors of two into the exponent: 1.5 is 3 * 2^-1 and -6
    // is -3 * 2^1.
    EXPECT_EQ(printed(world, 1.5), "{ mantissa 3, base 2, exponent -1 }");
    EXPECT_EQ(printed(world, -6.0), "{ mantissa -3, base 2, exponent 1 }");
    EXPECT_EQ(printed(world, 1e300), "{ mantissa 50104209, base 2, exponent 971 }");
    EXPECT_EQ(printed(world, Double::denorm_min()), "{ mantissa 1, base 2, exponent -1074 }");
    EXPECT_EQ(printed(world, 2147483647.0), "{ mantissa 2147483647, base 2, exponent 0 }");
    // A mantissa that does not fit is cut, not rounded: 1073741823 * 2^1 is 2147483646, whereas
    // rounding would have given 2^31.
    EXPECT_EQ(printed(world, 2147483647.5), "{ mantissa 1073741823, base 2, exponent 1 }");
    EXPECT_EQ(printed(world, 0.0F), "0");
    EXPECT_EQ(printed(world, -0.0), "-0");
    // The greatest finite number of a type stands for infinity, for float as well as for double.
    EXPECT_EQ(printed(world, Double::max()), "PLUS-INFINITY");
    EXPECT_EQ(printed(world, -Float::max()), "MINUS-INFINITY");
    EXPECT_EQ(printed(world, mixed(Double::quiet_NaN())), "NOT-A-NUMBER");

    // Selector 0 means the number and 1 the text, so 2 chooses neither.
    MixedReal third{};
    third.selector = 2;
    EXPECT_EQ(printed(world, third), "");
}

TEST(PrintReal, showsDecimalTextsWithAnInteger)
{
    const std::string ninety(90, '7');
    struct Case
    {
        std::string text;
        std::string shown;
    };
    // The point is removed by lowering the exponent: 12,50E+3 loses its last zero, becomes 125 and
    // gets 3 - 1 = 2. Zeros of a whole number stay, as in 100E0, and so does the single zero
    // before a point, as in 05E-1. Up to 52 digits are shown whole; longer ones become 49 and
    // three dots, but the exponent still counts the digits cut off, hence E-90.
    for (const Case& c : std::initializer_list<Case>{
             {"1.5", "15E-1"},
             {"0.5", "05E-1"},
             {"100", "100E0"},
             {"1.50E2", "15E1"},
             {"-007", "-7E0"},
             {"PLUS_INFINITY", "PLUS-INFINITY"},
             {"-0", "-0"},
             {"12,5", "125E-1"},
             {" + 1.5 ", "15E-1"},
             {"-0012,50E+3 ", "-125E2"},
             {"1.5 E -3", "15E-4"},
             {"1E+12345678", "1E123..."},
             {std::string(52, '7'), std::string(52, '7') + "E0"},
             {ninety, std::string(49, '7') + "...E0"},
             {"1." + ninety, "1" + std::string(48, '7') + "...E-90"},
         }) {
        RealWorld world;
        const char* const text = c.text.c_str();
        EXPECT_EQ(printed(world, text), c.shown);
        EXPECT_EQ(printed(world, text, 1), "{ " + c.shown + " }");
        EXPECT_EQ(printed(world, mixed(text)), c.shown);
    }
    RealWorld world;
    EXPECT_EQ(printed(world, mixed(nullptr)), "NULL");
}

TEST(ShortenDecimal, neverCutsTheExponent)
{
    // The room is larger than shortDecimal on purpose, so the limit must come from shortenDecimal
    // and not from a full buffer.
    const auto shorten = [](const std::string& text) {
        char room[200];
        TextOut out{room};
        shortenDecimal(out, text, ExponentSign::timesTenTo);
        EXPECT_LE(out.size(), shortDecimal);
        return std::string{out.text()};
    };
    EXPECT_EQ(shorten("1.5E2"), "15*10^1");
    EXPECT_EQ(shorten("<none>"), "<none>");
    EXPECT_EQ(shorten(std::string(79, 'x')), std::string(79, 'x'));
    // Text that is no number is simply cut to 76 + 3 = 79 characters.
    EXPECT_EQ(shorten(std::string(80, 'x')), std::string(76, 'x') + "...");
    EXPECT_EQ(shorten(std::string(100, '7')), std::string(65, '7') + "...*10^0");
    // The exponent is -999999 - 100, and the digits give way to it: 64 digits, 3 dots and 12
    // characters of exponent make 79.
    EXPECT_EQ(shorten("0." + std::string(100, '7') + "E-999999"), "0" + std::string(63, '7') + "...*10^-1000099");
}

template <class T>
std::string displayed(RealWorld& world, const T& real)
{
    // The caller owns the returned text, so it is copied before vyrFree. A null result turns into
    // "no text", which the cases below expect for refused values and failed allocations.
    char* const text = GetDisplayValueOfFloatType(&world, &world.typeOf(real), world.valueOf(real).at);
    const std::string result = text ? text : "no text";
    vyrFree(&world, text);
    return result;
}

TEST(DisplayReal, givesAShortDecimalText)
{
    RealWorld world;
    EXPECT_EQ(displayed(world, 1200.0), "12E2");
    EXPECT_EQ(displayed(world, 0.1), "1E-1");
    EXPECT_EQ(displayed(world, -1.5F), "-15E-1");
    // A double is shown with seven significant digits, so 3.14159265 is rounded to 3141593E-6.
    // Decimal texts keep their digits.
    EXPECT_EQ(displayed(world, mixed(3.14159265)), "3141593E-6");
    // The sign of a zero is dropped here, while printing keeps it.
    EXPECT_EQ(displayed(world, -0.0), "0");
    EXPECT_EQ(displayed(world, Double::max()), "PLUS-INFINITY");
    EXPECT_EQ(displayed(world, Float::quiet_NaN()), "NOT-A-NUMBER");

    struct Case
    {
        std::string text;
        std::string shown;
    };
    // The value may be followed by a blank and other notation, such as a comment or a closing
    // brace, but letters directly behind it spoil it. 78 digits plus E0 are still shown; with 79
    // there is no text at all, rather than a shortened one.
    for (const Case& c : std::initializer_list<Case>{
             {"12.50", "125E-1"},
             {"-0.5", "-5E-1"},
             {"1200E-1", "12E1"},
             {"0.00", "0"},
             {"-0", "0"},
             {"1234567890123456789", "1234567890123456789E0"},
             {"NOT_A_NUMBER", "NOT-A-NUMBER"},
             {"MINUS-INFINITY -- cold", "MINUS-INFINITY"},
             {"12.5 }", "125E-1"},
             {"NOT_A_NUMBERS", "no text"},
             {"{ 1 }", "no text"},
             {"12x", "no text"},
             {"", "no text"},
             {std::string(78, '7'), std::string(78, '7') + "E0"},
             {std::string(79, '7'), "no text"},
         }) {
        const char* const text = c.text.c_str();
        EXPECT_EQ(displayed(world, text), c.shown) << c.text;
        EXPECT_EQ(displayed(world, mixed(text)), c.shown) << c.text;
    }

    // This flag switches numbers to the notation with mantissa, base and exponent; zero stays as
    // it is.
    world.compatFlags = 0x100;
    EXPECT_EQ(displayed(world, 1200.0), "{mantissa 12, base 10, exponent 2}");
    EXPECT_EQ(displayed(world, 0.0), "0");
    world.failAllocations();
    EXPECT_EQ(displayed(world, 1200.0), "no text");
}

TEST(FloatSpecialValues, areSetAndFound)
{
    struct Case
    {
        int special;
        const char* notation;
        const char* text;
        std::uint64_t asDouble;
        std::uint32_t asFloat;
    };
    for (const Case& c : std::initializer_list<Case>{
             {VYR_REAL_PLUS_INFINITY, "PLUS-INFINITY", "PLUS_INFINITY", 0x7FEFFFFFFFFFFFFF, 0x7F7FFFFF},
             {VYR_REAL_MINUS_INFINITY, "MINUS-INFINITY", "MINUS_INFINITY", 0xFFEFFFFFFFFFFFFF, 0xFF7FFFFF},
             {VYR_REAL_NOT_A_NUMBER, "NOT-A-NUMBER", "NOT_A_NUMBER", 0xFFF8000000000000, 0xFFC00000},
             {VYR_REAL_MINUS_ZERO, "-0", "-0", 0x8000000000000000, 0x80000000},
         }) {
        std::uint64_t wide = 0;
        std::uint32_t narrow = 0;
        EXPECT_EQ(vyr_set_float_special_value(&wide, 8, c.special), 1);
        EXPECT_EQ(vyr_set_float_special_value(&narrow, 4, c.special), 1);
        EXPECT_EQ(wide, c.asDouble);
        EXPECT_EQ(narrow, c.asFloat);
        // A pattern must match its own code and no other one in this range, including the one for
        // ordinary numbers.
        for (int special = VYR_REAL_ORDINARY; special <= VYR_REAL_MINUS_ZERO; ++special) {
            EXPECT_EQ(vyr_is_float_special_value(&wide, 8, special), special == c.special);
            EXPECT_EQ(vyr_is_float_special_value(&narrow, 4, special), special == c.special);
        }
        // The last argument chooses the spelling: 0 for value notation with hyphens, 1 for the
        // decimal text with underscores.
        EXPECT_STREQ(vyr_get_float_special_value_string(&wide, 8, 0), c.notation);
        EXPECT_STREQ(vyr_get_float_special_value_string(&narrow, 4, 1), c.text);
    }

    double number = Float::max();
    EXPECT_EQ(vyr_get_float_special_value_string(&number, 8, 0), nullptr) << "greatest only as a float";
    // Refused calls return 0 and must leave the number untouched, which the comparison with
    // Float::max() below confirms. The reasons are an ordinary or unknown code, a size other than
    // 4 or 8, and a null pointer.
    EXPECT_EQ(vyr_set_float_special_value(&number, 8, 0), 0);
    EXPECT_EQ(vyr_set_float_special_value(&number, 8, 0x44), 0);
    EXPECT_EQ(vyr_set_float_special_value(&number, 2, VYR_REAL_MINUS_ZERO), 0);
    EXPECT_EQ(vyr_set_float_special_value(nullptr, 8, VYR_REAL_MINUS_ZERO), 0);
    EXPECT_EQ(number, Float::max());
    number = 0;
    EXPECT_STREQ(vyr_get_float_special_value_string(&number, 8, 0), "0");
    // A real infinity is recognized too, although setting the special value stores the greatest
    // finite number.
    number = -Double::infinity();
    EXPECT_EQ(vyr_is_float_special_value(&number, 8, VYR_REAL_MINUS_INFINITY), 1);
}

TEST(LinkReal, bringsTheTextsOfReals)
{
    for (const auto link : {vyrLinkXerReal, vyrLink_ExerReal, vyrLinkOerReal}) {
        RealWorld world;
        VyrWorldBlock block{};
        world.block = &block;
        // pointerTbl outlives the loop, so it is cleared to keep the function of the previous link
        // from satisfying this round.
        pointerTbl.printReal = nullptr;
        link(&world);

        const double number = 0.5;
        const VyrTypeEntry& type = world.typeOf(number);
        char text[80] = "";
        world.printStream = fmemopen(text, sizeof text, "w");
        pointerTbl.printReal(&world, &type, &number);
        // Closing flushes the stream into text, so the comparison has to come afterwards.
        std::fclose(world.printStream);
        EXPECT_STREQ(text, "{ mantissa 1, base 2, exponent -1 }");

        char* const display = block.realDisplay(&world, &type, &number);
        EXPECT_STREQ(display, "5E-1");
        vyrFree(&world, display);

        char digits[318];
        block.realFormatter(digits, &number);
        EXPECT_STREQ(digits, "0.500000");
    }
}

TEST(SprintfDouble, hasRoomForTheLeastNumber)
{
    // A sign, 309 digits, the point, 6 decimals and the terminator: 1 + 309 + 1 + 6 + 1 = 318.
    char digits[318];
    const double least = -Double::max();
    sprintfDouble(digits, &least);
    EXPECT_EQ(std::string{digits}.size(), sizeof digits - 1);
    EXPECT_TRUE(std::string{digits}.starts_with("-17976931348623157")) << digits;
}

} // namespace
} // namespace vyr::test
