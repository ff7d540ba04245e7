// BIT STRING in binary digits, OCTET STRING in hexadecimal ones. Named bits are not read as elements.
#include <algorithm>

#include "coder/decode/placed_string.hpp"
#include "xml/text/digit_reading.hpp"
#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {
namespace {

template <class Test>
Octets readDigits(Decoder& decoder, Test&& isDigit)
{
    Reader& input = decoder.input;
    Scratch& gathered = decoder.text;
    gathered.clear();
    for (; input.token == Token::text && isDigit(input.character); input.look()) {
        const Octets rest = input.takeRun(isDigit);
        const Octets run{rest.data() - 1, rest.size() + 1}; // the token's character lies before the others
        if (gathered.size() == 0 && input.takeEnd()) return run;
        gathered.append(run);
    }
    return gathered.octets();
}

// Zeros beyond the limit are dropped where the type has named bits, and any bits where newer versions may send more.
void placeBits(Decoder& decoder, const Type& type, std::uint8_t* place, Octets digits)
{
    const auto kept = static_cast<std::size_t>(std::min<std::uint64_t>(digits.size(), decoder.limitOf(type, place)));
    const bool dropsOnes = std::ranges::count(digits.subspan(kept), '1') != 0;
    if (kept != digits.size() && !type.isExtensible && (dropsOnes || !type.hasNamedBits))
        decoder.input.fail(Row::sizeOfString, digits.size());
    if (type.hasNamedBits && !digits.empty() && digits.back() == '0' && !dropsOnes)
        decoder.input.refuseIfCanonical(Canonical::trailingZeroBits);

    const std::uint64_t bits = std::max<std::uint64_t>(kept, std::min(type.fewestBits, roomFor(type, place)));
    if (decoder.trace && bits == 0) decoder.trace->leaf(type, 0, decoder.trace->text.hex({}));
    placeString(decoder, type, place, bits, [&](std::uint8_t* data) {
        const auto size = static_cast<std::size_t>(octetsOf(Unit::bit, bits));
        if (bits != kept) std::memset(data, 0, size);
        packBits(digits.first(kept), data);
        if (decoder.trace) decoder.trace->leaf(type, digits.size(), decoder.trace->text.hex({data, size}));
    });
}

void placeOctets(Decoder& decoder, const Type& type, std::uint8_t* place, Octets digits)
{
    const std::size_t count = (digits.size() + 1) / 2;
    const auto kept = static_cast<std::size_t>(std::min<std::uint64_t>(count, decoder.limitOf(type, place)));
    if (kept != count && !type.isExtensible) decoder.input.fail(Row::sizeOfString, count);
    if (digits.size() % 2 != 0) decoder.input.fail(Row::misencodedValue);

    if (decoder.trace && kept == 0) decoder.trace->leaf(type, 0, decoder.trace->text.hex({}));
    placeString(decoder, type, place, kept, [&](std::uint8_t* data) {
        packHex(digits.first(2 * kept), data);
        if (decoder.trace) decoder.trace->leaf(type, digits.size(), decoder.trace->text.hex({data, kept}));
    });
}

} // namespace

Octets readHexDigits(Decoder& decoder)
{
    Reader& input = decoder.input;
    const std::uint8_t last = input.isCanonical ? 'F' : 'f';
    const Octets digits = readDigits(decoder, [last](std::uint8_t octet) { return hexValue(octet) < 16 && octet <= last; });
    if (input.token == Token::text && hexValue(input.character) != noDigit) input.fail(Canonical::upperCaseHex);
    return digits;
}

void readDigitString(Decoder& decoder, const Type& type, std::uint8_t* place, bool hasContent)
{
    Reader& input = decoder.input;
    const bool isBits = type.unit == Unit::bit;
    Octets digits;
    if (hasContent) {
        if (input.token == Token::end) input.refuseIfCanonical(Canonical::emptyElement);
        if (input.token == Token::opening) decoder.refuseValue(type);
        digits = isBits ? readDigits(decoder, [](std::uint8_t octet) { return (octet | 1) == '1'; }) : readHexDigits(decoder);
        if (input.token == Token::text) decoder.refuseValue(type);
    }
    isBits ? placeBits(decoder, type, place, digits) : placeOctets(decoder, type, place, digits);
}

void readBitsOrOctets(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const bool hasContent = decoder.input.token == Token::start;
    if (hasContent) decoder.input.look();
    readDigitString(decoder, type, place, hasContent);
}

} // namespace vyr::xer::decode
