// Where an encoder puts octets: into the caller's buffer, into the memory manager's blocks, or nowhere when they are counted.
//
//     Output out{world, call.blocks};
//     out.put(0x01);
//     out.put(contents);
//     if (out.hasReserve()) ... out.take(n) ...       short values are written in place, with one comparison
//     return out.finish();
//
// An encoder that keeps a cursor of its own (for bits) writes from cursor() up to limit(), and calls continueAt before anything
// else here.
//
// BER's definite lengths stand in front of what they measure, so it also writes backward, into blocks that fill from the end.
// Octets that are put at once keep their order either way.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "core/base/octets.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager.hpp"
#include "core/model/value.hpp"

namespace vyr {

// Working memory that ends with the call, zeroed.
inline std::uint8_t* callBlock(VyrGlobal& world, std::size_t size)
{
    return static_cast<std::uint8_t*>(memory::lockHandle(world, memory::allocHandle(world, size)));
}

// The memory manager's view of an output. It outlives the encoder, so that a failed call can discard the output.
struct OutputBlocks
{
    void* handle = nullptr; // the caller's buffer; then the current block; in the end the encoding
    std::uint32_t size = 0; // octets in there
    std::uint8_t* block = nullptr;
    int keep = 0; // where in the caller's buffer the encoding is to stand, see finishOutput
    bool isOpen = false;
    bool isCounted = false;

    void begin(const Call& call, bool isForward);
    void discard(VyrGlobal& world);
};

[[gnu::always_inline]] inline void OutputBlocks::begin(const Call& call, bool isForward)
{
    VyrGlobal& world = call.world;
    if (call.flags & DETERMINE_ENC_LENGTH) [[unlikely]] {
        isCounted = true;
        handle = nullptr; // counting needs no room in the caller's buffer
    }
    if (handle) {
        const int object = memory::testObj(world, handle);
        const bool isRealigned =
            (call.flags & (isForward ? BACK_ALIGN : FRONT_ALIGN)) && object != VYR_FILE && object != VYR_SOCKET;
        keep = isForward != isRealigned;
    } else {
        size = 0;
    }
    isOpen = true;
    block = memory::beginOutput(world, &handle, &size, isForward);
}

template <Order order>
class BasicOutput
{
public:
    static constexpr bool isForward = order == Order::forward;

    // Enough for a value with a length of one octet, and for writing it by whole words.
    static constexpr std::size_t reserve = 2 + 127 + 8;

    BasicOutput(VyrGlobal& world, OutputBlocks& blocks) : world_{world}, blocks_{blocks} { useBlock(blocks.block); }
    BasicOutput(const BasicOutput&) = delete;
    BasicOutput& operator=(const BasicOutput&) = delete;

    // Ends the output and returns the length of the encoding.
    std::uint64_t finish()
    {
        const std::uint64_t length = passed_ + used();
        if (length > UINT32_MAX) raise(world_, Row::lengthTooLong, length);
        const std::uint32_t last = blocks_.isCounted ? 0 : static_cast<std::uint32_t>(used());
        const std::uint32_t finished = memory::finishOutput(world_, &blocks_.handle, last, blocks_.keep);
        blocks_.isOpen = false;
        return blocks_.isCounted ? length : finished;
    }

    // Octets so far.
    std::size_t written() const { return isForward ? position() - start_ : start_ - position(); }
    bool isCounted() const { return blocks_.isCounted; }

    // ---- In the current block ----

    std::size_t room() const { return static_cast<std::size_t>(isForward ? end_ - at_ : at_ - begin_); }
    bool hasReserve() const { return isForward ? at_ < nearEnd_ : at_ > nearEnd_; }

    // The place of the next count octets, for which there is room.
    std::uint8_t* take(std::size_t count)
    {
        if constexpr (!isForward) return at_ -= count;
        std::uint8_t* const place = at_;
        at_ += count;
        return place;
    }

    std::uint8_t* cursor() const { return at_; }
    std::uint8_t* limit() const { return isForward ? end_ : begin_; }
    void continueAt(std::uint8_t* at) { at_ = at; }

    // Moves to the next block when this one is full. A full caller's buffer raises Row::outputBufferTooSmall.
    void makeRoom();

    // ---- Across blocks ----

    void put(std::uint8_t octet)
    {
        if (room() == 0) [[unlikely]]
            makeRoom();
        *take(1) = octet;
    }
    void put(Octets octets)
    {
        if (octets.size() > room()) [[unlikely]]
            return putAcrossBlocks(octets);
        copyShort(take(octets.size()), octets.data(), octets.size());
    }
    void put(std::string_view text) { put(asOctets(text)); }

    // Calls fill(place) to write count contiguous octets.
    template <class Fill>
    void putFilled(std::size_t count, Fill&& fill)
    {
        if (count <= room()) return fill(take(count));
        std::uint8_t small[64];
        std::uint8_t* const octets = count <= sizeof small ? small : callBlock(world_, count);
        fill(octets);
        putAcrossBlocks({octets, count});
    }

    // count octets of a marked object, from start on.
    void putObject(const void* object, std::uint32_t start, std::uint64_t count);

    // Parts between these come out in canonical order: those of a SET OF as octet strings, those of a SET by their BER tags.
    void beginParts();
    void endPart();
    void endParts(bool byTag);

protected:
    // When the output is only counted, the octets are not read.
    void putAcrossBlocks(Octets octets);

private:
    std::size_t used() const { return static_cast<std::size_t>(isForward ? at_ - begin_ : end_ - at_); }
    std::uintptr_t position() const { return reinterpret_cast<std::uintptr_t>(at_); }

    // Moves to the block that change(octets used, pointer to the new size) gets from the memory manager.
    template <class Change>
    void changeBlock(Change change);
    void useBlock(std::uint8_t* block)
    {
        begin_ = block;
        end_ = block + blocks_.size;
        at_ = isForward ? begin_ : end_;
        start_ = isForward ? position() - passed_ : position() + passed_;
        nearEnd_ = room() < reserve ? at_ : isForward ? end_ - reserve : begin_ + reserve;
    }
    void pass(std::uint64_t count);
    void skip(std::uint64_t octets);

    std::uint8_t* begin_ = nullptr;
    std::uint8_t* at_ = nullptr;
    std::uintptr_t start_ = 0; // where the encoding would have begun, were it in one block
    std::uint8_t* end_ = nullptr;
    std::uint8_t* nearEnd_ = nullptr; // from here on there is less room than the reserve
    std::uint64_t passed_ = 0;        // octets in the blocks before this one

protected:
    VyrGlobal& world_;

private:
    OutputBlocks& blocks_;
};

extern template class BasicOutput<Order::forward>;
extern template class BasicOutput<Order::backward>;

using Output = BasicOutput<Order::forward>;

} // namespace vyr
