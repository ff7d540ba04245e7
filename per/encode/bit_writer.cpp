/*
 * Finds new room for the bit output, cuts long strings into pieces, and changes octets that are
 * already written. The put routines reach makeRoom through reserve; it carries the unflushed
 * octets over to the buffer, so a position still finds its bits. It flushes nothing from a held
 * position on, which lets insertOctet, replaceOctet and copyOut go back there.
 */
#include "per/encode/bit_writer.hpp"

#include <algorithm>
#include <cstring>

namespace vyr::per {

void BitWriter::makeRoom(Bit bit, std::uint64_t count)
{
    handOver(std::min(bit, held_) / 8);
    // Counted from the first unflushed octet, plus the slack that a store of eight octets may run
    // into.
    const std::uint64_t size = (bit + count + 7) / 8 - handedOver_ + slack;
    if (size > INT32_MAX) raise(world_, Row::lengthTooLong, size);
    // Rounding up keeps a started octet, whose first bits the next store reads back.
    const std::span kept{address(8 * handedOver_), static_cast<std::size_t>((bit + 7) / 8 - handedOver_)};
    use(buffer_.startWith(kept, static_cast<std::size_t>(size)));
    isBuffered_ = true;
}

Bit BitWriter::putWide(Bit bit, std::uint64_t number, unsigned count)
{
    if (count <= wordBits) return put(bit, number, count);
    return put(put(bit, number >> 32, count - 32), number & UINT32_MAX, 32);
}

// In pieces, so that the buffer stays small however long the string is.
Bit BitWriter::putBits(Bit bit, const std::uint8_t* octets, std::uint64_t count)
{
    constexpr std::size_t piece = 4096;
    while (count != 0) {
        const auto bits = static_cast<std::size_t>(std::min<std::uint64_t>(count, 8 * piece));
        reserve(bit, bits);
        bit = storeBits(bit, octets, bits);
        octets += bits / 8;
        count -= bits;
    }
    return bit;
}

void BitWriter::replaceOctet(Bit bit, std::uint8_t octet)
{
    std::uint8_t* const at = address(bit);
    const unsigned used = bit % 8;
    at[0] = static_cast<std::uint8_t>((at[0] & ~(0xFF >> used)) | octet >> used);
    if (used != 0) at[1] = static_cast<std::uint8_t>((at[1] & 0xFF >> used) | octet << (8 - used));
}

Bit BitWriter::insertOctet(Bit bit, Bit end)
{
    reserve(end, 8);
    // The octet at bit is copied, not cleared: the eight bits there are stale until replaceOctet
    // sets them.
    std::memmove(address(bit) + 1, address(bit), static_cast<std::size_t>((end + 7) / 8 - bit / 8));
    return end + 8;
}

void BitWriter::copyOut(Bit bit, std::span<std::uint8_t> octets) const
{
    const std::uint8_t* at = address(bit);
    const unsigned used = bit % 8;
    for (std::uint8_t& octet : octets) {
        octet = used == 0 ? at[0] : static_cast<std::uint8_t>(at[0] << used | at[1] >> (8 - used));
        ++at;
    }
}

} // namespace vyr::per
