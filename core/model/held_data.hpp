// What a data pointer in a value stands for: octets, or an object that the application marked in their place (vyrMarkObj).
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/model/value.hpp"

namespace vyr {

struct HeldData
{
    const std::uint8_t* data; // nullptr for NULL, and for an object whose octets are not in memory
    VyrObjectKind object;
};

// Ends the call of a coder that needs the octets in memory: there are none, or they lie in an object such as a file, which only
// some rules can read.
[[noreturn, gnu::cold]] void raiseNoOctets(VyrGlobal& world, VyrObjectKind object);

// What getObj gives for a VYR_OBJECT_CHAIN.
struct ObjectChain
{
    const ObjectChain* next;
    std::uintptr_t unused[2];
    const std::uint8_t* data;
    std::uint32_t length;
};

// What a pointer stands for, found without dereferencing it.
struct MarkedObject
{
    VyrObjectKind kind;
    void* what; // the name of a file, the number of a socket, an ObjectChain, the address of octets; nullptr for NONE
};
MarkedObject markedObject(VyrGlobal& world, const void* pointer);

// Whether the world's rules read objects such as files in values of this type. All can use those in memory.
bool rulesServeObjects(const VyrGlobal& world, const VyrTypeEntry& type);

// Whether a decoder may make marked objects for values of this type now.
bool mayHoldObjects(const VyrGlobal& world, const VyrTypeEntry& type);

namespace detail {
HeldData heldObject(const Value& owner, const std::uint8_t* pointer, std::size_t octets);
}

// pointer: a data pointer as the owner holds it. octets: the size of its data.
inline HeldData heldData(const Value& owner, const std::uint8_t* pointer, std::size_t octets)
{
    if (owner.type.flags & VYR_TYPE_OBJECT_HANDLE) return detail::heldObject(owner, pointer, octets);
    return {owner.mapped(pointer, octets), VYR_OBJECT_NONE};
}

} // namespace vyr
