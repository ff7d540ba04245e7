// The bits that the decoder reads.
//
//     const std::uint64_t number = bits.take(bit, 5);        fetches them, or ends the call; bit moves on
//
//     if (bits.hasBits(end)) number = bits.peek(bit, 5);    fast paths check once for a whole value
//
// The caller keeps the position, which counts from the start of the input. A field is one load of eight octets, so bits are
// readable only while that many octets follow in memory. The last octets of a block, and whatever crosses into the next, are
// copied into a buffer first. No block is asked for before its bits are needed.
#pragma once

#include <cstdint>
#include <utility>

#include "coder/decode/input.hpp"
#include "core/base/access.hpp"
#include "per/format.hpp"
#include "per/spill_buffer.hpp"

namespace vyr::per {

// Stores the first 1 to 8 octets of a word that begins with its most significant one.
inline void storeTopOctets(std::uint8_t* to, std::uint64_t word, std::size_t count)
{
    const std::uint64_t last = word >> (64 - 8 * count);
    if (count >= 4) {
        store<std::uint32_t>(to, fromBigEndian(static_cast<std::uint32_t>(word >> 32)));
        return store<std::uint32_t>(to + count - 4, fromBigEndian(static_cast<std::uint32_t>(last)));
    }
    to[count / 2] = static_cast<std::uint8_t>(word >> 48);
    to[count - 1] = static_cast<std::uint8_t>(last);
    to[0] = static_cast<std::uint8_t>(word >> 56);
}

class BitReader
{
public:
    // hasFastPaths false: hasBits always says no.
    BitReader(VyrGlobal& world, Input& input, bool hasFastPaths)
        : fastMask_{hasFastPaths ? UINT64_MAX : 0}, world_{world}, input_{input}, buffer_{world}
    {
    }

    bool hasBits(Bit end) const { return end < fastEnd_; }

    // Makes the next bits readable in one piece. Raises Row::endOfInput at the end of the input, and Row::misencodedValue at
    // that of an open type.
    void require(Bit bit, std::uint64_t count)
    {
        if (bit + count >= readableEnd_) [[unlikely]]
            fetch(bit, count);
    }

    // ---- Unchecked: the bits must be readable ----

    // The first is the top bit. At least wordBits are those of the input, as far as it goes.
    std::uint64_t word(Bit bit) const { return wordAt(address(bit)) << bit % 8; }
    std::uint64_t peek(Bit bit, unsigned count) const { return word(bit) >> 1 >> (63 - count); }
    void copyOctets(Bit bit, std::uint8_t* to, std::size_t count) const;

    // Octets in one piece: where they lie if they begin on an octet boundary, else copied into the buffer.
    Octets octetsAt(Bit bit, std::size_t count, std::uint8_t* buffer) const
    {
        if (bit % 8 == 0) return {address(bit), count};
        copyOctets(bit, buffer, count);
        return {buffer, count};
    }

    // The rest of the last octet is cleared.
    void copyBits(Bit bit, std::uint8_t* to, std::size_t count) const
    {
        if (count - 1 < wordBits) return storeTopOctets(to, word(bit) & ~(UINT64_MAX >> count), (count + 7) / 8);
        if (count >= 8) copyOctets(bit, to, count / 8);
        if (count % 8 != 0) to[count / 8] = static_cast<std::uint8_t>(word(bit + count / 8 * 8) >> 56 & 0xFF00 >> count % 8);
    }

    // ---- Checked: these fetch the bits themselves ----

    std::uint64_t take(Bit& bit, unsigned count)
    {
        require(bit, count);
        return peek(std::exchange(bit, bit + count), count);
    }
    std::uint64_t takeWide(Bit& bit, unsigned count) // up to 64 bits
    {
        if (count <= wordBits) return take(bit, count);
        const std::uint64_t high = take(bit, count - 32);
        return high << 32 | take(bit, 32);
    }

    // ---- Open types ----

    // Limits reading to end, until widen is called with the result.
    Bit narrow(Bit end);
    void widen(Bit outer)
    {
        view_.limit = outer;
        setEnds();
    }

    struct View
    {
        std::uintptr_t origin = 0; // where the input would begin, were it all in this memory
        Bit end = 0;               // one more than the last position in this memory that a field may end at
        Bit limit = UINT64_MAX - 1;
        bool isJoined = false;
    };

    // Switches to the joined fragments of an open type, at position 0, until leave is called with the result. The fragments
    // were read from start to end, and may be cleared afterwards.
    View enter(Scratch& joined, Bit start, Bit end);
    void leave(const View& outer)
    {
        view_ = outer;
        setEnds();
    }

    // ---- The input ----

    void begin();

    // Moves the input to the first octet boundary at or after bit. It may then be closed, or lent to a nested call.
    void stopAt(Bit bit);

    // The same for a call that fails.
    void failAt(Bit bit);

private:
    static constexpr std::size_t slack = 8;

    std::uint8_t* address(Bit bit) const
    {
        return reinterpret_cast<std::uint8_t*>(view_.origin + static_cast<std::uintptr_t>(bit / 8));
    }
    static std::uint64_t wordAt(const std::uint8_t* at) { return fromBigEndian(load<std::uint64_t>(at)); }

    void setEnds()
    {
        readableEnd_ = view_.end <= view_.limit ? view_.end : view_.limit + 1;
        fastEnd_ = readableEnd_ & fastMask_;
    }
    void use(const std::uint8_t* octets, std::uint64_t first, std::uint64_t end);
    void fetch(Bit bit, std::uint64_t count);

    View view_;
    Bit fastEnd_ = 0;
    Bit readableEnd_ = 0;
    const Bit fastMask_;
    VyrGlobal& world_;
    Input& input_; // stands at the start of what is left of its block
    SpillBuffer buffer_;
};

inline void BitReader::copyOctets(Bit bit, std::uint8_t* to, std::size_t count) const
{
    const std::uint8_t* const from = address(bit);
    const unsigned used = bit % 8;
    if (used == 0) return copyShort(to, from, count);
    if (count >= 8) {
        const auto copyWord = [=](std::size_t at) {
            store<std::uint64_t>(to + at, fromBigEndian(wordAt(from + at) << used | unsigned{from[at + 8]} << used >> 8));
        };
        for (std::size_t at = 0; at < count - 8; at += 8) copyWord(at);
        return copyWord(count - 8);
    }
    if (count != 0) storeTopOctets(to, wordAt(from) << used, count);
}

} // namespace vyr::per
