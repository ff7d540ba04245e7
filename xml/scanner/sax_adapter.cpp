/*
 * Forwards scanner events to C handlers and turns a nonzero answer into a SaxStop exception.
 * Events that can lie between characters first flush the collected text; strings are then copied
 * into arguments_ and passed through call, which frees them and lets changes to handlers or
 * features take effect. Names that a later event needs are kept on stacks instead, so starts and
 * ends must come in pairs.
 */
#include "xml/scanner/sax_adapter.hpp"

namespace vyr::xml {

const char* SaxAdapter::NameStack::push(std::string_view name)
{
    // The mark precedes both the name and its node, so releasing to it gives back both.
    const Arena::Mark before = arena_.mark();
    const char* const copy = arena_.copy(name).data();
    top_ = &(arena_.make<Node>() = {top_, before, copy});
    return copy;
}

void SaxAdapter::NameStack::pop()
{
    arena_.release(top_->before);
    top_ = top_->below;
}

SaxAdapter::SaxAdapter(Scanner& scanner, const SaxHandlers& handlers, void* userData, const SaxFeatures& features)
    : scanner_{scanner},
      handlers_{handlers},
      userData_{userData},
      features_{features},
      characters_{scanner.world()},
      arguments_{scanner.world()},
      prefixes_{scanner.world()},
      entities_{scanner.world()},
      dtd_{scanner.world()}
{
    scanner.setListener(this);
    refreshOptions();
}

template <class Handler, class... Arguments>
void SaxAdapter::call(Handler* handler, Arguments... arguments)
{
    const int stop = handler ? handler(userData_, arguments...) : 0;
    // The copies were made while the caller's arguments were evaluated. They go before a throw
    // too, so a handler must not keep pointers to them.
    arguments_.release({});
    if (stop != 0) throw SaxStop{stop};
    if (handler) refreshOptions();
}

void SaxAdapter::refreshOptions()
{
    // Both bits are worked out afresh, so removing a handler switches its option off again, unless
    // fixedOptions holds it.
    std::uint32_t options = scanner_.options() & ~(Options::keepsDeclarations | Options::reportsComments);
    if (features_.word & features_.namespaceAttributes) options |= Options::keepsDeclarations;
    if (handlers_.comment || handlers_.processingInstruction) options |= Options::reportsComments;
    scanner_.setOptions(options | features_.fixedOptions);
}

std::string_view SaxAdapter::checked(std::string_view text) const
{
    // The length with its NUL must fit in an int32: 2147483646 octets pass, 2147483647 raise and
    // are reported as 2147483648.
    if (text.size() >= INT32_MAX) raise(scanner_.world(), Row::lengthTooLong, std::uint64_t{text.size()} + 1);
    return text;
}

const char* SaxAdapter::copy(std::optional<std::string_view> text)
{
    return text ? arguments_.copy(checked(*text)).data() : nullptr;
}

const char* SaxAdapter::inMode(std::string_view text)
{
    // Without stringMode the handler gets the scanner's own octets and must go by the length.
    // Empty text is copied regardless, since its view may hold a null pointer.
    return (features_.word & features_.stringMode) || text.empty() ? copy(text) : text.data();
}

void SaxAdapter::flushCharacters()
{
    const std::size_t length = characters_.size();
    if (length == 0) return;
    characters_.append('\0');
    const char* const text = characters_.view().data();
    // Cleared before the call, so that a handler that stops does not leave the same text pending.
    characters_.clear();
    call(handlers_.characters, text, length);
}

void SaxAdapter::namespaceDeclared(const Declaration& declaration)
{
    flushCharacters();
    // Pushed even when no mapping is reported, so that each declaration has an entry for
    // dropPrefix to take.
    const char* const prefix = prefixes_.push(checked(declaration.prefix()));
    if (!(features_.word & features_.namespaceAttributes))
        call(handlers_.startPrefixMapping, prefix, declaration.namespaceName);
}

void SaxAdapter::dropPrefix()
{
    if (!prefixes_.top()) scanner_.fail(Row::saxInternal);
    prefixes_.pop();
}

void SaxAdapter::cdataStarts()
{
    flushCharacters();
    call(handlers_.startCdata);
}

void SaxAdapter::cdataEnds()
{
    flushCharacters();
    call(handlers_.endCdata);
}

void SaxAdapter::entityStarts(std::string_view name)
{
    flushCharacters();
    const char* const kept = entities_.push(checked(name));
    call(handlers_.startEntity, kept);
}

void SaxAdapter::entityEnds()
{
    flushCharacters();
    if (!entities_.top()) scanner_.fail(Row::saxInternal);
    call(handlers_.endEntity, entities_.top());
    entities_.pop();
}

void SaxAdapter::comment(std::string_view body)
{
    // Leaving before the flush keeps the characters on both sides of an unreported comment
    // together.
    if (!handlers_.comment) return;
    flushCharacters();
    call(handlers_.comment, inMode(body), body.size());
}

void SaxAdapter::processingInstruction(std::string_view target, std::string_view data)
{
    if (!handlers_.processingInstruction) return;
    flushCharacters();
    call(handlers_.processingInstruction, copy(target), inMode(data), data.size());
}

void SaxAdapter::xmlDeclaration(std::string_view version, std::optional<std::string_view> encoding, Standalone standalone)
{
    call(handlers_.xmlDeclaration, copy(version), copy(encoding), static_cast<int>(standalone));
}

void SaxAdapter::dtdStarts(std::string_view name, const ExternalId& id, bool hasInternalSubset)
{
    // A DTD cannot start inside another, so this stack holds at most one name.
    if (dtd_.top()) scanner_.fail(Row::saxInternal);
    call(handlers_.startDtd, dtd_.push(checked(name)), copy(id.systemId), copy(id.publicId), int{hasInternalSubset});
}

void SaxAdapter::dtdEnds()
{
    if (!dtd_.top()) scanner_.fail(Row::saxInternal);
    call(handlers_.endDtd, dtd_.top());
    dtd_.pop();
}

void SaxAdapter::unparsedEntityDeclared(std::string_view name, const ExternalId& id, std::string_view notation)
{
    call(handlers_.unparsedEntity, copy(name), copy(id.systemId), copy(id.publicId), copy(notation));
}

void SaxAdapter::notationDeclared(std::string_view name, const ExternalId& id)
{
    call(handlers_.notation, copy(name), copy(id.systemId), copy(id.publicId));
}

void SaxAdapter::externalEntityReferenced(std::string_view name, const ExternalId& id)
{
    flushCharacters();
    call(handlers_.externalEntity, copy(name), copy(id.systemId), copy(id.publicId));
}

} // namespace vyr::xml
