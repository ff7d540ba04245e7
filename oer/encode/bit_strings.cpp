// BIT STRING (X.696 13).
#include <algorithm>

#include "core/primitives/named_bits.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {
namespace {

void putHead(Encoder& encoder, const Type& type, std::uint64_t bits)
{
    if (type.isFixed) return;
    encoder.putLength(1 + octetsOf(Unit::bit, bits));
    encoder.out.put(static_cast<std::uint8_t>(-bits & 7));
}

// The first held bits come from the value, the rest up to sent are zeros.
void putBits(Encoder& encoder, const Type& type, const std::uint8_t* data, std::uint64_t held, std::uint64_t sent)
{
    putHead(encoder, type, sent);
    const auto whole = static_cast<std::size_t>(held / 8);
    encoder.out.put(Octets{data, whole});
    if (held % 8 != 0) encoder.out.put(static_cast<std::uint8_t>(data[whole] & 0xFF00 >> held % 8));
    if (sent != held) encoder.putRepeated(0, octetsOf(Unit::bit, sent) - octetsOf(Unit::bit, held));
    if (encoder.trace) [[unlikely]]
        encoder.trace->octets(type, {data, static_cast<std::size_t>(octetsOf(Unit::bit, held))});
}

[[gnu::cold]] void putBitsFromFile(Encoder& encoder, const Type& type, const Piece& data)
{
    putHead(encoder, type, data.length);
    const auto whole = static_cast<std::uint32_t>(data.length / 8);
    if (whole != 0) encoder.out.putObject(data.held, 0, whole);
    if (data.length % 8 == 0) return;
    const std::uint8_t last = memory::readObjectOctet(encoder.world, const_cast<std::uint8_t*>(data.held), whole);
    encoder.out.put(static_cast<std::uint8_t>(last & 0xFF00 >> data.length % 8));
}

} // namespace

void writeBitString(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder, type, value);
    checkBound(encoder, type, data.length);
    const bool isInFile = data.units != data.length;
    const bool isTrimmed = type.hasNamedBits && !isInFile;
    const std::uint64_t held = isTrimmed ? significantBits(data.data, data.length) : data.length;
    const std::uint64_t sent = isTrimmed ? std::max(held, type.lowest) : held;
    if (type.isFixed && sent != type.fixedSize) raise(encoder.world, Row::sizeOfString, data.length);
    isInFile ? putBitsFromFile(encoder, type, data) : putBits(encoder, type, data.data, held, sent);
}

void writeFixedBits(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    if (type.entry->kind != VYR_KIND_BIT_STRING_INT) return putBits(encoder, type, value, type.capacity, type.capacity);
    const std::array<std::uint8_t, 8> octets = bitsOfInteger(encoder.valueOf(type, value));
    const std::uint32_t bits = std::min(type.capacity, 64u);
    putBits(encoder, type, octets.data(), bits, bits);
}

} // namespace vyr::oer
