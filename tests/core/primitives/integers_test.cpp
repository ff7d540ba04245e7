/*
 * Checks how integers are measured, read, written and stored at a given width, at the values where
 * the size changes. Values that don't fit are reported to a listening world that collects the
 * messages, and sizes that aren't supported end in a CallFailure.
 */
#include "core/primitives/integers.hpp"

#include <gtest/gtest.h>

#include <array>
#include <limits>
#include <vector>

#include "tests/support/listening_world.hpp"
#include "vyr/values.h"

namespace vyr::test {
namespace {

constexpr std::int64_t lowest = std::numeric_limits<std::int64_t>::min();

TEST(Integers, ReadTwosComplementOfAnyLength)
{
    const struct
    {
        std::vector<unsigned char> octets;
        std::int64_t number;
    } cases[] = {
        {{}, 0},
        {{0xFF}, -1},
        {{0x00, 0xFF}, 255},
        {{0x80, 0x00}, -32768},
        {{0x80, 0, 0, 0, 0, 0, 0, 0}, lowest},
        {{0x01, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFE}, -2}, // the low 64 bits
    };
    for (const auto& [octets, number] : cases) {
        EXPECT_EQ(vyr_twos_comp_int(octets.data(), static_cast<std::int32_t>(octets.size())), number);
    }
    // A negative length reads nothing and gives 0, although the octet holds 1.
    const unsigned char one = 1;
    EXPECT_EQ(vyr_twos_comp_int(&one, -1), 0);
}

TEST(Integers, TheShortestFormsAreTheOnesThatReadBack)
{
    const struct
    {
        std::int64_t number;
        int length;
    } cases[] = {{0, 1},      {127, 1},     {128, 2},        {-1, 1},
                 {-128, 1},   {-129, 2},    {32767, 2},      {32768, 3},
                 {-32768, 2}, {-32769, 3},  {0x7FFFFFFF, 4}, {0x80000000, 5},
                 {lowest, 8}, {~lowest, 8}, {1LL << 55, 8},  {(1LL << 55) - 1, 7}};
    // Measures a number, writes just that many octets and reads them back. 128 needs two, 00 80,
    // because 80 alone would read as -128.
    for (const auto& [number, length] : cases) {
        EXPECT_EQ(twosComplementLength(number), length) << number;
        std::array<std::uint8_t, 8> octets{};
        putBigEndian(octets.data(), static_cast<std::uint64_t>(number), length);
        EXPECT_EQ(twosComplement(std::span{octets}.first(length)), number);
    }
    // The unsigned overload makes room for a zero sign bit, so 2^63 takes nine octets as two's
    // complement, while unsignedLength needs eight even for the largest number.
    EXPECT_EQ(twosComplementLength(std::uint64_t{0x7FFFFFFFFFFFFFFF}), 8);
    EXPECT_EQ(twosComplementLength(std::uint64_t{0x8000000000000000}), 9);
    EXPECT_EQ(unsignedLength(0), 1);
    EXPECT_EQ(unsignedLength(255), 1);
    EXPECT_EQ(unsignedLength(256), 2);
    EXPECT_EQ(unsignedLength(~std::uint64_t{0}), 8);
}

TEST(Integers, AFieldTakesWhatFitsAndReportsTheRest)
{
    for (const int width : {1, 2, 4}) {
        // For width 1 the limit is 128, which gives the numbers -128, 127, -129 and 128: the two
        // ends of the range and their neighbours outside.
        const std::int64_t limit = std::int64_t{1} << (8 * width - 1);
        for (const std::int64_t number : {-limit, limit - 1, -limit - 1, limit}) {
            ListeningWorld world;
            std::array<std::uint8_t, 9> field{};
            // A mark right behind the field, checked at the end to show that storing never writes
            // beyond the width.
            field[width] = 0xAA;
            storeSigned(world, field.data(), width, number);
            const bool fits = number >= -limit && number < limit;
            EXPECT_EQ(world.heard.empty(), fits) << number;
            if (!fits) {
                EXPECT_EQ(world.heard[0], (Message{Row::integerTooLong, number}));
            }
            // When the report comes back, the low octets are there.
            EXPECT_EQ(loadUnsigned(field.data(), width), static_cast<std::uint64_t>(number) & (2 * limit - 1));
            EXPECT_EQ(field[width], 0xAA);
        }
        // The largest unsigned number that fits and the one after it, 255 and 256 for width 1. The
        // caller's choice of row must appear in the report.
        for (const std::uint64_t number : {2 * static_cast<std::uint64_t>(limit) - 1, 2 * static_cast<std::uint64_t>(limit)}) {
            ListeningWorld world;
            std::uint64_t field = 0;
            storeUnsigned(world, &field, width, number, Row::arcTooLong);
            const bool fits = number < 2 * static_cast<std::uint64_t>(limit);
            EXPECT_EQ(world.heard.empty(), fits) << number;
            if (!fits) {
                EXPECT_EQ(world.heard[0].row, Row::arcTooLong);
            }
        }
    }
    ListeningWorld world;
    std::uint64_t field = 0;
    storeSigned(world, &field, 8, -2);
    EXPECT_EQ(field, ~std::uint64_t{1});
    storeUnsigned(world, &field, 8, ~std::uint64_t{0});
    EXPECT_EQ(field, ~std::uint64_t{0});
    EXPECT_TRUE(world.heard.empty());
    // Widths 3 and 0 are refused before anything is written, so the field keeps the value stored
    // last.
    EXPECT_THROW(storeSigned(world, &field, 3, 0), CallFailure);
    EXPECT_THROW(storeUnsigned(world, &field, 0, 0), CallFailure);
    EXPECT_EQ(field, ~std::uint64_t{0});
}

TEST(Integers, TurnCharactersAndMapsIntoMachineOrderInPlace)
{
    ListeningWorld world;
    std::array<std::uint8_t, 8> field{0x12, 0x34, 0x56, 0x78, 0x9A};
    toMachineOrder(world, field.data(), 1);
    EXPECT_EQ(field[0], 0x12);
    // Five octets are left as they are without a report, as the next call still finds 12 34 56 78
    // in place.
    toMachineOrder(world, field.data(), 5);
    EXPECT_EQ(field[0], 0x12);
    toMachineOrder(world, field.data(), 4);
    EXPECT_EQ(load<std::uint32_t>(field.data()), 0x12345678u);
    EXPECT_EQ(field[4], 0x9A);

    field = {0x80, 0x01, 0x56};
    toMachineOrder(world, field.data(), 2);
    EXPECT_EQ(load<std::uint16_t>(field.data()), 0x8001);
    EXPECT_EQ(field[2], 0x56);
    // Unlike 5, a size of 3 is an error. The list of messages below holds that one entry, so the
    // earlier calls reported nothing.
    EXPECT_THROW(toMachineOrder(world, field.data(), 3), CallFailure);
    EXPECT_EQ(world.heard, (std::vector<Message>{{Row::unknownSize, 3}}));
}

} // namespace
} // namespace vyr::test
