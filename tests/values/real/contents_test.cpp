/*
 * Tests how reals become the contents octets of an encoding and how they are read back. The
 * encoding half feeds numbers, texts and mixed values to encodeReal and compares the joined
 * octets; the decoding half sends octets through decodeReal and then toNumber or toText, and looks
 * at the result and at the messages which the world has collected. The greatest finite number of a
 * type stands for infinity throughout. The last tests send doubles there and back and store
 * numbers in narrower places.
 */
#include "values/real/contents.hpp"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>
#include <random>
#include <string>

#include "core/call/call.hpp"
#include "tests/support/hex.hpp"
#include "tests/values/real/real_world.hpp"

namespace vyr::test {
namespace {

using Double = std::numeric_limits<double>;
using Float = std::numeric_limits<float>;

// Encoded contents come in several parts. Joining them gives the octets to compare and also checks
// that size() agrees with the parts.
Octets joined(const RealOctets& contents)
{
    Octets octets;
    for (const auto part : contents.parts()) octets.insert(octets.end(), part.begin(), part.end());
    EXPECT_EQ(octets.size(), contents.size());
    return octets;
}

// {first octet, text}.
Octets decimal(std::uint8_t form, std::string_view text) { return Octets{form} + Octets(text.data(), text.size()); }

// ---- Encoding ----

TEST(EncodeReal, writesNumbersInTheirCanonicalForm)
{
    struct Case
    {
        double number;
        const char* octets;
    };
    // The first octet holds the sign and the length of the exponent; exponent and mantissa follow.
    // The mantissa is made odd: 258 is 129 * 2, so exponent 01 and mantissa 81. One octet holds
    // exponents from -128 to 127, so 2 to the 128 needs the two octets 00 80, and 2 to the -129
    // needs FF 7F. The least double has the exponent -1074, which is FB CE.
    for (const Case& c : std::initializer_list<Case>{
             {0.0, ""},
             {-0.0, "43"},
             {Double::infinity(), "40"},
             {Double::max(), "40"},
             {-Double::max(), "41"},
             {Double::quiet_NaN(), "42"},
             {1, "80 00 01"},
             {0.5, "80 FF 01"},
             {-3, "C0 00 03"},
             {256, "80 08 01"},
             {258, "80 01 81"},
             {0.1, "80 C9 0C CC CC CC CC CC CD"},
             {std::ldexp(1, 127), "80 7F 01"},
             {std::ldexp(1, 128), "81 00 80 01"},
             {std::ldexp(1, -128), "80 80 01"},
             {std::ldexp(1, -129), "81 FF 7F 01"},
             {std::nextafter(Double::max(), 0), "81 03 CC 0F FF FF FF FF FF FF"},
             {-Double::denorm_min(), "C1 FB CE 01"},
         })
        EXPECT_EQ(joined(encodeReal(c.number)), hex(c.octets)) << c.number;

    // With the size of a float its greatest number means infinity. Without it, two lines below,
    // the same number is an ordinary double: 24 one bits times 2 to the 104, which is 0x68.
    EXPECT_EQ(joined(encodeReal(Float::max(), sizeof(float))), hex("40"));
    EXPECT_EQ(joined(encodeReal(-Float::max(), sizeof(float))), hex("41"));
    EXPECT_EQ(joined(encodeReal(Float::max())), hex("80 68 FF FF FF"));
}

TEST(EncodeReal, writesDecimalTextsAsTheyAreOrInCanonicalForm)
{
    struct Case
    {
        const char* text;
        Octets asWritten;
        Octets canonical;
    };
    // The first octet names the form of the text: 1 for digits alone, 2 with a decimal mark, 3
    // with an exponent. The canonical form drops blanks, leading zeros and a plus sign, and moves
    // trailing zeros into the exponent: "  -0012,50" becomes -125.E-1, and 12500 becomes 125.E2.
    // An exponent of zero is written +0. A zero has no octets at all, unless it is negative.
    for (const Case& c : std::initializer_list<Case>{
             {"1.5", decimal(2, "1.5"), decimal(3, "15.E-1")},
             {"125", decimal(1, "125"), decimal(3, "125.E+0")},
             {"12500", decimal(1, "12500"), decimal(3, "125.E2")},
             {"  -0012,50", decimal(2, "  -0012,50"), decimal(3, "-125.E-1")},
             {"+1.0e+3", decimal(3, "+1.0e+3"), decimal(3, "1.E3")},
             {"0.00", {}, {}},
             {"-0", hex("43"), hex("43")},
             {"-0.0E3", hex("43"), hex("43")},
             {"PLUS_INFINITY", hex("40"), hex("40")},
             {"MINUS_INFINITY", hex("41"), hex("41")},
             {"NOT_A_NUMBER", hex("42"), hex("42")},
         }) {
        // New for each case because the flag set further down would carry over into the next one.
        RealWorld world;
        const auto encode = [&](DecimalStyle style) { return joined(encodeReal(world.valueOf(c.text), style)); };
        EXPECT_EQ(encode(DecimalStyle::asWritten), c.asWritten) << c.text;
        EXPECT_EQ(encode(DecimalStyle::canonical), c.canonical) << c.text;
        // With this flag the canonical style leaves the text as written, so the expectation
        // changes columns. It has to be set after the two checks above.
        world.compatFlags = 0x400;
        EXPECT_EQ(encode(DecimalStyle::canonical), c.asWritten) << c.text;
    }
}

TEST(EncodeReal, takesEveryRepresentation)
{
    RealWorld world;
    // The C type of the argument selects the representation, which is why the same 1.5 is passed
    // as a double, a float and a mixed value.
    const auto encode = [&](const auto& real) { return joined(encodeReal(world.valueOf(real), DecimalStyle::asWritten)); };
    EXPECT_EQ(encode(1.5), hex("80 FF 03"));
    EXPECT_EQ(encode(1.5F), hex("80 FF 03"));
    // As a float this is the greatest number of its type and so means infinity.
    EXPECT_EQ(encode(Float::max()), hex("40"));
    EXPECT_EQ(encode(mixed(1.5)), hex("80 FF 03"));
    EXPECT_EQ(encode(mixed("1.5")), decimal(2, "1.5"));

    // All eight places hold characters, so reading has to stop at the size of the array.
    const char full[8] = {'1', '2', '3', '4', '5', '.', '7', '5'}; // no room for a NUL
    EXPECT_EQ(encode(full), decimal(2, "12345.75"));
}

TEST(EncodeReal, refusesWhatIsNoReal)
{
    // Runs one encoding that has to fail, and returns its message. There must be exactly one, and
    // the code that ends the call must belong to it, so that callers and the message tell the same
    // story.
    const auto refusal = [](const auto& real, DecimalStyle style) {
        RealWorld world;
        const int code = attempt([&] { encodeReal(world.valueOf(real), style); });
        EXPECT_EQ(world.heard.size(), 1u);
        EXPECT_EQ(code, codeOf(world.heard.front().row));
        return world.heard.front();
    };
    const auto refusedText = [&](const char* text, DecimalStyle style) { return refusal(text, style).row; };
    using enum DecimalStyle;
    // Typed variables, since a bare nullptr wouldn't say whether a text or a number is missing.
    // The two get different messages.
    const char* const noText = nullptr;
    double* const noNumber = nullptr;
    MixedReal third{};
    // A selector for neither a number nor a text. The message repeats it as its detail.
    third.selector = 2;
    for (const DecimalStyle style : {asWritten, canonical}) {
        EXPECT_EQ(refusal(noText, style), (Message{Row::badDecimalReal, 0}));
        EXPECT_EQ(refusal(noNumber, style), (Message{Row::nullInInput, 0}));
        EXPECT_EQ(refusal(mixed(noText), style), (Message{Row::badDecimalReal, 0}));
        EXPECT_EQ(refusal(third, style), (Message{Row::badMixedReal, 2}));
        EXPECT_EQ(refusedText("", style), Row::badDecimalReal);
        EXPECT_EQ(refusedText("PLUS-INFINITY", style), Row::badDecimalReal);
    }
    // The same text gets different messages: the canonical style takes the number apart and can
    // tell which digits are missing, while the other reports just a bad text.
    EXPECT_EQ(refusedText("E5", asWritten), Row::badDecimalReal);
    EXPECT_EQ(refusedText("E5", canonical), Row::mantissaDigitsExpected);
    EXPECT_EQ(refusedText("1E", canonical), Row::exponentDigitsExpected);
    // One more than the greatest 32-bit integer. The detail holds the exponent in full, so it
    // needs 64 bits.
    EXPECT_EQ(refusal("1E2147483648", canonical), (Message{Row::exponentTooLong, 2147483648}));
    EXPECT_EQ(refusedText("1 E5", asWritten), Row::badDecimalReal);
}

// ---- Decoding ----

struct Decoded
{
    double number;
    std::vector<Message> heard;
};

// Uses a new world for each call, so the messages belong to this value alone. They can come from
// decodeReal or from the conversion to a number, since both work on the same world.
Decoded decode(const Octets& octets, RealRules rules, std::uint32_t internalFlags = 0)
{
    RealWorld world;
    world.internalFlags = internalFlags;
    const double number = decodeReal(world, octets, rules).toNumber(world);
    return {number, world.heard};
}

TEST(DecodeReal, readsEveryFormOfANumber)
{
    struct Case
    {
        Octets octets;
        double number;
    };
    // The exponent counts in the base that the first octet names: 90 FE 01 is base 8 with -2, so
    // 1/64. AC 01 01 is base 16 with a scale factor of 3, so 16 * 8 = 128. In 83 01 05 01 the
    // exponent is preceded by its length, which gives 2 to the 5. Numbers too small for a double
    // become 0 without a message.
    for (const Case& c : std::initializer_list<Case>{
             {{}, 0},
             {hex("40"), Double::max()},
             {hex("41"), -Double::max()},
             {hex("43"), -0.0},
             {hex("80 00 01"), 1},
             {hex("80 00 01 02"), 258},
             {hex("C0 FF 03"), -1.5},
             {hex("90 FE 01"), 1.0 / 64},                      // base 8
             {hex("A0 FE 01"), 1.0 / 256},                     // base 16
             {hex("AC 01 01"), 128},                           // base 16 and a scale factor of 3
             {hex("81 01 00 01"), std::ldexp(1, 256)},         // two octets of exponent
             {hex("82 FF 00 00 01"), 0},                       // three: 2 ^ -65536
             {hex("83 01 05 01"), 32},                         // counted
             {hex("80 04 00 00 00 00 00 00 00 00 00 01"), 16}, // zeros in front
             {decimal(1, "12"), 12},
             {decimal(2, " -12,50"), -12.5},
             {decimal(3, "125.E-1"), 12.5},
             {decimal(3, "1E-400"), 0},
         }) {
        const Decoded decoded = decode(c.octets, RealRules::basic);
        EXPECT_EQ(decoded.number, c.number) << testing::PrintToString(c.octets);
        // A comparison with == takes 0.0 and -0.0 for equal, so the sign needs a check of its own.
        EXPECT_EQ(std::signbit(decoded.number), std::signbit(c.number)) << testing::PrintToString(c.octets);
        EXPECT_EQ(decoded.heard, std::vector<Message>{}) << testing::PrintToString(c.octets);
    }
    // Not in the table because a NaN isn't equal to itself.
    EXPECT_TRUE(std::isnan(decode(hex("42"), RealRules::basic).number));
}

TEST(DecodeReal, roundsLongMantissasToTheNearestDouble)
{
    // From here on doubles are 2 apart, so an odd number lies halfway between two of them.
    const double two53 = std::ldexp(1, 53);
    struct Case
    {
        const char* octets;
        double number;
    };
    // The first mantissa is 2^53 + 1, halfway, and goes down to the even neighbour; 2^53 + 3 goes
    // up to 2^53 + 4. In the third a single bit far to the right lies above the half and decides,
    // so no octet may be dropped unseen. Below the normal range the spacing is 2^-1074: 3 *
    // 2^-1075 is 1.5 steps and becomes 2, while 2^-1075 is half a step and becomes 0.
    for (const Case& c : std::initializer_list<Case>{
             {"80 00 20 00 00 00 00 00 01", two53},                             // halfway: to even
             {"80 00 20 00 00 00 00 00 03", two53 + 4},                         // halfway: to even
             {"80 C0 20 00 00 00 00 00 01 00 00 00 00 00 00 00 01", two53 + 2}, // a bit above halfway
             {"80 F8 20 00 00 00 00 00 01 00", two53},
             {"80 00 FF FF FF FF FF FF FF FF", std::ldexp(1, 64)}, // carries into the exponent
             {"81 FB CD 03", 2 * Double::denorm_min()},            // 1.5 times the least double
             {"81 FB CD 01", 0},                                   // half of it
             {"81 FB C5 01 01", Double::denorm_min()},             // a bit more than half
             {"81 FB CC 01", 0},
             {"81 FB CD 1F FF FF FF FF FF FF", Double::min()}, // carries from subnormal to normal
         })
        EXPECT_EQ(decode(hex(c.octets), RealRules::basic).number, c.number) << c.octets;
}

TEST(DecodeReal, reportsWhatIsWrong)
{
    // Equal to a message that nobody filled in, and stands for "nothing was reported".
    constexpr Message silent{};
    struct Case
    {
        Octets octets;
        Message basic;
        // Stricter than the basic rules: an even mantissa, leading zeros, another base or a scale
        // factor are refused here though the number is clear.
        Message canonical; // PER
    };
    const auto row = [](Row row, std::int64_t detail = 0) { return Message{row, detail}; };
    // An exponent is needlessly long when its first nine bits are equal: 00 01 would fit into one
    // octet, and so would FF 80, which is -128. For exponents of too many octets the detail is
    // their count. 81 04 00 01 is 2^1024, just beyond the doubles. 81 F0 00 01 is 2^-4096 and
    // vanishes, which the canonical rules take for a zero that should have had no contents.
    for (const Case& c : std::initializer_list<Case>{
             // One octet that is no special value.
             {hex("00"), row(Row::realTooLarge), row(Row::misencodedValue)},
             {hex("80"), row(Row::misencodedValue), row(Row::misencodedValue)},
             {hex("03"), row(Row::mantissaDigitsExpected), row(Row::misencodedValue)},
             {hex("44"), row(Row::reservedReal), row(Row::misencodedValue)},
             // More.
             {hex("40 00"), row(Row::misencodedValue), row(Row::misencodedValue)},
             {hex("42 00"), row(Row::reservedReal), row(Row::reservedReal)},
             {hex("04 31"), row(Row::reservedReal), row(Row::reservedReal)},
             {hex("B0 00 01"), row(Row::reservedReal), row(Row::misencodedValue)},
             // Exponents.
             {hex("80 00"), row(Row::misencodedValue), row(Row::misencodedValue)},
             {hex("81 00 80"), row(Row::misencodedValue), row(Row::misencodedValue)},
             {hex("83 00 01"), row(Row::misencodedValue), row(Row::misencodedValue)},
             {hex("83 FF 01 01"), row(Row::misencodedValue), row(Row::misencodedValue)},
             {hex("81 00 01 01"), row(Row::exponentNeedlesslyLong), row(Row::exponentNeedlesslyLong)},
             {hex("81 FF 80 01"), row(Row::exponentNeedlesslyLong), row(Row::exponentNeedlesslyLong)},
             {hex("83 05 FF 00 00 00 00 01"), row(Row::exponentTooLong, 5), row(Row::exponentTooLong, 5)},
             {hex("A3 04 80 00 00 00 01"), row(Row::exponentTooLong, 4), row(Row::misencodedValue)},
             {hex("81 04 00 01"), row(Row::realTooLarge), row(Row::realTooLarge)},
             // Mantissas.
             {hex("80 00 02"), silent, row(Row::misencodedValue)},
             {hex("80 00 00 01"), silent, row(Row::misencodedValue)},
             {hex("90 00 01"), silent, row(Row::misencodedValue)},
             {hex("84 00 01"), silent, row(Row::misencodedValue)},
             {hex("81 F0 00 01"), silent, row(Row::zeroRealWithContents)},
             // Texts.
             {decimal(1, "1x"), row(Row::misencodedValue), row(Row::misencodedValue)},
             {decimal(1, "1 "), row(Row::misencodedValue), row(Row::misencodedValue)},
             {decimal(3, "E5"), row(Row::mantissaDigitsExpected), row(Row::mantissaDigitsExpected)},
             {decimal(3, "1E"), row(Row::exponentDigitsExpected), row(Row::exponentDigitsExpected)},
             {decimal(1, "0"), row(Row::zeroRealWithContents), row(Row::zeroRealWithContents)},
             {decimal(3, "0.0E5"), row(Row::zeroRealWithContents), row(Row::zeroRealWithContents)},
             {decimal(1, "1.0"), row(Row::badNr1), row(Row::badNr1)},
             {decimal(2, "1"), row(Row::badNr2), row(Row::badNr2)},
             {decimal(3, "1.0"), row(Row::badNr3), row(Row::badNr3)},
             {decimal(3, "1E400"), row(Row::realTooLarge), row(Row::realTooLarge)},
         })
        for (const RealRules rules : {RealRules::basic, RealRules::canonical}) {
            const Message& expected = rules == RealRules::basic ? c.basic : c.canonical;
            // Just the first message is compared, so a value may cause further ones.
            const std::vector<Message> heard = decode(c.octets, rules).heard;
            EXPECT_EQ(heard.empty() ? silent : heard[0], expected) << testing::PrintToString(c.octets);
        }
}

TEST(DecodeReal, takesLongerFormsWhenRelaxed)
{
    // Three longer ways to write 2: an exponent with an octet too many, an even mantissa, and a
    // mantissa with a zero in front. Without the flag the canonical rules report each of these
    // forms.
    for (const char* octets : {"81 00 01 01", "80 00 02", "80 01 00 01"}) {
        const Decoded decoded = decode(hex(octets), RealRules::canonical, VYR_IF_RELAXED);
        EXPECT_EQ(decoded.number, 2) << octets;
        EXPECT_TRUE(decoded.heard.empty()) << octets;
    }
}

TEST(DecodeReal, givesTextsForDecimalValues)
{
    struct Case
    {
        Octets octets;
        const char* text;
        bool isText; // in a value that can be either
    };
    // Every value can be given as a text, but isText() tells which ones count as text in a mixed
    // value: decimal and special values do, plain zero and binary numbers don't. 1E400 has no
    // double and still keeps its text, while a malformed text becomes NOT_A_NUMBER.
    for (const Case& c : std::initializer_list<Case>{
             {{}, "0", false},
             {hex("40"), "PLUS_INFINITY", true},
             {hex("41"), "MINUS_INFINITY", true},
             {hex("42"), "NOT_A_NUMBER", true},
             {hex("43"), "-0", true},
             {hex("80 00 01 02"), "258", false},
             {decimal(2, " 12,50"), " 12,50", true},
             {decimal(3, "1E400"), "1E400", true}, // no double, but a good text
             {decimal(1, "1x"), "NOT_A_NUMBER", true},
         }) {
        RealWorld world;
        const RealContents contents = decodeReal(world, c.octets, RealRules::basic);
        char room[32];
        EXPECT_EQ(contents.toText(room), c.text);
        EXPECT_EQ(contents.isText(), c.isText) << c.text;
    }
}

// ---- There and back ----

TEST(RealContents, bringEveryDoubleBack)
{
    RealWorld world;
    // Decodes by the canonical rules, so the encoder also has to produce the strict form or a
    // message appears. The lambda returns nothing because the ASSERT macros need that, and a
    // failure ends just this one check.
    const auto check = [&](double number) {
        const Octets octets = joined(encodeReal(number));
        const double back = decodeReal(world, octets, RealRules::canonical).toNumber(world);
        // Compares the bits, so that a lost sign of zero counts as a difference.
        ASSERT_EQ(std::bit_cast<std::uint64_t>(back), std::bit_cast<std::uint64_t>(number)) << number;
        ASSERT_TRUE(world.heard.empty()) << number;
    };

    // A fixed seed, so that each run checks the same numbers.
    std::mt19937_64 random{1};
    constexpr std::uint64_t fractionBits = (std::uint64_t{1} << 52) - 1;
    // Covers zero and the subnormal numbers at exponent 0 and stops before 0x7FF, which belongs to
    // infinities and NaNs. The fractions are none, the lowest bit, all but the lowest, the highest
    // alone, since (2^52 - 1) / 2 + 1 is 2^51, and a random one. That makes ten numbers for each
    // exponent.
    for (std::uint64_t exponent = 0; exponent < 0x7FF; ++exponent)
        for (const std::uint64_t fraction :
             {std::uint64_t{0}, std::uint64_t{1}, fractionBits - 1, fractionBits / 2 + 1, random()})
            for (const std::uint64_t sign : {std::uint64_t{0}, std::uint64_t{1} << 63})
                check(std::bit_cast<double>(sign | exponent << 52 | (fraction & fractionBits)));
}

TEST(StoreReal, narrowsToFloats)
{
    RealWorld world;
    const auto narrowed = [&](double number) {
        float place = 0;
        const int code = attempt([&] { storeReal(world, &place, sizeof place, number); });
        EXPECT_EQ(code, 0);
        return place;
    };
    EXPECT_EQ(narrowed(0.1), 0.1F);
    // The greatest double means infinity, so it turns into the greatest float and isn't refused as
    // too large.
    EXPECT_EQ(narrowed(Double::max()), Float::max());
    EXPECT_EQ(narrowed(-Double::max()), -Float::max());
    EXPECT_TRUE(std::isnan(narrowed(Double::quiet_NaN())));

    // A value that no call here would store, so the check below shows that a refused number leaves
    // the place untouched.
    float place = 7;
    // Slightly above the greatest float, about 3.4e38, and not the mark for infinity.
    EXPECT_EQ(attempt([&] { storeReal(world, &place, sizeof place, 3.5e38); }), codeOf(Row::realTooLarge));
    EXPECT_EQ(place, 7);
    // The size chooses the format, and there is none for two octets.
    EXPECT_EQ(attempt([&] { storeReal(world, &place, 2, 1); }), codeOf(Row::unknownSize));
}

} // namespace
} // namespace vyr::test
