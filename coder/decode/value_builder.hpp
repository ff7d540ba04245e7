// The memory of the value that a decoder builds.
//
//     ValueBuilder builder{world};
//     void* value = builder.wholeValue(type, [&](std::uint8_t* place) { read(type, place); });
//
//     const Target target{builder, type, place};            in a type's routine
//     store<std::int32_t>(target.at(), number);
//
// A place holds a value, or the pointer to it when the type is held through one. It is zeroed before a routine sees it. For a
// root value that sizes itself (TypePlan::sizesItself) the place is nullptr, and its routine makes the block. placed_string.hpp
// and placed_list.hpp do all this for strings, lists and OBJECT IDENTIFIERs.
//
// Blocks that a failure leaves behind are freed by the call's clean-up, whether the value reaches them or not.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <utility>

#include "coder/scratch.hpp"
#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"
#include "core/notes/relocation.hpp"
#include "core/table/plan.hpp"
#include "vyr/flags.h"

namespace vyr {

// A block of the value: its handle, and the address at which it can be written for now.
struct Block
{
    void* handle;
    std::uint8_t* at;
};

class ValueBuilder
{
public:
    explicit ValueBuilder(VyrGlobal& world) : world{world}, isMapped{!memory::plainHandles(world)} {}
    ~ValueBuilder()
    {
        if (spares_) freeSpares();
    }
    ValueBuilder(const ValueBuilder&) = delete;
    ValueBuilder& operator=(const ValueBuilder&) = delete;

    // Builds a top-level value, as the application gets it (a PDU, the contents of an open type), and returns its handle.
    template <class Read>
    void* wholeValue(const TypePlan& type, Read&& read);

    // A block of the value, zeroed.
    void* allocate(std::size_t size) { return inCallMemory ? allocateInCall(size) : memory::allocDecoded(world, size); }
    void* allocateUnset(std::size_t size, bool isRoot = false) // the caller sets every octet
    {
        return inCallMemory ? allocateInCall(size) : memory::allocUnset(world, size, isRoot);
    }

    // Handles are addresses, and blocks belong to the value. Only then may linkPlain and linkZeroed stand in for link.
    bool linksDirectly() const { return !isMapped && !inCallMemory; }
    std::uint8_t* linkPlain(std::uint8_t* cell, std::size_t size)
    {
        void* const block = memory::allocUnset(world, size);
        store<void*>(cell, block);
        return static_cast<std::uint8_t*>(block);
    }
    std::uint8_t* linkZeroed(std::uint8_t* cell, std::size_t size)
    {
        std::uint8_t* const block = linkPlain(cell, size);
        clearShort(block, size);
        return block;
    }

    // Allocates an uninitialised block and stores its pointer in cell (nullptr: the root). It is writable until endAccess.
    [[gnu::always_inline]] Block link(std::uint8_t* cell, std::size_t size)
    {
        if (!linksDirectly()) [[unlikely]]
            return linkSlowPath(cell, size);
        auto* const at =
            cell ? linkPlain(cell, size) : static_cast<std::uint8_t*>(root = memory::allocUnset(world, size, true));
        return {at, at};
    }
    void endAccess(void* handle) noexcept
    {
        if (isMapped) [[unlikely]]
            endMappedAccess(handle);
    }

    // A block of the value that holds these octets, with extra zeros after them; nullptr when the total size is 0.
    void* copyOf(Octets octets, std::size_t extra = 0)
    {
        if (octets.size() + extra == 0) return nullptr;
        void* const handle = allocateUnset(octets.size() + extra);
        const auto at = static_cast<std::uint8_t*>(memory::lockHandle(world, handle));
        copyShort(at, octets.data(), octets.size());
        if (extra != 0) std::memset(at + octets.size(), 0, extra);
        memory::endAccess(world, handle);
        return handle;
    }

    // A size that comes from the input, as one that can be allocated. Raises Row::outOfMemory.
    std::size_t checkedSize(std::uint64_t size) const
    {
        if (size > PTRDIFF_MAX) raise(world, Row::outOfMemory, size);
        return static_cast<std::size_t>(size);
    }

    // Whether a value gets the full capacity that its type declares, even in a block of its own: programs may treat it as the
    // array of their struct.
    bool givesAllRoom(const VyrTypeEntry& type) const
    {
        return type.flags & VYR_TYPE_SIZE_BOUNDED && type.bound >= 0 && !(world.compatFlags & VYR_COMPAT_EXACT_SIZES);
    }

    // An address in the innermost block, as notes name it. Raises Row::lengthTooLong for an element of a list that lies beyond
    // what 32 bits can tell: a shortened offset would name an earlier element, whose octets the sender has chosen.
    Place placeOf(const std::uint8_t* at) const
    {
        const auto offset = static_cast<std::size_t>(at - block.at);
        if (offset > Place::greatestOffset) [[unlikely]]
            raise(world, Row::lengthTooLong, offset);
        return {block.handle, static_cast<std::uint32_t>(offset)};
    }

