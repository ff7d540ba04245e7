// Octets as tests write and compare them.
//
//     EXPECT_EQ(world.encode(VYR_BER, value), hex("30 03 02 01 05"));
//     const Octets input = hex("04 82 03 E8") + Octets(1000, 'x');
#pragma once

#include <cstdint>
#include <ostream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace vyr::test {

// A vector of octets that tests can join, compare and read in a failure report. hex makes one from
// text, operator+ appends to it, and PrintTo writes it out in the same notation, followed by the
// number of octets. When there are none because something failed, the failure text is printed in
// their place.
struct Octets : std::vector<std::uint8_t>
{
    using std::vector<std::uint8_t>::vector;
    Octets(const void* data, std::size_t size)
        : vector(static_cast<const std::uint8_t*>(data), static_cast<const std::uint8_t*>(data) + size)
    {
    }

    std::string failure; // why there are none; shown in place of them

    // Compares failure as well as the octets, so an empty result that carries a failure does not
    // equal hex("").
    friend bool operator==(const Octets&, const Octets&) = default;
    friend Octets operator+(Octets a, const Octets& b)
    {
        a.insert(a.end(), b.begin(), b.end());
        return a;
    }
    friend void PrintTo(const Octets& octets, std::ostream* out)
    {
        if (!octets.failure.empty()) {
            *out << octets.failure;
            return;
        }
        constexpr std::string_view digits = "0123456789ABCDEF";
        constexpr std::size_t most = 400;
        for (std::size_t i = 0; i < octets.size() && i < most; ++i)
            *out << (i == 0 ? "" : " ") << digits[octets[i] >> 4] << digits[octets[i] & 15];
        if (octets.size() > most) *out << " ...";
        *out << " (" << octets.size() << (octets.size() == 1 ? " octet)" : " octets)");
    }
};

// Two digits an octet; spaces and line ends don't count.
inline Octets hex(std::string_view text)
{
    Octets octets;
    // The first digit of an octet waits here; -1 means that none does. Spaces are skipped before
    // this is looked at, so "3 0" gives 0x30 too.
    int high = -1;
    for (const char character : text) {
        if (character == ' ' || character == '\n') continue;
        const std::size_t digit = std::string_view{"0123456789ABCDEFabcdef"}.find(character);
        if (digit == std::string_view::npos) throw std::invalid_argument("no hexadecimal digit: " + std::string{character});
        // The lower case letters stand at 16 to 21 in the digits, so 'a' becomes 16 - 6 = 10 and
        // 'f' becomes 15.
        const int value = static_cast<int>(digit < 16 ? digit : digit - 6);
        if (high < 0) {
            high = value;
        } else {
            octets.push_back(static_cast<std::uint8_t>(high << 4 | value));
            high = -1;
        }
    }
    if (high >= 0) throw std::invalid_argument("an odd number of hexadecimal digits");
    return octets;
}

} // namespace vyr::test
