// A value in memory, together with what the control table says of it. All walkers read values through these.
//
//     const Value record = valueAt(world, type, address);
//     const std::int64_t age = record.signedAt(field.offset, 2);
//     const Value name = valueIn(world, nameType, record.at + field.offset);   // follows the pointer when there is one
//
// A value may lie in storage of the memory manager. beginValueWalk and follow make its parts readable, and they stay so until
// the walk ends, so walkers need not return from a part.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/memory.hpp"
#include "core/model/access.hpp"
#include "core/model/kind.hpp"
#include "vyr/world.h"

namespace vyr {

struct Value
{
    VyrGlobal& world;
    const VyrTypeEntry& type;
    const std::uint8_t* at; // nullptr: there is no value, where a pointer says so

    explicit operator bool() const { return at != nullptr; }
    const KindInfo& kind() const { return kindInfo(type); }
    const VyrControlTable& table() const { return *world.walkTable; }

    template <class T>
    T load(std::size_t offset = 0) const
    {
        return vyr::load<T>(at + offset);
    }
    std::uint64_t unsignedAt(std::size_t offset, int width) const { return loadUnsigned(at + offset, width); }
    std::int64_t signedAt(std::size_t offset, int width) const { return loadSigned(at + offset, width); }

    // The length, count, selector or number at the start.
    std::uint64_t length() const { return unsignedAt(0, type.lenWidth); }

    // What the pointer at offset points to, size octets of it; nullptr for NULL.
    const std::uint8_t* follow(std::size_t offset, std::size_t size) const
    {
        return static_cast<const std::uint8_t*>(
            memory::readHandlePart(world, at, loadPointer(at + offset), static_cast<std::uint32_t>(size)));
    }
};

// The value of a type at an address.
inline Value valueAt(VyrGlobal& world, const VyrTypeEntry& type, const void* address)
{
    return {world, type, static_cast<const std::uint8_t*>(address)};
}

// The value of a component, element or alternative, given the place that holds it or the pointer to it.
inline Value valueIn(VyrGlobal& world, const VyrTypeEntry& type, const void* place)
{
    const Value here = valueAt(world, type, place);
    return type.flags & VYR_TYPE_POINTER ? valueAt(world, type, here.follow(0, type.size)) : here;
}

// Octets of a type's place in what holds it.
inline std::size_t placeSize(const VyrTypeEntry& type) { return type.flags & VYR_TYPE_POINTER ? sizeof(void*) : type.size; }

// Octets of the links at the start of a list node or string segment. For lists with a header the application tells.
std::size_t linkOctets(const VyrGlobal& world, const VyrTypeEntry& type);

// Whether a pointer of this value's may stand for a marked object instead of octets.
bool mayHoldObject(const VyrGlobal& world, const VyrTypeEntry& type);

} // namespace vyr
