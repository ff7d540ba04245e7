// Locked: a memory manager's block, readable and writable while the object lives.
//
//     const Locked node{world, handle};
//     store<void*>(node.at(), nullptr);
//
// Walked: a whole value with all its components, readable while the object lives.
//
//     const Walked walked{world, value, size};
#pragma once

#include <cstdint>

#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"

namespace vyr {

class Locked
{
public:
    Locked(VyrGlobal& world, const void* handle)
        : world_{world},
          handle_{const_cast<void*>(handle)},
          at_{handle ? static_cast<std::uint8_t*>(memory::lockHandle(world, handle_)) : nullptr}
    {
    }
    Locked(const Locked&) = delete;
    Locked& operator=(const Locked&) = delete;
    ~Locked()
    {
        if (handle_ && !memory::plainHandles(world_)) quietly(world_, [&] { memory::endAccess(world_, handle_); });
    }

    std::uint8_t* at() const { return at_; } // nullptr for a NULL handle
    void* handle() const { return handle_; }

private:
    VyrGlobal& world_;
    void* handle_;
    std::uint8_t* at_;
};

class Walked
{
public:
    Walked(VyrGlobal& world, const void* value, std::uint32_t size)
        : world_{world}, value_{value}, at_{static_cast<const std::uint8_t*>(memory::beginValueWalk(world, value, size))}
    {
    }
    Walked(const Walked&) = delete;
    Walked& operator=(const Walked&) = delete;
    ~Walked()
    {
        if (!memory::plainHandles(world_)) quietly(world_, [&] { memory::endValueWalk(world_, value_); });
    }

    const std::uint8_t* at() const { return at_; }

private:
    VyrGlobal& world_;
    const void* value_;
    const std::uint8_t* at_;
};

} // namespace vyr
