/*
 * Checks big-endian integers of arbitrary length: shortening, comparison, arithmetic, hexadecimal
 * text and the bounds kept in a control table. A HugeInteger is a view of octets with a flag for
 * the sign, so the vectors and arrays behind it have to outlive it. Sums and distances are written
 * into room that the caller provides, and the next operation on the same room overwrites them. The
 * arithmetic uses numbers that fit std::int64_t, which lets the machine's own results serve as the
 * reference.
 */
#include "core/model/huge_integer.hpp"

#include <gtest/gtest.h>

#include <array>
#include <string_view>
#include <vector>

#include "core/primitives/integers.hpp"

namespace vyr::test {
namespace {

using Octets = std::vector<std::uint8_t>;

// Turns the view into a vector that can be compared. The sign flag is dropped, so tests check it
// separately where it matters.
Octets copy(const HugeInteger& number) { return {number.octets.begin(), number.octets.end()}; }

// In a signed number a leading 00 or FF may go if the next octet still shows the same sign. 00 80
// is 128 and must stay, since 80 alone is -128; FF 7F is -129, while 7F is 127. An unsigned number
// loses leading zeros regardless of what follows. One octet remains, unless there were none.
TEST(HugeInteger, LosesOnlyOctetsThatAddNothing)
{
    const struct
    {
        Octets octets;
        bool isSigned;
        Octets minimal;
    } cases[] = {
        {{0x00, 0x00, 0x7F}, true, {0x7F}},
        {{0x00, 0x80}, true, {0x00, 0x80}},
        {{0xFF, 0xFF, 0x80}, true, {0x80}},
        {{0xFF, 0x7F}, true, {0xFF, 0x7F}},
        {{0x00, 0x00}, true, {0x00}},
        {{0xFF, 0xFF}, true, {0xFF}},
        {{0x00, 0x00}, false, {0x00}},
        {{0x00, 0x80}, false, {0x80}},
        {{0xFF, 0xFF, 0x80}, false, {0xFF, 0xFF, 0x80}},
        {{}, true, {}},
    };
    for (const auto& [octets, isSigned, minimal] : cases) EXPECT_EQ(copy(HugeInteger{octets, isSigned}.minimal()), minimal);
}

// A number with its octets, in a form of a chosen length.
struct Sample
{
    // The parentheses matter: they create length octets, where braces would ask for a single octet
    // of that value.
    Sample(std::int64_t number, bool isSigned, int length) : value{number}, octets(length), isSigned{isSigned}
    {
        // The conversion to 64 unsigned bits keeps the sign extension, so -1 in three octets
        // becomes FF FF FF.
        putBigEndian(octets.data(), static_cast<std::uint64_t>(number), length);
    }
    // The result points into this sample and is valid as long as the sample is neither moved nor
    // destroyed.
    HugeInteger huge() const { return {octets, isSigned}; }

