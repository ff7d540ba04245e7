// INTEGER and ENUMERATED (X.696 10, 11).
#include "coder/encode/numbers.hpp"
#include "coder/enumerator_positions.hpp"
#include "core/model/huge_integer.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {
namespace {

// Drops leading octets that carry no value. Held as signed, 00 00 80 is sent as 80 if the type is
// fixed or has its sign from the range, and as 00 80 otherwise. The octets must not be empty,
// since the first one is read; writeHugeInteger sees to that.
HugeInteger shortestForm(Encoder& encoder, const Type& type, Octets octets)
{
    const HugeInteger held{octets, type.isSigned};
    if (type.isSentSigned) return held.minimal();
    if (held.isNegative()) raise(encoder.world, Row::hugeIntegerTooLong, held.minimal().octets.size());
    if (type.isFixed || type.hasSignFromRange) return HugeInteger{octets, false}.minimal();

    // Without a range a peer may read the octets as signed, so a leading 00 is kept in front of a set top bit.
    return {octets[0] < 0x80 ? HugeInteger{octets, true}.minimal().octets : octets, false};
}

// 200 takes one octet as unsigned but two as signed, because its top bit would read as a sign.
unsigned lengthOf(const Type& type, std::uint64_t number)
{
    return static_cast<unsigned>(type.isSentSigned ? twosComplementLength(static_cast<std::int64_t>(number))
                                                   : unsignedLength(number));
}

[[gnu::always_inline]] inline void putInteger(Encoder& encoder, const Type& type, std::uint64_t number)
{
    if (type.isFixed) return encoder.putNumber(number, type.fixedSize);
    const unsigned count = lengthOf(type, number);
    encoder.putNumber(static_cast<std::uint8_t>(count), number, count);
}

// One unsigned comparison tests both ends of the range: a number below lowest wraps round to a
// huge one. With lowest 5 and span 10, 3 gives 2^64 - 2 and fails, while 15 gives 10 and passes.
bool fits(const Type& type, std::uint64_t number) { return number - type.lowest <= type.span; }

[[gnu::cold, gnu::noinline]] void putIntegerSlowPath(Encoder& encoder, const Type& type, std::uint64_t number)
{
    // The caller comes here for a number out of range or for a trace. Once the range is checked
    // there must be a trace, so it is used without a test.
    if (!fits(type, number)) raise(encoder.world, type.isSigned ? Row::integerTooLong : Row::unsignedTooLong, number);
    encoder.trace->number(type, type.isFixed ? type.fixedSize : lengthOf(type, number), number, type.isSigned);
    putInteger(encoder, type, number);
}

[[gnu::noinline]] void putEnumeratedSlowPath(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    std::uint64_t number = numberIn(type, value);
    if (type.holdsPosition)
        number = static_cast<std::uint64_t>(
            std::int64_t{enumeratorAt(encoder.world, *type.entry, static_cast<std::int64_t>(number))});

    // An unsigned number with bit 64 set needs a ninth octet, a leading 00, to stay positive in
    // two's complement. putNumber takes at most 8, so that octet is put separately.
    const bool isSigned = type.isSigned || type.holdsPosition;
    const auto count = static_cast<unsigned>(isSigned ? twosComplementLength(static_cast<std::int64_t>(number))
                                                      : twosComplementLength(number));
    if (encoder.trace) encoder.trace->number(type, count, number, isSigned);
    // The comparison is unsigned, so negative numbers get a head too: -1 becomes 81 FF, and 128
    // becomes 82 00 80. Numbers from 0 to 127 are a single octet without a head.
    if (number > 127) encoder.out.put(static_cast<std::uint8_t>(0x80 | count));
    if (count > 8) encoder.out.put(std::uint8_t{0});
    encoder.putNumber(number, std::min(count, 8u));
}

} // namespace

void writeInteger(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const std::uint64_t number = numberIn(type, value);
    fits(type, number) && !encoder.trace ? putInteger(encoder, type, number) : putIntegerSlowPath(encoder, type, number);
}

void writeEnumerated(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const std::uint64_t number = numberIn(type, value);
    if (number > 127 || type.holdsPosition || !encoder.isReady()) return putEnumeratedSlowPath(encoder, type, value);
    *encoder.out.take(1) = static_cast<std::uint8_t>(number);
}

void writeHugeInteger(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder, type, value);
    if (data.units == 0) raise(encoder.world, Row::misencodedValue);
    const HugeInteger number = shortestForm(encoder, type, data.octets());
    const std::size_t length = number.octets.size();
    // This must precede the padding, where a length above the fixed size would make the
    // subtraction wrap.
    if (length > (type.isFixed ? type.fixedSize : longestHugeInteger)) raise(encoder.world, Row::hugeIntegerTooLong, length);

    // Fills up with copies of the sign: -2 in four octets is FF FF FF FE.
    if (type.isFixed)
        encoder.putRepeated(number.isNegative() ? 0xFF : 0, type.fixedSize - length);
    else
        encoder.putLength(length);
    encoder.out.put(number.octets);
    if (encoder.trace) encoder.trace->octets(type, number.octets);
}

} // namespace vyr::oer
