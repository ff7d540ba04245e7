// What decoders note of a value while they build it: where the components lie that relations refer to, the open types that wait
// for such a component, and the encodings of contained values that the constraint checker will want to see.
//
// Notes name places in blocks. A decoder that moves what it has decoded takes the notes along:
//
//     const NotesSince start{world};
//     ... decodes elements into a block ...
//     start.follow(block, array);                 they lie in the array now, at the same offsets
//
// The notes of a world are kept from call to call, so that a call in steady state allocates nothing for them.
#pragma once

#include <cstddef>
#include <cstdint>

#include "vyr/world_block.h"

namespace vyr {

struct Place
{
    void* block; // as the memory manager names it, or a plain address
    std::uint32_t offset;
};

// The notes that are made from now on.
class NotesSince
{
public:
    explicit NotesSince(const VyrGlobal& world);

    // What lay in one block lies in another now. Offsets grow by shift.
    void follow(const void* from, void* to, std::uint32_t shift = 0) const;

    // What was decoded since is thrown away.
    void forget() const;

private:
    template <class Change>
    void change(Change change) const;

    const VyrGlobal& world_;
    std::size_t references_ = 0;
    std::size_t openTypes_ = 0;
    std::size_t encodings_ = 0;
};

} // namespace vyr
