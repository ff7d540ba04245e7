// BIT STRING in binary digits, OCTET STRING in hexadecimal ones. Named bits are not read as elements.
#include <algorithm>

#include "coder/decode/placed_string.hpp"
#include "xml/text/digit_reading.hpp"
#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {
namespace {

// The current token is a digit. It lies in the window, just before the others.
template <class Class>
[[gnu::always_inline]] inline Octets takeDigits(Reader& input, Class digits)
{
    const Octets rest = input.takeLongRun(digits);
    return {rest.data() - 1, rest.size() + 1};
}

template <class Class>
bool isAtOneOf(const Reader& input, Class digits)
{
    return input.token == Token::text && digits(static_cast<signed char>(input.character));
}

// For digits with white space, comments or the end of a block among them.
template <class Class>
[[gnu::noinline]] Octets gatherDigits(Decoder& decoder, Octets first, Class digits)
{
    Reader& input = decoder.input;
    Scratch& gathered = decoder.text;
    gathered.clear();
    gathered.append(first);
    for (input.look(); isAtOneOf(input, digits); input.look()) {
        const Octets run = takeDigits(input, digits);
        copyShort(gathered.extend(run.size()), run.data(), run.size());
    }
    return gathered.octets();
}

template <class Class>
[[gnu::always_inline]] inline Octets readDigits(Decoder& decoder, Class digits)
{
    if (!isAtOneOf(decoder.input, digits)) return {};
    const Octets run = takeDigits(decoder.input, digits);
    return decoder.input.takeEnd() ? run : gatherDigits(decoder, run, digits);
}

[[gnu::always_inline]] inline Octets readHex(Decoder& decoder)
{
    Reader& input = decoder.input;
    const Octets digits = input.isCanonical ? readDigits(decoder, upperHexDigits) : readDigits(decoder, hexDigits);
    if (isAtOneOf(input, hexDigits)) input.fail(Canonical::upperCaseHex);
    return digits;
}

[[gnu::cold]] void trace(Decoder& decoder, const Type& type, std::size_t digits, Octets value)
{
    decoder.trace->leaf(type, digits, decoder.trace->text.hex(value));
}

// Zeros beyond the limit are dropped where the type has named bits, and any bits where newer versions may send more.
[[gnu::always_inline]] inline void placeBits(Decoder& decoder, const Type& type, std::uint8_t* place, Octets digits)
{
    const auto kept = static_cast<std::size_t>(std::min<std::uint64_t>(digits.size(), decoder.limitOf(type, place)));
    const bool dropsOnes = std::ranges::count(digits.subspan(kept), '1') != 0;
    if (kept != digits.size() && !type.isExtensible && (dropsOnes || !type.hasNamedBits))
        decoder.input.fail(Row::sizeOfString, digits.size());
    if (type.hasNamedBits && !digits.empty() && digits.back() == '0' && !dropsOnes)
        decoder.input.refuseIfCanonical(Canonical::trailingZeroBits);

    const std::uint64_t bits = std::max<std::uint64_t>(kept, std::min(type.fewestBits, roomFor(type, place)));
    if (decoder.trace && bits == 0) trace(decoder, type, 0, {});
    placeString(decoder, type, place, bits, [&decoder, &type, digits, kept, bits](std::uint8_t* data) {
        const auto size = static_cast<std::size_t>(octetsOf(Unit::bit, bits));
        if (bits != kept) std::memset(data, 0, size);
        packBits(digits.first(kept), data);
        if (decoder.trace) trace(decoder, type, digits.size(), {data, size});
    });
}

[[gnu::always_inline]] inline void placeOctets(Decoder& decoder, const Type& type, std::uint8_t* place, Octets digits)
{
    const std::size_t count = (digits.size() + 1) / 2;
    const auto kept = static_cast<std::size_t>(std::min<std::uint64_t>(count, decoder.limitOf(type, place)));
    if (kept != count && !type.isExtensible) decoder.input.fail(Row::sizeOfString, count);
    if (digits.size() % 2 != 0) decoder.input.fail(Row::misencodedValue);

    if (decoder.trace && kept == 0) trace(decoder, type, 0, {});
    placeString(decoder, type, place, kept, [&decoder, &type, digits, kept](std::uint8_t* data) {
        packHex(digits.first(2 * kept), data);
        if (decoder.trace) trace(decoder, type, digits.size(), {data, kept});
    });
}

[[gnu::always_inline]] inline void readString(Decoder& decoder, const Type& type, std::uint8_t* place, bool hasContent)
{
    Reader& input = decoder.input;
    const bool isBits = type.unit == Unit::bit;
    Octets digits;
    if (hasContent) {
        if (input.token == Token::end) input.refuseIfCanonical(Canonical::emptyElement);
        if (input.token == Token::opening) decoder.refuseValue(type);
        digits = isBits ? readDigits(decoder, binaryDigits) : readHex(decoder);
        if (input.token == Token::text) decoder.refuseValue(type);
    }
    isBits ? placeBits(decoder, type, place, digits) : placeOctets(decoder, type, place, digits);
}

} // namespace

Octets readHexDigits(Decoder& decoder) { return readHex(decoder); }

void readDigitString(Decoder& decoder, const Type& type, std::uint8_t* place, bool hasContent)
{
    readString(decoder, type, place, hasContent);
}

void readBitsOrOctets(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const bool hasContent = decoder.input.token == Token::start;
    if (hasContent) decoder.input.look();
    readString(decoder, type, place, hasContent);
}

} // namespace vyr::xer::decode
