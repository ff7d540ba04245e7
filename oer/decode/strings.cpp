// OCTET STRING, ANY and character strings (X.696 14, 27).
#include <cstring>

#include "coder/decode/placed_string.hpp"
#include "core/primitives/utf8.hpp"
#include "oer/decode/decoder.hpp"

namespace vyr::oer {
namespace {

// Reads strings of octets or characters, with a length first unless the size is fixed.
// readOctetString and readCharacters are the full readers; readShortString does the same for a
// short string lying whole in the input window and turns to them otherwise. Wide characters take a
// path of their own, which converts each one from big-endian or UTF-8 to an integer. Lengths are
// checked against the type, and the text is then placed through placeString or reservePlainString.
std::uint32_t lengthOf(Decoder& decoder, const Type& type) { return type.isFixed ? type.fixedSize : decoder.length(); }

void placeFromUtf8(Decoder& decoder, const Type& type, std::uint8_t* place, Octets octets)
{
    // Counting also validates, so the loop below can take each character without a test. The
    // octets C3 A9 41 give a count of 2, which at a width of 4 fills 8 octets.
    const auto count = countUtf8(octets);
    if (!count) raise(decoder.world, Row::badUtf8);
    if (decoder.trace) decoder.trace->octets(type, octets);
    const unsigned width = widthOf(type);
    placeString(decoder, type, place, *count, [&](std::uint8_t* data) {
        for (std::uint8_t* next = data; !octets.empty(); next += width)
            storeCharacter(decoder.world, next, static_cast<int>(width), *takeUtf8(octets));
    });
}

void checkNoNul(Decoder& decoder, const Type& type, Octets text)
{
    if (type.form == Form::text && !text.empty() && std::memchr(text.data(), 0, text.size())) [[unlikely]]
        raise(decoder.world, Row::embeddedNul); // the text would end there
}

// A string that lies in the window and whose length, if it has one, takes one octet.
template <Reader& slowPath, Storage storage, bool isFixed>
[[gnu::always_inline]] inline void readShortString(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const Octets window = decoder.input.window();
    if (window.empty() || decoder.trace) [[unlikely]]
        return slowPath(decoder, type, place);
    constexpr std::size_t head = isFixed ? 0 : 1;
    const std::size_t length = isFixed ? type.fixedSize : window[0];
    // For the window 03 41 42 43 the head is 1 and the length 3, so 4 octets must be there. On any
    // failure the input has not moved, and the slow path reads the length again.
    if ((!isFixed && length >= type.shortLengths) || head + length > window.size() ||
        !isPlainString(decoder, type, place, length)) [[unlikely]]
        return slowPath(decoder, type, place);

    const Octets octets{window.data() + head, length};
    decoder.input.continueAt(octets.data() + length);
    // The storage is known when the template is chosen, so the other forms do without the search
    // for a zero octet.
    if constexpr (storage == Storage::pointedText || storage == Storage::other) checkNoNul(decoder, type, octets);
    copyShort(reservePlainString<storage>(decoder, type, place, length, length), octets.data(), length);
}

template <Reader& slowPath>
ReadRoutine* shortStringReader(const Type& type)
{
    // A zero in shortLengths leaves no length that the fast reader would accept.
    if (type.shortLengths == 0 || type.unit != Unit::octet) return nullptr;
    // Turns the storage and the fixed size into template arguments, so that they are settled once
    // for the type.
    return withStorage(type, [&]<Storage storage>(std::integral_constant<Storage, storage>) -> ReadRoutine* {
        return type.isFixed ? asRoutine<readShortString<slowPath, storage, true>>
                            : asRoutine<readShortString<slowPath, storage, false>>;
    });
}

} // namespace

[[gnu::noinline]] void readOctetString(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const std::uint32_t length = lengthOf(decoder, type);
    // An extensible size constraint permits longer values, so only a closed one is enforced here.
    if (length > statedBound(type) && !type.isExtensible) raise(decoder.world, Row::sizeOfString, length);
    const Octets octets = decoder.contents(length);
    if (decoder.trace) decoder.trace->octets(type, octets);
    placeString(decoder, type, place, octets);
}

[[gnu::noinline]] void readCharacters(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const std::uint32_t length = lengthOf(decoder, type);
    // A fixed array cannot grow, so the length is held against its capacity before any contents
    // are taken.
    if (type.form == Form::fixed && length > type.capacity) raise(decoder.world, Row::sizeExceeded, length);
    const Octets octets = decoder.contents(length);
    checkNoNul(decoder, type, octets);
    if (decoder.trace) decoder.trace->characters(type, octets);
    placeString(decoder, type, place, octets);
}

ReadRoutine* fastOctetsReader(const Type& type) { return shortStringReader<readOctetString>(type); }
ReadRoutine* fastCharactersReader(const Type& type) { return shortStringReader<readCharacters>(type); }

// In UTF-8 a fixed number of characters is no fixed number of octets.
void readWideCharacters(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const unsigned width = widthOf(type);
    // Three characters of width 4 are 12 octets. The product is made in 64 bits so that a large
    // fixed size cannot wrap before the next check.
    const std::uint64_t length = type.isFixed && !isUtf8(type) ? std::uint64_t{type.fixedSize} * width : decoder.length();
    if (length > UINT32_MAX) raise(decoder.world, Row::lengthTooLong, length);
    // A remainder would leave the last character incomplete, and the loop below steps by whole
    // characters.
    if (!isUtf8(type) && length % width != 0) raise(decoder.world, Row::lengthNotMultipleOfWidth, length);
    const Octets octets = decoder.contents(static_cast<std::uint32_t>(length));
    if (isUtf8(type)) return placeFromUtf8(decoder, type, place, octets);

    if (decoder.trace && octets.empty()) decoder.trace->wideCharacters(type, nullptr, 0);
    placeString(decoder, type, place, length / width, [&](std::uint8_t* data) {
        // Source and destination have the same width, so one offset serves both: 00 00 00 41
        // becomes the integer 41 hex in the machine's own order.
        for (std::size_t offset = 0; offset < octets.size(); offset += width)
            storeInteger(data + offset, static_cast<int>(width), bigEndian(octets.subspan(offset, width)));
        if (decoder.trace) decoder.trace->wideCharacters(type, data, length / width);
    });
}

} // namespace vyr::oer
