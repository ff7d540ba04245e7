// What else the control table says of a type, ready to use.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "core/model/value.hpp"

namespace vyr {

// ---- Tags, outermost first ----

inline std::span<const std::uint16_t> tagsOf(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const std::uint16_t* const list = table.tags + type.tagIndex;
    return {list + 1, *list};
}

// ---- DEFAULT values ----

struct DefaultValue
{
    bool exists = false;
    const void* place = nullptr; // like the place of the component; nullptr: a value of zero octets
};
DefaultValue defaultValue(const VyrControlTable& table, const VyrFieldEntry& field);

// The same as a value that can be read; none when there is no DEFAULT.
Value defaultOf(VyrGlobal& world, const VyrFieldEntry& field);

// The slot of the value table behind it; nullptr when there is none. Pointers and heads of lists stand in the slot itself, of
// other values the slot holds the address.
const std::uintptr_t* defaultSlot(const VyrControlTable& table, const VyrFieldEntry& field);
bool standsInSlot(const VyrTypeEntry& type);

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

// ---- REAL ----

struct RealValue
{
    std::int64_t selector; // 0: the number counts, 1: the text, nothing else is right
    double number = 0;
    int width = sizeof(double); // of the number in the value
    std::string_view text{};    // decimal; data() is nullptr for a NULL pointer
};
RealValue realValue(const Value& real);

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
    int pdu; // the type's own when the value names none; 0: none
    std::uint32_t length;
    const std::uint8_t* encoding; // as the value holds them: heldData or Value::mapped makes them readable
    const std::uint8_t* decoded;
};
OpenTypeParts openTypeParts(const Value& openType);

// ---- CONTAINING ----

struct ContainedParts
{
    const VyrFieldEntry* encoded; // an OCTET STRING or BIT STRING
    const VyrFieldEntry* decoded; // a pointer to a value like that of a PDU; nullptr: the type has no decoded form
    std::int32_t rules;           // of the contents; -1: those of the call
    int pdu;
};
ContainedParts containedParts(const VyrControlTable& table, const VyrTypeEntry& type);

// ---- Room ----

// Octets of the value that are in use, from its address on: the whole size, or less or more for strings, lists and arcs in
// place.
std::uint64_t usedOctets(const Value& value);

// Octets that the type has room for behind dataOffset, or from the address on where there is no length. Every write into memory
// whose size the type fixes is bounded by this, whatever flags say.
std::uint64_t capacityOctets(const VyrTypeEntry& type);

} // namespace vyr
