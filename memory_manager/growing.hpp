// A growing array of plain records that keeps its memory for the next use. It does not throw: push and resize return false when
// memory is short, and leave the array as it was.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <type_traits>
#include <utility>

namespace vyr::dmem {

// The most memory that an empty array or buffer keeps.
constexpr std::size_t keptOctets = std::size_t{1} << 20;

template <class T>
class Growing
{
    static_assert(std::is_trivially_copyable_v<T>);

public:
    Growing() = default;
    Growing(Growing&& other) noexcept { *this = std::move(other); }
    Growing& operator=(Growing&& other) noexcept // swaps
    {
        std::swap(data_, other.data_);
        std::swap(end_, other.end_);
        std::swap(limit_, other.limit_);
        return *this;
    }
    ~Growing() { std::free(data_); }

    std::size_t size() const { return static_cast<std::size_t>(end_ - data_); }
    bool empty() const { return end_ == data_; }
    bool isFull() const { return end_ == limit_; }
    T* data() { return data_; }
    T* begin() { return data_; }
    T* end() { return end_; }
    T& operator[](std::size_t index) { return data_[index]; }
    T& back() { return end_[-1]; }

    bool push(const T& record) { return pushWithin(record) || (reserve(size() + 1) && pushWithin(record)); }
    bool pushWithin(const T& record) // false also when that would take more memory
    {
        if (isFull()) return false;
        *end_++ = record;
        return true;
    }
    void pop() { --end_; }

    // New records are uninitialised.
    bool resize(std::size_t size)
    {
        if (size > capacity() && !reserve(size)) return false;
        end_ = data_ + size;
        return true;
    }

    void clear()
    {
        end_ = data_;
        if (capacity() * sizeof(T) > keptOctets) {
            std::free(data_);
            data_ = end_ = limit_ = nullptr;
        }
    }

private:
    std::size_t capacity() const { return static_cast<std::size_t>(limit_ - data_); }

    [[gnu::noinline]] bool reserve(std::size_t size)
    {
        const bool isLarge = this->capacity() * sizeof(T) > keptOctets; // then less of it shall stay unused
        const std::size_t more = isLarge ? this->capacity() / 4 : this->capacity();
        const std::size_t capacity = std::max({size, this->capacity() + more, 64 / sizeof(T) + 1});
        if (capacity > PTRDIFF_MAX / sizeof(T)) return false;
        const std::size_t used = this->size();
        void* const data = std::realloc(data_, capacity * sizeof(T));
        if (!data) return false;
        data_ = static_cast<T*>(data);
        end_ = data_ + used;
        limit_ = data_ + capacity;
        return true;
    }

    T* data_ = nullptr;
    T* end_ = nullptr;
    T* limit_ = nullptr; // of what is allocated
};

} // namespace vyr::dmem
