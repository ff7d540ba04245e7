// What else the control table says of a type, ready to use.
#pragma once

#include <cstdint>
#include <span>

#include "core/model/value.hpp"

namespace vyr {

// ---- DEFAULT values ----

struct DefaultValue
{
    bool exists = false;
    const void* place = nullptr; // like the place of the component; nullptr: a value of zero octets
};
DefaultValue defaultValue(const VyrControlTable& table, const VyrFieldEntry& field);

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

struct OpenTypeParts
{
    std::int64_t pdu; // the type's own when the value names none
    std::uint32_t length;
    const std::uint8_t* encoding; // as the value holds them: follow or map before reading
    const std::uint8_t* decoded;
};
OpenTypeParts openTypeParts(const Value& openType);

// ---- CONTAINING ----

struct ContainedParts
{
    const VyrFieldEntry* encoded;
    const VyrFieldEntry* decoded; // nullptr: the value has no decoded form
    std::int32_t rules;           // of the contents; -1: those of the call
    int pdu;
};
ContainedParts containedParts(const VyrControlTable& table, const VyrTypeEntry& type);

// ---- Room ----

// Octets of the value that are in use, from its address on: the whole size, or less for strings, lists and arcs held in place.
std::uint64_t usedOctets(const Value& value);

// Octets that the type has room for behind dataOffset, or from the address on where there is no length. Every write into memory
// whose size the type fixes is bounded by this, whatever flags say.
std::uint64_t capacityOctets(const VyrTypeEntry& type);

} // namespace vyr