    std::int64_t value;
    Octets octets;
    bool isSigned;
};

// The flag decides how the octets are read: FF is -1 when signed and 255 when not. The number has
// to fit 64 bits.
std::int64_t valueOf(const HugeInteger& number)
{
    return number.isSigned ? twosComplement(number.octets) : static_cast<std::int64_t>(bigEndian(number.octets));
}

// Numbers around every change of sign and length, short and padded, in both forms, against the machine's own arithmetic.
TEST(HugeInteger, ComparesAddsAndSubtractsLikeTheMachine)
{
    std::vector<Sample> samples;
    for (const std::int64_t number : {0, 1, 127, 128, 255, 256, 32767, 32768, 65535, 65536, -1, -128, -129, -32768, -32769}) {
        const int shortest = twosComplementLength(number);
        samples.emplace_back(number, true, shortest);
        samples.emplace_back(number, true, shortest + 2);
        // A negative number has no unsigned form.
        if (number < 0) continue;
        samples.emplace_back(number, false, unsignedLength(static_cast<std::uint64_t>(number)));
        // A padded unsigned form: 128 has a shortest signed length of 2 and becomes 00 00 80 here.
        samples.emplace_back(number, false, shortest + 1);
    }
    for (const Sample& a : samples) {
        for (const Sample& b : samples) {
            SCOPED_TRACE(std::to_string(a.value) + (a.isSigned ? "" : "u") + ", " + std::to_string(b.value));
            EXPECT_EQ(a.huge() <=> b.huge(), a.value <=> b.value);

            // Three octets more than needed, all marked. Results are placed at the end of the
            // room, so these three must stay untouched.
            Octets room(roomFor(a.huge(), b.huge()) + 3, 0xAA);
            const HugeInteger sum = add(a.huge(), b.huge(), room);
            EXPECT_EQ(valueOf(sum), a.value + b.value);
            // The sum is already minimal, even when a carry or a change of sign altered its
            // length.
            EXPECT_EQ(sum.octets.size(), sum.minimal().octets.size());
            EXPECT_EQ(&sum.octets.back(), &room.back());
            // The last of the three spare octets is the first to change if the sum takes more than
            // roomFor promised.
            EXPECT_EQ(room[2], 0xAA);

            // A distance is unsigned and needs a first number that is not below the second.
            if (a.value < b.value) continue;
            const HugeInteger above = distance(a.huge(), b.huge(), room);
            EXPECT_FALSE(above.isSigned);
            // The shortest unsigned form is expected: 32767 and -32769 are 65536 apart, which
            // takes three octets.
            EXPECT_EQ(copy(above).size(),
                      static_cast<std::size_t>(unsignedLength(static_cast<std::uint64_t>(a.value - b.value))));
            EXPECT_EQ(valueOf(above), a.value - b.value);
        }
    }
}

// An unsigned number whose top bit is set gets an extra zero digit. The octet 80 becomes 0x080,
// which keeps it apart from the signed 0x80.
TEST(HugeInteger, GoesIntoMessagesAsHexadecimalText)
{
    const struct
    {
        Octets octets;
        bool isSigned;
        std::string_view text;
    } cases[] = {{{0x01, 0x2C}, true, "0x012C"}, {{0x80}, false, "0x080"}, {{0x80}, true, "0x80"}, {{}, false, "0x"}};
    for (const auto& [octets, isSigned, text] : cases) {
        const HugeInteger number{octets, isSigned};
        std::vector<char> out(hexTextSize(number), 'x');
        const char* const end = putHexText(out.data(), number);
        // The buffer was filled with x and the view is built without a length, so this also needs
        // the NUL that ends the text.
        EXPECT_EQ(std::string_view{out.data()}, text);
        // The returned pointer stands on the NUL, so a caller can continue writing there.
        EXPECT_EQ(static_cast<std::size_t>(end - out.data()), text.size());
    }
}

// A bound lies in the table as a value of the type would.
struct Stored
{
    std::uint16_t length;
    const std::uint8_t* octets;
};

TEST(HugeInteger, FindsTheBoundsOfItsType)
{
    const std::uint8_t minusOne[] = {0xFF};
    // This is 2 to the power of 64, one more than 64 unsigned bits can hold.
    const std::uint8_t big[] = {0x01, 0, 0, 0, 0, 0, 0, 0, 0};
    const Stored lower{sizeof minusOne, minusOne};
    const Stored upper{sizeof big, big};
    const Stored* const both[] = {&lower, &upper};
    const Stored* const upperOnly[] = {nullptr, &upper};
    // Nodes 0 and 3 lead to a pair of pointers, lower bound first, in which null means no bound on
    // that side. Node 1 leads straight to its one value. Node 2 has the same target as node 1 but
    // is of another sort, so it must yield no bounds.
    const VyrConstraintNode nodes[] = {{5, 14, 0, reinterpret_cast<std::uintptr_t>(both)},
                                       {5, 15, 0, reinterpret_cast<std::uintptr_t>(&lower)},
                                       {0, 1, 0, reinterpret_cast<std::uintptr_t>(&lower)},
                                       {5, 14, 0, reinterpret_cast<std::uintptr_t>(upperOnly)}};
    VyrControlTable table{};
    table.constraints = nodes;
    VyrTypeEntry type{};
    type.kind = VYR_KIND_HUGE_INTEGER;
    type.bound = -1;
    // Together with dataOffset this describes Stored, so that a bound can be read like a value of
    // the type.
    type.lenWidth = sizeof lower.length;
    type.dataOffset = offsetof(Stored, octets);

    // Changes the shared type entry before each lookup, so the cases differ in nothing but the
    // node and the flags.
    const auto bounds = [&](std::uint16_t node, std::uint16_t flags) {
        type.constraint = node;
        type.flags = flags;
        return hugeBounds(table, type);
    };
    const HugeBounds range = bounds(0, VYR_TYPE_PER_BOUNDS);
    ASSERT_TRUE(range.lower && range.upper);
    EXPECT_TRUE(range.lower->isNegative());
    EXPECT_EQ(copy(*range.upper), (Octets{1, 0, 0, 0, 0, 0, 0, 0, 0}));

    const HugeBounds fromMinusOne = bounds(1, VYR_TYPE_PER_BOUNDS);
    EXPECT_TRUE(fromMinusOne.lower && !fromMinusOne.upper);
    const HugeBounds upToBig = bounds(3, VYR_TYPE_PER_BOUNDS);
    EXPECT_TRUE(!upToBig.lower && upToBig.upper);
    const HugeBounds otherNode = bounds(2, VYR_TYPE_PER_BOUNDS);
    EXPECT_TRUE(!otherNode.lower && !otherNode.upper);
    // Without the flag the node belongs to another type.
    const HugeBounds unmarked = bounds(0, 0);
    EXPECT_TRUE(!unmarked.lower && !unmarked.upper);
}

} // namespace
} // namespace vyr::test
