// Matching child elements: the names that a component, an alternative or an item of a list may begin with.
#pragma once

#include <cstddef>

#include "xml/exer/decode/decoder.hpp"
#include "xml/exer/name_tables.hpp"

namespace vyr::exer::decode {

// For UNTAGGED components and ANY-ELEMENT.
bool unnamedBeginsWith(const Decoder& decoder, const Type& type, const xml::Name& name);

inline bool beginsWith(const Decoder& decoder, const Component& component, const xml::Name& name)
{
    return component.isNamed ? name.is(component.type->namespaceName, component.name)
                             : unnamedBeginsWith(decoder, *component.type, name);
}

// Whether the element may be the first one in the content of a value.
bool contentBeginsWith(const Decoder& decoder, const Type& type, const xml::Name& name);

// Whether any component of a value, or of the UNTAGGED ones in it, has this name. Wildcards have none.
bool hasElementNamed(const Decoder& decoder, const Type& type, const xml::Name& name);

// What the elements of a list's items are called. The application may have a name of its own for a type.
std::string_view itemNameOf(const Decoder& decoder, const Type& list);

inline bool isAllowed(const Type& wildcard, const xml::Name& name)
{
    return exer::allows(wildcard.info.restriction(), exer::viewOf(name.namespaceName));
}

inline std::size_t lookUp(const VyrExerQualifiedNames& names, const xml::Name& name)
{
    return exer::lookUp(names, exer::viewOf(name.namespaceName), name.local());
}

} // namespace vyr::exer::decode
