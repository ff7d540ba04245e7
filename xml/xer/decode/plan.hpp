// The XER decoder's part of the plan.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "core/table/plan.hpp"
#include "vyr/xer_decoder.h"
#include "xml/xer/decode/tag_name.hpp"

namespace vyr::xer::decode {

using Decoder = VyrXerDecoder;
using Type = VyrXerDecType;

inline constexpr std::uint64_t noBound = UINT64_MAX;

struct Component : ComponentPlan
{
    const Type* xer;
    TagName tag;            // its identifier; none for the holder of unknown extensions
    std::uint32_t groupEnd; // index after its extension addition group, which also tells groups apart; 0: it is in none
    bool isMandatory;       // in the root, in its group, or as soon as a later addition is there
};

struct Enumerator
{
    std::string_view identifier;
    std::int32_t number;
};

} // namespace vyr::xer::decode

struct VyrXerDecType : vyr::TypePlan
{
    std::span<const vyr::xer::decode::Component> parts() const { return {firstPart, componentCount}; }

    void (*read)(VyrXerDecoder*, const VyrXerDecType*, void* place);
    vyr::xer::decode::TagName tag;  // of its element where no identifier names it
    std::string_view toleratedName; // accepted in its place, see isToleratedXmlTypeName

    // SET, SEQUENCE, CHOICE
    const vyr::xer::decode::Component* firstPart;
    const vyr::xer::decode::Component* holder; // of unknown extensions
    std::uint32_t firstAddition;               // index; componentCount when there is none

    // SET OF, SEQUENCE OF
    const VyrXerDecType* item;
    const VyrFieldEntry* itemField; // that holds the identifier of the items
    vyr::xer::decode::TagName itemTag;
    bool hasBareItems; // they are elements by themselves, with none around them

    // ENUMERATED
    std::span<const vyr::xer::decode::Enumerator> enumerators;
    const std::int32_t* unknownEnumerator; // the number that stands for all other identifiers
    bool holdsPosition;

    // Strings, lists and arcs: the greatest length under NOCONSTRAIN, and without it.
    std::uint64_t bound;
    std::uint64_t checkedBound;
    std::uint64_t fewestBits; // a shorter string of named bits is filled up with zeros
    bool hasNamedBits;
    bool holdsUtf8;
    bool hasSyntax; // a character string that holds a time or an identifier

    bool hasAttributes; // in its name string. Their entries may change, so each call looks them up
};

namespace vyr::xer::decode {

// By type index.
const Type* typesOf(VyrGlobal& world);

} // namespace vyr::xer::decode
