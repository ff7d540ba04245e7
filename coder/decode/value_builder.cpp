#include "coder/decode/value_builder.hpp"

namespace vyr {

void* ValueBuilder::allocateInCall(std::size_t size) { return memory::allocHandle(world, size); }

void ValueBuilder::endMappedAccess(void* handle) noexcept
{
    if (handle) quietly(world, [&] { memory::endAccess(world, handle); });
}

} // namespace vyr
