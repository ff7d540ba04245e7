// The memory layout that each type kind implies: one row per kind, so that code asks for a property and not for a list of
// numbers.
//
//     if (kindInfo(type).isList()) ...
#pragma once

#include <array>
#include <cstdint>

#include "vyr/control_table.h"

namespace vyr {

enum class Family : std::uint8_t
{
    none, // a number not in use
    integer,
    hugeInteger,
    enumerated,
    boolean,
    null,
    real,
    bitString,
    octetString,
    characterString,
    any,
    openType,
    structure, // SET, SEQUENCE, EMBEDDED PDV, CHARACTER STRING
    choice,
    setOf,
    sequenceOf,
    objectIdentifier, // as arcs
    encodedOid,
    timeStruct,
    timeText,
    containing,
    classField // only in information object classes
};

// Where a value's data lie, or an element's, or those of one segment of a string.
enum class Form : std::uint8_t
{
    fixed,   // at the value's own address; the type fixes the size
    varying, // in place, after a length or count
    pointer, // behind a pointer next to the length or count
    text     // in place, up to a NUL
};

enum class Links : std::uint8_t
{
    none,
    single, // the value is a pointer to the first of {next, ...}
    both,   // ... of {next, previous, ...}
    header  // the value is {first, last, count}; its nodes are as for both
};

// What a length counts.
enum class Unit : std::uint8_t
{
    octet,
    bit,
    character2,
    character4
};

// The size in octets of a number of units.
constexpr std::uint64_t octetsOf(Unit unit, std::uint64_t units)
{
    switch (unit) {
        case Unit::bit: return units / 8 + (units % 8 != 0);
        case Unit::character2: return units * 2;
        case Unit::character4: return units * 4;
        default: return units;
    }
}

struct KindInfo
{
    const char* name = "not in use";
    Family family = Family::none;
    Form form = Form::fixed;
    Links links = Links::none;
    Unit unit = Unit::octet;
    bool isSigned = false;

    constexpr bool isString() const
    {
        return family == Family::bitString || family == Family::octetString || family == Family::characterString ||
               family == Family::any || family == Family::hugeInteger || family == Family::encodedOid ||
               family == Family::timeText;
    }
    constexpr bool isList() const { return family == Family::setOf || family == Family::sequenceOf; }
    constexpr bool isSegmented() const { return isString() && links != Links::none; }

    // Whether a value holds others, each with a type of its own. Contained and open types don't count: they hold an encoding.
    constexpr bool hasParts() const { return family == Family::structure || family == Family::choice || isList(); }

