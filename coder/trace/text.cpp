#include "coder/trace/text.hpp"

#include <algorithm>
#include <cmath>

#include "core/memory/manager.hpp"
#include "vyr/values.h"

namespace vyr {
namespace {

constexpr std::string_view cutMark = " ...";
constexpr std::string_view hexDigits = "0123456789abcdef";

void putHex(TextOut& out, std::uint8_t octet) { out << hexDigits[octet >> 4] << hexDigits[octet & 15]; }

// For sizing the text buffer under VyrGlobal.blockSize: 72 octets of a block count as the record's header, and a block size of
// 112 or less leaves the smallest buffer.
constexpr std::uint32_t headOctets = 72;
constexpr std::uint32_t leastBlock = 112;

std::uint64_t startingRoom(const VyrGlobal& world, std::uint32_t smallest)
{
    constexpr std::uint32_t around = 5; // quotes and the ellipsis
    const std::uint64_t wanted = world.traceLimit != 0 ? std::uint64_t{world.traceLimit} + around : 0;
    if (wanted != 0 && wanted <= smallest) return smallest;
    if (world.blockSize == 0 || world.blockSize >= wanted + headOctets) return std::max<std::uint64_t>(wanted, smallest);
    return world.blockSize > leastBlock ? world.blockSize - headOctets : smallest;
}

} // namespace

TraceText::TraceText(VyrGlobal& world) : world_{world}
{
    constexpr std::uint64_t enoughToStart = 4096; // the limit may be huge, to mean "none"
    world.traceCapacity = smallest;
    const std::uint64_t room = std::min(startingRoom(world, smallest), enoughToStart);
    if (room > smallest) takeBlock(static_cast<std::size_t>(room));
}

void TraceText::takeBlock(std::size_t characters)
{
    if (block_) memory::freeHandle(world_, block_);
    block_ = memory::allocHandle(world_, characters + 1);
    room_ = static_cast<char*>(memory::lockHandle(world_, block_));
    world_.traceCapacity = static_cast<std::uint32_t>(characters);
}

bool TraceText::reserve(std::uint64_t characters)
{
    if (characters <= world_.traceCapacity) return true;
    constexpr std::uint64_t longest = INT32_MAX;
    if (world_.blockSize == 0 && characters > longest) return false;
    const std::uint64_t most = world_.blockSize == 0 ? longest : std::min(startingRoom(world_, smallest), longest);
    if (most > world_.traceCapacity) takeBlock(static_cast<std::size_t>(std::min(characters, most)));
    return characters <= most;
}

TraceText::Shown TraceText::fit(std::size_t count, std::size_t width, std::size_t around)
{
    const std::uint64_t limit = world_.traceLimit;
    const bool isCut = limit != 0 && limit < std::uint64_t{count} * width;
    if (isCut) count = static_cast<std::size_t>(limit / width);
    if (reserve(std::uint64_t{count} * width + around + (isCut ? cutMark.size() : 0))) return {count, isCut};
    return {(world_.traceCapacity - around - cutMark.size()) / width, true};
}

const char* TraceText::plain(std::string_view text)
{
    const auto [count, isCut] = fit(text.size(), 1, 0);
    return (out() << text.substr(0, count) << (isCut ? cutMark : "")).text().data();
}

const char* TraceText::quoted(std::string_view text)
{
    const auto [count, isCut] = fit(text.size(), 1, 2);
    TextOut out = this->out() << '"';
    for (const char character : text.substr(0, count)) {
        const bool isPrintable = _vyrCharFlags[static_cast<std::uint8_t>(character)] & VYR_CHAR_PRINTABLE;
        out << (isPrintable ? character : '?');
    }
    return (out << (isCut ? cutMark : "") << '"').text().data();
}

const char* TraceText::hex(Octets octets, std::size_t width)
{
    if (octets.empty()) return "<no content>";
    const auto [count, isCut] = fit(octets.size() / width, 2 * width, 2);
    TextOut out = this->out() << "0x";
    for (const std::uint8_t octet : octets.first(count * width)) putHex(out, octet);
    return (out << (isCut ? cutMark : "")).text().data();
}

const char* TraceText::characters(const void* characters, std::size_t count, std::size_t width)
{
    const auto [shown, isCut] = fit(count, 2 * width, 2);
    TextOut out = this->out() << "0x";
    const auto* at = static_cast<const std::uint8_t*>(characters);
    for (std::size_t i = 0; i < shown; ++i, at += width) {
        const std::uint64_t character = loadUnsigned(at, static_cast<int>(width));
        for (std::size_t octet = width; octet-- != 0;) putHex(out, static_cast<std::uint8_t>(character >> 8 * octet));
    }
    return (out << (isCut ? cutMark : "")).text().data();
}

const char* TraceText::arcs(Arcs arcs)
{
    constexpr std::uint64_t most = 20;
    constexpr std::uint64_t longestArc = 21; // a blank and 64 bits
    constexpr std::string_view end = " }";
    reserve(std::min(countArcs(arcs), most + 1) * longestArc + 1 + end.size());

    TextOut out = this->out() << '{';
    std::size_t shortened = out.size(); // where to cut so that the ellipsis still fits
    bool isCut = false;
    std::uint64_t count = 0;
    while (const auto arc = arcs.next()) {
        isCut = count++ == most;
        if (!isCut && out.room() >= cutMark.size() + end.size()) shortened = out.size();
        if (!isCut) out << ' ' << *arc;
        isCut = isCut || out.room() < end.size();
        if (isCut) break;
    }
    if (isCut) out.shorten(shortened), out << cutMark;
    return (out << end).text().data();
}

const char* TraceText::identifier(Octets contents, bool isRelative)
{
    constexpr std::string_view cutEnd = "... }";
    constexpr std::size_t mostForOctet = 4;                                     // a blank and three digits
    reserve(std::uint64_t{mostForOctet} * contents.size() + cutEnd.size() + 3); // the first octet may stand for two arcs
    Arcs arcs{contents, isRelative};
    TextOut out{{room_, world_.traceCapacity}};
    out << '{';
    while (const auto arc = arcs.next()) out << ' ' << *arc;
    if (arcs.malformed() || contents.empty()) return hex(contents);
    out << " }";
    if (out.cut()) out.shorten(out.size() - cutEnd.size()), out << cutEnd;
    return out.text().data();
}

const char* TraceText::real(bool isNegative, Octets mantissa, std::int64_t exponent)
{
    // Conversion to decimal takes quadratic time. No realistic mantissa comes near this length.
    constexpr std::size_t mostOctets = 512;
    constexpr std::string_view cutDigits = "...";
    if (mantissa.size() > mostOctets) return hex(mantissa);

    std::array<std::uint8_t, mostOctets> number;
    std::array<char, mostOctets * 5 / 2 + 1> digits;
    std::copy(mantissa.begin(), mantissa.end(), number.begin());
    char* first = digits.end();
    bool isLeft;
    do {
        unsigned rest = 0;
        isLeft = false;
        for (std::uint8_t& octet : std::span{number}.first(mantissa.size())) {
            rest = rest << 8 | octet;
            octet = static_cast<std::uint8_t>(rest / 10);
            rest %= 10;
            isLeft |= octet != 0;
        }
        *--first = static_cast<char>('0' + rest);
    } while (isLeft);

    const std::string_view all{first, static_cast<std::size_t>(digits.end() - first)};
    constexpr std::size_t power = 15; // " * 2^" and an exponent
    const bool fits = reserve(all.size() + isNegative + power + 10);
    const std::size_t room = fits ? all.size() : world_.traceCapacity - power - isNegative;
    TextOut out = this->out() << (isNegative ? "-" : "");
    if (all.size() <= room)
        out << all;
    else
        out << all.substr(0, room - cutDigits.size()) << cutDigits;
    return (out << " * 2^" << exponent).text().data();
}

const char* TraceText::real(double number)
{
    if (number == 0) return std::signbit(number) ? "-0" : "0";
    int exponent = 0;
    auto mantissa = static_cast<std::uint64_t>(std::ldexp(std::frexp(std::fabs(number), &exponent), 56));
    for (exponent -= 56; (mantissa & 0xFF) == 0; exponent += 8) mantissa >>= 8;
    std::array<std::uint8_t, 8> octets;
    store<std::uint64_t>(octets.data(), fromBigEndian(mantissa));
    return real(number < 0, std::span{octets}.last((std::bit_width(mantissa) + 7) / 8), exponent);
}

} // namespace vyr
