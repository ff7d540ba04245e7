// BIT STRING, OCTET STRING, character strings, and what is held like them: ANY and encoded identifiers (X.691 16, 17 and 30).
#include <algorithm>
#include <cstring>

#include "coder/encode/arc_contents.hpp"
#include "coder/encode/filled_bits.hpp"
#include "core/call/frame.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/named_bits.hpp"
#include "core/primitives/utf8.hpp"
#include "per/encode/numbers.hpp"
#include "per/string_types.hpp"

namespace vyr::per {
namespace {

// ---- Characters ----

[[noreturn, gnu::cold, gnu::noinline]] void raiseBadCharacter(VyrGlobal& world, std::uint8_t character)
{
    raise(world, Row::badCharacter, character);
}

// count is 1 at least, and the writer has room for them.
[[gnu::always_inline]] inline Bit storeCharacters(Encoder& encoder, const Alphabet& alphabet, Bit bit, const std::uint8_t* text,
                                                  std::size_t count)
{
    const unsigned bits = alphabet.bits;
    const std::uint8_t* const end = text + count;
    do {
        const std::size_t some = std::min<std::size_t>(static_cast<std::size_t>(end - text), alphabet.perWord);
        const std::uint8_t* const stop = text + some;
        std::uint64_t word = 0;
        do {
            const std::uint8_t code = alphabet.codeOf[*text];
            if (code == Alphabet::none) [[unlikely]]
                raiseBadCharacter(encoder.world, *text);
            word = word << bits | code;
        } while (++text != stop);
        bit = encoder.out.store(bit, word, static_cast<unsigned>(some) * bits);
    } while (text != end);
    return bit;
}

// For an alphabet that is a range, and a count that is not 0.
[[gnu::always_inline]] inline bool isInRange(const Alphabet& alphabet, const std::uint8_t* text, std::size_t count)
{
    if (count < 4) return (alphabet.outsideRange(text[0] | text[count / 2] << 8 | text[count - 1] << 16) & 0xFFFFFF) == 0;
    if (count < 8)
        return alphabet.outsideRange(std::uint64_t{load<std::uint32_t>(text)} << 32 | load<std::uint32_t>(text + count - 4)) ==
               0;
    std::uint64_t outside = alphabet.outsideRange(load<std::uint64_t>(text + count - 8));
    for (std::size_t at = 0; at + 8 < count; at += 8) outside |= alphabet.outsideRange(load<std::uint64_t>(text + at));
    return outside == 0;
}

// The low 7 bits of each of eight octets, side by side.
constexpr std::uint64_t gatherCodes(std::uint64_t octets)
{
    octets = (octets >> 1 & 0x3F803F803F803F80) | (octets & 0x007F007F007F007F);
    octets = (octets >> 2 & 0x0FFFC0000FFFC000) | (octets & 0x00003FFF00003FFF);
    return (octets >> 4 & 0x00FFFFFFF0000000) | (octets & 0x000000000FFFFFFF);
}

// As storeCharacters, where the codes are the characters: eight at a time.
[[gnu::noinline]] Bit storeOwnCodes(Encoder& encoder, const Alphabet& alphabet, Bit bit, const std::uint8_t* text,
                                    std::size_t count)
{
    if (alphabet.bits == 8 && alphabet.hasAll(text, count)) return encoder.out.storeOctets(bit, text, count);
    for (; count >= 8 && alphabet.bits == 7 && alphabet.hasAll(text, 8); text += 8, count -= 8)
        bit = encoder.out.store(bit, gatherCodes(fromBigEndian(load<std::uint64_t>(text))), 8 * 7);
    return count != 0 ? storeCharacters(encoder, alphabet, bit, text, count) : bit;
}

// The same, and where the alphabet is a range they are also checked eight at a time.
[[gnu::always_inline]] inline Bit storeText(Encoder& encoder, const Alphabet& alphabet, Bit bit, const std::uint8_t* text,
                                            std::size_t count)
{
    if (!alphabet.isRange && alphabet.isOwnCode) return storeOwnCodes(encoder, alphabet, bit, text, count);
    if (alphabet.isRange && alphabet.bits == 8 && isInRange(alphabet, text, count))
        return encoder.out.storeOctets(bit, text, count);
    while (count >= 8 && alphabet.isRange && alphabet.bits == 7) {
        const std::uint64_t eight = fromBigEndian(load<std::uint64_t>(text));
        if (alphabet.outsideRange(eight) != 0) break;
        bit = encoder.out.store(bit, gatherCodes(eight), 8 * 7);
        text += 8;
        count -= 8;
    }
    return count != 0 ? storeCharacters(encoder, alphabet, bit, text, count) : bit;
}

// ---- The fast path ----

// A BIT STRING of one size, in an integer or an array. Named bits make no difference: stripped zeros are filled in again.
Bit writeBitField(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const Bit start = roundUp(bit + type.fastForm.bits, type.fastForm.contentsAlignment);
    if (!encoder.out.hasRoom(start + type.capacity)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    encoder.out.store(bit, 0, static_cast<unsigned>(start - bit));
    if (type.entry->kind != VYR_KIND_BIT_STRING_INT) return encoder.out.storeBits(start, value, type.capacity);
    const std::uint64_t bits = loadUnsigned(value, static_cast<int>(type.size)) >> (8 * type.size - type.capacity);
    return encoder.out.store(start, bits, type.capacity);
}

template <Form form, Contents contents>
Bit writeShortString(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const FastForm& fastForm = type.fastForm;
    const std::uint8_t* data = value;
    std::uint64_t length = 0;
    if constexpr (form == Form::text) {
        const auto* const text = reinterpret_cast<const char*>(value);
        length = type.isPointer ? std::strlen(text) : strnlen(text, type.capacity + 1);
    } else {
        length = loadUnsigned(value, type.lengthWidth);
        data = form == Form::pointer ? loadPointer(value + type.dataOffset) : value + type.dataOffset;
    }
    const auto count = static_cast<std::size_t>(length);
    const unsigned unitBits = unitBitsOf(type, contents);
    const Bit lengthEnd = fastForm.endFrom(bit);
    const Bit start = roundUp(lengthEnd, fastForm.contentsAlignment);
    if (!fastForm.covers(length) || !encoder.out.hasRoom(start + length * unitBits) ||
        (form == Form::pointer && !data && length != 0)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    if constexpr (contents == Contents::utf8)
        if (!isUtf8Text({data, count})) return type.writeSlowPath(encoder, type, bit, value);
    if constexpr (contents == Contents::bits) {
        const bool mayBeStripped = type.entry->index != 0 && length > type.sizes.lower; // named bits
        if (mayBeStripped && !(data[(count - 1) / 8] & 0x80 >> (count - 1) % 8))
            return type.writeSlowPath(encoder, type, bit, value);
    }

    encoder.out.store(bit, length - fastForm.bias, static_cast<unsigned>(lengthEnd - bit));
    if (length == 0) return lengthEnd;
    if constexpr (contents == Contents::bits) return encoder.out.storeBits(start, data, count);
    if constexpr (contents == Contents::characters) return storeText(encoder, *type.alphabet, start, data, count);
    return encoder.out.storeOctets(start, data, count);
}

template <Contents contents>
Writer* shortStringWriter(Form form)
{
    return form == Form::pointer   ? writeShortString<Form::pointer, contents>
           : form == Form::varying ? writeShortString<Form::varying, contents>
                                   : writeShortString<Form::text, contents>;
}

// ---- All values ----

// Lengths, padding and traces around putUnits(bit, first unit, count). unit: of data.
template <class PutUnits>
Bit writeUnits(Encoder& encoder, const Type& type, Bit bit, const SizeRule& rule, const std::uint8_t* data,
               std::uint64_t length, Unit unit, unsigned unitBits, PutUnits&& putUnits)
{
    const bool isAligned = alignsContents(rule, unitBits, type.family == Family::characterString);
    return writeFragments(encoder, bit, rule, length, [&](Bit at, const Fragment& fragment) {
        const std::uint8_t* const first = data + octetsOf(unit, fragment.first);
        const std::uint64_t bits = fragment.count * unitBits;
        if (fragment.count != 0) at = putUnits(isAligned && bits != 0 ? encoder.align(at) : at, first, fragment.count);
        if (encoder.trace) encoder.trace->string(type, {bits, !rule.isFixed()}, fragment, first);
        return at;
    });
}

Bit writeRaw(Encoder& encoder, const Type& type, Bit bit, const SizeRule& rule, const std::uint8_t* data, std::uint64_t length)
{
    const Unit unit = type.unit == Unit::bit ? Unit::bit : Unit::octet;
    const unsigned unitBits = unit == Unit::bit ? 1 : 8;
    return writeUnits(encoder, type, bit, rule, data, length, unit, unitBits,
                      [&](Bit at, const std::uint8_t* first, std::uint64_t count) {
                          return encoder.out.putBits(at, first, count * unitBits);
                      });
}

Piece pieceOf(const Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece piece = onlyPiece(encoder.valueOf(type, value), type.form);
    const bool isOid = type.family == Family::encodedOid;
    if (!piece.data && piece.length != 0) raiseNoOctets(encoder.world, piece.object);
    if (piece.units < piece.length) raise(encoder.world, isOid ? Row::encodedOidTooLong : Row::sizeOfString, piece.length);
    return piece;
}

Bit writeOctetString(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const Piece piece = pieceOf(encoder, type, value);
    if (piece.length == 0 && type.family == Family::any) raise(encoder.world, Row::emptyAny);
    if (piece.length == 0 && type.family == Family::encodedOid) refuseEmptyIdentifier(encoder.world);
    return writeString(encoder, type, bit, piece.data, piece.length);
}

bool hasNamedBits(const VyrControlTable& table, const Type& type)
{
    return type.unit == Unit::bit && type.entry->index != 0 && table.values[type.entry->index] != 0;
}

// X.691 16.2 and 16.3: named bits go without their trailing zeros, but with as many as the least size needs.
Bit writeNamedBits(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* data, std::uint64_t length)
{
    const bool isSized = (type.entry->flags & (VYR_TYPE_PER_BOUNDS | VYR_TYPE_SIZE_BOUNDED)) != 0;
    if (isSized || !encoder.isCompatible(VYR_COMPAT_KEEP_TRAILING_ZEROS)) length = significantBits(data, length);
    const std::uint64_t least = type.sizes.lower;
    if (length >= least) return writeString(encoder, type, bit, data, length);

    Scratch filled{encoder.world};
    return writeString(encoder, type, bit, fillBits(filled, data, length, least), least);
}

Bit writeBitString(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    Piece piece = pieceOf(encoder, type, value);
    std::array<std::uint8_t, 8> ofInteger;
    if (type.entry->kind == VYR_KIND_BIT_STRING_INT) {
        ofInteger = bitsOfInteger(encoder.valueOf(type, value));
        piece.data = ofInteger.data();
        piece.length = std::min<std::uint64_t>(piece.length, type.capacity);
    }
    if (hasNamedBits(*encoder.world.walkTable, type)) return writeNamedBits(encoder, type, bit, piece.data, piece.length);
    return writeString(encoder, type, bit, piece.data, piece.length);
}

// Blanks outside the permitted alphabet can only be padding.
std::uint64_t lengthWithoutPadding(const Type& type, const Piece& text)
{
    std::uint64_t length = text.length;
    if (!type.alphabet || type.alphabet->codeOf[' '] != Alphabet::none) return length;
    while (length > type.sizes.lower && text.data[length - 1] == ' ') --length;
    return length;
}

Bit writeCharacterString(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    Piece piece = pieceOf(encoder, type, value);
    if (type.form == Form::fixed) piece.length = lengthWithoutPadding(type, piece);
    SizeRule rule = sizesOf(encoder.world, type);
    bit = beginSize(encoder, type, bit, rule, piece.length);
    const bool isUncheckedTime = isTimeText(type) && type.form != Form::text && type.form != Form::fixed;
    if (!encoder.has(NOCONSTRAIN) && !isUncheckedTime)
        checkText(encoder.world, type, {piece.data, static_cast<std::size_t>(piece.length)});

    const Alphabet* const alphabet = encoder.alphabetOf(type, rule);
    if (!alphabet) return writeRaw(encoder, type, bit, rule, piece.data, piece.length);
    return writeUnits(encoder, type, bit, rule, piece.data, piece.length, Unit::octet, alphabet->bits,
                      [&](Bit at, const std::uint8_t* text, std::uint64_t count) {
                          encoder.out.reserve(at, count * alphabet->bits);
                          return storeText(encoder, *alphabet, at, text, static_cast<std::size_t>(count));
                      });
}

std::uint32_t wideCharacter(const Type& type, const std::uint8_t* text, std::uint64_t position)
{
    return type.unit == Unit::character2 ? load<std::uint16_t>(text + 2 * position) : load<std::uint32_t>(text + 4 * position);
}

Bit writeWideString(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const Piece piece = pieceOf(encoder, type, value);
    SizeRule rule = type.sizes;
    bit = beginSize(encoder, type, bit, rule, piece.length);
    const WideAlphabet alphabet{encoder.world, type, encoder.isAligned, encoder.ignoresAlphabet(rule)};
    return writeUnits(encoder, type, bit, rule, piece.data, piece.length, type.unit, alphabet.bits(),
                      [&](Bit at, const std::uint8_t* text, std::uint64_t count) {
                          for (std::uint64_t position = 0; position < count; ++position) {
                              const std::uint32_t character = wideCharacter(type, text, position);
                              const auto code = alphabet.codeOf(character);
                              if (!code) raise(encoder.world, Row::badCharacter, character);
                              at = encoder.out.put(at, *code, alphabet.bits());
                          }
                          return at;
                      });
}

Bit writeWideAsUtf8(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const Piece piece = pieceOf(encoder, type, value);
    if (piece.length > type.maxSize) raise(encoder.world, Row::sizeOfString, piece.length);
    Scratch text{encoder.world};
    for (std::uint64_t position = 0; position < piece.length; ++position) {
        const std::uint32_t character = wideCharacter(type, piece.data, position);
        const bool isCharacter = (character < 0xD800 || character > 0xDFFF) && character != 0xFFFE && character != 0xFFFF;
        const int size = isCharacter ? utf8Size(character) : 0;
        if (size == 0) raise(encoder.world, Row::utf8ConversionFailed, position);
        putUtf8(character, text.extend(static_cast<std::size_t>(size)));
    }
    return writeRaw(encoder, type, bit, anySize, text.data(), text.size());
}

} // namespace

Bit writeString(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* data, std::uint64_t length)
{
    SizeRule rule = type.sizes;
    bit = beginSize(encoder, type, bit, rule, length);
    return writeRaw(encoder, type, bit, rule, data, length);
}

Bit writeEncoding(Encoder& encoder, const Type& type, Bit bit, Octets encoding)
{
    if (!encoder.trace) return writeOctets(encoder, bit, encoding);
    return writeRaw(encoder, type, bit, anySize, encoding.data(), encoding.size());
}

Bit writeKeptEncoding(Encoder& encoder, const Component& holder, const Type& type, Bit bit, const std::uint8_t* place)
{
    Frame part{encoder.world, VYR_FRAME_FIELD};
    part.enter(holder.field, holder.number, *type.entry);
    const Piece piece = pieceOf(encoder, type, encoder.valueIn(type, place));
    return writeEncoding(encoder, type, bit, {piece.data, static_cast<std::size_t>(piece.length)});
}

Writers stringWriters(const Type& type)
{
    // Of the strings of this form only bit fields have a fastForm.
    if (type.fastForm.exists && type.form == Form::fixed) return {writeBitString, writeBitField};
    const bool isShort = type.fastForm.exists && !isTimeText(type) && !(type.entry->flags & VYR_TYPE_OBJECT_HANDLE);
    const auto writers = [isShort](Writer* slow, Writer* fast) { return Writers{slow, isShort ? fast : nullptr}; };
    switch (type.contents) {
        case Contents::bits: return writers(writeBitString, shortStringWriter<Contents::bits>(type.form));
        case Contents::utf8: return writers(writeCharacterString, shortStringWriter<Contents::utf8>(type.form));
        case Contents::characters: return writers(writeCharacterString, shortStringWriter<Contents::characters>(type.form));
        case Contents::wide: return {writeWideString};
        case Contents::wideAsUtf8: return {writeWideAsUtf8};
        default:
            return writers(type.family == Family::characterString ? writeCharacterString : writeOctetString,
                           shortStringWriter<Contents::octets>(type.form));
    }
}

} // namespace vyr::per
