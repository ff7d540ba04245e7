// What types are called in XML where no identifier names their element, and how their values stand in a list.
//
//     <SEQUENCE_OF><INTEGER>1</INTEGER></SEQUENCE_OF>     xmlTypeName: types without a name of their own
//     <Flags><true/><false/></Flags>                      ListItemForm::bare
//
// Types are those of the running call's table, VyrGlobal.walkTable.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "core/table/kind.hpp"
#include "core/table/string_types.hpp"

namespace vyr {

// The xmlasn1typename of X.680 12.36 for the type's kind: "BIT_STRING", "SEQUENCE_OF", "IA5String". A deferred type is named
// like the PDU that it is bound to, a contents constraint like its string. nullptr for kinds that XML does not serve.
const char* xmlTypeName(const VyrGlobal& world, const VyrTypeEntry& type);

// The type's own name when it has one, else xmlTypeName.
const char* ownOrXmlTypeName(const VyrGlobal& world, const VyrTypeEntry& type);

// Whether a name is one that decoders accept beside xmlTypeName for a type without a name of its own, although X.680 has
// another: "OID-IRI", "RELATIVE-OID-IRI", and "UniversalString" for a UTF8String held in 4-octet characters.
bool isToleratedXmlTypeName(const VyrTypeEntry& type, std::string_view name);

// X.680 table 5: how the values of a type stand in a SET OF or SEQUENCE OF.
enum class ListItemForm : std::uint8_t
{
    none = 0,     // XML does not serve the kind
    bare = 1,     // XMLValueList: the value is an element by itself (NULL, BOOLEAN, ENUMERATED, CHOICE)
    delimited = 3 // XMLDelimitedItemList: each value gets an element around it
};

constexpr ListItemForm listItemForm(std::uint32_t kind)
{
    const KindInfo& info = kindInfo(kind);
    if (info.isSegmented() || kind == VYR_KIND_ANY_VARYING) return ListItemForm::none;
    switch (info.family) {
        case Family::none:
        case Family::classField: return ListItemForm::none;
        case Family::null:
        case Family::boolean:
        case Family::enumerated:
        case Family::choice: return ListItemForm::bare;
        default: return ListItemForm::delimited;
    }
}

// Whether the content of a value consists of elements, not of text.
constexpr bool hasElementContent(const VyrTypeEntry& type)
{
    const KindInfo& info = kindInfo(type);
    return info.isList() || info.family == Family::structure || info.family == Family::choice ||
           info.family == Family::openType || (info.family == Family::any && !info.isSegmented());
}

// The attributes of a type's name string that the XML coders read. Each names an entry of the table given to
// vyrInitUserFunctions, which holds a function, a number or a text.
enum class TypeAttribute : std::int16_t
{
    userFunction = 0, // function that writes or reads the value's content
    usesContext = 1,  // number of the context that the user function gets
    isContext = 2,    // number of the context that records the addresses of this type's values
    elementLimit = 3, // SET OF, SEQUENCE OF: most elements to keep
    secondRoot = 5,   // SET, SEQUENCE: index of the first component after the second extension marker
    elementName = 6   // text that names the type's elements in place of its name
};

// The entry of an attribute, 0 for an empty one; nothing when the type lacks the attribute. A name string that begins with an
// octet from 0x80 on carries one function and so only userFunction.
std::optional<std::uintptr_t> typeAttribute(VyrGlobal& world, const VyrTypeEntry& type, TypeAttribute attribute);

// The name that TypeAttribute::elementName gives a type's elements, xmlTypeName for an empty entry. Empty without the
// attribute.
std::string_view alternativeName(VyrGlobal& world, const VyrTypeEntry& type);

} // namespace vyr
