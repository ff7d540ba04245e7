/*
 * Prints encodings for a human reader: binary ones as hex with long runs folded, XML ones as text
 * with long data cut. printHex passes short input on to vyrPrintHex and otherwise calls
 * printHexLine until the octets it returns are used up. The XML path sends characters through
 * XmlOut, which holds them back until a piece is full, so it needs a flush at the end.
 */
#include "diag/harness/dumps.hpp"

#include <algorithm>
#include <array>
#include <cstdio>
#include <string_view>

#include "core/base/octets.hpp"
#include "core/primitives/digits.hpp"
#include "vyr/debug.h"
#include "vyr/memory.h"
#include "vyr/print.h"
#include "vyr/test_harness.h"

namespace vyr::harness {
namespace {

// Prints one line of a shortened dump and returns the octets that are left.
Octets printHexLine(VyrGlobal& world, Octets octets)
{
    constexpr std::size_t shortestRun = 14;
    constexpr int groupWidth = 9; // four octets and a blank
    constexpr int lineWidth = 8 * groupWidth;

    // An octet starts at column 69 at the latest. Its two digits lead to 71, a run with a
    // ten-digit length adds 23 characters, and padding ends at 99, within the 108 of the buffer.
    char line[lineWidth + 4 * groupWidth];
    int width = 0;
    while (!octets.empty() && width < lineWidth - 1) {
        putHex(line + width, octets.first(1));
        width += 2;
        const auto run = std::ranges::find_if(octets, [&](std::uint8_t octet) { return octet != octets[0]; }) - octets.begin();
        if (static_cast<std::size_t>(run) >= shortestRun) {
            width += std::snprintf(line + width, sizeof line - width, "...(length=%lld) ", static_cast<long long>(run));
            while (width % groupWidth != 0) line[width++] = ' ';
            octets = octets.subspan(run);
        } else {
            // The fourth octet of a group ends at column 8 and gets a blank. The last group ends
            // at 71, gets none and ends the loop.
            if (width % groupWidth == groupWidth - 1 && width != lineWidth - 1) line[width++] = ' ';
            octets = octets.subspan(1);
        }
    }
    vyrPrint(&world, "%.*s\n", width, line);
    return octets;
}

// Gathers the characters of an XML text into pieces that print routines with a buffer of 2 KiB can take.
class XmlOut
{
public:
    explicit XmlOut(VyrGlobal& world) : world_{world} {}

    void put(char c)
    {
        const auto octet = static_cast<unsigned char>(c);
        // A zero octet would end the text of a %s, so control characters are written as \x00 and
        // the like, behind the characters still waiting.
        if (octet < 0x20 && c != '\t' && c != '\n' && c != '\r') {
            vyrPrint(&world_, "%s\\x%.2X", take(), octet);
            return;
        }
        if (length_ == pieceLength) flush();
        piece_[length_++] = c;
    }
    void cut() { vyrPrint(&world_, "%s...", take()); }
    void flush() { vyrPrint(&world_, "%s", take()); }

private:
    static constexpr std::size_t pieceLength = 1984;

    // Empties the piece but leaves its characters in place, so the result holds only until the
    // next put.
    const char* take()
    {
        piece_[length_] = '\0';
        length_ = 0;
        return piece_.data();
    }

    VyrGlobal& world_;
    std::array<char, pieceLength + 1> piece_;
    std::size_t length_ = 0;
};

} // namespace

void printHex(VyrGlobal& world, const VyrBuf& encoding)
{
    constexpr std::uint32_t shortenedFrom = 1024;
    const bool isPlain = encoding.value && vyrTestObj(&world, encoding.value) == VYR_OBJECT_NONE;
    if (!isPlain || encoding.length < shortenedFrom) return vyrPrintHex(&world, encoding.value, encoding.length);
    for (Octets octets{encoding.value, encoding.length}; !octets.empty();) octets = printHexLine(world, octets);
}

} // namespace vyr::harness

void vyrPrintXmlEncodedMessage(VyrGlobal* world, const char* text, std::uint32_t length)
{
    constexpr std::size_t longestData = 1024;
    if (!world || !text || length == 0) return;

    vyr::harness::XmlOut out{*world};
    bool inTag = false;
    std::size_t data = 0; // characters since the last tag
    for (const char c : std::string_view{text, length - 1}) {
        if (c == '<') inTag = true;
        data = inTag ? 0 : data + 1;
        if (c == '>') inTag = false;
        // Of 2000 characters of data the first 1024 are printed, number 1025 prints the dots, and
        // the rest nothing. Tags keep the count at 0 and appear whole.
        if (data <= longestData) out.put(c);
        if (data == longestData + 1) out.cut();
    }
    out.put(text[length - 1]); // shown even where data is cut
    out.flush();
}
