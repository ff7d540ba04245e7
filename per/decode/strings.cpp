// BIT STRING, OCTET STRING, character strings, and what is held like them: ANY and encoded identifiers (X.691 16, 17 and 30).
#include <algorithm>
#include <bit>
#include <cstring>

#include "coder/decode/budgets.hpp"
#include "coder/decode/placed_string.hpp"
#include "core/primitives/utf8.hpp"
#include "per/decode/numbers.hpp"
#include "per/string_types.hpp"

namespace vyr::per {
namespace {

// ---- Characters ----

[[noreturn, gnu::cold]] void raiseBadCode(Decoder& decoder, const Alphabet& alphabet, Bit bit)
{
    for (;;)
        if (const std::uint64_t code = decoder.bits.take(bit, alphabet.bits); alphabet.characterOf[code] == Alphabet::none)
            decoder.fail(bit, Row::badCharacter, code);
}

// The bits must be readable.
void copyCharacters(Decoder& decoder, const Alphabet& alphabet, Bit start, std::uint8_t* text, std::size_t count)
{
    const int bits = alphabet.bits;
    const std::uint64_t mask = (1u << bits) - 1;
    std::uint8_t seen = 0;
    for (Bit bit = start; count != 0; bit += alphabet.perWord * alphabet.bits) {
        std::size_t some = std::min<std::size_t>(count, alphabet.perWord);
        count -= some;
        std::uint64_t word = decoder.bits.word(bit);
        do {
            word = std::rotl(word, bits);
            const std::uint8_t character = alphabet.characterOf[word & mask];
            seen |= character;
            *text++ = character;
        } while (--some != 0);
    }
    if (seen == Alphabet::none) [[unlikely]]
        raiseBadCode(decoder, alphabet, start);
}

// Eight codes of 7 bits, from the top of a word, each into an octet.
constexpr std::uint64_t spreadCodes(std::uint64_t word)
{
    word = (word >> 4 & 0x0FFFFFFF00000000) | (word >> 8 & 0x000000000FFFFFFF);
    word = (word << 2 & 0x3FFF00003FFF0000) | (word & 0x00003FFF00003FFF);
    return (word << 1 & 0x7F007F007F007F00) | (word & 0x007F007F007F007F);
}

// As copyCharacters, for an alphabet that is a range and a count that is not 0. Codes of 8 bits begin on an octet boundary,
// unless there are only one or two.
template <unsigned bits>
[[gnu::always_inline]] inline void copyRange(Decoder& decoder, const Alphabet& alphabet, Bit start, std::uint8_t* text,
                                             std::size_t count)
{
    const auto eightAt = [&](Bit bit) { return bits == 8 ? decoder.bits.word(bit) : spreadCodes(decoder.bits.word(bit)); };
    std::uint64_t outside = 0;
    Bit bit = start;
    for (; count > 8; count -= 8, text += 8, bit += 8 * bits) {
        const std::uint64_t characters = eightAt(bit);
        outside |= alphabet.outsideRange(characters);
        store<std::uint64_t>(text, fromBigEndian(characters));
    }
    const std::uint64_t last = eightAt(bit);
    const auto unused = static_cast<unsigned>(64 - 8 * count);
    if ((outside | alphabet.outsideRange(last >> unused) << unused) != 0) [[unlikely]]
        raiseBadCode(decoder, alphabet, start);
    storeTopOctets(text, last, count);
}

// As copyRange, for an alphabet with gaps in which each character is its own code.
template <unsigned bits>
void copyOwnCodes(Decoder& decoder, const Alphabet& alphabet, Bit bit, std::uint8_t* text, std::size_t count)
{
    const auto eightAt = [&](Bit at) { return bits == 8 ? decoder.bits.word(at) : spreadCodes(decoder.bits.word(at)); };
    std::size_t done = 0;
    for (; count - done > 8; done += 8) store<std::uint64_t>(text + done, fromBigEndian(eightAt(bit + done * bits)));
    storeTopOctets(text + done, eightAt(bit + done * bits), count - done);
    if (!alphabet.hasAll(text, count)) [[unlikely]]
        raiseBadCode(decoder, alphabet, bit);
}

// A NUL would cut a text short without anyone noticing.
void checkNoNul(Decoder& decoder, Bit bit, Octets text)
{
    if (!text.empty() && std::memchr(text.data(), 0, text.size())) decoder.fail(bit, Row::embeddedNul);
}

// ---- The fast path ----

// rangeBits: of a character where Alphabet::isRange holds, else 0. isTime: the contents are the text of a time.
template <Storage storage, Contents contents, unsigned rangeBits = 0, bool isTime = false>
Bit readShortString(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    const FastForm& form = type.fastForm;
    const BitReader& bits = decoder.bits;
    const Bit lengthEnd = form.endFrom(bit);
    if (!bits.hasBits(lengthEnd)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, place);
    const std::uint64_t length = form.bias + bits.peek(bit, static_cast<unsigned>(lengthEnd - bit));
    const Bit start = length != 0 ? roundUp(lengthEnd, form.contentsAlignment) : lengthEnd;
    const Bit end = start + length * (rangeBits != 0 ? rangeBits : unitBitsOf(type, contents));
    if (!form.covers(length) || !bits.hasBits(end) || (start != lengthEnd && decoder.isStrict()) ||
        !isPlainString(decoder.builder, type, place, length)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, place);
    if (isTime && (length == 0 || decoder.isCompatible(VYR_COMPAT_TIME_TEXTS_AS_OCTETS))) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, place);

