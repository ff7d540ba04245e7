// The prefixes that a program chooses for the namespaces of the E-XER table.
#include <algorithm>
#include <cstring>

#include "vyr/messages.h"
#include "xml/exer/name_tables.hpp"
#include "xml/text/ascii.hpp"

namespace vyr::exer {
namespace {

// Namespaces in XML 3: xml and xmlns are bound by definition.
bool isGoodPrefix(std::string_view prefix)
{
    const auto continues = [](char octet) {
        return isAsciiLetter(octet) || isDecimalDigit(octet) || octet == '.' || octet == '-' || octet == '_';
    };
    // The test for emptiness must come first, because front() needs a character.
    return !prefix.empty() && isAsciiLetter(prefix.front()) && std::ranges::all_of(prefix, continues) && prefix != "xml" &&
           prefix != "xmlns";
}

// Unknown and reserved namespaces both give none, so callers report them alike. name must not be
// nullptr.
std::uint16_t findUsable(const VyrGlobal& world, const char* name)
{
    const auto entries = namespacesOf(world);
    const std::uint16_t index = findNamespace(entries, name);
    return index != none && entries[index].flags & VYR_EXER_NS_RESERVED ? none : index;
}

// nullptr when memory is out.
VyrExerNamespace* ownEntries(VyrGlobal& world)
{
    // The table is const, so the first change copies its entries into the world. From then on
    // namespacesOf returns the copy.
    if (!world.block->namespaces) {
        const auto entries = namespacesOf(world);
        world.block->namespaces = world.libAlloc(entries.size_bytes());
        if (world.block->namespaces) std::memcpy(world.block->namespaces, entries.data(), entries.size_bytes());
    }
    return static_cast<VyrExerNamespace*>(world.block->namespaces);
}

// Counts in the letters a to z: ns, nt ... nz, oa ... zz, aaa. Any other character counts as the one before a.
void increment(std::span<char> word)
{
    const std::size_t length = std::strlen(word.data());
    // Runs from the last letter to the first for as long as there is a carry: "nz" becomes "na",
    // then "oa".
    for (std::size_t i = length; i-- > 0;) {
        const bool carries = word[i] == 'z';
        word[i] = word[i] >= 'a' && word[i] < 'z' ? static_cast<char>(word[i] + 1) : 'a';
        if (!carries) return;
    }
    // Reached only if every letter was z: "zz" is now "aa" and grows to "aaa". A word that fills
    // its buffer keeps its length.
    if (length + 1 < word.size()) std::strcpy(&word[length], "a");
}

// Generated prefixes are the base and a number, so no chosen prefix may begin with the base.
void keepBaseApart(VyrGlobal& world, std::string_view chosen)
{
    const std::span<char> own = world.block->basePrefix;
    const std::string_view base = basePrefixOf(world);
    if (!chosen.starts_with(base)) return;
    // Gives the world a base of its own, cut to leave room for the NUL. basePrefixOf prefers it
    // from now on.
    if (!own[0]) own[base.copy(own.data(), own.size() - 1)] = '\0';

    // With the base ns and the prefixes ns1 and nt in use, ns and nt both clash, so the base ends
    // as nu. An entry without a prefix can't clash, as the base isn't empty.
    const auto clashes = [own](const VyrExerNamespace& entry) { return viewOf(entry.prefix).starts_with(own.data()); };
    while (std::ranges::any_of(namespacesOf(world), clashes) || std::string_view{own.data()}.starts_with("xml")) increment(own);
}

// A nullptr prefix asks for the default namespace. The checks come before ownEntries, so a refused
// call changes nothing in the world.
int setPrefix(VyrGlobal& world, const char* name, const char* prefix)
{
    const std::uint16_t index = findUsable(world, name);
    if (index == none) return VYR_RC_BAD_NAMESPACE;
    const auto entries = namespacesOf(world);
    const bool wasDefault = !entries[index].prefix;
    if (prefix) {
        // Looks at all entries, so repeating the prefix that this namespace already has is refused
        // too.
        const auto hasIt = [prefix](const VyrExerNamespace& entry) { return entry.prefix && isName(entry.prefix, prefix); };
        if (std::ranges::any_of(entries, hasIt)) return VYR_RC_PREFIX_IN_USE;
        if (!isGoodPrefix(prefix)) return VYR_RC_BAD_PREFIX;
    } else {
        if ((exerTableOf(world)->flags & VYR_EXER_NAMESPACE_MODE) != VYR_EXER_DEFAULT_ALLOWED)
            return VYR_RC_NO_DEFAULT_NAMESPACE;
        if (world.block->defaultNamespace && !wasDefault) return VYR_RC_PREFIX_IN_USE;
    }

    VyrExerNamespace* const own = ownEntries(world);
    if (!own) return VYR_RC_OUT_OF_MEMORY;
    // Stores the pointer, not a copy: the caller's text must live as long as the world uses it.
    own[index].prefix = prefix;
    own[index].flags |= VYR_EXER_NS_CHOSEN;
    // Replacing one prefix by another leaves defaultNamespace alone; only giving up a prefix or
    // gaining a first one changes it.
    if (!prefix || wasDefault) world.block->defaultNamespace = !prefix;
    // Must follow the assignment above, since it searches the stored prefixes for clashes.
    if (prefix) keepBaseApart(world, prefix);
    return 0;
}

} // namespace

const char* basePrefixOf(const VyrGlobal& world)
{
    // An empty base in the world means that no chosen prefix has forced a change yet.
    const char* const base = world.block->basePrefix[0] ? world.block->basePrefix : exerTableOf(world)->basePrefix;
    return base && *base ? base : "ns";
}

} // namespace vyr::exer

using namespace vyr::exer;

int vyrSetNamespacePrefix(VyrGlobal* world, const char* namespaceName, const char* prefix)
{
    // namespacesOf dereferences the table without a test, so a world without one has to be turned
    // away here.
    if (!world || !namespaceName || !exerTableOf(*world)) return VYR_RC_BAD_ARGUMENT;
    return setPrefix(*world, namespaceName, prefix);
}

// Success with nullptr in *prefix means that the namespace has no prefix. On an error *prefix is
// left untouched.
int vyrGetNamespacePrefix(VyrGlobal* world, const char* namespaceName, const char** prefix)
{
    if (!world || !namespaceName || !prefix || !exerTableOf(*world)) return VYR_RC_BAD_ARGUMENT;
    const std::uint16_t index = findUsable(*world, namespaceName);
    if (index == none) return VYR_RC_BAD_NAMESPACE;
    *prefix = namespacesOf(*world)[index].prefix;
    return 0;
}
