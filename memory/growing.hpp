// An array of plain records that grows, and keeps its memory for the next use. It throws nothing: push and resize answer false
// when memory is short, and leave the array as it was.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <type_traits>

namespace vyr::dmem {

// What an array or buffer may hold on to while it is empty.
constexpr std::size_t keptOctets = std::size_t{1} << 20;

template <class T>
class Growing
{
    static_assert(std::is_trivially_copyable_v<T>);

public:
    Growing() = default;
    Growing(const Growing&) = delete;
    Growing& operator=(const Growing&) = delete;
    ~Growing() { std::free(data_); }

    std::size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    T* data() { return data_; }
    T* begin() { return data_; }
    T* end() { return data_ + size_; }
    T& operator[](std::size_t index) { return data_[index]; }
    T& back() { return data_[size_ - 1]; }

    bool push(const T& record)
    {
        if (size_ == capacity_ && !reserve(size_ + 1)) return false;
        data_[size_++] = record;
        return true;
    }
    void pop() { --size_; }

    // New records are not set.
    bool resize(std::size_t size)
    {
        if (size > capacity_ && !reserve(size)) return false;
        size_ = size;
        return true;
    }

    void clear()
    {
        size_ = 0;
        if (capacity_ * sizeof(T) > keptOctets) {
            std::free(data_);
            data_ = nullptr;
            capacity_ = 0;
        }
    }

private:
    [[gnu::noinline]] bool reserve(std::size_t size)
    {
        const std::size_t capacity = std::max({size, 2 * capacity_, 64 / sizeof(T) + 1});
        if (capacity > PTRDIFF_MAX / sizeof(T)) return false;
        void* const data = std::realloc(data_, capacity * sizeof(T));
        if (!data) return false;
        data_ = static_cast<T*>(data);
        capacity_ = capacity;
        return true;
    }

    T* data_ = nullptr;
    std::size_t size_ = 0;
    std::size_t capacity_ = 0;
};

} // namespace vyr::dmem
