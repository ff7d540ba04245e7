/*
 * Produces the content octets of a REAL, in base 2 from a double and in base 10 from a text. Both
 * paths first pass special values to encodeSpecial and put any other value into a RealOctets,
 * whose parts in sequence are the contents. Doubles and special values need the head alone.
 * Decimal ones point into the caller's text, which must outlive the result.
 */
#include <algorithm>
#include <bit>

#include "core/base/errors.hpp"
#include "core/base/octets.hpp"
#include "core/model/facts.hpp"
#include "core/primitives/integers.hpp"
#include "values/real/contents.hpp"
#include "values/real/decimal.hpp"
#include "vyr/flags.h"

namespace vyr {
namespace {

// Zero has no octets, the others one.
RealOctets encodeSpecial(VyrRealSpecial special)
{
    return {.head = {static_cast<std::uint8_t>(special)},
            .headSize = special == VYR_REAL_ZERO ? std::uint8_t{0} : std::uint8_t{1}};
}

RealOctets encodeCanonical(const Decimal& decimal)
{
    // The digits are written as an integer: 12.5 has the exponent 1 and 3 digits, so 125 is
    // followed by .E and 1 - 3 + 1 = -1.
    constexpr std::uint8_t nr3 = 3;
    RealOctets octets{.head = {nr3, '-'}, .headSize = decimal.isNegative ? std::uint8_t{2} : std::uint8_t{1}};
    octets.whole = decimal.whole;
    octets.fraction = decimal.fraction;
    TextOut tail{octets.tail};
    const std::int64_t exponent = decimal.exponent - static_cast<std::int64_t>(decimal.count()) + 1;
    // X.690 11.3.2 wants an exponent of zero written as +0.
    tail << (exponent == 0 ? ".E+" : ".E") << exponent;
    octets.tailSize = static_cast<std::uint8_t>(tail.size());
    return octets;
}

RealOctets encodeText(VyrGlobal& world, std::string_view text, DecimalStyle style)
{
    if (!text.data()) raise(world, Row::badDecimalReal);
    if (const VyrRealSpecial special = specialNamed(text); special != VYR_REAL_ORDINARY) return encodeSpecial(special);

    const DecimalText decimal{text};
    const bool canonical = style == DecimalStyle::canonical && !(world.compatFlags & VYR_COMPAT_KEEP_REAL_TEXTS);
    // Canonical contents are built anew from the digits. Otherwise the text is kept as it stands
    // and only has to have one of the three forms, whose number becomes the first octet.
    const Row fault = canonical ? decimal.fault() : decimal.form() ? Row::noMessage : Row::badDecimalReal;
    if (fault != Row::noMessage) raise(world, fault, decimal.writtenExponent);

    const Decimal& number = decimal.number;
    // Texts such as 0.0 are not among the special names, yet they are zeros and get the same
    // contents.
    if (number.isZero()) return encodeSpecial(number.isNegative ? VYR_REAL_MINUS_ZERO : VYR_REAL_ZERO);
    if (canonical) return encodeCanonical(number);
    return {.head = {static_cast<std::uint8_t>(decimal.form())}, .headSize = 1, .whole = text};
}

} // namespace

// The spans of the head and the tail point into this object, so it must outlive them.
std::array<Octets, 4> RealOctets::parts() const
{
    return {std::span{head}.first(headSize), asOctets(whole), asOctets(fraction), asOctets({tail.data(), tailSize})};
}

RealOctets encodeReal(double number, int width)
{
    if (const VyrRealSpecial special = specialOf(number, width); special != VYR_REAL_ORDINARY) return encodeSpecial(special);

    const auto bits = std::bit_cast<std::uint64_t>(number);
    const auto fraction = bits & ((std::uint64_t{1} << 52) - 1);
    const auto biased = static_cast<int>(bits >> 52 & 0x7FF); // 0: the number is subnormal

    // X.690 11.3.1: base 2, no scale factor, an odd mantissa.
    std::uint64_t mantissa = fraction | std::uint64_t{biased != 0} << 52;
    // The mantissa has a set bit, as zeros were handled above. 12.5 is 25 * 2^48 here and has the
    // biased exponent 1026; without the 48 zeros the exponent is 1026 - 1075 + 48 = -1.
    const int zeros = std::countr_zero(mantissa);
    mantissa >>= zeros;
    const int exponent = std::max(biased, 1) - 1075 + zeros;

    const int exponentLength = twosComplementLength(exponent); // 1 or 2
    const int mantissaLength = unsignedLength(mantissa);       // up to 7
    RealOctets octets{.headSize = static_cast<std::uint8_t>(1 + exponentLength + mantissaLength)};
    // The low bits hold the length of the exponent less one. 12.5 gives the octets 80 FF 19, and
    // -12.5 gives C0 FF 19.
    octets.head[0] = static_cast<std::uint8_t>((number < 0 ? 0xC0 : 0x80) | (exponentLength - 1));
    putBigEndian(&octets.head[1], static_cast<std::uint64_t>(exponent), exponentLength);
    putBigEndian(&octets.head[1 + exponentLength], mantissa, mantissaLength);
    return octets;
}

RealOctets encodeReal(const Value& real, DecimalStyle style)
{
    VyrGlobal& world = real.world;
    if (!real) raise(world, real.type.kind == VYR_KIND_REAL_DECIMAL ? Row::badDecimalReal : Row::nullInInput);
    const RealValue value = realValue(real);
    switch (value.selector) {
        case 0: return encodeReal(value.number, value.width);
        case 1: return encodeText(world, value.text, style);
        default: raise(world, Row::badMixedReal, value.selector);
    }
}

} // namespace vyr
