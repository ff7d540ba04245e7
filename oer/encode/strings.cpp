// OCTET STRING, ANY and character strings (X.696 14, 27).
#include <cstring>

#include "core/primitives/utf8.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {
namespace {

// A fixed size is sent without a length, so a string of another size would make the reader take
// its neighbours' octets wrongly. The caller may name another error row, as the wide characters
// do.
void checkFixedSize(Encoder& encoder, const Type& type, std::uint64_t length, Row row = Row::sizeOfString)
{
    if (type.isFixed && length != type.fixedSize) [[unlikely]]
        raise(encoder.world, row, length);
}

// Leaves out surrogates, 0xFFFE, 0xFFFF and whatever utf8Size gives no size for.
constexpr bool hasUtf8Form(std::uint32_t character)
{
    const bool isSurrogate = character >= 0xD800 && character <= 0xDFFF;
    return !isSurrogate && character != 0xFFFE && character != 0xFFFF && utf8Size(character) != 0;
}

// Goes over the characters twice, because the length comes before the contents. The first pass
// adds up the sizes, 1 + 3 = 4 for the characters 0x41 and 0x20AC, and refuses bad characters
// before any octet is put out.
void putAsUtf8(Encoder& encoder, const Type& type, const std::uint8_t* characters, std::uint64_t count)
{
    const unsigned width = widthOf(type);
    const auto characterAt = [&](std::uint64_t index) {
        return static_cast<std::uint32_t>(loadUnsigned(characters + index * width, static_cast<int>(width)));
    };
    std::uint64_t length = 0;
    for (std::uint64_t index = 0; index < count; ++index) {
        if (!hasUtf8Form(characterAt(index))) raise(encoder.world, Row::utf8ConversionFailed, index);
        length += static_cast<unsigned>(utf8Size(characterAt(index)));
    }
    encoder.putLength(length);
    for (std::uint64_t index = 0; index < count; ++index) {
        const std::uint32_t character = characterAt(index);
        encoder.out.putFilled(static_cast<std::size_t>(utf8Size(character)),
                              [=](std::uint8_t* place) { putUtf8(character, place); });
    }
    if (!encoder.trace) return;

    // The trace wants the octets in one piece, so they are converted once more, at a cost that
    // only traced calls bear.
    Scratch sent{encoder.world};
    for (std::uint64_t index = 0; index < count; ++index)
        putUtf8(characterAt(index), sent.extend(static_cast<std::size_t>(utf8Size(characterAt(index)))));
    encoder.trace->octets(type, sent.octets());
}

// Takes the strings that the short way declines. The size is checked before putData writes; the
// last argument of putData leaves out the length where the size is fixed.
[[gnu::noinline]] void putStringSlowPath(Encoder& encoder, const Type& type, const std::uint8_t* value, bool isText)
{
    const Piece data = dataOf(encoder, type, value);
    checkFixedSize(encoder, type, data.length);
    if (!isText) checkBound(encoder, type, data.length);
    const Octets octets = putData(encoder, data, !type.isFixed);
    if (encoder.trace) isText ? encoder.trace->characters(type, octets) : encoder.trace->octets(type, octets);
}

// Reserves length and contents at once. The length must fit one octet, so string may have at most
// 127 octets; planSize sets shortLengths accordingly.
[[gnu::always_inline]] inline void putShort(Encoder& encoder, const Type& type, ShortString string)
{
    const bool hasLength = !type.isFixed;
    std::uint8_t* const place = encoder.out.take(hasLength + string.length);
    *place = static_cast<std::uint8_t>(string.length);
    copyShort(place + hasLength, string.data, string.length);
}

// In place a text may fill its array, and then has no NUL.
[[gnu::noinline]] void putText(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    if (!type.isPointer) return putStringSlowPath(encoder, type, value, true);
    const std::size_t length = std::strlen(reinterpret_cast<const char*>(value));
    // One unsigned comparison tests both ends. With shortest 5 and shortLengths 1, a length of 5
    // gives 0 and passes, while 4 wraps round to a huge number and fails.
    const bool isShort = length - type.shortest < type.shortLengths && encoder.isReady();
    isShort ? putShort(encoder, type, {value, length}) : putStringSlowPath(encoder, type, value, true);
}

} // namespace

void writeOctetString(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    // Null data in the result means that the short way doesn't apply.
    const ShortString string = shortStringIn(encoder, type, value);
    string.data ? putShort(encoder, type, string) : putStringSlowPath(encoder, type, value, false);
}

// A padded string goes out with its padding.
void writeCharacters(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    if (type.form == Form::text) return putText(encoder, type, value);
    // planSize works out no short lengths for Form::fixed, so such a string goes straight to the
    // slow path.
    const ShortString string = type.form == Form::fixed ? ShortString{} : shortStringIn(encoder, type, value);
    string.data ? putShort(encoder, type, string) : putStringSlowPath(encoder, type, value, true);
}

void writeWideCharacters(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder, type, value);
    checkFixedSize(encoder, type, data.length, Row::sizeExceeded);
    if (isUtf8(type)) return putAsUtf8(encoder, type, data.data, data.length);

    const unsigned width = widthOf(type);
    // The length counts octets, not characters: three characters of width 2 have a length of 6.
    if (!type.isFixed) encoder.putLength(data.length * width);
    for (std::uint64_t index = 0; index < data.length; ++index)
        encoder.putNumber(loadUnsigned(data.data + index * width, static_cast<int>(width)), width);
    if (encoder.trace) encoder.trace->wideCharacters(type, data.data, data.length);
}

} // namespace vyr::oer
