/*
 * Resolves what follows an "&" in two settings: live input, where a declared entity's text becomes
 * the reader's next source, and text already held in memory, where only character references and
 * predefined names may remain. Both paths share characterReference and predefinedEntity.
 * Characters go back to the caller, while the start of an entity and references to external ones
 * go to the listener.
 */
#include "xml/scanner/reference.hpp"

#include <utility>

namespace vyr::xml {

std::optional<char> predefinedEntity(std::string_view name)
{
    static constexpr std::pair<std::string_view, char> all[] = {
        {"lt", '<'}, {"gt", '>'}, {"amp", '&'}, {"apos", '\''}, {"quot", '"'}};
    for (const auto& [known, character] : all)
        if (name == known) return character;
    return std::nullopt;
}

std::uint32_t takeReference(const Reader& reader, std::string_view& text)
{
    const auto next = [&] {
        if (text.empty()) reader.fail(Row::endOfInput);
        const char octet = text.front();
        text.remove_prefix(1);
        return octet;
    };
    const std::string_view all = text;
    if (next() == '#') return characterReference(reader, next);
    while (next() != ';') continue;

    // Declared entities were replaced when the text was read.
    constexpr int notPredefined = 224;
    // What is left of text begins after the ";", so the name is all that was consumed less that
    // one octet: for "amp;x" 5 - 1 - 1 = 3 gives "amp".
    const std::optional<char> character = predefinedEntity(all.substr(0, all.size() - text.size() - 1));
    if (!character) reader.fail(Row::impossible, notPredefined);
    return static_cast<std::uint32_t>(*character);
}

std::optional<std::uint32_t> Entities::readReference()
{
    if (reader_.skip('#')) return characterReference(reader_, [&] { return reader_.take(); });
    if (reader_.skip(';')) reader_.fail(Row::xmlBadEntityReference);

    // The octet after a name is in the window already, so reading it leaves the name intact.
    const Text name = reader_.name();
    reader_.expect(';', Row::xmlBadEntityReference);
    // Predefined names are tried first, so a declaration of "lt" in the DTD is not looked up here.
    if (const std::optional<char> character = predefinedEntity(name.text)) return static_cast<std::uint32_t>(*character);
    enter(name, false);
    return std::nullopt;
}

void Entities::enter(const Text& name, bool inAttribute)
{
    const auto* const entity = static_cast<const Entity*>(byName_.find({.text = name.text}));
    if (!entity) reader_.fail(Row::xmlUnknownEntity, name, NameCheck::noColon);

    Listener* const listener = reader_.source.isInMarkup ? nullptr : reader_.listener;
    // An external entity is only reported: no text is pushed, and reading goes on after the ";".
    if (entity->isExternal()) {
        if (inAttribute) reader_.fail(Row::xmlBadEntityReference);
        if (!reader_.has(Options::reportsExternalEntities)) reader_.fail(Row::xmlEntityNotSupported);
        if (listener) listener->externalEntityReferenced(entity->name, entity->id);
        return;
    }
    if (listener) listener->entityStarts(entity->name);
    reader_.pushEntity(entity->replacement);
}

} // namespace vyr::xml
