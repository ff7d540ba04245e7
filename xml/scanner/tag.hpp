// Tags, as the scanner delivers them.
//
//     <p:person xmlns:p="urn:people" id='7&amp;'>
//      name      declarations         attributes
//
// The record of a start tag or an empty-element tag belongs to the scanner. It stays where it is, with all its texts, until
// the element is ended, so frames may point to it. Namespaces are NUL-terminated texts of which the scanner keeps one copy
// each, the E-XER table's own where that knows the namespace: compare them by address. nullptr is no namespace.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "xml/scanner/arena.hpp"
#include "xml/scanner/text.hpp"

namespace vyr::xml {

// A qualified name as it was written. It is a run of name octets; whether it is a proper XML name, checkXmlName says.
struct Name : Text
{
    std::size_t localStart; // after the first colon; 0 without one
    const char* namespaceName;

    bool hasPrefix() const { return localStart != 0; }
    std::string_view prefix() const { return {text.data(), hasPrefix() ? localStart - 1 : 0}; }
    std::string_view local() const { return {text.data() + localStart, text.size() - localStart}; }
    bool is(const char* inNamespace, std::string_view localName) const
    {
        return namespaceName == inNamespace && text.size() - localStart == localName.size() &&
               equalShort(text.data() + localStart, localName.data(), localName.size());
    }
};

struct Attribute
{
    enum class State : std::uint8_t
    {
        unused,
        used,   // endElement does not report it as unknown
        removed // used, and no longer part of the tag: pass over it
    };

    Name name;
    // Declared entities are replaced. Character references, predefined entities and white space stand as they were written:
    // read the value through PushedText, or Scanner::expandedValue.
    Text value;
    std::size_t depth; // of its element
    bool hasApostrophe = false;
    bool hasQuotationMark = false;
    bool hasReference = false;
    bool isRepeated = false; // see Scanner::markRepeated
    State state = State::unused;
};

// A namespace declaration.
struct Declaration
{
    struct Prefix
    {
        std::string_view text; // empty: the default namespace
        Declaration* inForce;
        std::uint64_t lastUse = 0; // see Namespaces::use
    };

    Prefix* declared;
    const char* namespaceName; // nullptr: xmlns=""
    std::size_t nameLength;
    std::size_t depth; // of its element
    Declaration* nextInTag;
    Declaration* older;    // in this tag or in those around it
    Declaration* shadowed; // of the same prefix

    std::string_view prefix() const { return declared->text; }
};

struct Tag
{
    Name name;
    bool isEmpty; // <name/>: no content and no end tag follow

    // Both in the order of the document. Attributes don't include the declarations.
    std::span<Attribute> attributes;
    Declaration* declarations;

    std::uint64_t offset; // of the "<", in the document, entity or pushed text that holds it
    std::uint64_t endOffset;
    bool isInDocument;

    Tag* parent;
    std::size_t depth; // 1: the root element
    Arena::Mark end;   // of this record and all that belongs to it
};

} // namespace vyr::xml
