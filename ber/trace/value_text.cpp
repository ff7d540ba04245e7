/*
 * Renders a value that holds no others as the text of a trace line. valueText chooses by the
 * family of the value's kind. Strings take a longer way: Joined copies their pieces into one
 * block, and a helper reshapes that copy to match the encoding, so the value itself stays
 * unchanged. A CONTAINING value comes back to valueText with its encoded string.
 */
#include "ber/trace/value_text.hpp"

#include <algorithm>
#include <cmath>

#include "ber/string_types.hpp"
#include "core/base/errors.hpp"
#include "core/model/facts.hpp"
#include "core/model/huge_integer.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/integers.hpp"
#include "core/primitives/named_bits.hpp"
#include "values/real/special.hpp"
#include "values/time/struct_text.hpp"

namespace vyr::ber {
namespace {

// ---- Strings ----

// The data of a string in one piece, after lead octets that are free.
struct Joined
{
    // Measures the pieces in a first pass and copies them in a second, since the block is
    // allocated in one go. The lead octets are not written here; the caller must fill them before
    // it shows them.
    Joined(const Value& string, std::size_t lead)
    {
        const Unit unit = string.kind().unit;
        std::uint64_t total = lead;
        for (const Piece piece : Pieces{string}) {
            units += piece.units;
            total += octetsOf(unit, piece.units);
            // One piece held as an object marks the whole string, so callers test this before they
            // use octets.
            isObject |= piece.object != VYR_OBJECT_NONE;
        }
        VyrGlobal& world = string.world;
        const auto size = static_cast<std::size_t>(checkedUnits(world, total + 1) - 1); // segments may share their data
        octets = {static_cast<std::uint8_t*>(memory::lockHandle(world, memory::allocHandle(world, size + 1))), size};
        std::uint8_t* end = octets.data() + lead;
        for (const Piece piece : Pieces{string})
            if (piece.units != 0) end = std::copy_n(piece.data, octetsOf(unit, piece.units), end);
    }

