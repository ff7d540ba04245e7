// Simple values: primitive, and stored in their place.
#include <type_traits>

#include "ber/decode/quick.hpp"
#include "ber/string_types.hpp"
#include "core/base/access.hpp"
#include "core/memory/manager.hpp"

namespace vyr::ber {

// Reads primitive contents directly into the value's place; each routine returns the position
// behind the contents, or nullptr when it doesn't take this value or encoding. Numbers go through
// readNumber, which handles four-octet fields itself and hands the rest to readAnyNumber. Strings
// first pass arePlain or countBits where their kind needs it, then storeApart writes length and
// pointer, or storeInPlace length and data. All refusals come before the first write, so after
// nullptr neither the place nor the input position has changed.
Octets quickBoolean(Decoder&, const VyrTypeEntry&, Octets octets, std::uint32_t length, std::uint8_t* place)
{
    // Checked before the read, since with length 0 the octet would belong to whatever follows. Any
    // non-zero octet counts as true and is stored as 1.
    if (length != 1) return nullptr;
    *place = *octets != 0;
    return octets + 1;
}

// ---- INTEGER and ENUMERATED (X.690 8.3, 8.4) ----

namespace {

// False when the number doesn't fit.
template <class Field>
bool storeAs(std::uint8_t* place, std::int64_t number)
{
    // The round trip through Field changes a number outside its range: 300 becomes 44 as an 8-bit
    // field, and -1 becomes 4294967295 as an unsigned 32-bit one, so both are refused.
    if (number != static_cast<Field>(number)) return false;
    store<Field>(place, static_cast<Field>(number));
    return true;
}

// Width 8 needs no unsigned variant: readAnyNumber has refused negative numbers by then, and
// numbers from 2^63 on take nine octets, which it refuses too. A width other than 1, 2, 4 or 8
// gives false.
template <bool isSigned>
bool storeNumber(std::uint8_t* place, int width, std::int64_t number)
{
    if (width == 8) return storeAs<std::int64_t>(place, number);
    if (width == 4) return storeAs<std::conditional_t<isSigned, std::int32_t, std::uint32_t>>(place, number);
    if (width == 2) return storeAs<std::conditional_t<isSigned, std::int16_t, std::uint16_t>>(place, number);
    return width == 1 && storeAs<std::conditional_t<isSigned, std::int8_t, std::uint8_t>>(place, number);
}

// Numbers of length octets, at the top of a word.
template <class Word>
bool isShortest(Word word, std::uint32_t length) // not nine equal bits at the top, X.690 8.3.2
{
    // The top octet of the XOR compares each of the top nine bits with its neighbour, and is 0
    // when all are equal. Contents 00 7F give 0 and are refused; 00 80 give 01 and pass. A single
    // octet is exempt, for its ninth bit belongs to what follows.
    return length == 1 || static_cast<Word>(word ^ word << 1) >> (8 * sizeof word - 8) != 0;
}
// The arithmetic shift drops the octets behind the number and extends its sign: 0xFF7F1234 with
// length 2 is shifted by 16 and gives -129. The length must be from 1 to the size of the word, as
// a shift by the full width is undefined.
template <class Word>
std::make_signed_t<Word> valueOf(Word word, std::uint32_t length)
{
    return static_cast<std::make_signed_t<Word>>(word) >> 8 * (sizeof word - length);
}

template <bool isSigned>
[[gnu::noinline]] Octets readAnyNumber(const Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t length,
                                       std::uint8_t* place)
{
    // The subtraction is unsigned, so length 0 wraps around and is refused together with lengths
    // above 8. Eight octets are loaded however short the number is, hence the check for eight and
    // not for length.
    if (length - 1 >= 8 || !decoder.input.isInBlock(octets, 8)) return nullptr;
    const auto word = fromBigEndian(load<std::uint64_t>(octets));
    const std::int64_t number = valueOf(word, length);
    if (!isShortest(word, length) || (!isSigned && number < 0)) return nullptr;
    return storeNumber<isSigned>(place, type.lenWidth, number) ? octets + length : nullptr;
}

template <bool isSigned>
inline Octets readNumber(const Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t length,
                         std::uint8_t* place)
{
    // Most have four octets at most, also in the value.
    if (length - 1 >= 4 || type.lenWidth != 4 || !decoder.input.isInBlock(octets, 4)) [[unlikely]]
        return readAnyNumber<isSigned>(decoder, type, octets, length, place);
    const auto word = fromBigEndian(load<std::uint32_t>(octets));
    const std::int32_t number = valueOf(word, length);
    if (!isShortest(word, length) || (!isSigned && number < 0)) return nullptr;
    // Right for unsigned fields too: negative numbers are refused above, and numbers from 2^31 on
    // take five octets and so go to readAnyNumber.
    store<std::int32_t>(place, number);
    return octets + length;
}

bool isPosition(const Decoder& decoder, const VyrTypeEntry& enumerated)
{
    // Needs both the table's flag and a non-zero index. The two ENUMERATED routines then return
    // nullptr without looking at the contents.
    return decoder.table.flags & VYR_TABLE_ENUM_INDEXES && enumerated.index != 0;
}

} // namespace

Octets quickInteger(Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t length, std::uint8_t* place)
{
    return readNumber<true>(decoder, type, octets, length, place);
}

Octets quickUnsigned(Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t length, std::uint8_t* place)
{
    return readNumber<false>(decoder, type, octets, length, place);
}

Octets quickEnumerated(Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t length, std::uint8_t* place)
{
    return isPosition(decoder, type) ? nullptr : readNumber<true>(decoder, type, octets, length, place);
}

Octets quickEnumeratedUnsigned(Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t length,
                               std::uint8_t* place)
{
    return isPosition(decoder, type) ? nullptr : readNumber<false>(decoder, type, octets, length, place);
}

// ---- Strings and encoded OBJECT IDENTIFIERs (X.690 8.6, 8.7, 8.19, 8.23) ----

namespace {

// Length and pointer. length: in the type's unit. Returns where the octets end.
inline Octets storeApart(Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::size_t size, std::uint64_t length,
                         std::uint8_t* place)
{
    // A bound of -1 becomes 4294967295 here. So even without a bound, a bit count that needs more
    // than 32 bits is refused, and the narrowing below loses nothing.
    const bool fits = length <= static_cast<std::uint32_t>(type.bound); // always, when there is no bound
    if (!fits || type.lenWidth != 4) return nullptr;
    store<std::uint32_t>(place, static_cast<std::uint32_t>(length));
    // An empty string allocates nothing, and its pointer cell is not written.
    if (size == 0) return octets;
    decoder.input.continueAt(octets + size); // there may be no memory
    std::uint8_t* const cell = place + type.dataOffset;
    const auto block = static_cast<std::uint8_t*>(memory::allocUnset(decoder.world, size));
    store<void*>(cell, block);
    copyShort(block, octets, size);
    return octets + size;
}

// Length, data in place.
inline Octets storeInPlace(const VyrTypeEntry& type, Octets octets, std::size_t size, std::uint64_t length, std::uint8_t* place)
{
    // The comparison is signed, unlike in storeApart: with a bound of -1 not even length 0 passes.
    const bool fits = static_cast<std::int64_t>(length) <= type.bound; // never, when there is no bound
    if (!fits || type.lenWidth != 4) return nullptr;
    store<std::uint32_t>(place, static_cast<std::uint32_t>(length));
    copyShort(place + type.dataOffset, octets, size);
    return octets + size;
}

bool arePlain(const VyrTypeEntry& type, Octets characters, std::uint32_t length)
{
    // In pure ASCII each character is one octet, so the octet count that the callers store is also
    // the number of characters.
    return type.subKind == utf8StringTag ? isAscii({characters, length}) : !hasCheckedCharacters(type);
}

// The number of bits; 0 when there are none, when some don't count and are not 0, or when they have names.
std::uint64_t countBits(const VyrTypeEntry& type, Octets octets, std::uint32_t size)
{
    if (size < 2 || octets[0] > 7 || type.index != 0) return 0;
    const std::uint32_t unusedBits = octets[0];
    // The mask covers the unused low bits of the last octet. Contents 04 B0 have mask 0F and give
    // 8 - 4 = 4 bits; 04 B1 have an unused bit set and give 0.
    const bool areUnusedClear = (octets[size - 1] & ((1 << unusedBits) - 1)) == 0;
    return areUnusedClear ? 8 * std::uint64_t{size - 1} - unusedBits : 0;
}

} // namespace

Octets quickOctets(Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t length, std::uint8_t* place)
{
    return storeApart(decoder, type, octets, length, length, place);
}

Octets quickCharacters(Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t length, std::uint8_t* place)
{
    return arePlain(type, octets, length) ? quickOctets(decoder, type, octets, length, place) : nullptr;
}

Octets quickBits(Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t size, std::uint8_t* place)
{
    const std::uint64_t length = countBits(type, octets, size);
    // The first octet only holds the number of unused bits, so it is left out of the data. An
    // empty BIT STRING has length 0 and gets nullptr as well.
    return length != 0 ? storeApart(decoder, type, octets + 1, size - 1, length, place) : nullptr;
}

Octets quickVaryingOctets(Decoder&, const VyrTypeEntry& type, Octets octets, std::uint32_t length, std::uint8_t* place)
{
    return storeInPlace(type, octets, length, length, place);
}

Octets quickVaryingCharacters(Decoder&, const VyrTypeEntry& type, Octets octets, std::uint32_t length, std::uint8_t* place)
{
    return arePlain(type, octets, length) ? storeInPlace(type, octets, length, length, place) : nullptr;
}

Octets quickVaryingBits(Decoder&, const VyrTypeEntry& type, Octets octets, std::uint32_t size, std::uint8_t* place)
{
    const std::uint64_t length = countBits(type, octets, size);
    return length != 0 ? storeInPlace(type, octets + 1, size - 1, length, place) : nullptr;
}

Octets quickEncodedOid(Decoder& decoder, const VyrTypeEntry& type, Octets octets, std::uint32_t length, std::uint8_t* place)
{
    if (length == 0) return nullptr;
    if (type.bound == -1) return storeApart(decoder, type, octets, length, length, place);
    // In place, two limits hold: this one, and the type's bound that storeInPlace checks.
    return length <= longestOidInPlace ? storeInPlace(type, octets, length, length, place) : nullptr;
}

} // namespace vyr::ber
