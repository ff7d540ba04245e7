/*
 * Turns the content octets of an encoded REAL into RealContents. decodeReal sorts them by length
 * and first octet, and the helpers rely on the lengths that it has already ruled out. Binary
 * contents become a double at once, while decimal contents without a fault keep only their text,
 * which toNumber converts at each call. Faults go to report, and where that returns, decoding
 * continues with a substitute value.
 */
#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "core/base/errors.hpp"
#include "core/base/octets.hpp"
#include "core/primitives/integers.hpp"
#include "values/real/contents.hpp"
#include "values/real/decimal.hpp"

namespace vyr {
namespace {

bool isRelaxed(const VyrGlobal& world) { return (world.internalFlags & VYR_IF_RELAXED) != 0; }

RealContents specialContents(VyrRealSpecial special) { return {.number = numberOf(special), .text = specialText(special)}; }

// Reports unreadable contents; NOT-A-NUMBER is the result if decoding continues.
RealContents unreadable(VyrGlobal& world, Row row)
{
    report(world, row);
    return specialContents(VYR_REAL_NOT_A_NUMBER);
}

// A value can't hold an IEEE infinity: the greatest finite number stands for it.
double checkRange(VyrGlobal& world, double number)
{
    if (!std::isinf(number)) return number;
    report(world, Row::realTooLarge);
    return std::copysign(plusInfinity(sizeof number), number);
}

// The nearest double, an infinity for what is too large. Works on integers alone, so no floating-point exception can come of
// it.
double toDouble(const BinaryReal& real)
{
    const std::uint64_t sign = std::uint64_t{real.isNegative} << 63;
    const auto first = std::ranges::find_if(real.mantissa, [](std::uint8_t octet) { return octet != 0; });
    // Leading zero octets would take up places among the top 64 bits. If nothing else is there,
    // the value is a zero that keeps its sign.
    const Octets octets{first, real.mantissa.end()};
    if (octets.empty()) return std::bit_cast<double>(sign);

    // The top 64 bits suffice, together with whether any further bit is set.
    const Octets top = octets.first(std::min<std::size_t>(octets.size(), 8));
    const Octets further = octets.subspan(top.size());
    std::uint64_t bits = bigEndian(top);
    const int shift = std::countl_zero(bits);
    // If further octets exist, the shift empties at most 7 low bits. At least 11 are dropped
    // below, so a single bit for all the rest is enough to round correctly.
    bits = bits << shift | std::ranges::any_of(further, [](std::uint8_t octet) { return octet != 0; });
    // The mantissa 5 with the exponent 0 is shifted by 61 and gets the exponent 2, as 5 is 1.25 *
    // 2^2.
    const std::int64_t exponent = real.exponent + 63 - shift + 8 * static_cast<std::int64_t>(further.size()); // of the top bit

    constexpr std::int64_t least = -1022, greatest = 1023;
    if (exponent > greatest) return std::bit_cast<double>(sign | 0x7FF0'0000'0000'0000);
    // 11 bits go to leave the 53 of a double, and more for a subnormal number. If all 64 go, they
    // can still round up to the least subnormal.
    const std::int64_t dropped = 11 + std::max<std::int64_t>(least - exponent, 0);
    if (dropped > 64) return std::bit_cast<double>(sign);

    // Half to even. A mantissa that grows by a bit carries into the exponent.
    constexpr std::uint64_t half = std::uint64_t{1} << 63;
    // Shifting by all 64 bits would be undefined, so that case stands apart.
    std::uint64_t mantissa = dropped < 64 ? bits >> dropped : 0;
    const std::uint64_t rest = dropped < 64 ? bits << (64 - dropped) : bits;
    mantissa += rest > half || (rest == half && mantissa % 2 != 0);
    // The top bit of a normal mantissa adds one to the exponent field: 1.0 has 1022 here and 1023
    // in the double. A carry at the greatest exponent gives the pattern of an infinity.
    const auto biased = static_cast<std::uint64_t>(std::max(exponent, least) - least);
    return std::bit_cast<double>(sign | ((biased << 52) + mantissa));
}

// X.690 8.5.7: the exponent of 2. One beyond 32 bits is reported and stays at the limit.
std::int64_t readExponent(VyrGlobal& world, Octets octets, int bitsOfBase)
{
    // There is at least one octet, as decodeBinary has checked. Five or more are too long whatever
    // their value.
    const int count = static_cast<int>(octets.size());
    if (count < 5) {
        const std::int64_t exponent = twosComplement(octets);
        if (twosComplementLength(exponent) < count && !isRelaxed(world)) report(world, Row::exponentNeedlesslyLong);
        // The limit applies to the product: 2^29 fits by itself, but in base 16 it stands for
        // 2^31, which is too large.
        if (std::in_range<std::int32_t>(exponent * bitsOfBase)) return exponent * bitsOfBase;
    }
    report(world, Row::exponentTooLong, count);
    return octets[0] < 0x80 ? INT32_MAX : INT32_MIN;
}

RealContents decodeBinary(VyrGlobal& world, Octets octets, RealRules rules)
{
    // From the top, the bits are the mark of a binary value, the sign, two for the base, two for
    // the scale factor and two for the length of the exponent. A second octet exists, since
    // decodeReal handles single ones apart.
    const std::uint8_t first = octets[0];
    const int base = first >> 4 & 3;
    const int scale = first >> 2 & 3;
    const bool canonical = rules == RealRules::canonical;
    if (canonical && (base || scale)) return unreadable(world, Row::misencodedValue);
    if (base == 3) return unreadable(world, Row::reservedReal);

    octets = octets.subspan(1);
    std::size_t exponentLength = (first & 3) + 1;
    if (exponentLength == 4) {
        exponentLength = octets[0];
        octets = octets.subspan(1);
    }
    // At least one octet must remain for the mantissa, because front and back are read below.
    if (exponentLength == 0 || exponentLength >= octets.size()) return unreadable(world, Row::misencodedValue);

    // For the bases 2, 8 and 16. In base 16 the exponent 2 with the scale factor 1 gives 2 * 4 + 1
    // = 9.
    constexpr int bitsOfBase[] = {1, 3, 4};
    const BinaryReal binary{.isNegative = (first & 0x40) != 0,
                            .mantissa = octets.subspan(exponentLength),
                            .exponent = readExponent(world, octets.first(exponentLength), bitsOfBase[base]) + scale};
    const bool shortest = binary.mantissa.front() != 0 && binary.mantissa.back() % 2 != 0;
    if (canonical && !shortest && !isRelaxed(world)) report(world, Row::misencodedValue);

    const double number = checkRange(world, toDouble(binary));
    if (canonical && number == 0) report(world, Row::zeroRealWithContents);
    return {.form = RealContents::Form::binary, .number = number, .binary = binary};
}

// The order decides which fault is reported when several apply. The form must be 1 to 3, as it
// picks the row.
Row faultOf(const DecimalText& text, int form)
{
    if (text.hasExponent && !text.hasExponentDigits) return Row::exponentDigitsExpected;
    if (text.hasSpaces || !text.rest.empty()) return Row::misencodedValue;
    if (!text.hasDigits) return Row::mantissaDigitsExpected;
    if (text.number.isZero()) return Row::zeroRealWithContents;
    constexpr Row wrongForm[] = {Row::badNr1, Row::badNr2, Row::badNr3};
    return text.form() == form ? Row::noMessage : wrongForm[form - 1];
}

RealContents decodeDecimal(VyrGlobal& world, Octets octets)
{
    const std::string_view text{reinterpret_cast<const char*>(octets.data()) + 1, octets.size() - 1};
    const DecimalText decimal{text};
    const Row fault = faultOf(decimal, octets[0]);
    if (fault == Row::noMessage) return {.form = RealContents::Form::decimal, .text = text};

    // The text becomes that of NOT-A-NUMBER, but the number still comes from the parts that were
    // split off.
    RealContents contents = unreadable(world, fault);
    contents.number = checkRange(world, toDouble(decimal.number));
    return contents;
}

// One octet that is no special value.
RealContents decodeSingle(VyrGlobal& world, std::uint8_t octet, RealRules rules)
{
    // From 0x80 up, a lone octet announces a binary value without exponent and mantissa; 1 to 3
    // announce a decimal one without digits.
    if (rules == RealRules::canonical || octet >= 0x80) return unreadable(world, Row::misencodedValue);
    if (octet == 0) return isRelaxed(world) ? RealContents{} : unreadable(world, Row::realTooLarge);
    return unreadable(world, octet <= 3 ? Row::mantissaDigitsExpected : Row::reservedReal);
}

} // namespace

RealContents decodeReal(VyrGlobal& world, Octets octets, RealRules rules)
{
    if (octets.empty()) return {};
    const std::uint8_t first = octets[0];
    if (octets.size() == 1) {
        const bool special = first >= VYR_REAL_PLUS_INFINITY && first <= VYR_REAL_MINUS_ZERO;
        return special ? specialContents(static_cast<VyrRealSpecial>(first)) : decodeSingle(world, first, rules);
    }
    if (first >= 0x80) return decodeBinary(world, octets, rules);
    if (first >= 1 && first <= 3) return decodeDecimal(world, octets);
    const bool infinity = first == VYR_REAL_PLUS_INFINITY || first == VYR_REAL_MINUS_INFINITY;
    return unreadable(world, infinity ? Row::misencodedValue : Row::reservedReal);
}

double RealContents::toNumber(VyrGlobal& world) const
{
    return form == Form::decimal ? checkRange(world, toDouble(DecimalText{text}.number)) : number;
}

// For binary contents the result lies in room, which must outlive it. Otherwise it is the stored
// text, and room stays untouched.
std::string_view RealContents::toText(std::span<char, 32> room) const
{
    if (form != Form::binary) return text;
    TextOut out{room};
    write(out, number);
    return out.text();
}

} // namespace vyr
