#include "xml/scanner/namespace_scope.hpp"

#include "xml/text/reserved_namespaces.hpp"
#include "xml/text/xml_name.hpp"

namespace vyr::xml {
namespace {

const char* findKnown(std::span<const VyrExerNamespace> known, std::string_view name)
{
    for (std::size_t index = known.size(); index-- > 0;)
        if (known[index].name && name == known[index].name) return known[index].name;
    return name == xmlNamespace ? xmlNamespace.data() : nullptr;
}

} // namespace

void Namespaces::declare(Declaration& declaration, const Name& attribute, const Text& value)
{
    const std::string_view text = attribute.hasPrefix() ? attribute.local() : std::string_view{};
    if (attribute.hasPrefix()) {
        if (const std::optional<Row> row = checkXmlName(text, Colon::never)) reader_.fail(*row, attribute, NameCheck::none);
        if (value.text.empty()) reader_.fail(Row::exerWrongUri, value);
    }
    const Text shown{text,
                     {attribute.position.line, attribute.position.column + static_cast<std::uint32_t>(attribute.localStart)}};

    Declaration::Prefix& prefix = recordOf(text);
    if (prefix.inForce && prefix.inForce->depth == reader_.depth) {
        if (text.empty()) reader_.fail(Row::xmlDefaultNamespaceTwice);
        reader_.fail(Row::xmlPrefixDefinedTwice, shown);
    }

    const char* const name = value.text.empty() ? nullptr : intern(value);
    if (value.text == xmlNamespace && text != "xml") reader_.fail(Row::exerXmlPrefix, shown);
    if (value.text != xmlNamespace && text == "xml") reader_.fail(Row::exerXmlPrefix, value, NameCheck::none);

    declaration = {&prefix, name, value.text.size(), reader_.depth, nullptr, newest_, prefix.inForce};
    prefix.inForce = newest_ = &declaration;
}

void Namespaces::leave(const Declaration* first)
{
    newest_ = first->older;
    for (const Declaration* declaration = first; declaration; declaration = declaration->nextInTag)
        declaration->declared->inForce = declaration->shadowed;
}

void Namespaces::reenter(Declaration* first)
{
    for (Declaration* declaration = first; declaration; declaration = declaration->nextInTag)
        declaration->declared->inForce = newest_ = declaration;
}

const char* Namespaces::ofPrefix(const Name& name)
{
    const Declaration::Prefix* const prefix = find(name.prefix());
    return prefix && prefix->inForce ? resolveTo(*prefix->inForce) : ofUndeclared(name);
}

const char* Namespaces::ofQName(const Name& name, std::size_t depth)
{
    const Declaration::Prefix* const prefix = find(name.prefix());
    const Declaration* declaration = prefix ? prefix->inForce : nullptr;
    while (declaration && declaration->depth > depth) declaration = declaration->shadowed;
    return declaration ? resolveTo(*declaration) : name.hasPrefix() ? ofUndeclared(name) : nullptr;
}

const char* Namespaces::ofUndeclared(const Name& name)
{
    if (name.prefix() == "xml") return intern({xmlNamespace, name.position});
    if (name.prefix() == "xmlns" && reader_.has(Options::keepsDeclarations)) return nullptr;
    reader_.fail(Row::xmlUndefinedPrefix, name);
}

Declaration::Prefix* Namespaces::find(std::string_view prefix)
{
    return prefix.empty() ? &default_ : static_cast<Declaration::Prefix*>(prefixes_.find({.text = prefix}));
}

Declaration::Prefix& Namespaces::recordOf(std::string_view prefix)
{
    if (Declaration::Prefix* const found = find(prefix)) return *found;
    auto& record = lasting_.make<Declaration::Prefix>() = {lasting_.copy(prefix), nullptr};
    prefixes_[{.text = record.text}] = &record;
    return record;
}

const char* Namespaces::intern(const Text& name)
{
    if (const void* const found = names_.find({.text = name.text})) return static_cast<const char*>(found);
    const char* copy = findKnown(known_, name.text);
    if (!copy) {
        if (!isValidUri(name.text)) reader_.fail(Row::exerWrongUri, name, NameCheck::none);
        copy = lasting_.copy(name.text).data();
    }
    names_[{.text = {copy, name.text.size()}}] = const_cast<char*>(copy);
    return copy;
}

} // namespace vyr::xml
