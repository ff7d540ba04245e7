// The namespace declarations in force (Namespaces in XML 1.0), and the one copy of each namespace name.
#pragma once

#include <span>
#include <string_view>

#include "vyr/exer_table.h"
#include "xml/scanner/hash_table.hpp"
#include "xml/scanner/reader.hpp"
#include "xml/scanner/tag.hpp"

namespace vyr::xml {

class Namespaces
{
public:
    // lasting: for prefixes and names, which outlive the elements that declare them.
    Namespaces(Reader& reader, Arena& lasting, std::span<const VyrExerNamespace> known)
        : reader_{reader}, lasting_{lasting}, known_{known}, prefixes_{reader.world}, names_{reader.world}
    {
    }

    static bool isDeclaration(const Name& name) { return (name.hasPrefix() ? name.prefix() : name.text) == "xmlns"; }

    // Puts a declaration of the innermost element in force. value: with its references replaced.
    void declare(Declaration& declaration, const Name& attribute, const Text& value);

    // The declarations of a tag lose their force, and get it again.
    void leave(const Declaration* first);
    void reenter(Declaration* first);

    // Whether the declaration of the prefix that is in force belongs to an element above this depth.
    bool isDeclaredOutside(std::string_view prefix, std::size_t depth)
    {
        const Declaration::Prefix* const record = find(prefix);
        return record && record->inForce && record->inForce->depth < depth;
    }

    // Collects the prefixes that a text uses, until the next beginUse. It always uses the default namespace.
    void beginUse() { default_.lastUse = ++uses_; }
    void use(std::string_view prefix)
    {
        if (Declaration::Prefix* const record = find(prefix)) record->lastUse = uses_;
    }
    bool isUsed(const Declaration& declaration) const { return declaration.declared->lastUse == uses_; }

    const Declaration* newest() const { return newest_; }

    const char* ofElement(const Name& name) { return name.hasPrefix() ? ofPrefix(name) : defaultName(); }
    const char* ofAttribute(const Name& name) { return name.hasPrefix() ? ofPrefix(name) : nullptr; }

    // As for the name of an element at this depth.
    const char* ofQName(const Name& name, std::size_t depth);

private:
    const char* defaultName() { return default_.inForce ? resolveTo(*default_.inForce) : nullptr; }

    // A few octets of input stand for the whole namespace name, which the caller may measure, compare or copy. So each use of
    // a long one counts against the budget.
    const char* resolveTo(const Declaration& declaration)
    {
        constexpr std::size_t longestFree = 128;
        if (declaration.nameLength > longestFree) [[unlikely]]
            reader_.charge(declaration.nameLength);
        return declaration.namespaceName;
    }

    const char* ofPrefix(const Name& name);
    const char* ofUndeclared(const Name& name);
    Declaration::Prefix* find(std::string_view prefix);
    Declaration::Prefix& recordOf(std::string_view prefix);
    const char* intern(const Text& name);

    Reader& reader_;
    Arena& lasting_;
    const std::span<const VyrExerNamespace> known_;
    HashTable prefixes_;
    HashTable names_;
    Declaration::Prefix default_{};
    Declaration* newest_ = nullptr;
    std::uint64_t uses_ = 0;
};

} // namespace vyr::xml
