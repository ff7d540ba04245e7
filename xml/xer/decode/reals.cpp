// REAL: a decimal number (X.680 12.9), or an empty element that names a special value.
#include <array>

#include "coder/decode/placed_real.hpp"
#include "core/primitives/digits.hpp"
#include "values/real/display.hpp"
#include "values/real/special.hpp"
#include "xml/text/digit_reading.hpp"
#include "xml/text/writer.hpp"
#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {
namespace {

// Reads a REAL that XER gives as number text or as an empty element, and stores it as a binary
// floating-point number, as text, or as a selector with a pointer to text. The three public
// readers all start from readContent, which has checkNumber test number text and returns a kind
// together with a text. The two that keep text go through readText, which adds the trace. Number
// text is a view of decoder.text, so it must be stored before another word is read.
struct RealContent
{
    VyrRealSpecial special; // never zero or minus zero: those are numbers here
    std::string_view text;  // as a decimal REAL holds it
};

// X.693 9.2 for CXER. We are laxer in two cases: a single digit, and the integer part of a negative number.
void checkNumber(Decoder& decoder, const Type& type, std::string_view text)
{
    Reader& input = decoder.input;
    std::string_view rest = text;
    // A leading plus is not taken off. CXER has its own message for it; under XER no digits are
    // found at the sign, so whole is empty and the value is refused.
    if (rest.starts_with('+')) input.refuseIfCanonical(Canonical::realPlusSign);
    const bool isNegative = takeOneOf(rest, "-") != 0;
    const std::string_view whole = takeAllDigits(rest);
    if (whole.empty()) decoder.refuseValue(type);
    const std::string_view fraction = takeOneOf(rest, ".") ? takeAllDigits(rest) : std::string_view{};

    const bool hasExponent = !rest.empty();
    if (hasExponent) {
        // A single zero may stand after the point: 1.0E5 passes, 1.50E3 does not.
        if (fraction.size() > 1 && fraction.back() == '0') input.refuseIfCanonical(Canonical::realTrailingZeros);
        if (fraction.empty()) input.refuseIfCanonical(Canonical::realFraction);
        if (rest.starts_with('e')) input.refuseIfCanonical(Canonical::realExponent);
        if (!takeOneOf(rest, "Ee")) decoder.refuseValue(type);
        if (rest.starts_with('+')) input.refuseIfCanonical(Canonical::realPlusSign);
        takeOneOf(rest, "+-");
        // An exponent without digits passes this test, since both sizes are 0. The last line
        // refuses it, after CXER has had its chance to report a text such as 1.5E.
        if (leadingDigits(rest).size() != rest.size()) decoder.refuseValue(type);
    }
    if (input.isCanonical && text.size() > 1 && !isNegative) {
        const auto isZero = [](std::string_view digits) { return digits.find_first_not_of('0') == digits.npos; };
        // Under CXER 0.0E0 fails as a zero, 12.5E0 and 0.5E0 fail for the integer part, and 1.5
        // fails because it has no exponent.
        if (isZero(whole) && isZero(fraction)) input.fail(Canonical::realZero);
        if (whole.size() != 1 || whole[0] == '0') input.fail(Canonical::realIntegerPart);
        if (!hasExponent || text.ends_with('E')) input.fail(Canonical::realExponent);
    }
    if (hasExponent && rest.empty()) decoder.refuseValue(type);
}

RealContent readContent(Decoder& decoder, const Type& type)
{
    constexpr std::size_t longest = 255;
    Reader& input = decoder.input;
    decoder.requireStartTag();
    if (input.next() == Token::text) {
        const std::string_view text = readWord(decoder, type, longest);
        input.finishWord();
        checkNumber(decoder, type, text);
        return {VYR_REAL_ORDINARY, text};
    }
    const auto special = input.token == Token::empty ? specialElement(input.name) : std::nullopt;
    if (!special) decoder.refuseValue(type);
    if (decoder.trace) decoder.trace->leaf(type, input.name.size() + 3, specialNotation(*special));
    input.look();
    return {*special, specialText(*special)};
}

// For REALs that are held as texts.
std::string_view readText(Decoder& decoder, const Type& type)
{
    const RealContent real = readContent(decoder, type);
    // readContent has already traced a special value, so only numbers are traced here.
    if (decoder.trace && real.special == VYR_REAL_ORDINARY) {
        std::array<char, shortDecimal + 1> room;
        TextOut shortened{room};
        shortenDecimal(shortened, real.text, ExponentSign::timesTenTo);
        const bool isZero = real.text == "0" || real.text == "-0";
        decoder.trace->leaf(type, real.text.size(), decoder.trace->text.plain(isZero ? real.text : shortened.text()));
    }
    return real.text;
}

} // namespace

void readBinaryReal(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const RealContent real = readContent(decoder, type);
    const bool isNumber = real.special == VYR_REAL_ORDINARY;
    const std::optional<double> number = isNumber ? nearestReal(real.text, type.size) : numberOf(real.special);
    if (!number) decoder.input.fail(Row::realTooLarge);
    // The trace shows the rounded number that is stored, not the digits that were read.
    if (decoder.trace && isNumber) decoder.trace->leaf(type, real.text.size(), decoder.trace->text.real(*number));
    storeReal(decoder.world, Target{decoder, type, place}.at(), static_cast<int>(type.size), *number);
}

void readDecimalReal(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    placeRealText(decoder, type, place, readText(decoder, type));
}

// Zero stays the number that the zeroed value holds.
void readMixedReal(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    constexpr unsigned isDecimal = 1;
    const std::string_view text = readText(decoder, type);
    const Target target{decoder, type, place};
    // Only the exact text 0 stops here; -0 and 0.0 are kept as decimal texts.
    if (text == "0") return;
    storeInteger(target.at(), type.lengthWidth, isDecimal);
    // The text of a number lies in decoder.text, which the next readWord clears, so the value
    // needs its own copy.
    store<void*>(target.at() + type.dataOffset, decoder.copyOf(asOctets(text), 1));
}

} // namespace vyr::xer::decode
