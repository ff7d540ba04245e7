// Where the values of a kind point to memory blocks that they own. The copier and the freeing walk switch over this.
//
//     if (hasNoBlocks(elementType)) return;   // plain octets, however many elements
#pragma once

#include <array>
#include <cstdint>

#include "core/table/kind.hpp"

namespace vyr {

enum class Blocks : std::uint8_t
{
    unknown, // not a kind of value
    none,
    data,       // behind a pointer next to the length
    encodedOid, // like data when formOf(type) is Form::pointer
    realText,
    components,
    alternative,
    elements,  // in place
    array,     // of elements, behind a pointer
    list,      // of nodes with elements
    segments,  // nodes with data in place
    dataNodes, // nodes with a pointer to data
    openType,
    containing
};

namespace detail {

constexpr Blocks findBlocks(std::uint32_t kind)
{
    const KindInfo& info = kindInfo(kind);
    switch (info.family) {
        case Family::none: return Blocks::unknown;
        case Family::classField: return kind == VYR_KIND_OBJECT_FIELD ? Blocks::components : Blocks::none;
        case Family::structure: return Blocks::components;
        case Family::choice: return Blocks::alternative;
        case Family::openType: return Blocks::openType;
        case Family::containing: return Blocks::containing;
        case Family::encodedOid: return Blocks::encodedOid;
        case Family::real: return kind == VYR_KIND_REAL_MIXED ? Blocks::realText : Blocks::none;
        case Family::setOf:
        case Family::sequenceOf:
            if (info.links != Links::none) return Blocks::list;
            return info.form == Form::pointer ? Blocks::array : Blocks::elements;
        default:
            if (info.links != Links::none) return info.form == Form::pointer ? Blocks::dataNodes : Blocks::segments;
            return info.form == Form::pointer ? Blocks::data : Blocks::none;
    }
}

inline constexpr auto blocksByKind = [] {
    std::array<Blocks, VYR_KIND_COUNT> blocks{};
    for (std::uint32_t kind = 0; kind < blocks.size(); ++kind) blocks[kind] = findBlocks(kind);
    return blocks;
}();

} // namespace detail

inline Blocks blocksOf(const VyrTypeEntry& type)
{
    return type.kind < VYR_KIND_COUNT ? detail::blocksByKind[type.kind] : Blocks::unknown;
}

inline bool hasNoBlocks(const VyrTypeEntry& type) { return !(type.flags & VYR_TYPE_POINTER) && blocksOf(type) == Blocks::none; }

} // namespace vyr
