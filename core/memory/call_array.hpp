// Working memory of a known size that is too large for the stack of a recursive walk. It is zeroed, and ends with its scope or,
// after a trapped fault, with the memory manager's call.
//
//     const CallArray<Element> sorted{world, count};
//     std::sort(sorted.data(), sorted.data() + count);
#pragma once

#include <cstdint>
#include <type_traits>

#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"

namespace vyr {

template <class T>
class CallArray
{
    static_assert(std::is_trivially_copyable_v<T>);

public:
    CallArray(VyrGlobal& world, std::uint64_t count) : world_{world}
    {
        if (count <= PTRDIFF_MAX / sizeof(T)) handle_ = memory::allocHandle(world, static_cast<std::size_t>(count) * sizeof(T));
        if (!handle_) raise(world, Row::outOfMemory, count * sizeof(T));
        data_ = static_cast<T*>(memory::lockHandle(world, handle_));
    }
    ~CallArray()
    {
        quietly(world_, [&] { memory::freeHandle(world_, handle_); });
    }
    CallArray(const CallArray&) = delete;
    CallArray& operator=(const CallArray&) = delete;

    T* data() const { return data_; }
    VyrGlobal& world() const { return world_; }

private:
    VyrGlobal& world_;
    void* handle_ = nullptr;
    T* data_;
};

} // namespace vyr
