// The names of types and components in the control table.
//
// A name string may begin with attributes. Its first octet tells:
//     0x80 and above       every attribute is set, and the low 7 bits number the user function of all of them; then the name
//     32 to 0x7F, or 0     no attributes: this is the name
//     1 to 31              attributes 0 to 3 in bits 3 to 0. With 0x10, octets of seven more follow, the last without 0x80.
//                          Then the number of a user function for each set attribute, in base 128; then the name
#include <bit>
#include <cstdint>

#include "core/table/fields.hpp"
#include "core/table/kind.hpp"
#include "core/table/string_types.hpp"
#include "vyr/world_block.h"

using namespace vyr;

namespace {

using Octet = std::uint8_t;

constexpr Octet allAttributes = 0x80;
constexpr Octet moreFollow = 0x80;
constexpr Octet moreThanFour = 0x10;

const Octet* octetsOf(const char* nameString) { return reinterpret_cast<const Octet*>(nameString); }
bool hasAttributes(const Octet* octets) { return *octets > 0 && *octets < 32; }

struct Attributes
{
    unsigned bit = 0;  // of attribute n, not 0 when it is set
    int setBefore = 0; // how many are set before n
    int set = 0;       // in all
    const Octet* numbers = nullptr;
};

Attributes readAttributes(const Octet* octets, int n)
{
    Attributes result;
    int first = 0; // attribute in the top bit of the octet
    int width = 4;
    for (bool more = true; more; ++octets) {
        const unsigned bits = *octets & ((1U << width) - 1);
        more = *octets & (width == 4 ? moreThanFour : moreFollow);
        const int place = n - first;
        if (place >= width) {
            result.setBefore += std::popcount(bits);
        } else if (place >= 0) {
            const int shift = width - 1 - place;
            result.bit = bits & 1U << shift;
            result.setBefore += std::popcount(bits >> shift >> 1);
        }
        result.set += std::popcount(bits);
        first += width;
        width = 7;
    }
    result.numbers = octets;
    return result;
}

const Octet* skipNumbers(const Octet* octets, int count)
{
    for (; count > 0; --count)
        while (*octets++ & moreFollow) {
        }
    return octets;
}

// nullptr for types that have a kind of their own.
const char* stringTypeName(StringTag tag)
{
    switch (tag) {
        case StringTag::objectDescriptor: return "ObjectDescriptor";
        case StringTag::utf8String: return "UTF8String";
        case StringTag::numericString: return "NumericString";
        case StringTag::printableString: return "PrintableString";
        case StringTag::teletexString: return "TeletexString";
        case StringTag::videotexString: return "VideotexString";
        case StringTag::ia5String: return "IA5String";
        case StringTag::utcTime: return "UTCTime";
        case StringTag::generalizedTime: return "GeneralizedTime";
        case StringTag::graphicString: return "GraphicString";
        case StringTag::visibleString: return "VisibleString";
        case StringTag::generalString: return "GeneralString";
        case StringTag::oidIri: return "OID-IRI";
        case StringTag::relativeOidIri: return "RELATIVE-OID-IRI";
        default: return nullptr;
    }
}

const char* timeTypeName(std::uint32_t tagNumber)
{
    constexpr const char* names[] = {"DATE", "TIME-OF-DAY", "DATE-TIME", "DURATION"};
    return tagNumber >= 31 && tagNumber <= 34 ? names[tagNumber - 31] : "TIME";
}

} // namespace

const char* name_of(const char* nameString)
{
    if (!nameString) return "<anonymous>";
    const Octet* const octets = octetsOf(nameString);
    if (*octets >= allAttributes) return nameString + 1;
    if (!hasAttributes(octets)) return nameString;
    const Attributes attributes = readAttributes(octets, 0);
    return reinterpret_cast<const char*>(skipNumbers(attributes.numbers, attributes.set));
}

int vyrIsSetFlag(const char* nameString, int16_t n)
{
    if (!nameString || n < 0) return 0;
    const Octet* const octets = octetsOf(nameString);
    if (*octets >= allAttributes) return 1;
    if (!hasAttributes(octets)) return 0;
    return static_cast<int>(readAttributes(octets, n).bit);
}

VyrRoutine vyrGetUserFunction(VyrGlobal* world, const char* nameString, int16_t n)
{
    if (!world || !world->block || !world->block->userFunctions || !vyrIsSetFlag(nameString, n)) return nullptr;
    const Octet* octets = octetsOf(nameString);
    if (*octets >= allAttributes) return world->block->userFunctions[*octets & 0x7F];

    const Attributes attributes = readAttributes(octets, n);
    octets = skipNumbers(attributes.numbers, attributes.setBefore);
    std::uint32_t number = *octets & 0x7F;
    while (*octets++ & moreFollow) number = number << 7 | (*octets & 0x7F);
    return world->block->userFunctions[number];
}

const char* vyr_typename(const VyrTypeEntry* type)
{
    if (!type) return name_of(nullptr);
    const KindInfo& info = kindInfo(*type);
    if (info.family == Family::timeText) return timeTypeName(type->subKind);
    const bool isWide = info.unit == Unit::character2 || info.unit == Unit::character4;
    if (info.family != Family::characterString || (isWide && !isUtf8String(*type))) return info.name;
    const char* const name = stringTypeName(stringTag(*type));
    return name ? name : info.name;
}

const char* vyrGetPDUName(VyrGlobal* world, uint16_t typeIndex)
{
    if (!world || !world->controlTable || typeIndex >= world->controlTable->typeCount) return nullptr;
    return world->controlTable->types[typeIndex].name;
}

const void* vyrGetDefaultValue(VyrGlobal* world, uint32_t fieldIndex)
{
    if (!world || !world->controlTable) return nullptr;
    const VyrControlTable& table = *world->controlTable;
    const VyrFieldEntry& field = table.fields[fieldIndex];
    const std::uintptr_t* const slot = field.type < table.typeCount ? defaultSlot(table, field) : nullptr;
    if (!slot) return nullptr;
    return standsInSlot(table.types[field.type]) ? slot : reinterpret_cast<const void*>(*slot);
}

void vyrInitRootContext(VyrGlobal* world, const VyrControlTable* controlTable)
{
    if (world) world->controlTable = controlTable;
}
