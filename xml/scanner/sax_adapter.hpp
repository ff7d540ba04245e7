// Turns what the scanner tells its listener into calls of an application's SAX handlers.
//
//     SaxAdapter sax{scanner, handlers, userData, features};
//     try {
//         ...                                    // the driver pulls items, reports elements itself,
//         sax.addCharacters(scanner.run());      // and collects character data here
//         ...
//     } catch (const SaxStop& stop) {            // a handler answered stop.value
//     }
//
// The driver is not part of this library. Handlers get NUL-terminated copies, and pending character data before any event that
// could lie between characters. They may change the handler table and the feature word while they run.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "xml/scanner/scanner.hpp"

namespace vyr::xml {

// Each returns 0 to continue. Any may be nullptr; the unnamed slots are the driver's.
struct SaxHandlers
{
    using Reserved = void (*)();

    Reserved driver0[4];
    int (*xmlDeclaration)(void* data, const char* version, const char* encoding, int standalone);
    int (*startDtd)(void* data, const char* name, const char* systemId, const char* publicId, int hasInternalSubset);
    int (*endDtd)(void* data, const char* name);
    int (*unparsedEntity)(void* data, const char* name, const char* systemId, const char* publicId, const char* notation);
    int (*notation)(void* data, const char* name, const char* systemId, const char* publicId);
    Reserved driver9[2];
    int (*characters)(void* data, const char* text, std::size_t length);
    int (*startPrefixMapping)(void* data, const char* prefix, const char* namespaceName);
    Reserved driver13;
    int (*processingInstruction)(void* data, const char* target, const char* text, std::size_t length);
    int (*comment)(void* data, const char* text, std::size_t length);
    int (*startCdata)(void* data);
    int (*endCdata)(void* data);
    int (*startEntity)(void* data, const char* name);
    int (*endEntity)(void* data, const char* name);
    int (*externalEntity)(void* data, const char* name, const char* systemId, const char* publicId);
};

struct SaxFeatures
{
    const std::uint32_t& word;         // the driver's
    std::uint32_t namespaceAttributes; // its bits for: declarations are attributes, and no prefix mappings are reported
    std::uint32_t stringMode;          // and for: the texts of comments and processing instructions end with a NUL too
    std::uint32_t fixedOptions;        // Options that the scanner always gets
};

struct SaxStop
{
    int value;
};

class SaxAdapter final : public Listener
{
public:
    // Becomes the scanner's listener.
    SaxAdapter(Scanner& scanner, const SaxHandlers& handlers, void* userData, const SaxFeatures& features);

    void addCharacters(std::string_view text) { characters_.append(text); }
    void flushCharacters();

    // Sets the scanner's options from the features and the handlers that are there. Done after every handler.
    void refreshOptions();

    // For the driver's end of a prefix mapping: the prefix declared last, nullptr when there is none; and forgetting it.
    const char* lastPrefix() const { return prefixes_.top(); }
    void dropPrefix();

    void namespaceDeclared(const Declaration& declaration) override;
    void cdataStarts() override;
    void cdataEnds() override;
    void entityStarts(std::string_view name) override;
    void entityEnds() override;
    void comment(std::string_view body) override;
    void processingInstruction(std::string_view target, std::string_view data) override;
    void xmlDeclaration(std::string_view version, std::optional<std::string_view> encoding, Standalone standalone) override;
    void dtdStarts(std::string_view name, const ExternalId& id, bool hasInternalSubset) override;
    void dtdEnds() override;
    void unparsedEntityDeclared(std::string_view name, const ExternalId& id, std::string_view notation) override;
    void notationDeclared(std::string_view name, const ExternalId& id) override;
    void externalEntityReferenced(std::string_view name, const ExternalId& id) override;

private:
    // Names that a later event refers to.
    class NameStack
    {
    public:
        explicit NameStack(VyrGlobal& world) : arena_{world} {}
        const char* top() const { return top_ ? top_->name : nullptr; }
        const char* push(std::string_view name);
        void pop();

    private:
        struct Node
        {
            Node* below;
            Arena::Mark before;
            const char* name;
        };
        Arena arena_;
        Node* top_ = nullptr;
    };

    template <class Handler, class... Arguments>
    void call(Handler* handler, Arguments... arguments);
    std::string_view checked(std::string_view text) const;
    const char* copy(std::optional<std::string_view> text);
    const char* inMode(std::string_view text);

    Scanner& scanner_;
    const SaxHandlers& handlers_;
    void* const userData_;
    const SaxFeatures features_;
    TextBuffer characters_;
    Arena arguments_; // of the handler that is being called
    NameStack prefixes_;
    NameStack entities_;
    NameStack dtd_;
};

} // namespace vyr::xml
