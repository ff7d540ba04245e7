// Decodes BER, DER and CER (X.690) into values as the control table describes them.
//
//     decoder.value(type, input.header(), place);
//
// value reads the further tags of a type and calls the reader of its kind (readers.hpp). Readers of SET, SEQUENCE, CHOICE and
// lists call it back for what they hold.
//
// A value lies in its place, part of what holds it, or in a block of its own when the place is a pointer. Readers write it
// through a Target, which makes that block when it is needed, and zeroes it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <utility>

#include "ber/decode/input.hpp"
#include "ber/trace/ber_trace.hpp"
#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"
#include "vyr/flags.h"

namespace vyr::ber {

// A block of the value: its handle, and where it can be written meanwhile.
struct Block
{
    void* handle;
    std::uint8_t* at;
};

class Decoder;

using Reader = void(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place);

class Decoder
{
public:
    Decoder(VyrGlobal& world, std::uint32_t flags);

    void openInput(void* handle, std::uint32_t length);

    // Decodes a value whose first header has been read. place: where it lies, or the pointer to it; nullptr: it is the whole of
    // a PDU, and its reader makes the block (see root).
    void value(const VyrTypeEntry& type, Header header, std::uint8_t* place);

    // The same for a value whose tags have been read.
    void contents(const VyrTypeEntry& type, Header header, std::uint8_t* place);

    // Decodes a value that stands alone, as the application gets it, and gives its handle.
    void* wholeValue(const VyrTypeEntry& type, Header header);

    // Raises row 104 when a PDU's type does not begin with the tag read, unless IGNORE_PDU_TAG allows it.
    void checkTag(const VyrTypeEntry& type, Header header);

    // The contents of a value that must not be constructed, in one piece. Good until something else is read.
    std::span<const std::uint8_t> primitive(Header header)
    {
        if (header.constructed()) [[unlikely]]
            raise(world, Row::primitiveExpected);
        return input.contents(static_cast<std::uint32_t>(header.length()));
    }

    // Passes over an element whose header has been read.
    void skip(Header header);

    // Calls read with the header of the one element that lies inside an explicit tag (X.690 8.14.2).
    template <class Read>
    void inside(Header header, Read&& read)
    {
        if (!header.constructed()) raise(world, Row::constructedExpected);
        Contents contents{input, header.length()};
        Header inner;
        if (!contents.next(inner)) raiseEmptyTag(header);
        read(inner);
        contents.end();
    }

    // A block of the value, zeroed.
    void* allocate(std::size_t size)
    {
        return inCallMemory ? memory::allocHandle(world, size) : memory::allocDecoded(world, size);
    }
    void* allocateUnset(std::size_t size, bool isRoot = false) // for who sets every octet
    {
        return inCallMemory ? memory::allocHandle(world, size) : memory::allocUnset(world, size, isRoot);
    }

    // A block of the value that holds these octets, with extra zeros behind them; nullptr when that comes to none.
    void* copyOf(std::span<const std::uint8_t> octets, std::size_t extra = 0)
    {
        if (octets.size() + extra == 0) return nullptr;
        void* const handle = allocateUnset(octets.size() + extra);
        const auto at = static_cast<std::uint8_t*>(memory::lockHandle(world, handle));
        copyShort(at, octets.data(), octets.size());
        if (extra != 0) std::memset(at + octets.size(), 0, extra);
        memory::endAccess(world, handle);
        return handle;
    }

    // A value that lies in place gets all the room that its type declares, also in a block of its own: programs may treat it as
    // the array of their struct. Not so with compatibility flag 0x100000.
    bool givesAllRoom(const VyrTypeEntry& type) const
    {
        constexpr std::uint32_t exactSizes = 0x100000;
        return type.flags & VYR_TYPE_SIZE_BOUNDED && type.bound >= 0 && !(world.compatFlags & exactSizes);
    }

    // Whether the data of this string or open type become an object of the memory manager.
    bool makesObject(const VyrTypeEntry& type) const
    {
        return (type.flags & VYR_TYPE_OBJECT_HANDLE) != 0 && mayMakeObject(type);
    }

    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }

    VyrGlobal& world;
    const VyrControlTable& table;
    const VyrTypeEntry* const types;
    const std::uint16_t* const tags;
    const std::uint32_t flags; // of the call
    const bool relaxed;        // forms that are longer than need be pass
    bool inCallMemory = false; // what is read now is gone when the call ends: the encoded form of a contained value
    bool isQuick = false;      // the quick way is open, see quick.hpp
    Input input;
    Scratch joined;                         // segments of a string, put together
    Block block{};                          // the innermost, in which the place of a value lies
    void* root = nullptr;                   // of the value that stands alone
    const VyrTypeEntry* untagged = nullptr; // the PDU's type, when its tag is not to be looked at

    // ---- Traces: traced.cpp ----

    std::optional<BerTrace> trace;
    std::uint64_t leftOut = 0; // octets of a string that its value has no room for

    // An open type whose value is decoded at once. Otherwise its encoding is shown.
    void traceOpened()
    {
        if (opening_) trace->begin(*std::exchange(opening_, nullptr));
    }
    // An element that is kept encoded in a block of the value.
    [[gnu::cold]] void traceKept(const VyrTypeEntry& type, Header header, void* block, std::uint32_t length);

private:
    [[gnu::cold]] bool mayMakeObject(const VyrTypeEntry& type) const;

    [[noreturn, gnu::cold]] void raiseEmptyTag(Header header);

    // Types with several tags, and all while the trace is on. tags: those that are still to be read.
    static Reader readTagged;
    void behindTags(std::span<const std::uint16_t> tags, const VyrTypeEntry& type, Header header, std::uint8_t* place);

    // The same for a value that is traced. seen: the tags read so far.
    class SeenTags;
    [[gnu::cold]] void traced(std::span<const std::uint16_t> tags, const VyrTypeEntry& type, Header header,
                              std::uint8_t* place);
    void tracedBehind(std::span<const std::uint16_t> tags, SeenTags& seen, const VyrTypeEntry& type, Header header,
                      std::uint8_t* place);
    void tracedRead(const TracedElement& element, Header header, std::uint8_t* place);
    void traceSimple(const TracedElement& element, std::uint8_t* place);

    const TracedElement* opening_ = nullptr;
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

    // A block of any size. cell: of the pointer to it; nullptr: it is the root.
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

private:
    void makeBlock(std::uint8_t* cell, std::size_t size)
    {
        handle_ = decoder_.allocateUnset(size, !cell);
        if (cell) {
            store<void*>(cell, handle_);
        } else {
            decoder_.root = handle_;
        }
        at_ = static_cast<std::uint8_t*>(memory::lockHandle(decoder_.world, handle_));
        clearShort(at_, size);
        outer_ = decoder_.block;
        decoder_.block = {handle_, at_};
    }
    void endBlock()
    {
        decoder_.block = outer_;
        if (!memory::plainHandles(decoder_.world)) quietly(decoder_.world, [&] { memory::endAccess(decoder_.world, handle_); });
    }

    Decoder& decoder_;
    std::uint8_t* at_;
    void* handle_ = nullptr;
    Block outer_;
};

} // namespace vyr::ber
