/*
 * Cuts one piece of markup off the front of a text and tells its kind. Comments, processing
 * instructions and CDATA sections are looked up in a table and run to their fixed closing text.
 * What matches none of them is scanned as a tag or declaration, where a bracket inside quotes does
 * not count. The result is a view into the same text.
 */
#include "xml/text/markup.hpp"

#include <algorithm>

namespace vyr {
namespace {

using Kind = Markup::Kind;
constexpr std::size_t none = std::string_view::npos;

// Markup that ends at a fixed text, whatever it holds.
struct Section
{
    std::string_view opening;
    std::string_view closing;
    Kind kind;
};
constexpr Section sections[] = {
    {"<!--", "-->", Kind::comment}, {"<?", "?>", Kind::instruction}, {"<![CDATA[", "]]>", Kind::cdata}};

const Section* sectionAt(std::string_view text)
{
    const auto section = std::ranges::find_if(sections, [text](const Section& s) { return text.starts_with(s.opening); });
    return section != std::end(sections) ? section : nullptr;
}

// The position of the section's ">".
std::size_t endOf(const Section& section, std::string_view text, std::size_t start)
{
    // Searching behind the opening keeps the hyphens that open a comment from closing it as well.
    const std::size_t closing = text.find(section.closing, start + section.opening.size());
    return closing == none ? none : closing + section.closing.size() - 1;
}

// The position of the first ">" outside quotes, and outside the brackets of a declaration.
std::size_t endOfTag(std::string_view text, bool isDeclaration)
{
    bool inSubset = false;
    for (std::size_t i = 1; i < text.size(); ++i) {
        const char character = text[i];
        if (character == '>' && !inSubset) return i;
        if (character == '"' || character == '\'')
            i = text.find(character, i + 1);
        else if (isDeclaration && (character == '[' || character == ']'))
            inSubset = character == '[';
        else if (const Section* const section = inSubset ? sectionAt(text.substr(i)) : nullptr)
            i = endOf(*section, text, i);
        // Without this, ++i would wrap npos to 0 and the scan would start over.
        if (i == none) break;
    }
    return none;
}

} // namespace

Markup takeMarkup(std::string_view& text)
{
    const Section* const section = sectionAt(text);
    Kind kind = section                  ? section->kind
                : text.starts_with("<!") ? Kind::declaration
                : text.starts_with("</") ? Kind::endTag
                                         : Kind::startTag;
    const std::size_t end = section ? endOf(*section, text, 0) : endOfTag(text, kind == Kind::declaration);
    if (kind == Kind::startTag && end != none && text[end - 1] == '/') kind = Kind::emptyTag;

    // An incomplete piece takes the whole rest, so that text becomes empty and loops over it end;
    // none + 1 would wrap to 0 and take nothing.
    const Markup markup{kind, text.substr(0, end == none ? none : end + 1), end != none};
    text.remove_prefix(markup.text.size());
    return markup;
}

} // namespace vyr
