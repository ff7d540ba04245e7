// Decodes BER, DER and CER (X.690) into values as the control table describes them.
//
//     decoder.value(type, input.header(), place);
//
// value reads the further tags of a type and calls the reader of its kind (readers.hpp). Readers of SET, SEQUENCE, CHOICE and
// lists call it back for what they hold.
//
// A value lies in its place, part of what holds it, or in a block of its own when the place is a pointer. Readers write it
// through a Target, which makes that block when it is needed. All blocks are zeroed.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "ber/decode/input.hpp"
#include "core/errors.hpp"
#include "core/memory.hpp"
#include "core/model/access.hpp"
#include "vyr/flags.h"

namespace vyr::ber {

class Target;

class Decoder
{
public:
    Decoder(VyrGlobal& world, std::uint32_t flags);

    // place: where the value lies or the pointer to it; nullptr: the value is the whole PDU, and its reader allocates it.
    void value(const VyrTypeEntry& type, Header header, std::uint8_t* place);

    // The contents of a value that must not be constructed, in one piece.
    std::span<const std::uint8_t> primitive(Header header)
    {
        if (header.constructed) [[unlikely]]
            raise(world, Row::primitiveExpected);
        return input.contents(static_cast<std::uint32_t>(header.length));
    }

    // Passes over an element of which nothing is kept.
    void skip(Header header);

    // A block of the value, as a handle.
    void* allocate(std::size_t size, bool isRoot = false)
    {
        return inCallMemory ? memory::allocHandle(world, size) : memory::allocDecoded(world, size, isRoot);
    }

    // A block of the value that holds these octets, followed by extra zeros; nullptr for none at all.
    void* copyOf(std::span<const std::uint8_t> octets, std::size_t extra = 0);

    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }

    VyrGlobal& world;
    const VyrControlTable& table;
    const std::uint32_t flags; // of the call
    const bool relaxed;        // forms that are longer than need be pass
    bool tracing;              // the reader of a primitive value gives its text to the trace
    bool inCallMemory = false; // the string that is read now is the encoded form of a contained value
    Input input;
    Target* innermost = nullptr; // block that is written to
    void* root = nullptr;        // the block of the whole PDU, as a handle
};

// Where a value is written, for as long as this object lives.
class Target
{
public:
    Target(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* place) : Target{decoder, type, place, type.size} {}

    // For values that take more or less than their type says. size counts only when they get a block.
    Target(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* place, std::size_t size) : decoder_{decoder}, at_{place}
    {
        if (needsBlock(type, place)) makeBlock(place, size);
    }

    // A block of any size, with the pointer to it at cell.
    Target(Decoder& decoder, std::uint8_t* cell, std::size_t size) : decoder_{decoder} { makeBlock(cell, size); }

    ~Target()
    {
        if (handle_) endBlock();
    }
    Target(const Target&) = delete;
    Target& operator=(const Target&) = delete;

    static bool needsBlock(const VyrTypeEntry& type, const std::uint8_t* place)
    {
        return !place || (type.flags & VYR_TYPE_POINTER) != 0;
    }

    std::uint8_t* at() const { return at_; }
    void* handle() const { return handle_; } // of the block; nullptr when the value lies in its place

private:
    void makeBlock(std::uint8_t* cell, std::size_t size)
    {
        handle_ = decoder_.allocate(size, !cell);
        at_ = static_cast<std::uint8_t*>(memory::lockHandle(decoder_.world, handle_));
        if (cell) {
            store<void*>(cell, handle_);
        } else {
            decoder_.root = handle_;
        }
        outer_ = decoder_.innermost;
        decoder_.innermost = this;
    }
    void endBlock()
    {
        decoder_.innermost = outer_;
        if (!memory::plainHandles(decoder_.world)) quietly(decoder_.world, [&] { memory::endAccess(decoder_.world, handle_); });
    }

    Decoder& decoder_;
    std::uint8_t* at_;
    void* handle_ = nullptr;
    Target* outer_ = nullptr;
};

} // namespace vyr::ber