    const auto count = static_cast<std::size_t>(length);
    const std::size_t octets = contents == Contents::bits ? (count + 7) / 8 : count;
    std::uint8_t* const data = reservePlainString<storage>(decoder.builder, type, place, count, octets);
    if (count == 0) return end;
    if constexpr (contents == Contents::bits)
        bits.copyBits(start, data, count);
    else if constexpr (rangeBits != 0)
        copyRange<rangeBits>(decoder, *type.alphabet, start, data, count);
    else if constexpr (contents == Contents::characters)
        (!type.alphabet->isOwnCode  ? copyCharacters
         : type.alphabet->bits == 7 ? copyOwnCodes<7>
                                    : copyOwnCodes<8>)(decoder, *type.alphabet, start, data, count);
    else
        bits.copyOctets(start, data, count);

    const bool isText = storage == Storage::pointedText || (storage == Storage::other && type.form == Form::text);
    if (isText && (contents != Contents::characters || type.alphabet->codeOf[0] != Alphabet::none))
        checkNoNul(decoder, end, {data, count});
    const bool needsCheck = isTime || (contents == Contents::utf8 && !isUtf8Text({data, count}));
    if (needsCheck && !decoder.has(NOCONSTRAIN)) checkText(decoder.world, type, {data, count});
    return end;
}

// A BIT STRING of one size, in an integer or an array.
Bit readBitField(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    const FastForm& form = type.fastForm;
    const Bit start = roundUp(bit + form.bits, form.contentsAlignment);
    const Bit end = start + type.capacity;
    if (!decoder.bits.hasBits(end) || decoder.bits.peek(bit, static_cast<unsigned>(start - bit)) != 0) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, place);
    const std::uint64_t bits = decoder.bits.word(start) & ~(UINT64_MAX >> type.capacity);
    if (type.entry->kind == VYR_KIND_BIT_STRING_INT)
        storeInteger(place, static_cast<int>(type.size), bits >> (64 - 8 * type.size));
    else
        storeTopOctets(place, bits, (type.capacity + 7) / 8);
    return end;
}

// ---- All encodings ----

// How the units of one value get from the encoding into memory.
class Unpacker
{
public:
    Unpacker(Decoder& decoder, const Type& type, const SizeRule& rule)
        : decoder_{decoder},
          type_{type},
          rule_{rule},
          alphabet_{decoder.alphabetOf(type, rule)},
          unit_{type.contents == Contents::wideAsUtf8 ? Unit::octet : type.unit}
    {
        if (type.contents == Contents::wide)
            wide_.emplace(decoder.world, type, decoder.isAligned, decoder.ignoresAlphabet(rule));
        unitBits_ = wide_ ? wide_->bits() : alphabet_ ? alphabet_->bits : unit_ == Unit::bit ? 1 : 8;
    }

    std::size_t octetsFor(const Fragment& fragment) const { return static_cast<std::size_t>(octetsOf(unit_, fragment.count)); }

    // Makes the units of a fragment readable, and returns where they end.
    Bit require(Bit bit, const Fragment& fragment)
    {
        const std::uint64_t bits = fragment.count * unitBits_;
        if (unitBits_ == 0) spendWithoutInput(decoder_.world, fragment.count, 1);
        if (bits != 0 && alignsContents(rule_, unitBits_, type_.family == Family::characterString))
            bit = decoder_.align(bit, rule_.isFixed() ? Row::paddingNotZero : Row::lengthPaddingNotZero);
        decoder_.bits.require(bit, bits);
        start_ = bit;
        return bit + bits;
    }

    // data: nullptr for a fragment without units.
    void unpack(const Fragment& fragment, std::uint8_t* data) const
    {
        const auto count = static_cast<std::size_t>(fragment.count);
        if (wide_)
            unpackWide(data, count);
        else if (alphabet_)
            copyCharacters(decoder_, *alphabet_, start_, data, count);
        else
            decoder_.bits.copyBits(start_, data, count * unitBits_);
        if (decoder_.trace) decoder_.trace->string(type_, {fragment.count * unitBits_, !rule_.isFixed()}, fragment, data);
    }

private:
    void unpackWide(std::uint8_t* data, std::size_t count) const
    {
        const auto width = static_cast<int>(octetsOf(unit_, 1));
        for (Bit bit = start_; count != 0; --count, data += width) {
            const auto code = static_cast<std::uint32_t>(decoder_.bits.take(bit, unitBits_));
            const auto character = wide_->characterOf(code);
            if (!character) decoder_.fail(bit, Row::badCharacter, code);
            storeUnsigned(decoder_.world, data, width, *character);
        }
    }

