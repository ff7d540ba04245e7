// INTEGER: an optional "-" and decimal digits. Named numbers are not read.
#include "core/primitives/integers.hpp"

#include "coder/decode/placed_string.hpp"
#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {
namespace {

// Goes to the first digit. True after a minus sign.
[[gnu::always_inline]] inline bool readSign(Decoder& decoder, const Type& type)
{
    // Expects the current token to be the start tag. A lone "-" and a leading "+" are both
    // refused, because a digit must follow.
    Reader& input = decoder.input;
    input.look();
    const bool isNegative = input.isAt('-');
    if (isNegative) input.look(Gap::inString);
    if (!input.isAtDigit()) decoder.refuseValue(type);
    return isNegative;
}

// start: the position after the first digit.
[[gnu::cold]] void traceInteger(Decoder& decoder, const Type& type, std::uint64_t start, bool isNegative,
                                std::uint64_t magnitude)
{
    // The reader is one character past the digits, or two at an end tag, whose "</" it has taken.
    // For 123 and an end tag the position is 4 beyond start, and 4 - 1 gives 3 digits.
    const std::uint64_t digits = decoder.input.position() - start - (decoder.input.token == Token::end ? 1 : 0);
    TraceText& text = decoder.trace->text;
    // The negation is done unsigned, so a magnitude of 2^63 does not overflow.
    decoder.trace->leaf(type, digits + isNegative,
                        isNegative ? text.number(static_cast<std::int64_t>(0 - magnitude)) : text.number(magnitude));
}

} // namespace

void readInteger(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    Reader& input = decoder.input;
    decoder.requireStartTag();
    const bool isNegative = readSign(decoder, type);
    const std::uint64_t start = decoder.trace ? input.position() : 0;
    const std::uint64_t magnitude = readNumber(decoder);

    const Target target{decoder, type, place};
    if (type.isSigned) {
        // The negative side reaches one further: 9223372036854775808 passes with a minus sign and
        // fails without.
        if (magnitude > std::uint64_t{INT64_MAX} + isNegative) input.fail(Row::unsignedTooLong, magnitude);
        storeSigned(decoder.world, target.at(), type.lengthWidth,
                    static_cast<std::int64_t>(isNegative ? 0 - magnitude : magnitude));
    } else {
        // This refuses "-0" too, which a signed type reads as 0.
        if (isNegative) input.fail(Row::negativeUnsigned);
        storeUnsigned(decoder.world, target.at(), type.lengthWidth, magnitude);
    }
    // Comes before finishWord, because the digits are counted from the reader's position.
    if (decoder.trace) [[unlikely]]
        traceInteger(decoder, type, start, isNegative, magnitude);
    input.finishWord();
}

void readHugeInteger(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    Reader& input = decoder.input;
    // Must precede readSign, which would read on past an empty-element tag.
    if (input.token != Token::start) decoder.refuseValue(type);
    const bool isNegative = readSign(decoder, type);
    HugeFromDigits number{Row::sizeTooLong};
    // Counts the sign as well, so "-12" has length 3. The digits go one by one into number, which
    // frees the value from the 64-bit limit of readNumber.
    std::uint64_t length = isNegative;
    for (; input.isAtDigit(); input.look(Gap::inWord), ++length) number.add(decoder.world, static_cast<char>(input.character));

    const Octets octets = number.octets(decoder.world, isNegative);
    if (isNegative && !isSigned(*type.entry)) input.fail(Row::negativeUnsigned);
    if (decoder.trace) decoder.trace->leaf(type, length, decoder.trace->text.hex(octets));
    placeString(decoder, type, place, octets);
    input.finishWord();
}

} // namespace vyr::xer::decode
