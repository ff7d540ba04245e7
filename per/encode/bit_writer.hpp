// The PER encoder's bit output.
//
//     bit = out.put(bit, number, 5);                        makes room itself
//
//     if (out.hasRoom(end)) out.store(bit, number, 5);      fast paths ask once for a whole value
//
// The caller keeps the position. Positions count from the start of the encoding and stay valid when the memory changes: the
// writer begins in the output's own block, and near its end switches to a buffer that it flushes to the output. A field is one
// store of eight octets, which also clears the bits after it.
#pragma once

#include <cstdint>
#include <span>
#include <utility>

#include "coder/encode/output.hpp"
#include "core/base/access.hpp"
#include "per/format.hpp"
#include "per/spill_buffer.hpp"

namespace vyr::per {

class BitWriter
{
public:
    // hasFastPaths false: hasRoom always says no.
    BitWriter(VyrGlobal& world, OutputBlocks& blocks, bool hasFastPaths);

    // Pads the last octet, ends the output, and returns its length.
    std::uint64_t finish(Bit end);

    bool hasRoom(Bit end) const { return end < fastEnd_; }
    void reserve(Bit bit, std::uint64_t count)
    {
        if (bit + count >= roomEnd_) [[unlikely]]
            makeRoom(bit, count);
    }

    // ---- Unchecked: the caller has made sure of the room ----

    // count: at most wordBits, and the number has no more.
    Bit store(Bit bit, std::uint64_t number, unsigned count)
    {
        std::uint8_t* const at = address(bit);
        const unsigned used = bit % 8;
        const std::uint64_t before = unsigned{*at} << used >> 8;
        storeWord(at, (before << count | number) << ((0 - used - count) % 64));
        return bit + count;
    }
    Bit storeOctets(Bit bit, const std::uint8_t* octets, std::size_t count);
    Bit storeBits(Bit bit, const std::uint8_t* octets, std::size_t count)
    {
        if (count >= 8) bit = storeOctets(bit, octets, count / 8);
        return count % 8 != 0 ? store(bit, octets[count / 8] >> (8 - count % 8), count % 8) : bit;
    }

    // ---- Checked: these make room themselves ----

    Bit put(Bit bit, std::uint64_t number, unsigned count)
    {
        reserve(bit, count);
        return store(bit, number, count);
    }
    Bit putWide(Bit bit, std::uint64_t number, unsigned count); // up to 64 bits
    Bit putBits(Bit bit, const std::uint8_t* octets, std::uint64_t count);

    // ---- Lengths that are filled in after their contents ----

    // Keeps everything from a position on in memory, until release is called with the result.
    Bit hold(Bit bit) { return std::exchange(held_, bit < held_ ? bit : held_); }
    void release(Bit outer) { held_ = outer; }

    void replaceOctet(Bit bit, std::uint8_t octet);
    Bit insertOctet(Bit bit, Bit end); // returns the new end
    void copyOut(Bit bit, std::span<std::uint8_t> octets) const;

private:
    static constexpr std::size_t slack = 8;

    std::uint8_t* address(Bit bit) const
    {
        return reinterpret_cast<std::uint8_t*>(origin_ + static_cast<std::uintptr_t>(bit / 8));
    }
    static void storeWord(std::uint8_t* at, std::uint64_t word) { vyr::store<std::uint64_t>(at, fromBigEndian(word)); }

    void use(std::span<std::uint8_t> room);
    void handOver(std::uint64_t end);
    [[gnu::cold]] void makeRoom(Bit bit, std::uint64_t count);

    std::uintptr_t origin_ = 0; // where the encoding would begin, were it all in the current memory
    Bit fastEnd_ = 0;
    Bit roomEnd_ = 0;
    Bit held_ = UINT64_MAX;
    std::uint64_t handedOver_ = 0; // octets already flushed to the output
    const bool hasFastPaths_;
    bool isBuffered_ = false;
    VyrGlobal& world_;
    Output output_;
    SpillBuffer buffer_;
};

inline BitWriter::BitWriter(VyrGlobal& world, OutputBlocks& blocks, bool hasFastPaths)
    : hasFastPaths_{hasFastPaths}, world_{world}, output_{world, blocks}, buffer_{world}
{
    use({output_.cursor(), output_.room()});
}

inline void BitWriter::use(std::span<std::uint8_t> room)
{
    origin_ = reinterpret_cast<std::uintptr_t>(room.data()) - static_cast<std::uintptr_t>(handedOver_);
    roomEnd_ = room.size() < slack ? 0 : 8 * (handedOver_ + room.size() - slack) + 1;
    fastEnd_ = hasFastPaths_ ? roomEnd_ : 0;
}

inline void BitWriter::handOver(std::uint64_t end)
{
    if (isBuffered_)
        output_.put({address(8 * handedOver_), static_cast<std::size_t>(end - handedOver_)});
    else
        output_.continueAt(address(8 * end));
    handedOver_ = end;
}

inline std::uint64_t BitWriter::finish(Bit end)
{
    handOver((end + 7) / 8);
    return output_.finish();
}

inline Bit BitWriter::storeOctets(Bit bit, const std::uint8_t* octets, std::size_t count)
{
    std::uint8_t* at = address(bit);
    const unsigned used = bit % 8;
    const Bit end = bit + 8 * Bit{count};
    if (used == 0) {
        copyShort(at, octets, count);
        return end;
    }
    std::uint64_t carry = std::uint64_t{*at} >> (8 - used) << (64 - used);
    std::uint64_t rest = 0; // fewer than eight octets, at the top
    if (count >= 8) {
        rest = fromBigEndian(load<std::uint64_t>(octets + count - 8)) << 8 << (56 - count % 8 * 8);
        for (const std::uint8_t* const last = octets + (count - 8); octets <= last; octets += 8, at += 8) {
            const std::uint64_t word = fromBigEndian(load<std::uint64_t>(octets));
            storeWord(at, carry | word >> used);
            carry = word << (64 - used);
        }
    } else if (count >= 4) {
        rest = std::uint64_t{fromBigEndian(load<std::uint32_t>(octets))} << 32 |
               std::uint64_t{fromBigEndian(load<std::uint32_t>(octets + count - 4))} << (64 - 8 * count);
    } else {
        while (count != 0) rest = rest >> 8 | std::uint64_t{octets[--count]} << 56;
    }
    storeWord(at, carry | rest >> used);
    return end;
}

} // namespace vyr::per
