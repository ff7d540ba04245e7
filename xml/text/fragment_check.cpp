#include "xml/text/fragment_check.hpp"

#include <span>

#include "core/primitives/utf8.hpp"
#include "xml/text/control_names.hpp"
#include "xml/text/markup.hpp"

namespace vyr {
namespace {

bool isWellFormed(const Markup& markup)
{
    if (!markup.isComplete) return false;
    switch (markup.kind) {
        case Markup::Kind::comment: return markup.text.find("--", 4) == markup.text.size() - 3;
        case Markup::Kind::instruction:
        case Markup::Kind::cdata: return true;
        case Markup::Kind::declaration: return false;
        case Markup::Kind::endTag: return markup.text.find_first_of("</\"'", 2) == markup.text.npos;
        default: return markup.text.find('<', 1) == markup.text.npos;
    }
}

} // namespace

bool hasOnlyXmlOctets(std::string_view text)
{
    std::span rest{reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
    while (!rest.empty()) {
        const auto character = takeUtf8(rest);
        if (!character || !controlName(*character).empty()) return false;
    }
    return true;
}

bool isWellFormedXml(std::string_view text, Fragment fragment)
{
    if (!hasOnlyXmlOctets(text)) return false;
    const bool allowsSurroundings = fragment != Fragment::onlyElement;
    std::size_t depth = 0;
    bool hasElement = false;
    while (!text.empty()) {
        if (const std::string_view characters = takeCharacterData(text); !characters.empty()) {
            if (depth == 0 && !(allowsSurroundings && isAllXmlSpace(characters))) return false;
            continue;
        }
        const Markup markup = takeMarkup(text);
        if (!isWellFormed(markup)) return false;
        if (markup.kind == Markup::Kind::endTag) {
            if (depth-- == 0) return false;
        } else if (markup.opensElement()) {
            if (depth == 0 && hasElement) return false;
            hasElement = true;
            depth += markup.kind == Markup::Kind::startTag;
        } else if (depth == 0 && !allowsSurroundings) {
            return false;
        }
    }
    return depth == 0 && (hasElement || fragment == Fragment::anyMarkup);
}

} // namespace vyr
