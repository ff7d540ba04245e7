/*
 * Judges whether XML text is balanced and stays in its place, and reads namespace declarations
 * from start tags. isWellFormedXml first checks the characters of the whole text, then peels
 * character data and markup off its front in turns, while OpenElements keeps the names that still
 * wait for an end tag. hasUnqualifiedElement walks the text in the same way but counts depth
 * without comparing names. Names and values are views into the caller's text, which has to outlive
 * them.
 */
#include "xml/text/fragment_check.hpp"

#include <array>
#include <vector>

#include "core/base/octets.hpp"
#include "core/primitives/utf8.hpp"
#include "xml/text/control_names.hpp"
#include "xml/text/markup.hpp"

namespace vyr {
namespace {

bool isWellFormed(const Markup& markup)
{
    if (!markup.isComplete) return false;
    switch (markup.kind) {
        // The first two hyphens after the opening must be those of the closing, since XML allows
        // no such pair inside a comment. With a--b as its content, the size is 11 and the pair is
        // found at 5, not at 8.
        case Markup::Kind::comment: return markup.text.find("--", 4) == markup.text.size() - 3;
        case Markup::Kind::instruction:
        case Markup::Kind::cdata: return true;
        case Markup::Kind::declaration: return false;
        case Markup::Kind::endTag: return markup.text.find_first_of("</\"'", 2) == markup.text.npos;
        default: return markup.text.find('<', 1) == markup.text.npos;
    }
}

// The name ends at the first white space, slash or closing bracket, so a colon in an attribute
// such as xmlns:p does not count.
bool hasPrefix(std::string_view tag) { return tag.substr(0, tag.find_first_of(" \t\r\n/>")).find(':') != tag.npos; }

// The names of the open elements. Only deep nesting allocates memory.
class OpenElements
{
public:
    void open(const Markup& startTag)
    {
        const std::string_view name = nameIn(startTag, 1);
        depth_ < few_.size() ? static_cast<void>(few_[depth_] = name) : more_.push_back(name);
        ++depth_;
    }
    bool close(const Markup& endTag)
    {
        if (depth_ == 0) return false;
        // With 17 open elements depth_ falls to 16, which is past few_, so the name is the last
        // one in more_.
        const std::string_view name = --depth_ < few_.size() ? few_[depth_] : more_.back();
        if (depth_ >= few_.size()) more_.pop_back();
        return name == nameIn(endTag, 2);
    }
    bool isNone() const { return depth_ == 0; }

private:
    static std::string_view nameIn(const Markup& tag, std::size_t start)
    {
        return tag.text.substr(start, tag.text.find_first_of(" \t\r\n/>", start) - start);
    }

    std::array<std::string_view, 16> few_;
    std::vector<std::string_view> more_;
    std::size_t depth_ = 0;
};

} // namespace

std::optional<Attribute> takeAttribute(std::string_view& tag)
{
    const std::size_t equals = tag.find('=');
    if (equals == tag.npos) return std::nullopt;
    std::string_view name = tag.substr(0, equals);
    name = name.substr(0, name.find_last_not_of(xmlSpaces) + 1);
    // Looking backwards from the equals sign drops the element name in front of the first
    // attribute, so a whole start tag can be passed in.
    name = name.substr(name.find_last_of(xmlSpaces) + 1);
    const std::size_t opening = tag.find_first_of("\"'", equals);
    const std::size_t closing = opening == tag.npos ? opening : tag.find(tag[opening], opening + 1);
    if (closing == tag.npos) return std::nullopt;
    const std::string_view value = tag.substr(opening + 1, closing - opening - 1);
    tag.remove_prefix(closing + 1);
    return Attribute{name, value};
}

std::optional<std::string_view> declaredNamespace(std::string_view tag, std::string_view prefix)
{
    while (const auto attribute = takeAttribute(tag)) {
        const std::string_view name = attribute->name;
        if (prefix.empty() ? name == "xmlns" : name.starts_with("xmlns:") && name.substr(6) == prefix) return attribute->value;
    }
    return std::nullopt;
}

bool hasUnqualifiedElement(std::string_view text)
{
    std::size_t depth = 0; // below an element that declares a default namespace
    for (takeCharacterData(text); !text.empty(); takeCharacterData(text)) {
        const Markup markup = takeMarkup(text);
        if (markup.kind == Markup::Kind::endTag) {
            depth -= depth != 0;
        } else if (markup.opensElement()) {
            const bool isCovered = depth != 0 || declaredNamespace(markup.text, {}).has_value();
            if (!isCovered && !hasPrefix(markup.text)) return true;
            // An empty tag has no end tag that would lower depth again.
            depth += isCovered && markup.kind == Markup::Kind::startTag;
        }
    }
    return false;
}

bool hasOnlyXmlOctets(std::string_view text)
{
    Octets rest = asOctets(text);
    while (!rest.empty()) {
        const auto character = takeUtf8(rest);
        if (!character || !controlName(*character).empty()) return false;
    }
    return true;
}

bool isWellFormedXml(std::string_view text, Fragment fragment)
{
    // Comes first because in valid UTF-8 no octet of a longer character looks like ASCII, so the
    // searches for brackets and quotes cannot hit the middle of one.
    if (!hasOnlyXmlOctets(text)) return false;
    const bool allowsSurroundings = fragment != Fragment::onlyElement, isContent = fragment == Fragment::anyContent;
    OpenElements elements;
    bool hasElement = false;
    while (!text.empty()) {
        if (const std::string_view characters = takeCharacterData(text); !characters.empty()) {
            if (elements.isNone() && !isContent && !(allowsSurroundings && isAllXmlSpace(characters))) return false;
            // takeMarkup needs an opening bracket in front, so the loop has to test for the end of
            // the text again.
            continue;
        }
        const Markup markup = takeMarkup(text);
        if (!isWellFormed(markup)) return false;
        if (markup.kind == Markup::Kind::endTag) {
            if (!elements.close(markup)) return false;
        } else if (markup.opensElement()) {
            if (elements.isNone() && hasElement && !isContent) return false;
            hasElement = true;
            if (markup.kind == Markup::Kind::startTag) elements.open(markup);
        } else if (elements.isNone() && !allowsSurroundings) {
            return false;
        }
    }
    // Relies on the order of Fragment: anyContent and anyMarkup come first and need no element, so
    // they accept an empty text.
    return elements.isNone() && (hasElement || fragment <= Fragment::anyMarkup);
}

} // namespace vyr