    Decoder& decoder_;
    const Type& type_;
    const SizeRule& rule_;
    const Alphabet* const alphabet_;
    const Unit unit_;
    std::optional<WideAlphabet> wide_;
    unsigned unitBits_;
    Bit start_ = 0;
};

// Errors that show in the lengths, before the contents are read.
void checkLength(Decoder& decoder, const Type& type, Bit bit, const Fragment& fragment, std::uint64_t room)
{
    const std::uint64_t total = fragment.first + fragment.count;
    if (type.family == Family::encodedOid) {
        if (total > longestIdentifier) decoder.fail(bit, Row::tooManyArcs, total);
        if (total > room) decoder.fail(bit, Row::encodedOidTooLong, total);
        if (total == 0 && !decoder.isRelaxed()) decoder.fail(bit, Row::misencodedValue);
    } else if (decoder.isStrict()) {
        if (total == 0 && type.family == Family::any) decoder.fail(bit, Row::emptyAny);
        if (!fragment.isLast && isTimeText(type)) decoder.fail(bit, Row::timeFragmented);
    }
}

void checkCharacters(Decoder& decoder, const Type& type, Bit bit, Octets text)
{
    if (type.family != Family::characterString || isWide(type)) return;
    if (type.form == Form::text) checkNoNul(decoder, bit, text);
    if (!decoder.has(NOCONSTRAIN)) checkText(decoder.world, type, text);
}

void placeUtf8AsWide(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place, Octets text)
{
    const auto count = text.empty() ? 0 : countUtf8(text);
    if (!count) decoder.fail(bit, Row::badUtf8);
    if (*count > type.maxSize) decoder.fail(bit, Row::sizeOfString, *count);
    const auto width = static_cast<int>(octetsOf(type.unit, 1));
    placeString(decoder.builder, type, place, *count, [&](std::uint8_t* data) {
        for (; !text.empty(); data += width) storeCharacter(decoder.world, data, width, *takeUtf8(text));
    });
}

// A fixed array of characters in a block of its own: filled with spaces, then a NUL.
void placePadded(Decoder& decoder, const Type& type, std::uint8_t* place, Octets text)
{
    const Target block{decoder.builder, place, std::max<std::size_t>(type.size, std::size_t{type.capacity} + 1)};
    std::fill(std::ranges::copy(text, block.at()).out, block.at() + type.capacity, std::uint8_t{' '});
}

Bit readString(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    const std::uint64_t room = roomFor(type, place);
    const bool isOid = type.family == Family::encodedOid;
    Fragments fragments{decoder, type, bit, sizesOf(decoder.world, type), isOid ? UINT64_MAX : room};
    Unpacker unpacker{decoder, type, fragments.rule()};
    const bool isPadded = type.isPointer && type.entry->kind == VYR_KIND_CHAR_STRING_PAD;
    Scratch units{decoder.world};
    do {
        const Fragment fragment = fragments.next(bit);
        checkLength(decoder, type, bit, fragment, room);
        bit = unpacker.require(bit, fragment);
        if (fragment.number == -1 && fragment.count != 0 && type.contents != Contents::wideAsUtf8 && !isPadded) {
            placeString(decoder.builder, type, place, fragment.count, [&](std::uint8_t* data) {
                unpacker.unpack(fragment, data);
                checkCharacters(decoder, type, bit, {data, static_cast<std::size_t>(fragment.count)});
            });
            return bit;
        }
        holdWorkingMemory(decoder.world, unpacker.octetsFor(fragment));
        unpacker.unpack(fragment, fragment.count != 0 ? units.extend(unpacker.octetsFor(fragment)) : nullptr);
    } while (!fragments.isComplete());

    releaseWorkingMemory(decoder.world, units.size());
    checkCharacters(decoder, type, bit, units.octets());
    if (type.contents == Contents::wideAsUtf8)
        placeUtf8AsWide(decoder, type, bit, place, units.octets());
    else if (isPadded)
        placePadded(decoder, type, place, units.octets());
    else
        placeString(decoder.builder, type, place, fragments.total(),
                    [&](std::uint8_t* data) { std::ranges::copy(units.octets(), data); });
    return bit;
}

} // namespace

Readers stringReaders(const Type& type)
{
    if (!type.fastForm.exists) return {readString};
    if (type.form == Form::fixed) return {readString, readBitField};
    const auto fastPath = [&]<Storage storage>(std::integral_constant<Storage, storage>) -> Reader* {
        if (isTimeText(type))
            return type.alphabet ? readShortString<storage, Contents::characters, 7, true>
                                 : readShortString<storage, Contents::octets, 0, true>;
        switch (type.contents) {
            case Contents::bits: return readShortString<storage, Contents::bits>;
            case Contents::utf8: return readShortString<storage, Contents::utf8>;
            case Contents::characters:
                if (!type.alphabet->isRange) return readShortString<storage, Contents::characters>;
                return type.alphabet->bits == 7 ? readShortString<storage, Contents::characters, 7>
                                                : readShortString<storage, Contents::characters, 8>;
            default: return readShortString<storage, Contents::octets>;
        }
    };
    return {readString, withStorage(type, fastPath)};
}

} // namespace vyr::per
