/*
 * Decides whether two leaf values are equal: strings, REALs, big integers, object identifiers and
 * clock times. Strings in one piece are compared directly. Segmented ones go through two Readers
 * that advance together by the shorter remainder, so where segments begin makes no difference.
 * Octets that are not in memory are compared as marked objects by way of each side's own world.
 * REALs and times are first brought to a common form, so that two ways of holding the same value
 * compare equal. An unreadable or missing value generally yields false instead of an error.
 */
#include "values/compare/leaves.hpp"

#include <algorithm>
#include <cstring>

#include "core/base/undo.hpp"
#include "core/model/arcs.hpp"
#include "core/model/facts.hpp"
#include "core/model/huge_integer.hpp"
#include "core/primitives/named_bits.hpp"
#include "values/real/decimal.hpp"
#include "values/real/special.hpp"
#include "vyr/flags.h"

namespace vyr {
namespace {

// ---- Marked objects ----

// Both chains hold the same octets, whatever their blocks.
bool sameChain(const ObjectChain* a, const ObjectChain* b)
{
    std::uint32_t usedA = 0;
    std::uint32_t usedB = 0;
    for (;;) {
        while (a && usedA == a->length) a = a->next, usedA = 0;
        while (b && usedB == b->length) b = b->next, usedB = 0;
        // Used-up and empty blocks have been skipped, so null means the end of a chain, and the
        // two are equal if both end here. Blocks of 3 and 5 octets against 4 and 4 are compared in
        // runs of 3, 1 and 4.
        if (!a || !b) return a == b;
        const std::uint32_t count = std::min(a->length - usedA, b->length - usedB);
        if (std::memcmp(a->data + usedA, b->data + usedB, count) != 0) return false;
        usedA += count;
        usedB += count;
    }
}

// Objects whose octets are not in memory.
bool sameObjects(VyrGlobal& worldA, const Piece& a, VyrGlobal& worldB, const Piece& b)
{
    if (a.object != b.object || a.length != b.length) return false;
    if (a.held == b.held) return true;
    // Other kinds of object are equal only if both sides hold the same pointer.
    if (a.object != VYR_FILE && a.object != VYR_OBJECT_CHAIN) return false;
    const auto get = [](VyrGlobal& world, const Piece& piece) {
        // The flag is set just while getObj runs; each world gets its own flags back.
        const Restore flags{world.decFlags, world.decFlags | SMART_POINTER};
        return memory::getObj(world, const_cast<std::uint8_t*>(piece.held));
    };
    const void* const first = get(worldA, a);
    const void* const second = get(worldB, b);
    if (!first || !second) return false;
    if (a.object == VYR_OBJECT_CHAIN)
        return sameChain(static_cast<const ObjectChain*>(first), static_cast<const ObjectChain*>(second));
    // For VYR_FILE the text that getObj returns is compared up to its NUL. The file is not read
    // here.
    return std::strcmp(static_cast<const char*>(first), static_cast<const char*>(second)) == 0;
}

// ---- Strings ----

bool bitAt(const std::uint8_t* data, std::uint64_t bit) { return data[bit / 8] >> (7 - bit % 8) & 1; }

bool sameBits(const std::uint8_t* a, std::uint64_t fromA, const std::uint8_t* b, std::uint64_t fromB, std::uint64_t count)
{
    // Both begin at an octet, so whole octets can be compared at once. With 11 bits, one octet
    // goes to memcmp, and the XOR of the next two is shifted right by 5 to leave the first 3 bits.
    // When no bits are left over, the octet behind is not touched.
    if (fromA % 8 == 0 && fromB % 8 == 0) {
        const std::uint8_t* const x = a + fromA / 8;
        const std::uint8_t* const y = b + fromB / 8;
        if (std::memcmp(x, y, count / 8) != 0) return false;
        return count % 8 == 0 || (x[count / 8] ^ y[count / 8]) >> (8 - count % 8) == 0;
    }
    for (std::uint64_t i = 0; i < count; ++i)
        if (bitAt(a, fromA + i) != bitAt(b, fromB + i)) return false;
    return true;
}

// Iterates over the units of a string, across its segments.
class Reader
{
public:
    explicit Reader(const Value& string) : pieces_{string}, segment_{pieces_.begin()} { load(); }

    // Whether units are left in this segment or a later one.
    bool more()
    {
        // Moves past used-up and empty segments. Call this before left(), piece() or skip(), which
        // all work on the current segment.
        while (!atEnd() && left() == 0) {
            ++segment_;
            load();
        }
        return !atEnd();
    }
    std::uint64_t left() const { return units() - used_; }
    void skip(std::uint64_t units) { used_ += units; }

    const Piece& piece() const { return piece_; }
    std::uint64_t position() const { return used_; }

