// REAL as text: see formats.hpp.
#include <cmath>

#include "coder/decode/placed_string.hpp"
#include "oer/decode/decoder.hpp"
#include "values/real/decimal.hpp"
#include "values/real/special.hpp"

namespace vyr::oer {
namespace {

// Reads a REAL that is sent as text and stores it in one of three forms: a binary number, a
// decimal string, or a selector with a pointer to the text. readText does the common part: it
// takes the octets, recognises special values, checks ordinary text and supplies the text to
// store. The three readers differ only in how they place the result.
struct RealText
{
    VyrRealSpecial special;
    std::string_view text; // as a decimal REAL holds it
};

RealText readText(Decoder& decoder, const Type& type)
{
    const std::string_view text = asText(decoder.contents(decoder.length()));
    const VyrRealSpecial special = specialInText(text);
    // Special values are not decimal numbers, so only ordinary text goes through the check.
    if (special == VYR_REAL_ORDINARY) vyrCheckRealText(decoder.world, text);
    if (decoder.trace) decoder.trace->leaf(type, text.size(), text.empty() ? "0.0" : text);
    // Empty text means zero and is stored as "0".
    return {special, special != VYR_REAL_ORDINARY ? specialText(special) : text.empty() ? "0" : text};
}

} // namespace

void readBinaryReal(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const RealText real = readText(decoder, type);
    const bool isOrdinary = real.special == VYR_REAL_ORDINARY;
    const double number = isOrdinary ? toDouble(DecimalText{real.text}.number) : numberOf(real.special);
    if (std::isinf(number)) raise(decoder.world, Row::realTooLarge);
    storeReal(decoder.world, Target{decoder, type, place}.at(), static_cast<int>(type.size), number);
}

void readDecimalReal(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const RealText real = readText(decoder, type);
    // The text may differ from the octets received, so it is the text to be stored that is
    // measured.
    if (real.text.size() > roomFor(type, place)) raise(decoder.world, Row::misencodedValue);
    placeString(decoder, type, place, asOctets(real.text));
}

void readMixedReal(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    constexpr unsigned isDecimal = 1;
    const RealText real = readText(decoder, type);
    const Target target{decoder, type, place};
    storeInteger(target.at(), type.lengthWidth, isDecimal);
    // The text may be a view of the input or of a constant, so the value gets a copy.
    store<void*>(target.at() + type.dataOffset, decoder.copyOf(asOctets(real.text), 1));
}

} // namespace vyr::oer
