// Whether stored XML text may be copied into a document without breaking out of its place.
//
//     if (isWellFormedXml(stored, Fragment::anyMarkup)) out.put(stored);
//
// One pass over tags, quotes, comments, processing instructions, CDATA sections and the structure of UTF-8. Each end tag must
// name the element that it closes. Attributes, references and the characters of names are not looked at.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace vyr {

enum class Fragment : std::uint8_t
{
    anyContent, // elements and text, as between the tags of an element
    anyMarkup,  // at most one element, with white space, comments and processing instructions around it
    oneElement, // the same, and the element is there
    onlyElement // one element from the first octet to the last
};

bool isWellFormedXml(std::string_view text, Fragment fragment);

struct Attribute
{
    std::string_view name, value; // as they are written, with prefix and references
};

// Takes the next attribute from a start tag; nothing when there is none.
std::optional<Attribute> takeAttribute(std::string_view& tag);

// The namespace that a start tag declares for a prefix, or without one as the default: as it is written, with its references.
std::optional<std::string_view> declaredNamespace(std::string_view tag, std::string_view prefix);

// Whether the text has an element without a prefix that no default namespace of its own covers: such a one changes its
// namespace below xmlns="...".
bool hasUnqualifiedElement(std::string_view text);

// UTF-8 without the control characters that XML cannot carry.
bool hasOnlyXmlOctets(std::string_view text);

} // namespace vyr
