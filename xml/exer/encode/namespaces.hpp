// Which prefix stands for a namespace, and where it is declared.
//
// The root element declares the namespaces of the table that the value uses; a walk before its start tag finds them. Any other
// namespace, such as that of a QName, is declared by the start tag that needs it first and stays in scope until that element
// ends. Such a namespace without a prefix gets the base prefix plus its position among them, or a later number where the table
// has that prefix. A document that holds a QName or stored XML without a namespace has no default namespace. A table that
// allows a default namespace promises that all elements are qualified.
//
//     const Binding binding = namespaces.ofAttribute(index);
//     namespaces.declare(binding);          writes xmlns:p="..." unless it is in scope
//     put(out, binding.prefix, "name");     p:name
#pragma once

#include <algorithm>

#include "xml/exer/encode/name_stack.hpp"
#include "xml/exer/encode/types.hpp"
#include "xml/text/writer.hpp"

namespace vyr::exer::encode {

struct Prefix
{
    static constexpr std::uint32_t noNumber = UINT32_MAX;

    explicit operator bool() const { return text != nullptr; }
    std::size_t length() const; // with the colon

    const char* text = nullptr;
    std::uint32_t number = noNumber; // follows the text of a generated one
};

void putPrefix(XmlWriter& out, Prefix prefix);

inline void put(XmlWriter& out, Prefix prefix, std::string_view localName)
{
    if (prefix) {
        putPrefix(out, prefix);
        out.put(':');
    }
    out.put(localName);
}

struct Binding
{
    Prefix prefix;
    bool isNew = false; // the open start tag has to declare it
};

// Whether a document may have a default namespace: an entry has no prefix, or the program may choose that.
inline bool mayHaveDefaultNamespace(const VyrExerTable& table, std::span<const VyrExerNamespace> entries)
{
    return (table.flags & VYR_EXER_NAMESPACE_MODE) == VYR_EXER_DEFAULT_ALLOWED ||
           std::ranges::any_of(entries, [](const VyrExerNamespace& entry) { return !entry.prefix; });
}

class Namespaces
{
public:
    Namespaces(VyrGlobal& world, XmlWriter& out)
        : world_{world}, out_{out}, table_{*exerTableOf(world)}, entries_{namespacesOf(world)}, inScope_{world}
    {
    }

    // Before anything is written. at: the root value.
    void chooseForRoot(const Types& types, const Type& root, const std::uint8_t* at, bool declaresAll);

    // For the first start tag of the document.
    bool rootIsDue() const { return rootIsDue_; }
    void declareOnRoot();

    // By an index of the table, which may be none. Names of types count as those of elements.
    Binding ofElement(std::uint16_t index) { return index < entries_.size() && index != default_ ? bind(index) : Binding{}; }
    Binding ofAttribute(std::uint16_t index) { return index < entries_.size() ? bind(index) : Binding{}; }

    // For a namespace that a value names.
    Binding ofUri(std::string_view uri, bool mayUseTable = true);

    void declare(const Binding& binding)
    {
        if (binding.isNew) declareNewest();
    }

    // What was bound after depth() goes out of scope.
    std::uint32_t depth() const { return inScope_.size(); }
    void leave(std::uint32_t depth) { inScope_.popTo(depth); }

    const char* prefixOnRoot(std::uint16_t index) const
    {
        return isDeclared(index) || index != default_ ? entries_[index].prefix : nullptr;
    }
    bool hasDefault() const { return default_ != none && *entries_[default_].name; }
    std::string_view uriOf(std::uint16_t index) const { return index < entries_.size() ? entries_[index].name : ""; }

private:
    class Marker;

    bool isDeclared(std::size_t index) const { return declared_[index / 8] >> index % 8 & 1; }
    void setDeclared(std::size_t index, bool isSet = true);
    Binding bind(std::uint16_t index);
    Binding bindHere(std::string_view uri, const char* prefix);
    Prefix prefixAt(std::uint32_t position) const;
    bool isOfTable(std::uint32_t generated) const;
    void declareNewest();
    void putDeclaration(Prefix prefix, std::string_view uri);

    VyrGlobal& world_;
    XmlWriter& out_;
    const VyrExerTable& table_;
    const std::span<const VyrExerNamespace> entries_;
    std::uint16_t default_ = none;
    bool rootIsDue_ = false;
    bool defaultComesFirst_ = false;
    std::uint8_t few_[32] = {};
    std::uint8_t* declared_ = few_; // a bit for each entry that the root element declares, with the entry's prefix
    NameStack inScope_;
};

} // namespace vyr::exer::encode
