/*
 * Finds the names that a control table holds for numbers, bits and object identifiers. valueName()
 * goes by the family of the type to one of three lookups, which start at the words that type.index
 * selects in table.values and end in nameAt(). identifierName() instead walks the table's list of
 * named identifiers and compares arcs. Nothing is allocated: the results point at names that the
 * table refers to, and a null pointer tells the caller to print the value without a name.
 */
#include "values/print/value_names.hpp"

#include <algorithm>
#include <span>

#include "core/model/facts.hpp"
#include "values/compare/leaves.hpp"
#include "values/print/octet_text.hpp"

namespace vyr {
namespace {

// An empty name counts as none, so callers need to test for a null pointer only.
const char* nameAt(const std::uintptr_t* names, std::size_t position)
{
    const auto* const name = reinterpret_cast<const char*>(names[position]);
    return name && *name ? name : nullptr;
}

// Values and names run in parallel, so the position of the number is also that of its name. An
// enumeration may have values but no names.
const char* nameIn(const Enumerators& enumerators, std::int64_t number)
{
    const auto found = std::ranges::find(enumerators.values, number);
    if (!enumerators.names || found == enumerators.values.end()) return nullptr;
    return nameAt(enumerators.names, static_cast<std::size_t>(found - enumerators.values.begin()));
}

const char* enumeratorName(const VyrControlTable& table, const VyrTypeEntry& type, std::int64_t number)
{
    const EnumTable enumerators = enumTable(table, type);
    if (table.flags & VYR_TABLE_ENUM_INDEXES) {
        // The position among the root enumerators and, behind them, the additions.
        const std::size_t inRoot = enumerators.root.values.size();
        // As an unsigned number a negative one becomes huge and fails both range checks. With
        // three root enumerators, 4 is position 4 - 3 = 1 among the additions, the second of them.
        const auto position = static_cast<std::uint64_t>(number);
        if (position < inRoot) return nameAt(enumerators.root.names, static_cast<std::size_t>(position));
        const bool exists = position - inRoot < enumerators.extension.values.size();
        return exists ? nameAt(enumerators.extension.names, static_cast<std::size_t>(position - inRoot)) : nullptr;
    }
    const char* const name = nameIn(enumerators.root, number);
    return name ? name : nameIn(enumerators.extension, number);
}

// A type's table of named numbers or bits: their count, the address of the numbers, the names.
const char* numberName(const VyrControlTable& table, const VyrTypeEntry& type, std::int64_t number, std::uint32_t count)
{
    const std::uintptr_t* const slot = table.values + type.index;
    const auto* const numbers = reinterpret_cast<const std::uint8_t*>(slot[1]);
    const int width = type.lenWidth < 2 ? 1 : type.lenWidth;
    const bool isUnsigned = type.kind == VYR_KIND_INTEGER_UNSIGNED;
    for (std::uint32_t i = 0; numbers && i < count; ++i) {
        const std::uint8_t* const at = numbers + std::size_t{i} * static_cast<std::size_t>(width);
        // Both sides are compared as 64-bit patterns. An unsigned number above the signed range
        // thus matches the negative number that the caller passes for it.
        const std::int64_t named = isUnsigned ? static_cast<std::int64_t>(loadUnsigned(at, width)) : loadSigned(at, width);
        if (named == number) return nameAt(slot + 2, i);
    }
    return nullptr;
}

// Where bits are named one after the other but for some gaps, a mask of the gaps can stand in place of the numbers. Its octets
// are counted in the upper half of the first word.
const char* bitName(const VyrControlTable& table, const VyrTypeEntry& type, std::int64_t bit)
{
    const std::uintptr_t* const slot = table.values + type.index;
    // The low 16 bits of the word count the names and the next 16 the octets of the mask: 0x20005
    // means five names and a mask of two octets.
    const auto count = static_cast<std::uint16_t>(slot[0]);
    const auto maskSize = static_cast<std::uint16_t>(slot[0] >> 16);
    if (maskSize == 0) return numberName(table, type, bit, count);

    const auto* const mask = reinterpret_cast<const std::uint8_t*>(slot[1]);
    if (bit / 8 >= maskSize || bitAt(mask, static_cast<std::uint64_t>(bit))) return nullptr;
    std::uint64_t position = 0;
    // The names are stored without the gaps, so a bit's name is found by counting the named bits
    // before it. If only bit 1 is a gap, bit 3 has bits 0 and 2 before it and takes the name at
    // position 2.
    for (std::int64_t before = 0; before < bit; ++before) position += !bitAt(mask, static_cast<std::uint64_t>(before));
    return position < count ? nameAt(slot + 2, position) : nullptr;
}

} // namespace

const char* valueName(const VyrControlTable& table, const VyrTypeEntry& type, std::int64_t number)
{
    // Index 0 stands for a type without such a table, and must not be used to reach into
    // table.values.
    if (type.index == 0 || !(table.flags & VYR_TABLE_ENUM_NAMES)) return nullptr;
    switch (kindInfo(type).family) {
        case Family::enumerated: return enumeratorName(table, type, number);
        case Family::integer: return numberName(table, type, number, static_cast<std::uint32_t>(table.values[type.index]));
        case Family::bitString: return bitName(table, type, number);
        default: return nullptr;
    }
}

const char* identifierName(const Value& identifier)
{
    const VyrControlTable& table = identifier.table();
    const auto isRelative = [](const VyrTypeEntry& type) { return type.kind == VYR_KIND_RELATIVE_OID_ENCODED; };
    const auto hasArcs = [](const VyrTypeEntry& type) {
        return kindInfo(type).family == Family::objectIdentifier || kindInfo(type).family == Family::encodedOid;
    };
    for (const VyrNamedOidEntry& named : std::span{table.namedOids, table.namedOidCount}) {
        const VyrTypeEntry& type = table.types[named.type];
        // Relative and absolute identifiers are never matched with each other, since equal arcs
        // mean different things in them. Entries of other types are skipped before their arcs are
        // compared.
        if (!named.value || !hasArcs(type) || isRelative(type) != isRelative(identifier.type)) continue;
        const Value value = valueIn(identifier.world, type, named.value);
        if (value && sameArcs(value, identifier)) return named.name;
    }
    return nullptr;
}

} // namespace vyr
