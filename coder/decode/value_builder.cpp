#include "coder/decode/value_builder.hpp"

namespace vyr {

void* ValueBuilder::allocateInCall(std::size_t size)
{
    void* const handle = memory::allocHandle(world, size);
    if (callBlocks) store<void*>(callBlocks->extend(sizeof handle), handle);
    return handle;
}

void ValueBuilder::endMappedAccess(void* handle) noexcept
{
    if (handle) quietly(world, [&] { memory::endAccess(world, handle); });
}

} // namespace vyr