    std::span<std::uint8_t> octets;
    std::uint64_t units = 0;
    bool isObject = false;
};

const char* bitsText(TraceText& text, const Value& value)
{
    const Joined bits{value, 1};
    if (bits.isObject) return "<OBJECT HANDLE>";
    const bool isTrimmed = value.world.encRules != VYR_BER && value.type.index != 0; // X.690 11.2.2
    const std::uint64_t count = isTrimmed ? significantBits(bits.octets.data() + 1, bits.units) : bits.units;
    const auto octets = bits.octets.first(static_cast<std::size_t>(1 + octetsOf(Unit::bit, count)));
    // X.690 8.6.2: the contents begin with the number of unused bits.
    const auto unused = static_cast<std::uint8_t>(-count & 7);
    // For 10 bits, -10 & 7 gives 6 unused ones; octets spans the lead and two more, and the mask
    // 0xC0 keeps the top two bits of the last. With no bits only the lead octet is left, unused is
    // 0 and the mask is skipped.
    octets[0] = unused;
    if (unused != 0) octets.back() &= static_cast<std::uint8_t>(0xFF << unused);
    return text.hex(octets);
}

// Without the separators that the encoding leaves out.
const char* timeText(TraceText& text, const VyrTypeEntry& type, std::string_view time)
{
    // A '0' in the pattern marks a character to keep, and the rest is dropped: under a pattern
    // 00:00 the time 12:34 becomes 1234. A pattern may have at most 20 of them, the size of
    // digits.
    const std::string_view pattern = timePattern(type.subKind);
    if (time.size() < pattern.size()) return text.quoted(time);
    std::array<char, 20> digits;
    std::size_t count = 0;
    for (std::size_t i = 0; i < pattern.size(); ++i)
        if (pattern[i] == '0') digits[count++] = time[i];
    // A pattern without a '0' stands for a prefix, which is cut off; an empty one leaves the time
    // whole.
    return text.quoted(count != 0 ? std::string_view{digits.data(), count} : time.substr(pattern.size()));
}

// In as few octets as the encoding takes.
const char* hugeText(TraceText& text, const VyrTypeEntry& type, std::span<std::uint8_t> octets)
{
    if (octets.size() < 2) return text.hex(octets);
    octets[0] = 0; // the free one, for numbers that would look negative
    const HugeInteger number = HugeInteger{octets.subspan(1), isSigned(type)}.minimal();
    const bool needsZero = !number.isSigned && number.octets[0] >= 0x80;
    // The octet before the minimal number is 0, being either the free one or a leading zero that
    // minimal() dropped. An unsigned 80 is therefore shown as 00 80, because 80 alone would read
    // as -128.
    return text.hex(octets.last(number.octets.size() + needsZero));
}

const char* stringText(TraceText& text, const Value& value)
{
    const KindInfo& kind = value.kind();
    if (kind.family == Family::bitString) return bitsText(text, value);
    const bool isNumber = kind.family == Family::hugeInteger;
    // The bool serves as the lead: one octet for a huge integer, which may need a zero in front,
    // and none for the other families.
    const Joined string{value, isNumber};
    if (string.isObject) return "<OBJECT HANDLE>";
    switch (kind.family) {
        case Family::hugeInteger: return hugeText(text, value.type, string.octets);
        case Family::characterString:
            if (kind.unit == Unit::octet) return text.quoted(asText(string.octets));
            if (string.units == 0) return text.hex({});
            return text.characters(string.octets.data(), static_cast<std::size_t>(string.units),
                                   kind.unit == Unit::character2 ? 2 : 4);
        case Family::timeText: return timeText(text, value.type, asText(string.octets));
        case Family::encodedOid: return text.identifier(string.octets, value.type.kind == VYR_KIND_RELATIVE_OID_ENCODED);
        default: return text.hex(string.octets);
    }
}

// ---- Numbers and times ----

const char* realText(TraceText& text, const Value& value)
{
    const RealValue real = realValue(value);
    const bool isText = real.selector != 0 || real.text.data();
    const VyrRealSpecial special = isText ? specialNamed(real.text) : specialOf(real.number, real.width);
    if (special != VYR_REAL_ORDINARY) return specialNotation(special);
    if (isText) return text.plain(real.text);

    // The shortest mantissa, as the encoding has it.
    constexpr int digits = 53;
    int exponent = 0;
    // For 6.0 frexp gives 0.75 and exponent 3, so the mantissa is 3 * 2^51 with 51 zeros. Shifted
    // it is 3, and the exponent becomes 3 - 53 + 51 = 1: 3 * 2^1. Zero must have returned as a
    // special value above, since its 64 zeros would be too many for the shift.
    auto mantissa = static_cast<std::uint64_t>(std::ldexp(std::frexp(std::fabs(real.number), &exponent), digits));
    const int zeros = std::countr_zero(mantissa);
    std::array<std::uint8_t, 8> octets;
    putBigEndian(octets.data(), mantissa >> zeros, 8);
    return text.real(std::signbit(real.number), octets, exponent - digits + zeros);
}

const char* clockText(TraceText& text, const Value& value)
{
    // Stays empty when the time can't be written, so that the trace line merely lacks its text.
    const char* result = "";
    const TimeType which = value.type.kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
    quietly(value.world, [&] { // a decoder may have let pass what can't be written
        const StructText time{value.world, value.load<VyrTimeStruct>(), which, {false, value.world.encRules != VYR_BER}};
        result = text.quoted(asText(time.octets()));
    });
    return result;
}

} // namespace

const char* valueText(TraceText& text, const Value& value)
{
    const VyrTypeEntry& type = value.type;
    switch (value.kind().family) {
        case Family::integer:
        case Family::enumerated:
            return value.kind().isSigned ? text.number(value.signedAt(0, type.lenWidth))
                                         : text.number(value.unsignedAt(0, type.lenWidth));
        case Family::boolean: return value.load<std::uint8_t>() != 0 ? "TRUE" : "FALSE";
        case Family::null: return "NULL";
        case Family::real: return realText(text, value);
        case Family::objectIdentifier: return text.arcs(Arcs{value});
        case Family::timeStruct: return clockText(text, value);
        case Family::containing: {
            const VyrFieldEntry& encoded = *containedParts(value.table(), type).encoded;
            const Value string = valueIn(value.world, value.table().types[encoded.type], value.at + encoded.offset);
            // An encoded form that was dropped after decoding has a null data pointer and gives an
            // empty text.
            return string && loadPointer(string.at + string.type.dataOffset) ? valueText(text, string) : "";
        }
        case Family::openType: {
            const OpenTypeParts parts = openTypeParts(value);
            if (parts.length == 0 || !parts.encoding) return "";
            const HeldData encoding = heldData(value, parts.encoding, parts.length);
            if (encoding.object != VYR_OBJECT_NONE) return "<OBJECT HANDLE>";
            return text.hex({encoding.data, parts.length});
        }
        default: return value.kind().isString() ? stringText(text, value) : "";
    }
}

} // namespace vyr::ber
