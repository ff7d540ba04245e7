// Integers and presence bits at any address.
#include "core/base/access.hpp"

#include <gtest/gtest.h>

#include "vyr/values.h"

namespace {

// The expected values take these in little-endian order. The ninth octet must not take part, not
// even at width 9.
const unsigned char octets[] = {0xFE, 0xFF, 0xFF, 0x80, 0x01, 0x00, 0x00, 0x80, 0x55};

// A width counts as the next lower one of 1, 2, 4 and 8, and 0 counts as 1. So width 3 reads only
// FE FF, which is 0xFFFE, or -2 when signed.
TEST(Integers, WidthsBetweenAreRoundedDown)
{
    const struct
    {
        int width;
        std::int64_t asSigned;
        std::uint64_t asUnsigned;
    } cases[] = {
        {0, -2, 0xFE},
        {1, -2, 0xFE},
        {2, -2, 0xFFFE},
        {3, -2, 0xFFFE},
        {4, -0x7F000002, 0x80FFFFFE},
        {5, -0x7F000002, 0x80FFFFFE},
        {7, -0x7F000002, 0x80FFFFFE},
        {8, -0x7FFFFFFE7F000002, 0x8000000180FFFFFE},
        {9, -0x7FFFFFFE7F000002, 0x8000000180FFFFFE},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(vyr_get_int(octets, c.width), c.asSigned) << c.width;
        EXPECT_EQ(vyr_get_uint(octets, c.width), c.asUnsigned) << c.width;
    }
}

TEST(Integers, StoreReplacesItsOctetsOnly)
{
    for (int width : {1, 2, 4, 8}) {
        unsigned char place[10];
        std::memset(place, 0xAA, sizeof place);
        // Stored one octet in, so that a write too wide on either side spoils a 0xAA.
        vyr::storeInteger(place + 1, width, 0x0102030405060708);
        // The mask keeps the low octets: width 2 shifts by 48, which leaves 0xFFFF and so 0x0708.
        EXPECT_EQ(vyr_get_uint(place + 1, width), 0x0102030405060708 & UINT64_MAX >> (64 - 8 * width)) << width;
        EXPECT_EQ(place[0], 0xAA) << width;
        EXPECT_EQ(place[width + 1], 0xAA) << width;
    }
}

// Where the first, ninth and last bit of a map lie.
TEST(PresenceMap, FirstBitIsTheTopOne)
{
    // Maps of 1, 2 and 4 octets are one little-endian integer, so their top bit lies in the last
    // octet; other widths count octets from the front.
    const struct
    {
        int width, bit, octet;
        unsigned char mask;
    } cases[] = {
        {1, 0, 0, 0x80}, {1, 7, 0, 0x01},                                     //
        {2, 0, 1, 0x80}, {2, 8, 0, 0x80}, {2, 15, 0, 0x01},                   // one integer
        {4, 0, 3, 0x80}, {4, 8, 2, 0x80}, {4, 31, 0, 0x01},                   //
        {3, 0, 0, 0x80}, {3, 8, 1, 0x80}, {3, 23, 2, 0x01}, {8, 63, 7, 0x01}, // octets
    };
    for (const auto& c : cases) {
        unsigned char map[8] = {};
        vyr_set_bit(map, c.bit, c.width);
        EXPECT_EQ(map[c.octet], c.mask) << c.width << ' ' << c.bit;
        for (int bit = 0; bit < 8 * c.width; ++bit)
            EXPECT_EQ(vyr_check_bit(map, bit, c.width), bit == c.bit) << c.width << ' ' << c.bit << ' ' << bit;
    }
}

TEST(PresenceMap, OtherBitsStay)
{
    // Bit 3 from the top is 0x8000 >> 3 = 0x1000.
    std::uint16_t map = 0x8001;
    vyr_set_bit(&map, 3, 2);
    EXPECT_EQ(map, 0x9001);
}

TEST(PresenceMap, BitsOutsideTheMapAreNotThere)
{
    // The map proper is the middle two octets. Ones around it would betray a read outside, and the
    // zeros later a write.
    unsigned char map[4] = {0xFF, 0xFF, 0xFF, 0xFF};
    EXPECT_EQ(vyr_check_bit(map + 1, -1, 2), 0);
    EXPECT_EQ(vyr_check_bit(map + 1, 16, 2), 0);
    EXPECT_EQ(vyr_check_bit(nullptr, 0, 2), 0);
    std::memset(map, 0, sizeof map);
    vyr_set_bit(map + 1, -1, 2);
    vyr_set_bit(map + 1, 16, 2);
    EXPECT_EQ(vyr_get_uint(map, 4), 0U);
}

} // namespace
