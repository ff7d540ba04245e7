// INTEGER and ENUMERATED (X.690 8.3 and 8.4).
#include "core/primitives/integers.hpp"

#include <type_traits>
#include <utility>

#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "coder/enumerator_positions.hpp"
#include "core/model/facts.hpp"
#include "core/model/huge_integer.hpp"

namespace vyr::ber::decode {
namespace {

// ---- Numbers of any length. After a message that returns, the result is a substitute ----

// X.690 8.3.2: the first nine bits must not be all equal.
bool isNeedlesslyLong(Octets octets) { return octets.size() > 1 && octets[0] == (octets[1] < 0x80 ? 0 : 0xFF); }

// Returns true only for empty contents, for which the callers substitute 0. A needlessly long
// number is merely reported, and its value is still used.
bool isMisencoded(Decoder& decoder, Octets octets)
{
    if (octets.empty()) report(decoder.world, Row::misencodedValue);
    if (isNeedlesslyLong(octets) && !decoder.isRelaxed()) report(decoder.world, Row::integerNeedlesslyLong);
    return octets.empty();
}

// Under the relaxed flag a negative number passes, and unsignedNumber then reads its octets as a
// magnitude: a lone FF gives 255.
void checkNotNegative(Decoder& decoder, Octets octets)
{
    if (!octets.empty() && octets[0] >= 0x80 && !decoder.isRelaxed()) raise(decoder.world, Row::negativeUnsigned);
}

std::int64_t signedNumber(Decoder& decoder, Octets octets)
{
    if (isMisencoded(decoder, octets)) return 0;
    if (octets.size() <= 8) return twosComplement(octets);
    report(decoder.world, Row::integerTooLong, octets.size());
    // The substitute keeps the sign, which the top bit of the first octet holds.
    return octets[0] < 0x80 ? INT32_MAX : INT32_MIN;
}

std::uint64_t unsignedNumber(Decoder& decoder, Octets octets)
{
    checkNotNegative(decoder, octets);
    if (isMisencoded(decoder, octets)) return 0;
    // A ninth octet is accepted when the first is 00, because numbers from 2^63 up need it to stay
    // positive: 2^64 - 1 is 00 and eight times FF. Reading octets[0] is possible because empty
    // contents have returned above.
    if (octets.size() <= 8u + (octets[0] == 0)) return bigEndian(octets);
    report(decoder.world, Row::integerTooLong, octets.size());
    return UINT32_MAX;
}

// holdsPosition: an ENUMERATED whose value is the position of its enumerator.
template <bool holdsPosition>
[[gnu::noinline]] void readNumberSlowPath(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Octets octets = decoder.primitive(header);
    const auto valueOf = [&]<class Number>(Number number) -> std::uint64_t {
        return holdsPosition ? positionOfEnumerator(decoder.world, *type.entry, number) : number;
    };
    // A position has no sign, but the enumerator may be negative.
    const bool isNegative = holdsPosition && !octets.empty() && octets[0] >= 0x80;
    // A negative enumerator must go through signedNumber, since unsignedNumber would raise
    // Row::negativeUnsigned. Both branches yield 64 unsigned bits, and the cast below gives a
    // signed field its negative number back.
    const std::uint64_t value =
        type.isSigned || isNegative ? valueOf(signedNumber(decoder, octets)) : valueOf(unsignedNumber(decoder, octets));
    if (type.isSigned)
        storeSigned(decoder.world, Target{decoder, type, place}.at(), type.lengthWidth, static_cast<std::int64_t>(value));
    else
        storeUnsigned(decoder.world, Target{decoder, type, place}.at(), type.lengthWidth, value);
}

// ---- Fast path: a number in its shortest form that lies in the window and fits its field ----

template <class Field, bool isPointer>
void readNumber(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const std::uint64_t length = header.primitiveLength();
    const std::uint8_t* const at = decoder.input.window().data();
    // One comparison sends three cases to the slow path: a length of 0 wraps around to the
    // greatest number, 9 or more is too long, and a constructed header gives at least 2^32.
    if (length - 1 >= 8 || length > decoder.input.ahead()) [[unlikely]]
        return readNumberSlowPath<false>(decoder, type, header, place);

    const Octets octets{at, static_cast<std::size_t>(length)};
    // Starting from the sign-extended first octet makes the loop below yield negative numbers too:
    // FF 7F starts as -1 and becomes -256 | 127 = -129.
    std::int64_t number = static_cast<std::int8_t>(*at);
    if (length > 1) {
        if (isNeedlesslyLong(octets)) [[unlikely]]
            return readNumberSlowPath<false>(decoder, type, header, place);
        // The load takes eight octets however short the number is, hence the test. The arithmetic
        // shift drops those that follow and extends the sign: for 01 00 it shifts by 48 bits and
        // leaves 256.
        if (decoder.input.isInBlock(at, 8))
            number = static_cast<std::int64_t>(fromBigEndian(load<std::uint64_t>(at))) >> (64 - 8 * length);
        else
            for (const std::uint8_t octet : octets.subspan(1)) number = number << 8 | octet;
    }
    // For an unsigned octet, 00 C8 fits as 200, while 01 00 and FF do not. The slow path then
    // deals with the misfit.
    if (!std::in_range<Field>(number)) [[unlikely]]
        return readNumberSlowPath<false>(decoder, type, header, place);

    // The input moves on only here, after the last test, so each earlier exit lets the slow path
    // read the same contents from their start.
    decoder.input.continueAt(at + length);
    store<Field>(isPointer ? Target{decoder, place, type.size}.at() : place, static_cast<Field>(number));
}

// Signed gives only the width of the field. Signedness and indirection become template arguments,
// so that readNumber need not test them for each value.
template <class Signed>
Reader* numberReader(const Type& type)
{
    using Unsigned = std::make_unsigned_t<Signed>;
    if (type.isPointer) return type.isSigned ? readNumber<Signed, true> : readNumber<Unsigned, true>;
    return type.isSigned ? readNumber<Signed, false> : readNumber<Unsigned, false>;
}

void checkHugeLength(Decoder& decoder, std::size_t length)
{
    if (length == 0) report(decoder.world, Row::misencodedValue);
    if (length > longestHugeInteger) report(decoder.world, Row::hugeIntegerTooLong, length);
}

} // namespace

Reader* integerReader(const VyrControlTable& table, const Type& type)
{
    // Positions have no fast path, as each number must first be looked up among the enumerators.
    if (type.family == Family::enumerated && holdsPosition(table, *type.entry)) return readNumberSlowPath<true>;
    switch (type.lengthWidth) {
        case 1: return numberReader<std::int8_t>(type);
        case 2: return numberReader<std::int16_t>(type);
        case 4: return numberReader<std::int32_t>(type);
        case 8: return numberReader<std::int64_t>(type);
        default: return readNumberSlowPath<false>;
    }
}

// The octets are kept as they came.
void readHugeInteger(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) {
        // The contents have not been read yet, so only the length from the header is checked
        // before readObject takes over.
        checkHugeLength(decoder, header.length());
        return readObject(decoder, type, header, place);
    }
    const Octets octets = decoder.primitive(header);
    if (!octets.empty() && octets[0] >= 0x80 && !isSigned(*type.entry)) checkNotNegative(decoder, octets);
    // Empty contents are reported by isMisencoded, and skipping checkHugeLength then avoids a
    // second report. If the reports return, the octets are still stored unchanged.
    if (!isMisencoded(decoder, octets)) checkHugeLength(decoder, octets.size());
    placeString(decoder, type, place, octets);
}

} // namespace vyr::ber::decode
