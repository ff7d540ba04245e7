// OER's part of the plan, for both directions.
#pragma once

#include <cstdint>
#include <span>

#include "core/table/plan.hpp"
#include "vyr/oer.h"

namespace vyr::oer {

using Encoder = VyrOerEncoder;
using Decoder = VyrOerDecoder;
using Type = VyrOerType;

using WriteRoutine = void(Encoder*, const Type*, const void* value);
using ReadRoutine = void(Decoder*, const Type*, void* place);

inline constexpr std::uint64_t noBound = UINT64_MAX;

struct Component : ComponentPlan
{
    const Type* oer;
    const VyrTypeEntry* entry; // of that type
    std::uint16_t tag;         // of an alternative, class << 14 | number
    bool hasTag;               // else the alternative is a CHOICE, and the tag is that of its own alternative
    bool hasPreambleBit;       // in the root or in its group
    bool isAlwaysRead;         // always there, and no relation refers to it
};

// The root of a SEQUENCE, or an extension addition group, which is encoded like one (X.696 16.5).
struct Members
{
    std::span<const Component> components;
    std::span<const Component* const> inPreamble;
    std::uint32_t preambleBits; // without an extension bit
};

struct Addition : Members
{
    bool isGroup;
};

// How the components of a SEQUENCE or SET go into an encoding.
struct Layout
{
    Members root;
    std::span<const Addition> additions;
    const Component* holder; // of unknown additions
};

} // namespace vyr::oer

struct VyrOerType : vyr::TypePlan
{
    vyr::oer::WriteRoutine* write;      // takes the place of a value
    vyr::oer::WriteRoutine* writeValue; // the linked routine, which takes the value itself
    vyr::oer::ReadRoutine* read;

    const VyrOerType* oerElement;
    const vyr::oer::Component* alternatives;
    const vyr::oer::Layout* layout;

    // INTEGER: the numbers from lowest to lowest + span can be sent. Named bits: no fewer than lowest are.
    std::uint64_t lowest;
    std::uint64_t span;

    // INTEGER: a number from fieldLowest to fieldLowest + fieldSpan can be stored as it was read.
    std::uint64_t fieldLowest;
    std::uint64_t fieldSpan;

    // Strings: a length from shortest on and below shortest + shortLengths breaks no bound, and takes no more than one octet.
    std::uint32_t shortest;
    std::uint32_t shortLengths;

    std::uint64_t enforcedBound; // of a length or count, unless the call checks no constraints; of arcs, always
    std::uint32_t fixedSize;     // octets of an INTEGER, units of a string
    bool isFixed;                // has that size, and no length
    bool isSentSigned;           // INTEGER: in two's complement
    bool hasSignFromRange;       // and so the sign of the kind doesn't count (X.696 10.2)
    bool hasNamedBits;
    bool holdsPosition; // ENUMERATED
};

namespace vyr::oer {

// By type index.
const Type* typesOf(VyrGlobal& world);

// Where the linked routine is one of the library's, puts a fast path for the type's form in front of it. In
// decode/routines.cpp.
void chooseFastReader(Type& type);

} // namespace vyr::oer
