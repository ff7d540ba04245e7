/*
 * Turns octets and bits into hexadecimal, binary and Base64 text. Hexadecimal and binary digits
 * come from tables built at compile time and are stored straight into the writer's block when they
 * fit, with a slower way across blocks otherwise. The grouped and line forms first work out the
 * length of the whole text together with the end tag, and move to lines of their own if it is too
 * long; beginOwnLines and endOwnLines then enclose the output.
 */
#include "xml/text/octet_text.hpp"

#include <algorithm>
#include <array>

#include "core/primitives/digits.hpp"

namespace vyr {
namespace {

// Up to count octets off the front.
Octets takeFront(Octets& octets, std::size_t count)
{
    const auto front = octets.first(std::min(count, octets.size()));
    octets = octets.subspan(front.size());
    return front;
}

constexpr auto hexPairs = [] {
    std::array<std::array<char, 2>, 256> pairs{};
    for (int i = 0; i < 256; ++i) putHex(pairs[i].data(), std::array{static_cast<std::uint8_t>(i)});
    return pairs;
}();

void putPairs(std::uint8_t* place, Octets octets)
{
#pragma GCC unroll 2
    for (std::size_t i = 0; i < octets.size(); ++i) store<std::array<char, 2>>(place + 2 * i, hexPairs[octets[i]]);
}

[[gnu::noinline]] void writeHexAcrossBlocks(XmlWriter& out, Octets octets)
{
    while (!octets.empty()) {
        // All that fit the block, or one octet whose digits lie in two blocks.
        const auto part = takeFront(octets, std::max<std::size_t>(out.room() / 2, 1));
        out.putFilled(2 * part.size(), [part](std::uint8_t* place) { putPairs(place, part); });
    }
}

using EightDigits = std::array<std::uint8_t, 8>;

// The top bit comes first: A5 gives 10100101.
constexpr auto digitsOfOctets = [] {
    std::array<EightDigits, 256> all{};
    for (std::size_t octet = 0; octet < all.size(); ++octet)
        for (std::size_t bit = 0; bit < 8; ++bit) all[octet][bit] = octet & 0x80 >> bit ? '1' : '0';
    return all;
}();

inline void writeBitsOf(XmlWriter& out, std::uint8_t octet, std::uint64_t bitsLeft)
{
    const auto count = static_cast<std::size_t>(std::min<std::uint64_t>(bitsLeft, 8));
    // Stores eight digits even if fewer bits are left; take advances by count alone, so the next
    // output overwrites the others.
    if (out.hasReserve()) [[likely]]
        return store<EightDigits>(out.take(count), digitsOfOctets[octet]);
    out.putFew({digitsOfOctets[octet].data(), count});
}

[[gnu::noinline]] void writeBitsAcrossBlocks(XmlWriter& out, const std::uint8_t* bits, std::uint64_t count)
{
    for (std::uint64_t done = 0; done < count; done += 8) writeBitsOf(out, *bits++, count - done);
}

} // namespace

void writeHex(XmlWriter& out, Octets octets)
{
    // Dividing the room, instead of doubling the size, avoids an overflow.
    if (octets.size() > out.room() / 2) return writeHexAcrossBlocks(out, octets);
    putPairs(out.take(2 * octets.size()), octets);
}

void writeGroupedHex(XmlWriter& out, Octets octets, std::size_t endTag)
{
    if (out.isCompact() || octets.empty()) return writeHex(out, octets);
    const std::uint64_t size = octets.size();
    const std::size_t limit = out.lineLimit();
    // Two digits for each octet and a blank between groups of four: 5 octets take 10 + 1. The size
    // is not zero here, so size - 1 cannot wrap.
    const bool hasOwnLines = out.isTooLong(2 * size + (size - 1) / 4 + endTag);
    if (hasOwnLines) out.beginOwnLines();
    writeHex(out, takeFront(octets, 4));
    while (!octets.empty()) {
        const auto group = takeFront(octets, 4);
        if (hasOwnLines && out.column() + 1 + 2 * group.size() >= limit)
            out.newLine();
        else
            out.put(' ');
        writeHex(out, group);
    }
    if (hasOwnLines) out.endOwnLines();
}

void writeBits(XmlWriter& out, const std::uint8_t* bits, std::uint64_t count)
{
    // The last store writes eight digits however few bits are left, up to seven too many. For 12
    // bits, two stores fill 16 octets.
    if (count + 7 > out.room()) return writeBitsAcrossBlocks(out, bits, count);
    std::uint8_t* const place = out.take(static_cast<std::size_t>(count));
    for (std::size_t i = 0; 8 * i < count; ++i) store<EightDigits>(place + 8 * i, digitsOfOctets[bits[i]]);
}

void writeGroupedBits(XmlWriter& out, const std::uint8_t* bits, std::uint64_t count, std::size_t endTag)
{
    if (out.isCompact() || count == 0) return writeBits(out, bits, count);
    const std::size_t limit = out.lineLimit();
    const bool hasOwnLines = out.isTooLong(count + (count - 1) / 8 + endTag);
    if (hasOwnLines) out.beginOwnLines();
    // A group takes eight digits and a blank, except that the last in a line has no blank, hence
    // the + 1. With 72 columns left, 73 / 9 gives 8 groups, which take 71.
    const std::size_t groupsInLine = (limit - out.blanks() + 1) / 9;
    for (std::uint64_t group = 0; 8 * group < count; ++group) {
        if (group != 0 && hasOwnLines && group % groupsInLine == 0)
            out.newLine();
        else if (group != 0)
            out.put(' ');
        // The last group may be short: of 12 bits, the second group gets 4.
        writeBitsOf(out, bits[group], count - 8 * group);
    }
    if (hasOwnLines) out.endOwnLines();
}

void writeBase64(XmlWriter& out, Octets octets)
{
    constexpr char alphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    while (!octets.empty()) {
        const auto triple = takeFront(octets, 3);
        const std::size_t size = triple.size();
        // Missing octets count as zero bits, and their places become equals signs below: the
        // single octet 01 gives AQ==.
        const std::uint32_t bits = triple[0] << 16 | (size > 1 ? triple[1] << 8 : 0) | (size > 2 ? triple[2] : 0);
        const char group[] = {alphabet[bits >> 18], alphabet[bits >> 12 & 63], size > 1 ? alphabet[bits >> 6 & 63] : '=',
                              size > 2 ? alphabet[bits & 63] : '='};
        out.put({group, sizeof group});
    }
}

void writeBase64Lines(XmlWriter& out, Octets octets, std::size_t endTag)
{
    // Rounded up to whole groups of four characters, so a limit of 78 becomes 80.
    const std::size_t limit = (out.lineLimit() + 3) / 4 * 4;
    const std::uint64_t length = (std::uint64_t{octets.size()} + 2) / 3 * 4;
    if (out.isCompact() || out.column() + length + endTag <= limit) return writeBase64(out, octets);
    out.beginOwnLines();
    // Taken after beginOwnLines, which may change the column. It is a multiple of three, so no
    // padding appears before the last line: 72 free columns hold 54 octets.
    const std::size_t octetsInLine = (limit - out.column()) / 4 * 3;
    while (octets.size() >= octetsInLine) {
        writeBase64(out, takeFront(octets, octetsInLine));
        out.newLine();
    }
    writeBase64(out, octets);
    out.endOwnLines();
}

} // namespace vyr
