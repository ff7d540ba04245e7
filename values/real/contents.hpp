// The contents octets of REAL (X.690 8.5), which BER, DER, CER and PER share.
//
//     first octet
//     none         zero
//     40 to 43     a special value, alone: VyrRealSpecial
//     1sbb ffee    binary: sign, base 2, 8 or 16, scale factor, octets of the exponent; then the exponent and the mantissa
//     01 02 03     decimal: a text in the form NR1, NR2 or NR3 follows
//
// Encoding allocates nothing, because long runs of digits stay in the value:
//
//     const RealOctets contents = encodeReal(value, DecimalStyle::canonical);
//     putLength(contents.size());
//     for (const auto part : contents.parts()) put(part);
//
// Decoding reports what is wrong. If the report returns, there still is a value:
//
//     const RealContents contents = decodeReal(world, octets, RealRules::basic);
//     storeReal(world, place, type.size, contents.toNumber(world));
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "core/base/octets.hpp"
#include "core/model/value.hpp"
#include "values/real/special.hpp"

namespace vyr {

// ---- Encoding ----

struct RealOctets
{
    std::size_t size() const { return headSize + whole.size() + fraction.size() + tailSize; }

    // The contents in parts, which may be written forwards or backwards. They are valid as long as this object.
    std::array<Octets, 4> parts() const;

    std::array<std::uint8_t, 10> head{};
    std::uint8_t headSize = 0;
    std::uint8_t tailSize = 0;
    std::array<char, 16> tail{};
    std::string_view whole{}; // digits in the value
    std::string_view fraction{};
};

// How decimal texts are encoded. Numbers have one form only.
enum class DecimalStyle : std::uint8_t
{
    asWritten,
    canonical // X.690 11.3.2: 125.E-1 for 12.50. VYR_COMPAT_KEEP_REAL_TEXTS turns this off
};

// A value that is missing or is not a valid REAL ends the call.
RealOctets encodeReal(const Value& real, DecimalStyle style);
RealOctets encodeReal(double number, int width = sizeof(double));

// ---- Decoding ----

enum class RealRules : std::uint8_t
{
    basic,
    canonical // PER: base 2 and the shortest mantissa
};

// A number mantissa * 2 ^ exponent.
struct BinaryReal
{
    bool isNegative = false;
    Octets mantissa{};
    std::int64_t exponent = 0;
};

struct RealContents
{
    enum class Form : std::uint8_t
    {
        special, // or zero
        binary,
        decimal
    };

    // Whether a mixed REAL (number or text) stores this as text.
    bool isText() const { return form == Form::decimal || (form == Form::special && text != "0"); }

    double toNumber(VyrGlobal& world) const;

    // The text for a decimal value: a constant, or part of the octets that were decoded or of room.
    std::string_view toText(std::span<char, 32> room) const;

    Form form = Form::special;
    double number = 0;          // unless decimal
    std::string_view text{"0"}; // unless binary
    BinaryReal binary{};        // as it was received: traces show it
};

RealContents decodeReal(VyrGlobal& world, Octets octets, RealRules rules);

} // namespace vyr
