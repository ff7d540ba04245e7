// INTEGER and ENUMERATED (X.696 10, 11).
#include "coder/decode/placed_string.hpp"
#include "coder/enumerator_positions.hpp"
#include "core/model/huge_integer.hpp"
#include "oer/decode/decoder.hpp"

namespace vyr::oer {
namespace {

// isSigned: whether the number is in two's complement, whatever the field is.
[[gnu::noinline]] void storeNumber(Decoder& decoder, const Type& type, std::uint8_t* place, std::uint64_t number, bool isSigned,
                                   Row row)
{
    // If the signedness differs, a set top bit means a number that the field can't express: -1
    // arrives as 2^64 - 1 and does not fit an unsigned field, and 2^63 does not fit a signed one.
    // Narrower fields are checked by the store calls, which get row for that.
    if (isSigned != type.isSigned && number > INT64_MAX) [[unlikely]]
        raise(decoder.world, isSigned ? Row::integerTooLong : Row::unsignedTooLong, number);
    const Target target{decoder, type, place};
    if (type.isSigned)
        storeSigned(decoder.world, target.at(), type.lengthWidth, static_cast<std::int64_t>(number), row);
    else
        storeUnsigned(decoder.world, target.at(), type.lengthWidth, number, row);
}

// first has been consumed by the caller. Below 0x80 it is the number itself, else its low 7 bits
// count the octets that follow.
[[gnu::noinline]] void readEnumeratedSlowPath(Decoder& decoder, const Type& type, std::uint8_t* place, std::uint8_t first)
{
    const unsigned count = first < 0x80 ? 1 : first & 0x7Fu;
    const bool hasSignOctet = count == 9 && !type.isSigned; // for the upper half of 64 bits
    // Nine octets are accepted only for an unsigned type and only if the first is 0. After 89 00,
    // eight octets remain and fill the 64 bits exactly. The condition consumes that 0, so the read
    // below takes one octet less.
    if (hasSignOctet ? decoder.input.octet() != 0 : count == 0 || count > 8) raise(decoder.world, Row::misencodedValue);
    auto number = static_cast<std::uint64_t>(first < 0x80 ? first : decoder.signedNumber(count - hasSignOctet));
    if (decoder.trace) decoder.trace->number(type, count, number, !hasSignOctet);

    if (type.holdsPosition && hasSignOctet)
        number = positionOfEnumerator(decoder.world, *type.entry, number);
    else if (type.holdsPosition)
        number = positionOfEnumerator(decoder.world, *type.entry, static_cast<std::int64_t>(number));
    // Only the nine-octet form counts as unsigned. That lets storeNumber put numbers from 2^63 up
    // into an unsigned field.
    storeNumber(decoder, type, place, number, !hasSignOctet, Row::integerTooLong);
}

// Field: an unsigned type as wide as the value.
template <class Field>
[[gnu::noinline]] void storePointed(Decoder& decoder, const Type& type, std::uint8_t* place, std::uint64_t number)
{
    // The short way needs a block of exactly the field's size that can be linked at once.
    // Otherwise storeNumber does the same through a Target.
    if (!decoder.linksDirectly() || type.size != sizeof(Field)) [[unlikely]]
        return storeNumber(decoder, type, place, number, type.isSentSigned, Row::integerTooLong);
    store<Field>(decoder.linkPlain(place, sizeof(Field)), static_cast<Field>(number));
}

// word: holds the count octets at its high end.
template <class Field>
[[gnu::always_inline]] inline void takeNumber(Decoder& decoder, const Type& type, std::uint8_t* place,
                                              const std::uint8_t* octets, unsigned count, std::uint64_t word)
{
    // count must be 1 to 8, since 0 would shift by 64. The shift also removes whatever octets
    // follow the number in word, and for signed numbers it copies the sign bit down.
    const unsigned shift = 64 - 8 * count;
    const std::uint64_t number =
        type.isSentSigned ? static_cast<std::uint64_t>(static_cast<std::int64_t>(word) >> shift) : word >> shift;
    // One unsigned comparison checks both ends. With a lowest of -128 and a span of 255, 127 gives
    // 255 and passes, 128 gives 256 and fails, and -129 wraps to a huge number and fails. The
    // input has not moved yet, so readInteger can read the number again and settle the case.
    if (number - type.fieldLowest > type.fieldSpan) [[unlikely]]
        return readInteger(decoder, type, place);
    decoder.input.continueAt(octets + count);
    type.isPointer ? storePointed<Field>(decoder, type, place, number) : store<Field>(place, static_cast<Field>(number));
}

// The same as readShortInteger for the last octets of a window, which is all of a small message.
template <class Field, bool isFixed>
[[gnu::noinline]] void readLastInteger(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const Octets window = decoder.input.window();
    if (window.empty() || decoder.trace) return readInteger(decoder, type, place);
    // !isFixed is 1 when a length octet precedes the number, and 0 otherwise.
    const std::uint8_t* const octets = window.data() + !isFixed;
    const unsigned count = isFixed ? type.fixedSize : window[0];
    // A count of 0 wraps and fails the first test, as do long-form lengths from 0x80 up. The
    // second keeps the loop below inside the window. readInteger copes with a number that goes on
    // in the next window.
    if (count - 1 >= sizeof(Field) || count + !isFixed > window.size()) return readInteger(decoder, type, place);

    std::uint64_t word = 0;
    // Goes from the last octet to the first, so that the first ends up on top: 01 02 gives 0x0102
    // followed by 48 zero bits. A load of eight octets could read past the window here.
    for (unsigned index = count; index-- > 0;) word = word >> 8 | std::uint64_t{octets[index]} << 56;
    takeNumber<Field>(decoder, type, place, octets, count, word);
}

// A number that fits its field, with at least eight octets after its start in the window.
template <class Field, bool isFixed>
[[gnu::always_inline]] inline void readShortInteger(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const Octets window = decoder.input.window();
    // The load below always takes eight octets, however short the number is, and a length octet
    // may come before them. That makes nine.
    if (window.size() <= 8 || decoder.trace) [[unlikely]]
        return readLastInteger<Field, isFixed>(decoder, type, place);
    const std::uint8_t* const octets = window.data() + !isFixed;
    const unsigned count = isFixed ? type.fixedSize : window[0];
    if (!isFixed && count - 1 >= sizeof(Field)) [[unlikely]]
        return readInteger(decoder, type, place);
    takeNumber<Field>(decoder, type, place, octets, count, fromBigEndian(load<std::uint64_t>(octets)));
}

template <class Field>
ReadRoutine* shortIntegerReader(const Type& type)
{
    return type.isFixed ? asRoutine<readShortInteger<Field, true>> : asRoutine<readShortInteger<Field, false>>;
}

} // namespace

[[gnu::noinline]] void readInteger(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    std::uint32_t count = type.fixedSize;
    if (!type.isFixed) {
        count = decoder.length();
        // A count of 0 wraps and is refused by the first test. The limit of 8 keeps the shifts in
        // signedNumber and unsignedNumber valid.
        if (count - 1 >= type.lengthWidth || count > 8) raise(decoder.world, Row::misencodedValue);
    }
    const std::uint64_t number =
        type.isSentSigned ? static_cast<std::uint64_t>(decoder.signedNumber(count)) : decoder.unsignedNumber(count);
    if (decoder.trace) decoder.trace->number(type, count, number, type.isSentSigned);
    // Signedness as sent and signedness of the field may differ. The first goes along as an
    // argument, and the second picks the error for a number that is too large.
    storeNumber(decoder, type, place, number, type.isSentSigned, type.isSigned ? Row::integerTooLong : Row::unsignedTooLong);
}

ReadRoutine* fastIntegerReader(const Type& type)
{
    // Other families, and widths without a matching field type, get no fast path.
    switch (type.family == Family::integer ? type.lengthWidth : 0) {
        case 1: return shortIntegerReader<std::uint8_t>(type);
        case 2: return shortIntegerReader<std::uint16_t>(type);
        case 4: return shortIntegerReader<std::uint32_t>(type);
        case 8: return shortIntegerReader<std::uint64_t>(type);
        default: return nullptr;
    }
}

// Whether the number is an enumerator is for the constraint checker to say.
void readEnumerated(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const std::uint8_t first = decoder.input.octet();
    // The octet is already consumed, so it is passed on: the slow path can't read it again.
    if (first > 127 || type.holdsPosition || decoder.trace) [[unlikely]]
        return readEnumeratedSlowPath(decoder, type, place, first);
    if (type.isPointer) return storeNumber(decoder, type, place, first, true, Row::integerTooLong);
    // 0 to 127 fits a field of any width, signed or not, so no range check is needed.
    storeInteger(place, type.lengthWidth, first);
}

void readHugeInteger(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const std::uint32_t length = type.isFixed ? type.fixedSize : decoder.length();
    // Checked before the contents are fetched, so that an excessive length is refused without
    // collecting its octets.
    if (length > longestHugeInteger) raise(decoder.world, Row::hugeIntegerTooLong, length);
    if (length == 0) raise(decoder.world, Row::misencodedValue);
    const Octets octets = decoder.contents(length);
    if (decoder.trace) decoder.trace->octets(type, octets);

    // An unsigned number with its top bit set would look negative in a signed field. 80, sent for
    // 128, is therefore stored as 00 80, one octet longer.
    const bool needsSignOctet = type.isSigned && !type.isSentSigned && octets[0] >= 0x80;
    placeString(decoder, type, place, length + needsSignOctet, [&](std::uint8_t* data) {
        *data = 0;
        // Without a sign octet the copy starts at data and overwrites the 0 just written, as
        // length is at least 1.
        copyShort(data + needsSignOctet, octets.data(), length);
    });
}

} // namespace vyr::oer
