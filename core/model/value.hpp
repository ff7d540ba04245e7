// A value in memory, together with what the control table says of it. All walkers read values through these.
//
//     const Value record = beginWalk(world, type, address);
//     const std::int64_t age = record.signedAt(field.offset, 2);
//     const Value name = valueIn(world, nameType, record.at + field.offset);   // follows the pointer when there is one
//
// The type entries are those of the running call's table, VyrGlobal.walkTable.
//
// A value may lie in storage of the memory manager. beginWalk and follow make its parts readable, and they stay so until the
// walk ends, so walkers need not release them. Code that writes or frees uses Locked (core/memory/locked.hpp) instead.
//
// Each walker keeps its own switch over the kinds. What lies below it is shared: pieces.hpp reads strings, elements.hpp lists,
// components.hpp SETs, SEQUENCEs and CHOICEs, arcs.hpp identifiers, each in any form; facts.hpp the parts of REALs and
// open types; list_builder.hpp makes linked values.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"
#include "core/table/types.hpp"
#include "vyr/world.h"

namespace vyr {

struct Value
{
    VyrGlobal& world;
    const VyrTypeEntry& type;
    const std::uint8_t* at; // nullptr: no value (its pointer is NULL)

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

    // The length, count, selector or number at the start, as the value states it: it may be more than fits.
    std::uint64_t length() const { return unsignedAt(0, type.lenWidth); }

    // What the pointer at offset points to, size octets of it; nullptr for NULL.
    const std::uint8_t* follow(std::size_t offset, std::size_t size) const { return mapped(loadPointer(at + offset), size); }

    // The same for a pointer that was read already.
    const std::uint8_t* mapped(const void* pointer, std::size_t size) const
    {
        const auto octets = static_cast<std::uint32_t>(size < UINT32_MAX ? size : UINT32_MAX);
        return static_cast<const std::uint8_t*>(memory::readHandlePart(world, at, pointer, octets));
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

// The value of a PDU as the application gives it, with which a walk begins. memory::endValueWalk(world, address) ends the walk.
inline Value beginWalk(VyrGlobal& world, const VyrTypeEntry& type, const void* address)
{
    return valueIn(world, type, memory::beginValueWalk(world, address, static_cast<std::uint32_t>(placeSize(type))));
}

// Only a 64-bit length field can state more units or elements than any memory holds. Converted to octets or bits they would
// wrap around to a few, and a walker might report success for another value. Raises Row::lengthTooLong.
inline std::uint64_t checkedUnits(VyrGlobal& world, std::uint64_t units)
{
    constexpr std::uint64_t most = sizeof(std::size_t) == 8 ? std::uint64_t{1} << 56 : UINT32_MAX;
    if (units > most) [[unlikely]]
        raise(world, Row::lengthTooLong, units);
    return units;
}

// The order in which components or elements are visited. Encoders that write from the end of an encoding go backward.
enum class Order : std::uint8_t
{
    forward,
    backward
};

} // namespace vyr
