// INTEGER and ENUMERATED: the shortest two's complement (X.690 8.3, 8.4).
#include <array>
#include <concepts>

#include "ber/encode/strings.hpp"
#include "coder/enumerator_positions.hpp"
#include "core/model/huge_integer.hpp"

namespace vyr::ber::encode {
namespace {

template <Order order>
[[gnu::noinline]] void putIntegerSlowPath(Encoder<order>& encoder, const Type& type, std::uint64_t number, std::size_t length)
{
    std::array<std::uint8_t, 9> octets{};
    store<std::uint64_t>(&octets[1], fromBigEndian(number));
    encoder.putLongPrimitive(type, Octets{octets}.last(length));
}

template <Order order, std::integral Number>
void putInteger(Encoder<order>& encoder, const Type& type, Number value)
{
    const auto number = static_cast<std::uint64_t>(value);
    const std::size_t length = static_cast<unsigned>(twosComplementLength(value));
    const bool exceedsWord = std::same_as<Number, std::uint64_t> && length > 8;
    if (exceedsWord || !encoder.isShort(type, length)) return putIntegerSlowPath(encoder, type, number, length);
    encoder.putShort(type, length, [=](std::uint8_t* place) {
        if constexpr (order == Order::forward)
            store<std::uint64_t>(place, fromBigEndian(number << (64 - 8 * length)));
        else
            store<std::uint64_t>(place + length - 8, fromBigEndian(number));
    });
}

template <class Number, Order order>
void writeInteger(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    putInteger(encoder, type, load<Number>(value));
}

template <Order order>
void writeEnumeratorAtPosition(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const std::int64_t position = type.isSigned ? loadSigned(value, type.lengthWidth) : loadUnsigned(value, type.lengthWidth);
    putInteger(encoder, type, enumeratorAt(encoder.world, *type.entry, position));
}

template <Order order>
void writeHugeInteger(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder.valueOf(type, value), Form::pointer);
    if (data.length == 0) raise(encoder.world, Row::misencodedValue);
    if (data.object != VYR_OBJECT_NONE) return putMarkedObject(encoder, type, data);

    const HugeInteger shortest = HugeInteger{data.octets(), isSigned(*type.entry)}.minimal();
    const bool needsSign = !shortest.isSigned && shortest.octets[0] >= 0x80; // else it would read as a negative number
    const std::size_t length = shortest.octets.size() + needsSign;
    if (length > longestHugeInteger) raise(encoder.world, Row::hugeIntegerTooLong, length);
    if (!needsSign) return encoder.putPrimitive(type, shortest.octets);
    encoder.putPrimitive(type, length, [&] { putBehind<order>(encoder.out, 0, [&] { encoder.out.put(shortest.octets); }); });
}

template <class Signed>
Routine routineForWidth(bool isSigned)
{
    using Unsigned = std::make_unsigned_t<Signed>;
    return isSigned ? Routine{writeInteger<Signed>, writeInteger<Signed>}
                    : Routine{writeInteger<Unsigned>, writeInteger<Unsigned>};
}

} // namespace

Routine integerRoutine(const VyrControlTable& table, const Type& type)
{
    if (type.family == Family::hugeInteger) return {writeHugeInteger, writeHugeInteger};
    if (type.family == Family::enumerated && holdsPosition(table, *type.entry))
        return {writeEnumeratorAtPosition, writeEnumeratorAtPosition};
    if (type.lengthWidth < 2) return routineForWidth<std::int8_t>(type.isSigned);
    if (type.lengthWidth < 4) return routineForWidth<std::int16_t>(type.isSigned);
    if (type.lengthWidth < 8) return routineForWidth<std::int32_t>(type.isSigned);
    return routineForWidth<std::int64_t>(type.isSigned);
}

} // namespace vyr::ber::encode
