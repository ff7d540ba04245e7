// Callbacks for the events that give no item: namespace declarations, the bounds of CDATA sections and entities,
// comments, processing instructions, the prolog. Texts are valid until the function returns. It may throw.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "xml/scanner/tag.hpp"

namespace vyr::xml {

// XML 1.0 4.2.2.
struct ExternalId
{
    std::optional<std::string_view> systemId;
    std::optional<std::string_view> publicId;
};

enum class Standalone : std::uint8_t
{
    absent,
    yes,
    no
};

class Listener
{
public:
    virtual void namespaceDeclared(const Declaration& declaration) = 0;
    virtual void cdataStarts() = 0;
    virtual void cdataEnds() = 0;
    virtual void entityStarts(std::string_view name) = 0; // in content; not in attribute values
    virtual void entityEnds() = 0;
    virtual void comment(std::string_view body) = 0; // this and the next: with Options::reportsComments
    virtual void processingInstruction(std::string_view target, std::string_view data) = 0;
    virtual void xmlDeclaration(std::string_view version, std::optional<std::string_view> encoding, Standalone standalone) = 0;
    virtual void dtdStarts(std::string_view name, const ExternalId& id, bool hasInternalSubset) = 0;
    virtual void dtdEnds() = 0;
    virtual void unparsedEntityDeclared(std::string_view name, const ExternalId& id, std::string_view notation) = 0;
    virtual void notationDeclared(std::string_view name, const ExternalId& id) = 0;
    virtual void externalEntityReferenced(std::string_view name, const ExternalId& id) = 0;

protected:
    ~Listener() = default;
};

// All off for the E-XER decoder. They may change while a document is read.
struct Options
{
    enum : std::uint32_t
    {
        keepsDeclarations = 0x1, // xmlns attributes are among the attributes too
        refusesDoctype = 0x2,
        refusesProcessingInstructions = 0x4,
        doctypeIsBadSyntax = 0x8,
        noByteOrderMark = 0x10,
        reportsExternalEntities = 0x20, // instead of refusing them. They are never opened
        reportsComments = 0x20000000,   // and processing instructions
        keepsScope = 0x40000000,        // endElement leaves closeScope to the caller
        replacesReferences = 0x80000000 // in attribute values
    };
};

} // namespace vyr::xml
