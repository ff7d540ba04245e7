// PER's part of the plan, one for each variant: bounds, field widths, alphabets, preambles, and the routines for each type.
//
//     const Type& type = typesOf(world, isAligned)[plan.index];
//     bit = type.write(encoder, type, bit, place);
//
// A routine takes the position in the encoding and returns the one after its value, so the position stays in a register.
#pragma once

#include <cstdint>
#include <span>

#include "core/base/errors.hpp"
#include "core/table/plan.hpp"
#include "per/alphabets.hpp"
#include "per/format.hpp"

namespace vyr::per {

class Encoder;
class Decoder;
struct Type;

using Writer = Bit(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value);
using Reader = Bit(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value);

struct Component : ComponentPlan
{
    const Type* per;
    const Component* nextWithBit; // in the root or in its group
    std::uint32_t groupSize;      // of the first member of a group; 1 for an addition that stands alone
    bool hasBit;                  // in the preamble of the root or of its group: OPTIONAL, DEFAULT or removed
    bool isInGroup;
    bool isOrdinary; // neither removed nor DEFAULT: it is sent whenever it is present
};

// The bounds of an INTEGER. Signed numbers stand here as their two's complement.
struct Range
{
    bool contains(std::uint64_t number) const { return number - lower <= span; }

    std::uint64_t lower = 0;
    std::uint64_t span = UINT64_MAX;
    bool hasLower = false;
    bool hasUpper = false;
};

// How the units of a string are packed.
enum class Contents : std::uint8_t
{
    octets,
    utf8, // octets that are checked
    bits,
    characters, // by Type::alphabet
    wide,       // BMPString, UniversalString
    wideAsUtf8
};

struct Type : TypePlan
{
    // write and read take the place of a value. If that holds a pointer, they follow or allocate it; then they call ...Value.
    // That may be a fast path for fastForm, which passes every other case to ...SlowPath.
    Writer* write;
    Writer* writeValue;
    Writer* writeSlowPath;
    Reader* read;
    Reader* readValue;
    Reader* readSlowPath;

    FastForm fastForm;
    Range range;             // INTEGER
    std::uint32_t rangeBits; // huge INTEGER with both bounds: bits of upper - lower
    bool isRangeOfOctet;     // upper - lower is 255

    std::span<const std::int32_t> rootEnumerators; // ENUMERATED whose fastForm is an index into these, not the number

    // Strings, lists and arcs.
    SizeRule sizes;
    std::uint64_t maxSize; // the bound in the type's entry
    bool mayGrow;          // a value outside the extension root may exceed maxSize
    Contents contents;
    const Alphabet* alphabet;
    const Type* elementType;
    const VyrFieldEntry* elementField; // names the elements in messages

    // SET, SEQUENCE, CHOICE; the root of CONTAINING is its encoded and decoded form.
    std::span<const Component> root;
    std::span<const Component> additions; // those that this version knows
    const Component* holder;              // keeps unknown additions; nullptr: they are skipped
    const Component* firstWithBit;
    std::uint32_t preambleBits;  // with the extension bit
    std::uint32_t additionCount; // of a SET or SEQUENCE; a group counts once
    bool hasFixedSyntax;         // EMBEDDED PDV, CHARACTER STRING: the component before the root is not encoded
};

// By TypePlan::index.
const Type* typesOf(VyrGlobal& world, bool isAligned);

// In encode/routines.cpp and decode/routines.cpp.
void chooseWriters(Type& type);
void chooseReaders(Type& type);

// The sizes of a string under a world's compatibility flags.
SizeRule sizesOf(const VyrGlobal& world, const Type& type);

// Calls use with a value of the C++ type that holds numbers of this width.
template <class Use>
auto withNumberType(unsigned width, bool isSigned, Use&& use)
{
    switch (width) {
        case 1: return isSigned ? use(std::int8_t{}) : use(std::uint8_t{});
        case 2: return isSigned ? use(std::int16_t{}) : use(std::uint16_t{});
        case 4: return isSigned ? use(std::int32_t{}) : use(std::uint32_t{});
        default: return isSigned ? use(std::int64_t{}) : use(std::uint64_t{});
    }
}

// Segmented strings and types that are kept encoded have no PER encoding here.
inline bool isServed(const TypePlan& type)
{
    const KindInfo& kind = kindInfo(*type.entry);
    return !kind.isSegmented() && (kind.family != Family::openType || type.entry->kind == VYR_KIND_OPEN_TYPE);
}

inline Row rowOfUnsupported(const TypePlan& type)
{
    return type.entry->kind < VYR_KIND_COUNT ? Row::notImplementedYet : Row::corruptTable;
}

// Bits of one unit of a string, unless it has wide characters or a compatibility flag sets its alphabet aside.
[[gnu::always_inline]] inline unsigned unitBitsOf(const Type& type, Contents contents)
{
    return contents == Contents::bits ? 1 : contents == Contents::characters ? type.alphabet->bits : 8;
}

inline bool hasNumberWidth(const TypePlan& type) { return std::has_single_bit(type.lengthWidth) && type.lengthWidth <= 8; }

} // namespace vyr::per
