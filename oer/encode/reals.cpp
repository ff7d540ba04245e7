// REAL as text: see formats.hpp.
#include <array>
#include <charconv>

#include "core/model/facts.hpp"
#include "oer/encode/encoder.hpp"
#include "values/real/decimal.hpp"
#include "values/real/special.hpp"

namespace vyr::oer {
namespace {

// An empty text, which stands for zero, goes out as a length of 0 without contents, and the trace
// shows it as 0.0.
void putText(Encoder& encoder, const Type& type, std::string_view text)
{
    encoder.putWithLength(asOctets(text));
    if (encoder.trace) text.empty() ? encoder.trace->leaf(type, 1, "0.0") : encoder.trace->leaf(type, text.size(), text);
}

// The double with the fewest digits that gives this float again: 0.1, not 0.10000000149011612.
double shortestFor(float number)
{
    // A sign, nine digits, a point and an exponent such as e-38 make 15 characters, so a float
    // can't run out of room here.
    std::array<char, 24> text;
    const char* const end = std::to_chars(text.begin(), text.end(), number).ptr;
    double shortest = number;
    std::from_chars(text.begin(), end, shortest);
    // Rounding to a double and then to a float may miss the float that was printed, so the result
    // is tested and number itself is the fallback.
    return static_cast<float>(shortest) == number ? shortest : number;
}

void putBinary(Encoder& encoder, const Type& type, const RealValue& real)
{
    switch (const VyrRealSpecial special = specialOf(real.number, real.width)) {
        case VYR_REAL_ORDINARY: break;
        case VYR_REAL_ZERO: return putText(encoder, type, "");
        case VYR_REAL_MINUS_ZERO: return putText(encoder, type, "-0");
        default: return putText(encoder, type, specialNotation(special));
    }
    std::array<char, 32> room;
    TextOut text{room};
    write(text, real.width == sizeof(float) ? shortestFor(static_cast<float>(real.number)) : real.number);
    putText(encoder, type, text.text());
}

void putDecimal(Encoder& encoder, const Type& type, std::string_view text)
{
    // A null pointer is an error, whereas an empty text that has a pointer is a zero.
    if (!text.data()) raise(encoder.world, Row::nullInInput);
    // Names come first, because vyrCheckRealText would refuse their letters.
    if (const VyrRealSpecial special = specialInText(text); special != VYR_REAL_ORDINARY)
        return putText(encoder, type, specialNotation(special));
    vyrCheckRealText(encoder.world, text);
    putText(encoder, type, text == "0" ? "" : text);
}

} // namespace

void writeReal(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const RealValue real = realValue(encoder.valueOf(type, value));
    // Selector 0 means a binary number and 1 a decimal text; other selectors raise badMixedReal.
    if (real.selector == 0) return putBinary(encoder, type, real);
    if (real.selector != 1) raise(encoder.world, Row::badMixedReal, real.selector);
    putDecimal(encoder, type, real.text);
}

} // namespace vyr::oer