    // An object that can't be read, or no data where there should be some.
    bool hasNoOctets() const { return !piece_.data; }

private:
    bool atEnd() const { return segment_ == pieces_.end(); }
    // Without data the length stands in for the units. Otherwise more() would take an object for
    // an empty segment and pass over it.
    std::uint64_t units() const { return piece_.data ? piece_.units : piece_.length; }
    void load()
    {
        used_ = 0;
        if (!atEnd()) piece_ = *segment_;
    }

    // Must be declared before segment_, which is initialised from it.
    Pieces pieces_;
    Pieces::Iterator segment_;
    Piece piece_{};
    std::uint64_t used_ = 0;
};

// Uses up the reader, so it suits only the last step of a comparison.
bool onlyZeros(Reader& bits)
{
    while (bits.more()) {
        if (bits.hasNoOctets()) return false;
        // A 1 bit behind the position ends the search. In 10100000 three bits are significant, so
        // from position 3 on there are only zeros.
        if (significantBits(bits.piece().data, bits.piece().units) > bits.position()) return false;
        bits.skip(bits.left());
    }
    return true;
}

[[gnu::noinline]] bool sameUnits(const Value& a, const Value& b)
{
    const Unit unit = a.kind().unit;
    Reader x{a};
    Reader y{b};
    for (;;) {
        const bool moreX = x.more();
        const bool moreY = y.more();
        // One side has ended. The longer one may still be equal if either type has named bits and
        // the rest is zeros.
        if (!moreX || !moreY)
            return moreX == moreY || ((hasNamedBits(a.type) || hasNamedBits(b.type)) && onlyZeros(moreX ? x : y));
        std::uint64_t count = std::min(x.left(), y.left());
        if (x.hasNoOctets() || y.hasNoOctets()) {
            // Octets that can't be read can't be split, so such a segment must line up with a
            // whole segment of the other side.
            if (x.position() != 0 || y.position() != 0) return false;
            if (!samePiece(a, x.piece(), b, y.piece())) return false;
        } else if (unit == Unit::bit) {
            if (!sameBits(x.piece().data, x.position(), y.piece().data, y.position(), count)) return false;
        } else {
            const std::uint64_t width = octetsOf(unit, 1);
            const std::uint8_t* const first = x.piece().data + x.position() * width;
            if (std::memcmp(first, y.piece().data + y.position() * width, count * width) != 0) return false;
        }
        x.skip(count);
        y.skip(count);
    }
}

// Reads no further than the shorter text. A long one may be compared with all objects of a set, for each of many open types.
bool sameText(const Value& a, const Value& b)
{
    // A room of 0 means that the type sets no limit in place; the largest number then lets
    // std::min pick the other side's limit.
    const auto roomFor = [](const Value& text) {
        const std::uint64_t room = roomInPlace(text.type);
        return room == 0 ? UINT64_MAX : room;
    };
    const std::uint64_t room = std::min(roomFor(a), roomFor(b));
    if (room == UINT64_MAX) return std::strcmp(reinterpret_cast<const char*>(a.at), reinterpret_cast<const char*>(b.at)) == 0;

    const auto lengthOf = [&](const Value& text) {
        // One character beyond the smaller room is enough to see that a text is longer. If a has
        // room for 4 and b, without a limit, holds "abcdef", b counts as 5 and a as at most 4, so
        // they differ.
        const auto most = static_cast<std::size_t>(std::min(roomFor(text), room + 1));
        return strnlen(reinterpret_cast<const char*>(text.at), most);
    };
    const std::size_t length = lengthOf(a);
    return length == lengthOf(b) && std::memcmp(a.at, b.at, length) == 0;
}

} // namespace

bool sameString(const Value& a, const Value& b)
{
    const bool isOnePiece = a.kind().links == Links::none && b.kind().links == Links::none;
    if (!isOnePiece || a.type.kind == VYR_KIND_BIT_STRING_INT || b.type.kind == VYR_KIND_BIT_STRING_INT) return sameUnits(a, b);

    if (formOf(a.type) == Form::text && formOf(b.type) == Form::text) return sameText(a, b);
    const Piece x = onlyPiece(a, formOf(a.type));
    const Piece y = onlyPiece(b, formOf(b.type));
    if (a.kind().unit != Unit::bit) return samePiece(a, x, b, y);
    const bool canBeCompared = x.data && y.data && x.units == y.units;
    // Different bit counts are not yet a difference, since named bits allow trailing zeros, and
    // objects have no data here. sameUnits deals with both.
    return canBeCompared ? sameBits(x.data, 0, y.data, 0, x.units) : sameUnits(a, b);
}

bool samePiece(const Value& a, const Piece& x, const Value& b, const Piece& y)
{
    if (x.length != y.length) return false;
    // Empty pieces are equal even if one has a null pointer, so this must come before the test for
    // missing data.
    if (x.length == 0) return true;
    if (x.missing() || y.missing()) return false;
    if (!x.data || !y.data) return sameObjects(a.world, x, b.world, y);
    return x.units == y.units && std::memcmp(x.data, y.data, octetsOf(a.kind().unit, x.units)) == 0;
}

std::string_view textOf(const Value& text)
{
    const Piece piece = onlyPiece(text, Form::text);
    return asText(piece.octets());
}

VyrRealSpecial specialOf(const RealValue& real)
{
    if (real.selector != 1) return specialOf(real.number, real.width);
    const VyrRealSpecial named = specialNamed(real.text);
    if (named != VYR_REAL_ORDINARY) return named;
    const DecimalText text{real.text};
    // A text that isn't a valid number counts as ordinary; no error is raised.
    if (text.fault() != Row::noMessage || !text.number.isZero()) return VYR_REAL_ORDINARY;
    return text.number.isNegative ? VYR_REAL_MINUS_ZERO : VYR_REAL_ZERO;
}

bool sameReal(const Value& a, const Value& b)
{
    const RealValue x = realValue(a);
    const RealValue y = realValue(b);
    if (x.selector == 1 && y.selector == 1) return compareReals(x.text, y.text) == RealOrder::equal;
    const VyrRealSpecial special = specialOf(x);
    if (special != specialOf(y)) return false;
    // Ordinary values with the same selector are both numbers here, as two texts were settled
    // above. Zeros and NOT-A-NUMBER must not get as far as ==, which takes 0 and -0 as equal and
    // NOT-A-NUMBER as unequal to itself.
    return special != VYR_REAL_ORDINARY || (x.selector == y.selector && x.number == y.number);
}

bool sameHugeInteger(const Value& a, const Value& b)
{
    const Piece x = onlyPiece(a, Form::pointer);
    const Piece y = onlyPiece(b, Form::pointer);
    if (x.missing() || y.missing()) return false;
    const auto number = [](const Value& value, const Piece& piece) {
        // Each side is read with the sign of its own type, so the same octets may be different
        // numbers.
        return HugeInteger{piece.octets(), isSigned(value.type)};
    };
    return number(a, x) == number(b, y);
}

bool sameArcs(const Value& a, const Value& b)
{
    Arcs x{a};
    Arcs y{b};
    for (;;) {
        const auto arc = x.next();
        if (arc != y.next()) return false;
        // Both stopped after the same arcs. Malformed octets may be what stopped them, and those
        // equal nothing.
        if (!arc) return !x.malformed() && !y.malformed();
    }
}

ClockNumbers numbersOf(const VyrTimeStruct& time, TimeType type)
{
    const bool isUtcTime = type == TimeType::utc;
    // A UTCTime has two digits for the year: 1999 becomes 99. Adding 100 keeps negative years in
    // range, so -1 becomes 99 too.
    const auto year = static_cast<std::int16_t>(isUtcTime ? (time.year % 100 + 100) % 100 : time.year);
    const bool isUniversal = time.utc || (isUtcTime && time.mindiff == 0);
    const std::int16_t difference = isUniversal ? std::int16_t{0} : time.mindiff;
    // The last number keeps a GeneralizedTime with "Z" apart from a local one, as both have the
    // difference 0.
    return {year, time.month, time.day, time.hour, time.minute, time.second, time.millisec, difference, isUniversal};
}

bool sameTime(const VyrTimeStruct& a, const VyrTimeStruct& b, TimeType type)
{
    return numbersOf(a, type) == numbersOf(b, type);
}

bool sameTime(std::string_view a, std::string_view b, TimeType type)
{
    // Identical texts are equal even if they are no valid times.
    if (a == b) return true;
    auto x = readClock(a, type);
    auto y = readClock(b, type);
    if (!x || !y) return false;
    // The longer fraction sets the range, so extra digits on either side are looked at as well.
    // Without fractions the loop doesn't run.
    for (std::size_t place = std::max(x->places(), y->places()); place-- > 0;)
        if (x->digitAt(place) != y->digitAt(place)) return false;
    return sameTime(x->whole(), y->whole(), type);
}

std::optional<ExactTime> readClock(std::string_view text, TimeType type)
{
    VyrTimeStruct rounded;
    std::string_view rest = text;
    // Anything left behind the time makes the text invalid. The numbers in rounded serve only this
    // check; the result is made from the text itself.
    if (!takeTime(rest, type, rounded) || !rest.empty()) return std::nullopt;
    return ExactTime{{text, type}};
}

} // namespace vyr
