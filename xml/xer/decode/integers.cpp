// INTEGER: an optional "-" and decimal digits. Named numbers are not read.
#include "core/primitives/integers.hpp"

#include "coder/decode/placed_string.hpp"
#include "xml/text/digit_reading.hpp"
#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {
namespace {

// Goes to the first digit. True behind a minus sign.
[[gnu::always_inline]] inline bool readSign(Decoder& decoder, const Type& type)
{
    Reader& input = decoder.input;
    input.look();
    const bool isNegative = input.isAt('-');
    if (isNegative) input.look(Gap::inString);
    if (!input.isAtDigit()) decoder.refuseValue(type);
    return isNegative;
}

// start: the position behind the first digit.
[[gnu::cold]] void traceInteger(Decoder& decoder, const Type& type, std::uint64_t start, bool isNegative,
                                std::uint64_t magnitude)
{
    const std::uint64_t digits = decoder.input.position() - start + (decoder.input.token == Token::end ? 0 : 1) - 1;
    TraceText& text = decoder.trace->text;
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
    const std::uint64_t magnitude = readNumber(input);

    const Target target{decoder, type, place};
    if (type.isSigned) {
        if (magnitude > std::uint64_t{INT64_MAX} + isNegative) input.fail(Row::unsignedTooLong, magnitude);
        storeSigned(decoder.world, target.at(), type.lengthWidth,
                    static_cast<std::int64_t>(isNegative ? 0 - magnitude : magnitude));
    } else {
        if (isNegative) input.fail(Row::negativeUnsigned);
        storeUnsigned(decoder.world, target.at(), type.lengthWidth, magnitude);
    }
    if (decoder.trace) [[unlikely]]
        traceInteger(decoder, type, start, isNegative, magnitude);
    input.finishWord();
}

void readHugeInteger(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    Reader& input = decoder.input;
    if (input.token != Token::start) decoder.refuseValue(type);
    const bool isNegative = readSign(decoder, type);
    Scratch& digits = decoder.text;
    digits.clear();
    for (; input.isAtDigit(); input.look(Gap::inWord)) {
        *digits.extend(1) = input.character;
        digits.append(input.takeRun(isDigit));
    }

    const HugeOctets number{digits.octets(), isNegative};
    if (number.octets().empty()) input.fail(Row::sizeTooLong, longestHugeInteger + 1);
    if (isNegative && !isSigned(*type.entry)) input.fail(Row::negativeUnsigned);
    if (decoder.trace) decoder.trace->leaf(type, digits.size() + isNegative, decoder.trace->text.hex(number.octets()));
    placeString(decoder, type, place, number.octets());
    input.finishWord();
}

} // namespace vyr::xer::decode