    // Lists of unknown length pass their working memory on to later lists. takeSpare gives an empty Scratch a zeroed block, if
    // one is spare. keepSpare takes a small block away from one, of which only the first octetsSet octets may not be 0.
    bool takeSpare(Scratch& scratch)
    {
        if (!spares_) return false;
        const auto spare = load<Spare>(spares_);
        store<Spare>(spares_, {});
        scratch.adopt({std::exchange(spares_, spare.next), spare.size});
        return true;
    }
    void keepSpare(Scratch& scratch, std::size_t octetsSet)
    {
        if (isMapped || scratch.capacity() < sizeof(Spare) || scratch.capacity() > largestSpare) return;
        const std::span<std::uint8_t> spare = scratch.detach();
        clearShort(spare.data(), octetsSet);
        store<Spare>(spare.data(), {spares_, spare.size()});
        spares_ = spare.data();
    }

    VyrGlobal& world;
    const bool isMapped;           // the memory manager's handles are not addresses
    bool inCallMemory = false;     // allocate call blocks: for the encoded form of a contained value
    Scratch* callBlocks = nullptr; // collects such blocks' handles, for a caller that frees them early
    Block block{};                 // the innermost, in which the place of a value lies
    void* root = nullptr;          // the handle of the top-level value

private:
    // The start of a spare block. There are no more of them than lists have been open at once, and no memory limit counts them.
    struct Spare
    {
        std::uint8_t* next;
        std::size_t size;
    };
    static constexpr std::size_t largestSpare = 4096;

    void freeSpares() noexcept;
    [[gnu::cold]] Block linkSlowPath(std::uint8_t* cell, std::size_t size);
    [[gnu::cold]] void* allocateInCall(std::size_t size);
    [[gnu::cold]] void endMappedAccess(void* handle) noexcept;

    std::uint8_t* spares_ = nullptr;
};

// Where a value is written, for as long as this object lives: its place, or a zeroed block that the place then points to.
class Target
{
public:
    Target(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place) : builder_{builder}, at_{place}
    {
        if (!place || type.isPointer) makeBlock(place, type.size);
    }
    Target(ValueBuilder& builder, const VyrTypeEntry& type, std::uint8_t* place) : Target{builder, type, place, type.size} {}

    // For values that take more or less than their type says. size counts only when they get a block.
    Target(ValueBuilder& builder, const VyrTypeEntry& type, std::uint8_t* place, std::size_t size)
        : builder_{builder}, at_{place}
    {
        if (needsBlock(type, place)) makeBlock(place, size);
    }

    // A block of any size. cell: of the pointer to it; nullptr: it is the root.
    Target(ValueBuilder& builder, std::uint8_t* cell, std::size_t size) : builder_{builder} { makeBlock(cell, size); }

    ~Target()
    {
        if (!handle_) return;
        builder_.block = outer_;
        builder_.endAccess(handle_);
    }
    Target(const Target&) = delete;
    Target& operator=(const Target&) = delete;

    static bool needsBlock(const VyrTypeEntry& type, const std::uint8_t* place)
    {
        return !place || (type.flags & VYR_TYPE_POINTER) != 0;
    }

    std::uint8_t* at() const { return at_; }

private:
    [[gnu::always_inline]] void makeBlock(std::uint8_t* cell, std::size_t size)
    {
        const Block block = builder_.link(cell, size);
        clearShort(block.at, size);
        outer_ = std::exchange(builder_.block, block);
        handle_ = block.handle;
        at_ = block.at;
    }

    ValueBuilder& builder_;
    std::uint8_t* at_;
    void* handle_ = nullptr;
    Block outer_{};
};

template <class Read>
[[gnu::always_inline]] inline void* ValueBuilder::wholeValue(const TypePlan& type, Read&& read)
{
    void* const outerRoot = std::exchange(root, nullptr);
    if (type.sizesItself && !type.isPointer) {
        read(static_cast<std::uint8_t*>(nullptr));
    } else {
        const Target target{*this, nullptr, type.isPointer ? sizeof(void*) : type.size};
        read(target.at());
    }
    return std::exchange(root, outerRoot);
}

// The capacity that bounds every write: the most bits, characters, elements or arcs that a value in this place has room for,
// whatever flags say. Data in a block of their own have the room that they need.
inline std::uint64_t roomFor(const TypePlan& type, const std::uint8_t* place)
{
    if (type.form == Form::pointer || type.links != Links::none) return UINT64_MAX;
    const bool isFixed = type.form == Form::fixed || (!type.isPointer && (place || type.entry->flags & VYR_TYPE_SIZE_BOUNDED));
    return isFixed ? type.capacity : UINT64_MAX;
}

} // namespace vyr
