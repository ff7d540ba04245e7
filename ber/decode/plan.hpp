// The BER decoder's part of the plan: for each type its tags, its bounds and the routine that reads its form in memory; for
// each component what tells it from its neighbours.
#pragma once

#include <cstdint>
#include <span>

#include "ber/decode/input.hpp"
#include "core/table/plan.hpp"

namespace vyr::ber::decode {

class Decoder;
struct Component;
struct Type;

// Reads all contents after a header. place: where the value or the pointer to it lies, see coder/decode/value_builder.hpp.
using Reader = void(Decoder& decoder, const Type& type, Header header, std::uint8_t* place);

struct Type : TypePlan
{
    // Tags with a number below 32 index a table of this size.
    static constexpr std::size_t lowTags = 4 * 32;

    // SET, CHOICE: the number of the component with this tag. 0: only the control table's lookup list can tell.
    unsigned numberOf(std::uint16_t tag) const { return tag & 0x3FE0 ? 0 : numbers[tag >> 9 | (tag & 0x1F)]; }

    Reader* read;         // takes the header of the outermost tag
    Reader* readContents; // takes that of the innermost

    Identifier identifier;               // of the outermost tag
    std::span<const std::uint16_t> tags; // outermost first
    const Type* berElement;
    const Component* berComponents; // one more follows the last, and matches no tag
    const Component* holder;        // keeps the additions or the alternative that the decoder doesn't know
    const std::uint8_t* numbers;    // by low tag

    std::uint64_t unlimitedUpTo;  // strings and lists: a length up to this breaks no bound, whatever the flags and the place
    std::uint64_t plainLengths;   // strings: a length below this also needs no check when it is placed
    std::uint32_t mostArcs;       // OBJECT IDENTIFIER: as its bound allows
    std::uint32_t mandatoryCount; // SET: components that are neither OPTIONAL nor DEFAULT
    std::uint16_t outermostTag;   // 0: none
    bool hasAnyTag;               // ANY or an open type, without a tag
    bool hasCheckedCharacters;
    bool hasNamedBits;
    bool setsDefaults; // one of its components does
    bool mayBeObject;  // the data may become an object of the memory manager
};

struct Component : ComponentPlan
{
    static constexpr std::uint32_t noTag = 0x10000; // equals no header's

    const Type* ber;
    const VyrTypeEntry* entry;  // of that type
    Identifier identifier;      // that of its type, unless it is removed, referenced or the holder
    std::uint32_t tag = noTag;  // the outermost, unless the component is removed or the holder of unknown additions
    bool isUntaggedChoice;      // its element has the tag of an alternative
    bool hasAnyTag;             // an untagged ANY or open type
    bool isRemovedOrReferenced; // the latter by a component relation
    bool mayBeLeftOut;
    bool setsDefault;  // when it is left out; not for a DEFAULT value that is all zeros
    bool mayEndBefore; // SEQUENCE: the encoding is complete without this component and those after it
};

// ANY, open types and CHOICE: all their tags are explicit, and stand around a complete encoding.
constexpr bool hasNoTagOfItsKind(const TypePlan& type)
{
    return type.family == Family::choice || type.family == Family::any || type.family == Family::openType;
}

// A type whose values the application wants left encoded.
constexpr bool isDeferred(const TypePlan& type)
{
    return type.family == Family::openType && type.entry->kind != VYR_KIND_OPEN_TYPE;
}

// By type index.
const Type* typesOf(VyrGlobal& world);

} // namespace vyr::ber::decode
