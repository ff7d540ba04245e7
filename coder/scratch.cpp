#include "coder/scratch.hpp"

#include <algorithm>

#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"

namespace vyr {

void Scratch::grow(std::size_t count)
{
    constexpr std::size_t first = 240, large = 256 * 1024;
    if (count > PTRDIFF_MAX - size_) raise(world_, Row::outOfMemory, std::uint64_t{size_} + count);
    const std::size_t more = capacity_ < large ? capacity_ : capacity_ / 2; // the old block and the new one exist at once
    const std::size_t capacity = std::max({size_ + count, std::min<std::size_t>(capacity_ + more, PTRDIFF_MAX), first});
    void* const handle = memory::allocHandle(world_, capacity);
    auto* const data = static_cast<std::uint8_t*>(memory::lockHandle(world_, handle));
    if (size_ != 0) std::memcpy(data, data_, size_);
    if (handle_) release();
    handle_ = handle;
    data_ = data;
    capacity_ = capacity;
}

void Scratch::release() noexcept
{
    quietly(world_, [&] {
        memory::endAccess(world_, handle_);
        memory::freeHandle(world_, handle_);
    });
}

} // namespace vyr
