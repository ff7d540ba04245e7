#include "xml/text/type_names.hpp"

#include "core/call/call.hpp"
#include "core/table/types.hpp"

namespace vyr {
namespace {

const char* ownName(const VyrTypeEntry& type)
{
    return type.name && !(type.flags & VYR_TYPE_NO_NAME) ? name_of(type.name) : nullptr;
}

const char* timeName(std::uint32_t tagNumber)
{
    switch (tagNumber) {
        case 14: return "TIME";
        case 31: return "DATE";
        case 32: return "TIME_OF_DAY";
        case 33: return "DATE_TIME";
        case 34: return "DURATION";
        default: return nullptr;
    }
}

const char* characterStringName(const VyrTypeEntry& type)
{
    if (isOidIri(type)) return "OID_IRI";
    return isRelativeOidIri(type) ? "RELATIVE_OID_IRI" : vyr_typename(&type);
}

const char* nameOfKind(const VyrTypeEntry& type)
{
    if (listItemForm(type.kind) == ListItemForm::none) return nullptr;
    const KindInfo& info = kindInfo(type);
    switch (info.family) {
        case Family::bitString: return "BIT_STRING";
        case Family::octetString: return "OCTET_STRING";
        case Family::characterString: return characterStringName(type);
        case Family::structure: return type.kind == VYR_KIND_SET ? "SET" : "SEQUENCE";
        case Family::setOf: return "SET_OF";
        case Family::sequenceOf: return "SEQUENCE_OF";
        case Family::objectIdentifier:
        case Family::encodedOid: return type.kind == VYR_KIND_RELATIVE_OID_ENCODED ? "RELATIVE_OID" : "OBJECT_IDENTIFIER";
        case Family::openType: return "OPEN_TYPE";
        case Family::timeText: return timeName(type.subKind);
        default: return info.name;
    }
}

} // namespace

const char* xmlTypeName(const VyrGlobal& world, const VyrTypeEntry& type)
{
    const VyrTypeEntry* named = &type;
    // A chain of deferred types that is longer than the table runs in a circle.
    for (unsigned steps = 0; isDeferred(*named); ++steps) {
        named = findContentsPdu(world, *world.walkTable, named->index);
        if (!named || steps == world.walkTable->typeCount) return nullptr;
        if (const char* const name = ownName(*named)) return name;
    }
    if (named->kind == VYR_KIND_CONTAINING)
        named = &world.walkTable->types[containedParts(*world.walkTable, *named).encoded->type];
    return nameOfKind(*named);
}

const char* ownOrXmlTypeName(const VyrGlobal& world, const VyrTypeEntry& type)
{
    const char* const name = ownName(type);
    return name ? name : xmlTypeName(world, type);
}

bool isToleratedXmlTypeName(const VyrTypeEntry& type, std::string_view name)
{
    if (kindInfo(type).family != Family::characterString || ownName(type)) return false;
    if (type.kind == VYR_KIND_UNIVERSAL_STRING) return isUtf8String(type) && name == "UniversalString";
    return holdsIri(type) && name == vyr_typename(&type);
}

std::optional<std::uintptr_t> typeAttribute(VyrGlobal& world, const VyrTypeEntry& type, TypeAttribute attribute)
{
    const auto number = static_cast<std::int16_t>(attribute);
    if (!vyrIsSetFlag(type.name, number)) return std::nullopt;
    if (static_cast<std::uint8_t>(*type.name) >= 0x80 && attribute != TypeAttribute::userFunction) return std::nullopt;
    return reinterpret_cast<std::uintptr_t>(vyrGetUserFunction(&world, type.name, number));
}

std::string_view alternativeName(VyrGlobal& world, const VyrTypeEntry& type)
{
    const auto entry = typeAttribute(world, type, TypeAttribute::elementName);
    if (!entry) return {};
    const char* const name = *entry ? reinterpret_cast<const char*>(*entry) : xmlTypeName(world, type);
    return name ? name : std::string_view{};
}

} // namespace vyr