    // The value is itself a pointer to the first node or segment.
    constexpr bool isLinked() const { return links == Links::single || links == Links::both; }
};

namespace detail {

constexpr std::array<KindInfo, VYR_KIND_COUNT> kindTable()
{
    std::array<KindInfo, VYR_KIND_COUNT> table{};
    using enum Family;
    using enum Form;
    using L = Links;
    using U = Unit;
    const auto set = [&](int kind, const char* name, Family family, Form form = fixed, Links links = L::none,
                         Unit unit = U::octet) { table[kind] = {name, family, form, links, unit, false}; };

    set(VYR_KIND_INTEGER, "INTEGER", integer);
    set(VYR_KIND_INTEGER_UNSIGNED, "INTEGER", integer);
    set(VYR_KIND_HUGE_INTEGER, "INTEGER", hugeInteger, pointer);
    set(VYR_KIND_ENUMERATED, "ENUMERATED", enumerated);
    set(VYR_KIND_ENUMERATED_UNSIGNED, "ENUMERATED", enumerated);
    set(VYR_KIND_BOOLEAN, "BOOLEAN", boolean);
    set(VYR_KIND_NULL, "NULL", null);
    set(VYR_KIND_REAL, "REAL", real);
    set(VYR_KIND_REAL_DECIMAL, "REAL", real, text);
    set(VYR_KIND_REAL_MIXED, "REAL", real);

    set(VYR_KIND_BIT_STRING_INT, "BIT STRING", bitString, fixed, L::none, U::bit);
    set(VYR_KIND_BIT_STRING_PAD, "BIT STRING", bitString, fixed, L::none, U::bit);
    set(VYR_KIND_BIT_STRING_UNBND, "BIT STRING", bitString, pointer, L::none, U::bit);
    set(VYR_KIND_BIT_STRING_VARYING, "BIT STRING", bitString, varying, L::none, U::bit);
    set(VYR_KIND_BIT_STRING_LINK_UNBND, "BIT STRING", bitString, pointer, L::single, U::bit);
    set(VYR_KIND_BIT_STRING_LINK_VARYING, "BIT STRING", bitString, varying, L::single, U::bit);
    set(VYR_KIND_BIT_STRING_DLINK_UNBND, "BIT STRING", bitString, pointer, L::both, U::bit);
    set(VYR_KIND_BIT_STRING_DLINK_VARYING, "BIT STRING", bitString, varying, L::both, U::bit);

    set(VYR_KIND_OCTET_STRING_UNBND, "OCTET STRING", octetString, pointer);
    set(VYR_KIND_OCTET_STRING_VARYING, "OCTET STRING", octetString, varying);
    set(VYR_KIND_OCTET_STRING_LINK_UNBND, "OCTET STRING", octetString, pointer, L::single);
    set(VYR_KIND_OCTET_STRING_LINK_VARYING, "OCTET STRING", octetString, varying, L::single);
    set(VYR_KIND_OCTET_STRING_DLINK_UNBND, "OCTET STRING", octetString, pointer, L::both);
    set(VYR_KIND_OCTET_STRING_DLINK_VARYING, "OCTET STRING", octetString, varying, L::both);

    set(VYR_KIND_CHAR_STRING_PAD, "Character String", characterString, fixed);
    set(VYR_KIND_CHAR_STRING_VARYING, "Character String", characterString, varying);
    set(VYR_KIND_CHAR_STRING_NLLTRM, "Character String", characterString, text);
    set(VYR_KIND_CHAR_STRING_UNBND, "Character String", characterString, pointer);
    set(VYR_KIND_CHAR_STRING_LINK_VARYING, "Character String", characterString, varying, L::single);
    set(VYR_KIND_CHAR_STRING_LINK_NLLTRM, "Character String", characterString, text, L::single);
    set(VYR_KIND_CHAR_STRING_LINK_UNBND, "Character String", characterString, pointer, L::single);
    set(VYR_KIND_CHAR_STRING_DLINK_VARYING, "Character String", characterString, varying, L::both);
    set(VYR_KIND_CHAR_STRING_DLINK_NLLTRM, "Character String", characterString, text, L::both);
    set(VYR_KIND_CHAR_STRING_DLINK_UNBND, "Character String", characterString, pointer, L::both);
    set(VYR_KIND_BMP_STRING, "BMPString", characterString, pointer, L::none, U::character2);
    set(VYR_KIND_UNIVERSAL_STRING, "UniversalString", characterString, pointer, L::none, U::character4);

    set(VYR_KIND_ANY_VARYING, "ANY", any, varying);
    set(VYR_KIND_ANY_UNBND, "ANY", any, pointer);
    set(VYR_KIND_ANY_LINK, "ANY", any, pointer, L::single);
    set(VYR_KIND_ANY_DLINK, "ANY", any, pointer, L::both);
    set(VYR_KIND_OPEN_TYPE, "OpenType", openType);
    set(VYR_KIND_OPEN_TYPE_REF_A, "OpenType", openType);
    set(VYR_KIND_OPEN_TYPE_REF_B, "OpenType", openType);

    set(VYR_KIND_SET, "SET", structure);
    set(VYR_KIND_SEQUENCE, "SEQUENCE", structure);
    set(VYR_KIND_EMBEDDED_PDV, "EMBEDDED PDV", structure);
    set(VYR_KIND_CHARACTER_STRING, "CHARACTER STRING", structure);
    set(VYR_KIND_CHOICE, "CHOICE", choice);
    set(VYR_KIND_CONTAINING, "Contents Constraint", containing);

    set(VYR_KIND_SET_OF_ARRAY, "SET OF", setOf, varying);
    set(VYR_KIND_SET_OF_UNBND, "SET OF", setOf, pointer);
    set(VYR_KIND_SET_OF_LINK, "SET OF", setOf, fixed, L::single);
    set(VYR_KIND_SET_OF_DLINK, "SET OF", setOf, fixed, L::both);
    set(VYR_KIND_SET_OF_DLINK_HDR, "SET OF", setOf, fixed, L::header);
    set(VYR_KIND_SEQUENCE_OF_ARRAY, "SEQUENCE OF", sequenceOf, varying);
    set(VYR_KIND_SEQUENCE_OF_UNBND, "SEQUENCE OF", sequenceOf, pointer);
    set(VYR_KIND_SEQUENCE_OF_LINK, "SEQUENCE OF", sequenceOf, fixed, L::single);
    set(VYR_KIND_SEQUENCE_OF_DLINK, "SEQUENCE OF", sequenceOf, fixed, L::both);
    set(VYR_KIND_SEQUENCE_OF_DLINK_HDR, "SEQUENCE OF", sequenceOf, fixed, L::header);

    set(VYR_KIND_OBJID_ARRAY, "OBJECT IDENTIFIER", objectIdentifier, varying);
    set(VYR_KIND_OBJID_LINK, "OBJECT IDENTIFIER", objectIdentifier, fixed, L::single);
    set(VYR_KIND_OBJID_UNBND, "OBJECT IDENTIFIER", objectIdentifier, pointer);
    set(VYR_KIND_OBJID_ENCODED, "OBJECT IDENTIFIER", encodedOid, varying); // pointer when the type's bound is -1
    set(VYR_KIND_RELATIVE_OID_ENCODED, "RELATIVE-OID", encodedOid, varying);

    set(VYR_KIND_UTCTIME, "UTCTime", timeStruct);
    set(VYR_KIND_GENERALIZEDTIME, "GeneralizedTime", timeStruct);
    set(VYR_KIND_TIME, "TIME", timeText, text);

    set(VYR_KIND_OBJECT_FIELD, "not in use", classField);
    set(VYR_KIND_TYPE_FIELD, "not in use", classField);
    set(VYR_KIND_SKIPPED, "*SKIPPED*", Family::none);

    table[VYR_KIND_INTEGER].isSigned = true;
    table[VYR_KIND_ENUMERATED].isSigned = true;
    return table;
}

inline constexpr std::array<KindInfo, VYR_KIND_COUNT> kinds = kindTable();

} // namespace detail

// A number outside the table gives the row of an unused kind.
constexpr const KindInfo& kindInfo(std::uint32_t kind)
{
    return detail::kinds[kind < VYR_KIND_COUNT ? kind : std::uint32_t{VYR_KIND_SKIPPED}];
}

constexpr const KindInfo& kindInfo(const VyrTypeEntry& type) { return kindInfo(type.kind); }

// An open type that is bound to one PDU, by the DeferDecoding directive.
constexpr bool isDeferred(const VyrTypeEntry& type)
{
    return type.kind == VYR_KIND_OPEN_TYPE_REF_A || type.kind == VYR_KIND_OPEN_TYPE_REF_B;
}

// The form of this type's values: encoded identifiers without a bound lie behind a pointer.
constexpr Form formOf(const VyrTypeEntry& type)
{
    const KindInfo& info = kindInfo(type);
    return info.family == Family::encodedOid && type.bound == -1 ? Form::pointer : info.form;
}

} // namespace vyr
