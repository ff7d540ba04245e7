// What works on sixteen or eight octets at a time must be right at every length and place.
#include "xml/text/runs.hpp"

#include <gtest/gtest.h>

#include <cctype>
#include <string>
#include <vector>

#include "xml/text/digit_reading.hpp"

namespace vyr {
namespace {

TEST(XmlRuns, EndAtAnyOctetInAnyPlace)
{
    for (int octet = 0; octet < 256; ++octet) {
        // The 36 octets make two sixteens and a rest of four, so the odd octet visits each place
        // of the wide steps and of the remainder.
        for (std::size_t place = 0; place < 36; ++place) {
            std::string text(36, '1');
            text[place] = static_cast<char>(octet);
            // The filler '1' belongs to all three sets, so only the octet at place can end the
            // run: 'g' at 17 gives 17, 'a' gives 36 for hexDigits.
            const auto expected = [&](bool belongs) { return belongs ? text.size() : place; };
            ASSERT_EQ(runLength(asOctets(text), hexDigits), expected(std::isxdigit(octet))) << octet;
            ASSERT_EQ(runLength(asOctets(text), upperHexDigits), expected(std::isxdigit(octet) && !std::islower(octet)))
                << octet;
            ASSERT_EQ(runLength(asOctets(text), binaryDigits), expected(octet == '0' || octet == '1')) << octet;
        }
    }
}

TEST(XmlRuns, NamesDifferInAnyPlace)
{
    for (std::size_t size = 0; size < 27; ++size) {
        const std::string name(size, 'n');
        // The 'x' lies just behind the compared size and must not count; with size 0 there is
        // nothing to differ.
        EXPECT_TRUE(equalShort(name.data(), (name + 'x').data(), size));
        for (std::size_t place = 0; place < size; ++place)
            EXPECT_FALSE(equalShort(name.data(), std::string{name}.replace(place, 1, "m").data(), size))
                << size << ' ' << place;
    }
}

TEST(XmlRuns, DigitsArePackedAtAnyLength)
{
    const auto expectPacked = [](auto pack, std::string_view all, std::size_t bitsEach) {
        for (std::size_t count = 0; count <= all.size(); ++count) {
            // Filling with 0x55 reveals bits that pack leaves unwritten, as the unused low bits of
            // the last octet must be zero: "012" packs to 0x01 0x20.
            std::vector<std::uint8_t> expected((count * bitsEach + 7) / 8), packed(expected.size(), 0x55);
            // The first digit goes to the high bits. For single bits, i = 10 falls in octet 1 with
            // a shift of 8 - 1 - 2 = 5.
            for (std::size_t i = 0; i < count; ++i)
                expected[i * bitsEach / 8] |= std::stoi(std::string{all[i]}, nullptr, 16) << (8 - bitsEach - i * bitsEach % 8);
            pack(asOctets(all.substr(0, count)), packed.data());
            EXPECT_EQ(packed, expected) << count;
        }
    };
    expectPacked(packHex, "0123456789abcdefABCDEFf9e8d7c6b5a4F3E2D1C0B", 4);
    expectPacked(packBits, "101100111000111101001101011", 1);
}

} // namespace
} // namespace vyr
