// Where the encoder puts octets: into the memory manager's output blocks, or nowhere when they are only counted.
//
// A length stands in front of what it measures. Encodings with definite lengths are therefore written backward: contents first,
// then their length, then the identifier, into blocks that fill from the end. Indefinite lengths are written forward. Either
// way octets that are put at once keep their order:
//
//     output.begin(call, false);
//     Writer<Order::backward> out{world, output};
//     out.put(contents);
//     out.putHeader(tag, isConstructed, contents.size());
//     out.finish();
//
// Most values are short. One look at the room is enough for such a value; then it is written where it belongs:
//
//     if (!out.takesShort(tag, length)) ...
//     std::uint8_t* const place = out.take(2 + length);
#pragma once

#include <bit>
#include <cstdint>
#include <span>

#include "core/call/call.hpp"
#include "core/memory/manager.hpp"
#include "core/model/value.hpp"

namespace vyr::ber {

using Octets = std::span<const std::uint8_t>;

// A tag as the control table holds it: class << 14 | number.
inline constexpr std::uint16_t tagNumber = 0x3FFF;

// Working memory that ends with the call.
inline std::uint8_t* callBlock(VyrGlobal& world, std::size_t size)
{
    return static_cast<std::uint8_t*>(memory::lockHandle(world, memory::allocHandle(world, size)));
}

// An encoding on its way to the caller, as the memory manager knows it. It outlives the writer, so that a failed call can drop
// it.
struct Output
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

template <Order order>
class Writer
{
public:
    static constexpr bool isForward = order == Order::forward;

    // Whoever fills a place may touch as many octets on its free side.
    static constexpr std::size_t margin = 8;

    Writer(VyrGlobal& world, Output& output) : world_{world}, output_{output} { useBlock(output.block); }
    Writer(const Writer&) = delete;
    Writer& operator=(const Writer&) = delete;

    // Ends the output and returns the length of the encoding.
    std::uint64_t finish();

    // Octets so far.
    std::size_t written() const { return isForward ? position() - start_ : start_ - position(); }

    // ---- Short values ----

    // Whether identifier and length take an octet each, and there is room for them, the contents and a margin.
    bool takesShort(std::uint16_t tag, std::uint64_t length) const
    {
        return length < 128 && numberFirst(tag) < 31 << 2 && (isForward ? at_ < nearEnd_ : at_ > nearEnd_);
    }

    // The place of the next count octets, for which there is room.
    std::uint8_t* take(std::size_t count)
    {
        if constexpr (!isForward) return at_ -= count;
        std::uint8_t* const place = at_;
        at_ += count;
        return place;
    }

    // ---- Anything ----

    void put(std::uint8_t octet) { put({&octet, 1}); }
    void put(Octets octets);
    // Has fill(place) write count octets that come one after the other.
    template <class Fill>
    void putFilled(std::size_t count, Fill&& fill)
    {
        if (count <= room()) return fill(take(count));
        std::uint8_t small[64];
        std::uint8_t* const octets = count <= sizeof small ? small : callBlock(world_, count);
        fill(octets);
        put({octets, count});
    }

    // Identifier and length (X.690 8.1.2, 8.1.3).
    [[gnu::always_inline]] void putHeader(std::uint16_t tag, bool isConstructed, std::uint64_t length)
    {
        if (!takesShort(tag, length)) return putLongHeader(tag, isConstructed, length);
        putShortHeader(take(2), tag, isConstructed, length);
    }
    static void putShortHeader(std::uint8_t* place, std::uint16_t tag, bool isConstructed, std::uint64_t length)
    {
        // With a number below 31 this is one octet, which only has to be turned.
        const std::uint8_t identifier = std::rotr(static_cast<std::uint8_t>(numberFirst(tag)), 2);
        place[0] = identifier | (isConstructed ? 0x20 : 0);
        place[1] = static_cast<std::uint8_t>(length);
    }
    void putIdentifier(std::uint16_t tag, bool isConstructed);

    // X.690 8.1.3.6: a constructed value of indefinite length, and its end-of-contents octets.
    void putOpenHeader(std::uint16_t tag)
    {
        constexpr std::uint8_t indefinite = 0x80;
        if (!takesShort(tag, 0)) return putLongOpenHeader(tag);
        putShortHeader(take(2), tag, true, indefinite);
    }
    void putEnd()
    {
        if (!takesShort(0, 0)) return putHeader(0, false, 0);
        putShortHeader(take(2), 0, false, 0);
    }

    // count octets of a marked object, from start on.
    void putObject(const void* object, std::uint32_t start, std::uint64_t count);

    // Parts between these come out in canonical order: those of a SET OF as octet strings, those of a SET by their tags.
    void beginParts();
    void endPart();
    void endParts(bool byTag);

private:
    // number << 2 | class
    static std::uint16_t numberFirst(std::uint16_t tag) { return std::rotl(tag, 2); }

    std::size_t room() const { return static_cast<std::size_t>(isForward ? end_ - at_ : at_ - begin_); }
    std::size_t used() const { return static_cast<std::size_t>(isForward ? at_ - begin_ : end_ - at_); }
    std::uintptr_t position() const { return reinterpret_cast<std::uintptr_t>(at_); }

    void makeRoom();
    [[gnu::noinline]] void putLongOpenHeader(std::uint16_t tag);
    [[gnu::noinline]] void putLongHeader(std::uint16_t tag, bool isConstructed, std::uint64_t length);

    // Goes on in the block that the memory manager gives for this one: change(octets used, where its size goes).
    template <class Change>
    void changeBlock(Change change);
    void useBlock(std::uint8_t* block)
    {
        begin_ = block;
        end_ = block + output_.size;
        at_ = isForward ? begin_ : end_;
        start_ = isForward ? position() - passed_ : position() + passed_;
        constexpr std::size_t shortValue = 2 + 127 + margin;
        nearEnd_ = room() < shortValue ? at_ : isForward ? end_ - shortValue : begin_ + shortValue;
    }
    void pass(std::uint64_t count);
    void skip(std::uint64_t octets);

    std::uint8_t* begin_ = nullptr;
    std::uint8_t* at_ = nullptr;
    std::uintptr_t start_ = 0; // where the encoding would have begun, were it in one block
    std::uint8_t* end_ = nullptr;
    std::uint8_t* nearEnd_ = nullptr; // from here on there may be too little room for a short value
    std::uint64_t passed_ = 0;        // octets in the blocks before this one
    VyrGlobal& world_;
    Output& output_;
};

extern template class Writer<Order::forward>;
extern template class Writer<Order::backward>;

} // namespace vyr::ber
