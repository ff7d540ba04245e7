// A growing buffer for octets whose number is not known in advance: contents that arrive in several blocks, segments of
// strings, elements of lists. They lie in one piece, in working memory of the call.
//
//     Scratch octets{world};
//     octets.append(piece);
//     std::memcpy(block, octets.data(), octets.size());
//
// It grows with the octets that have arrived, never with a length that the input claims.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <utility>

#include "core/base/octets.hpp"
#include "vyr/world.h"

namespace vyr {

class Scratch
{
public:
    explicit Scratch(VyrGlobal& world) : world_{world} {}
    ~Scratch()
    {
        if (handle_) release();
    }
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;

    std::uint8_t* data() const { return data_; }
    std::size_t size() const { return size_; }
    Octets octets() const { return {data_, size_}; }
    void* handle() const { return handle_; } // of the block that holds them

    void clear() { size_ = 0; }

    // Also frees the memory.
    void discard()
    {
        if (handle_) release();
        handle_ = data_ = nullptr;
        size_ = capacity_ = 0;
    }

    void shorten(std::size_t size) { size_ = size; }

    // Makes sure that count more octets fit without a move.
    void reserve(std::size_t count)
    {
        if (count > capacity_ - size_) grow(count);
    }
    std::size_t capacity() const { return capacity_; }

    // Appends count octets, which are 0 unless they were used before. The buffer may move.
    std::uint8_t* extend(std::size_t count)
    {
        reserve(count);
        size_ += count;
        return data_ + size_ - count;
    }
    void append(Octets octets)
    {
        if (!octets.empty()) std::memcpy(extend(octets.size()), octets.data(), octets.size());
    }

    // Hand a call block from one owner to the next, where handles are addresses. adopt: for an object that has no block yet.
    void adopt(std::span<std::uint8_t> block)
    {
        handle_ = data_ = block.data();
        capacity_ = block.size();
    }
    std::span<std::uint8_t> detach()
    {
        handle_ = nullptr;
        size_ = 0;
        return {std::exchange(data_, nullptr), std::exchange(capacity_, 0)};
    }

private:
    void grow(std::size_t count);
    void release() noexcept;

    VyrGlobal& world_;
    void* handle_ = nullptr;
    std::uint8_t* data_ = nullptr;
    std::size_t size_ = 0;
    std::size_t capacity_ = 0;
};

} // namespace vyr
