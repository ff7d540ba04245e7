// A contiguous buffer: on the stack while it is small, else in a call block.
//
//     SpillBuffer buffer{world};
//     const std::span<std::uint8_t> room = buffer.startWith(kept, size);
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "coder/scratch.hpp"

namespace vyr::per {

class SpillBuffer
{
public:
    static constexpr std::size_t onStack = 192;

    explicit SpillBuffer(VyrGlobal& world) : large_{world} {}

    // At least size octets that begin with a copy of kept, which may point into the buffer's previous contents.
    std::span<std::uint8_t> startWith(Octets kept, std::size_t size);
    std::span<std::uint8_t> room(std::size_t size) { return size <= small_.size() ? small_ : startWith({}, size); }

private:
    std::array<std::uint8_t, onStack> small_;
    Scratch large_;
};

} // namespace vyr::per
