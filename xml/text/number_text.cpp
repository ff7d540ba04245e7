/*
 * Writes integers and reals as decimal text. Integers of up to 64 bits are stored eight digits at
 * a time straight into the writer, or go through a small buffer when it has no reserve; huge ones
 * become limbs that are divided by 10^9 until nothing is left. A binary real is first printed with
 * enough digits to read back exactly. That text, like a decimal real, is then either put as it is
 * or parsed and rewritten in the form asked for, while special values go to writeSpecial.
 */
#include "xml/text/number_text.hpp"

#include <array>
#include <bit>
#include <limits>

#include "coder/scratch.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/digits.hpp"
#include "values/real/decimal.hpp"
#include "values/real/special.hpp"

namespace vyr {
namespace {

// ---- INTEGER ----

constexpr std::uint32_t hundredMillion = 100'000'000;
constexpr std::uint64_t eightZeros = 0x3030303030303030;

// The eight decimal digits of a number below 10^8, one in each octet. It is split in halves three times, all parts at once:
// 10486 / 2^20 divides up to 9999 by 100, and 103 / 2^10 divides up to 99 by 10.
constexpr std::uint64_t spreadDigits(std::uint32_t number)
{
    // For 12345678 the two 32-bit halves hold 1234 and 5678, then the four 16-bit parts of twos
    // hold 12, 34, 56 and 78, and in the end each octet holds one digit, with the 1 on top.
    const std::uint64_t fours = std::uint64_t{number / 10000} << 32 | number % 10000;
    // The mask drops the fraction bits that the shift moves from the upper half into the lower
    // one.
    const std::uint64_t hundreds = fours * 10486 >> 20 & 0x0000007F0000007F;
    const std::uint64_t twos = hundreds << 16 | (fours - 100 * hundreds);
    const std::uint64_t tens = twos * 103 >> 10 & 0x000F000F000F000F;
    return tens << 8 | (twos - 10 * tens);
}

// Returns where the digits end. Stores whole words, so up to seven octets after them change too.
std::uint8_t* putDecimal(std::uint8_t* at, std::uint64_t number)
{
    if (number >= hundredMillion) {
        // The leading digits go first, and the remainder keeps its zeros: 1200000034 becomes 12
        // and then 00000034.
        at = putDecimal(at, number / hundredMillion);
        store<std::uint64_t>(at, fromBigEndian(spreadDigits(static_cast<std::uint32_t>(number % hundredMillion)) | eightZeros));
        return at + 8;
    }
    const std::uint64_t digits = spreadDigits(static_cast<std::uint32_t>(number));
    // The | 1 makes 0 count seven leading zeros instead of eight, so that one digit remains. For
    // 42 there are six: the shift moves the two digits to the top, and the end is at + 2.
    const int leadingZeros = std::countl_zero(digits | 1) / 8;
    store<std::uint64_t>(at, fromBigEndian(digits << 8 * leadingZeros | eightZeros));
    return at + 8 - leadingZeros;
}

// Without reserve the surplus octets of putDecimal might not fit, so the digits are made in a
// buffer of their own and copied.
[[gnu::noinline]] void writeNearBlockEnd(XmlWriter& out, std::uint64_t number)
{
    out.putFew(asOctets(IntegerText{number}.text()));
}

// Returns the number of 32-bit limbs of the magnitude, which are stored least significant first.
std::size_t toLimbs(const HugeInteger& number, std::span<std::uint32_t> limbs)
{
    const std::size_t size = number.octets.size();
    const std::size_t count = (size + 3) / 4;
    std::fill_n(limbs.begin(), count, 0);
    // Inverting the octets and adding one gives the magnitude of a negative number: FF 80 becomes
    // 00 80, which is 128. It needs no more octets than the number had.
    const unsigned inverted = number.isNegative() ? 0xFF : 0;
    unsigned carry = number.isNegative();
    for (std::size_t i = 0; i < size; ++i) {
        const unsigned sum = (number.octets[size - 1 - i] ^ inverted) + carry;
        limbs[i / 4] |= (sum & 0xFF) << 8 * (i % 4);
        carry = sum >> 8;
    }
    return count;
}

// Long division by 10^9 gives nine digits at a time, the least significant first. Several divisions run side by side, each on
// the quotient of the one before: with one at a time, the processor would mostly wait for its rest.
void writeMagnitude(XmlWriter& out, const HugeInteger& number)
{
    constexpr std::uint32_t billion = 1'000'000'000;
    std::array<std::uint64_t, 8> rests;
    std::array<std::uint32_t, longestHugeInteger / 4> limbs;
    // Each pass adds eight groups even if the upper ones are zero, hence the extra room.
    std::array<std::uint32_t, longestHugeInteger * 8 / 29 + rests.size()> groups; // 10^9 > 2^29
    std::size_t groupCount = 0;
    for (std::size_t count = toLimbs(number, limbs); count != 0;) {
        rests = {};
        for (std::size_t i = count; i-- > 0;) {
            std::uint64_t limb = limbs[i];
            for (std::uint64_t& rest : rests) {
                // Each rest is below 10^9, so the shifted value fits in 64 bits and the quotient
                // in 32. One pass over the limbs thus divides the number by 10^72.
                rest = rest << 32 | limb;
                limb = rest / billion;
                rest %= billion;
            }
            limbs[i] = static_cast<std::uint32_t>(limb);
        }
        for (const std::uint64_t rest : rests) groups[groupCount++] = static_cast<std::uint32_t>(rest);
        while (count != 0 && limbs[count - 1] == 0) --count;
    }
    while (groupCount > 1 && groups[groupCount - 1] == 0) --groupCount;
    // Needs at least one group, which holds because writeHugeInteger refuses a value without
    // octets.
    writeInteger(out, groups[--groupCount]);
    while (groupCount != 0) {
        char digits[9];
        // Groups after the first keep their leading zeros: 1000000005 is the groups 1 and 5,
        // written as 1 and 000000005.
        putDigits(digits, groups[--groupCount], sizeof digits);
        out.put({digits, sizeof digits});
    }
}

// ---- REAL ----

void writeSpecial(XmlWriter& out, VyrRealSpecial special, RealForm form)
{
    if (form == RealForm::decimal) raise(out.world(), Row::exerDecimalSpecialValue);
    if (form != RealForm::modified) return out.emptyTag(specialNotation(special));
    out.put(special == VYR_REAL_NOT_A_NUMBER ? "NaN" : special == VYR_REAL_PLUS_INFINITY ? "INF" : "-INF");
}

// Without its exponent, a text of a few octets could take gigabytes of zeros. This is room for the exact value of any double.
constexpr std::size_t longestPositional = 1100;

void writeRewritten(XmlWriter& out, std::string_view text, DecimalForm form)
{
    const DecimalText parsed{text};
    if (const Row fault = parsed.fault(); fault != Row::noMessage) raise(out.world(), fault, parsed.writtenExponent);
    const Decimal& number = parsed.number;
    if (form == DecimalForm::positional && number.isNegative && number.isZero())
        raise(out.world(), Row::exerDecimalNegativeZero);

    std::array<char, 64> small;
    TextOut first{small};
    write(first, number, form);
    if (!first.cut()) return out.put(first.text());
    // The failed first attempt still tells the full length, so an exponent such as that of 1E5000
    // is refused before memory is taken for its zeros.
    const std::size_t length = first.size() + first.missing();
    if (form == DecimalForm::positional && length > longestPositional)
        raise(out.world(), Row::exponentTooLong, number.exponent);

    Scratch large{out.world()};
    TextOut second{{reinterpret_cast<char*>(large.extend(length + 1)), length + 1}};
    write(second, number, form);
    out.put(second.text());
}

// As printf's %G would print it.
template <class Float>
std::string_view exactText(Float number, std::span<char> room)
{
    const int fewest = std::is_same_v<Float, float> ? 7 : 15;
    for (int digits = fewest;; ++digits) {
        char* const end = std::to_chars(room.data(), room.data() + room.size(), number, std::chars_format::general, digits).ptr;
        Float readBack = 0;
        std::from_chars(room.data(), end, readBack);
        // A double such as 0.1 + 0.2 prints as 0.3 with 15 digits, which reads back as another
        // number, so it goes on to 17 and gives 0.30000000000000004. max_digits10 digits are
        // enough for any finite number, which ends the loop.
        if (readBack != number && digits < std::numeric_limits<Float>::max_digits10) continue;
        std::replace(room.data(), end, 'e', 'E');
        return {room.data(), end};
    }
}

// [sign] digits ["." digits]
bool isPlainNumber(std::string_view text, bool allowsPlus)
{
    if (text.starts_with('-') || (allowsPlus && text.starts_with('+'))) text.remove_prefix(1);
    const auto isDigits = [](std::string_view part) { return !part.empty() && leadingDigits(part).size() == part.size(); };
    const std::size_t point = text.find('.');
    // Both sides of a point need digits, so 5. and .5 are not plain and get rewritten.
    return isDigits(text.substr(0, point)) && (point == text.npos || isDigits(text.substr(point + 1)));
}

} // namespace

void writeUnsigned(XmlWriter& out, std::uint64_t number)
{
    if (!out.hasReserve()) return writeNearBlockEnd(out, number);
    if (number < 10) return store<std::uint8_t>(out.take(1), static_cast<std::uint8_t>('0' + number));
    // The writer continues right after the last digit, and later output overwrites the surplus
    // octets.
    out.continueAt(putDecimal(out.cursor(), number));
}

HugeInteger writeHugeInteger(XmlWriter& out, const Value& value)
{
    const Piece piece = onlyPiece(value, Form::pointer);
    if (piece.length == 0) raise(value.world, Row::misencodedValue);
    if (!piece.data) raiseNoOctets(value.world, piece.object);
    const HugeInteger number = HugeInteger{piece.octets(), isSigned(value.type)}.minimal();
    // Measured after minimal, so that redundant leading octets do not count; the arrays in
    // writeMagnitude rely on this limit.
    if (number.octets.size() > longestHugeInteger) raise(value.world, Row::hugeIntegerTooLong, number.octets.size());
    if (number.isNegative()) out.put('-');
    writeMagnitude(out, number);
    return number;
}

void writeBinaryReal(XmlWriter& out, double number, int width, RealForm form)
{
    const VyrRealSpecial special = specialOf(number, width);
    // Has to come before the next test, since -0.0 == 0 is true. In the decimal form the sign is
    // dropped.
    if (special == VYR_REAL_MINUS_ZERO && form != RealForm::decimal) return out.put("-0");
    if (number == 0) return out.put('0');
    if (special != VYR_REAL_ORDINARY) return writeSpecial(out, special, form);

    std::array<char, 48> room;
    // A float is narrowed first, because 0.1 held as a float would need digits such as
    // 0.10000000149011612 to read back as a double.
    const std::string_view text =
        width == sizeof(float) ? exactText(static_cast<float>(number), room) : exactText(number, room);
    if (form == RealForm::modified && number > 1E-8 && number < 1E10) return out.put(text);
    constexpr std::size_t longestRead = 255; // by the decoder
    // The length is computed before anything is written: 1E300 would take 301 digits and so keeps
    // an exponent.
    const bool isPositional =
        form == RealForm::decimal && lengthOf(DecimalText{text}.number, DecimalForm::positional) <= longestRead;
    writeRewritten(out, text, isPositional ? DecimalForm::positional : DecimalForm::exponent);
}

void writeDecimalReal(XmlWriter& out, std::string_view text, RealForm form)
{
    const bool isDecimal = form == RealForm::decimal;
    // A plus sign is kept except in the normal form, where +5 is not plain and gets rewritten.
    if (form != RealForm::canonical && isPlainNumber(text, form != RealForm::normal)) {
        if (isDecimal && text.starts_with('-') && text.find_first_of("123456789") == text.npos)
            raise(out.world(), Row::exerDecimalNegativeZero);
        return out.put(text);
    }
    // The names of special values begin with one of these letters; other texts, even an empty one,
    // are parsed as numbers.
    if (text.find_first_of("PMN") != 0)
        return writeRewritten(out, text, isDecimal ? DecimalForm::positional : DecimalForm::exponent);
    const VyrRealSpecial special = specialNamed(text);
    if (special == VYR_REAL_ORDINARY) raise(out.world(), Row::badDecimalReal);
    writeSpecial(out, special, form);
}

void writeReal(XmlWriter& out, const RealValue& real, RealForm form)
{
    if (real.selector == 0) return writeBinaryReal(out, real.number, real.width, form);
    if (real.selector != 1) raise(out.world(), Row::badMixedReal, real.selector);
    // A view without data is replaced, so that the text passed on has a pointer that is not null.
    writeDecimalReal(out, real.text.data() ? real.text : "", form);
}

} // namespace vyr
