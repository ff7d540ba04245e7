// What the control table says of a type, ready to use: tags, enumerators, layout in memory, capacity.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "core/table/kind.hpp"

namespace vyr {

// ---- Tags, outermost first ----

inline std::span<const std::uint16_t> tagsOf(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const std::uint16_t* const list = table.tags + type.tagIndex;
    return {list + 1, *list};
}

// ---- ENUMERATED ----

struct Enumerators
{
    std::span<const std::int32_t> values;
    const std::uintptr_t* names = nullptr; // name strings in the same order; nullptr: the table has none
};

struct EnumTable
{
    Enumerators root;
    Enumerators extension; // empty unless the type has them
};
EnumTable enumTable(const VyrControlTable& table, const VyrTypeEntry& type);

// ---- Open types: VyrOpenTypeValue or the layout that the type describes ----

struct OpenTypeLayout
{
    std::uint32_t pduWidth;
    std::uint32_t length; // offsets
    std::uint32_t encoding;
    std::uint32_t decoded;
};
OpenTypeLayout openTypeLayout(const VyrTypeEntry& type);

// ---- CONTAINING ----

struct ContainedParts
{
    const VyrFieldEntry* encoded; // an OCTET STRING or BIT STRING
    const VyrFieldEntry* decoded; // a pointer to a value like that of a PDU; nullptr: the type has no decoded form
    std::int32_t rules;           // of the contents; -1: those of the call
    int pdu;
};
ContainedParts containedParts(const VyrControlTable& table, const VyrTypeEntry& type);

// ---- Capacity ----

// The size of a member or element of this type: a pointer's, when the value is held through one.
inline std::size_t placeSize(const VyrTypeEntry& type) { return type.flags & VYR_TYPE_POINTER ? sizeof(void*) : type.size; }

// How many units (bits, octets, characters, elements, arcs) fit in place. Unlimited for a value that is allocated on its own.
inline std::uint64_t roomInPlace(const VyrTypeEntry& type)
{
    const bool ownBlock = type.flags & VYR_TYPE_POINTER || type.bound < 0;
    return ownBlock ? UINT64_MAX : static_cast<std::uint64_t>(type.bound);
}

// The type's capacity in octets, from dataOffset on, or from the value's address where there is no length. It bounds every
// write into memory whose size the type fixes, whatever flags say.
std::uint64_t capacityOctets(const VyrTypeEntry& type);

} // namespace vyr
