// While a decoder builds a value it keeps side tables, the "notes": the locations of components that relations refer to, the
// open types that wait for such a component, and the encodings of contained values for the constraint checker.
//
// Notes hold locations as block and offset, so a decoder that moves decoded data must relocate them:
//
//     const NotesSince start{world};
//     ... decodes elements into a block ...
//     start.follow(block, array);                 the elements are in the array now, at the same offsets
//
// The notes of a world are kept from call to call, so that a call in steady state allocates nothing for them.
#pragma once

#include <cstddef>
#include <cstdint>

#include "vyr/world_block.h"

namespace vyr {

// Where a value or the pointer to it lies, for as long as its block may still move. Packed, because there may be many of them.
struct [[gnu::packed, gnu::aligned(4)]] Place
{
    // Leaves room to add the offset of a member, such as the alternative of a CHOICE.
    static constexpr std::uint32_t greatestOffset = UINT32_MAX - 0xFFFF;

    void* block; // a handle of the memory manager, or a plain address
    std::uint32_t offset;
};

// See Scopes::mark.
struct OpenTypesMark
{
    std::uint32_t count = 0;
    std::uint32_t contexts = 0;
    std::uint32_t lastReady = UINT32_MAX;
};

// A mark: its methods act on the notes made after its construction.
class NotesSince
{
public:
    explicit NotesSince(const VyrGlobal& world);

    // Relocates notes from one block to another, and adds shift to their offsets.
    void follow(const void* from, void* to, std::uint32_t shift = 0) const;

    // Drops the notes, when the data that was decoded since the mark is discarded.
    void forget() const;

private:
    template <class Change>
    void change(Change change) const;

    const VyrGlobal& world_;
    std::size_t references_ = 0;
    OpenTypesMark openTypes_;
    std::size_t elements_ = 0;
    std::size_t encodings_ = 0;
    std::size_t digitEncodings_ = 0;
};

} // namespace vyr
