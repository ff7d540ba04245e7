#include "xml/xer/encode/stored_xml.hpp"

#include <algorithm>
#include <charconv>
#include <span>

#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "xml/text/control_names.hpp"
#include "xml/text/fragment_check.hpp"
#include "xml/text/markup.hpp"
#include "xml/text/prefixes.hpp"
#include "xml/xer/canonical.hpp"

namespace vyr::xer::encode {
namespace {

// ---- Declarations ----

std::string_view withoutDeclaration(std::string_view text)
{
    if (!text.starts_with("<?xml ")) return text;
    takeMarkup(text);
    return text.substr(std::min(text.find_first_not_of(xmlSpaces), text.size()));
}

struct DeclaredPrefix
{
    std::string_view name;
    bool isReadable; // XER's decoder can read the declaration
    bool isUsed = false;
};

// The prefixes that a start tag declares, sorted, with a mark at those that the text uses. Its other names take no memory.
//
// A name that stands alone may be a mere word. It must not keep a declaration with which the element can't go out as XML.
std::span<DeclaredPrefix> declaredPrefixes(std::string_view tag, std::string_view text, Scratch& room)
{
    while (const auto attribute = takeAttribute(tag))
        if (attribute->name.starts_with("xmlns:"))
            store<DeclaredPrefix>(room.extend(sizeof(DeclaredPrefix)),
                                  {attribute->name.substr(6), attribute->value.find_first_of("/>") == attribute->value.npos});
    const std::span declared{reinterpret_cast<DeclaredPrefix*>(room.data()), room.size() / sizeof(DeclaredPrefix)};
    std::ranges::sort(declared, {}, &DeclaredPrefix::name);
    forEachPrefix(text, [declared](std::string_view name, bool isAlone) {
        const auto found = std::ranges::lower_bound(declared, name, {}, &DeclaredPrefix::name);
        if (found != declared.end() && found->name == name) found->isUsed |= !isAlone || found->isReadable;
    });
    return declared;
}

// Copies a start tag without the attributes whose names are to be dropped.
template <class IsDropped>
void copyTag(std::string_view tag, Scratch& room, IsDropped isDropped)
{
    const char *copied = tag.data(), *const end = copied + tag.size();
    while (const auto attribute = takeAttribute(tag)) {
        if (!isDropped(attribute->name)) continue;
        const std::string_view before{copied, attribute->name.data()};
        room.append(asOctets(before.substr(0, before.find_last_not_of(xmlSpaces) + 1)));
        copied = tag.data();
    }
    room.append(asOctets({copied, end}));
}

// ---- Texts ----

// Between "<" and ">" or "/>".
std::string_view insideOf(const Markup& tag)
{
    const std::size_t ending = tag.kind == Markup::Kind::emptyTag ? 2 : 1;
    return tag.text.substr(1, tag.text.size() - 1 - ending);
}

// Puts the character that a reference at the front of the text stands for: "&#xE9;".
void putReferenced(Encoder& out, std::string_view& text)
{
    text.remove_prefix(2);
    const bool isHex = text.starts_with('x');
    const char* const end = text.data() + text.size();
    std::uint32_t character = 0;
    const char* const last = std::from_chars(text.data() + isHex, end, character, isHex ? 16 : 10).ptr;
    if (last == end || *last != ';' || character == 0 || character > 0x10FFFF)
        raise(out.world(), Row::xmlNotCanonical, reasonText(Canonical::escape));
    writeWideCharacters(out, reinterpret_cast<const std::uint8_t*>(&character), 1, sizeof character, out.style);
    text.remove_prefix(static_cast<std::size_t>(last + 1 - text.data()));
}

// Decoders of XER know no names for quotes, which E-XER writes in texts. Those of canonical XER know no numbers either.
void putText(Encoder& out, std::string_view text)
{
    for (std::size_t start; (start = text.find('&')) != text.npos;) {
        out.put(text.substr(0, start));
        text.remove_prefix(start);
        if (const bool isDouble = text.starts_with("&quot;"); isDouble || text.starts_with("&apos;")) {
            out.put(isDouble ? '"' : '\'');
            text.remove_prefix(6);
        } else if (out.isCanonical && text.starts_with("&#")) {
            putReferenced(out, text);
        } else {
            out.put('&');
            text.remove_prefix(1);
        }
    }
    out.put(text);
}

bool startsLine(std::string_view space) { return space.starts_with('\n') || space.starts_with("\r\n"); }

// Whether the content of an element is a string, where empty elements stand for control characters. White space alone around
// such elements may also be layout: that indents them deeper than the end tag.
bool isString(std::string_view content)
{
    const std::string_view first = takeCharacterData(content);
    bool hasText = false, mayBeCharacters = true;
    for (std::string_view text = first;; text = takeCharacterData(content)) {
        hasText |= !isAllXmlSpace(text);
        const Markup tag = content.empty() ? Markup{Markup::Kind::endTag, {}, true} : takeMarkup(content);
        if (tag.kind == Markup::Kind::endTag) {
            const bool isLayout = first.size() > text.size() && startsLine(first) && startsLine(text);
            return hasText || (mayBeCharacters && !isLayout);
        }
        if (tag.kind != Markup::Kind::emptyTag) return false;
        mayBeCharacters &= controlCharacter(trimmed(insideOf(tag))).has_value();
    }
}

// X.693 9: no comments, no layout, and <a/> for an empty element.
void putCanonical(Encoder& out, std::string_view rest)
{
    for (bool keepsSpace = isString(rest); !rest.empty();) {
        const std::string_view text = takeCharacterData(rest);
        if (keepsSpace || !isAllXmlSpace(text)) putText(out, text);
        if (rest.empty()) return;

        const Markup tag = takeMarkup(rest);
        if (tag.kind != Markup::Kind::endTag && !tag.opensElement())
            raise(out.world(), Row::xmlNotCanonical, reasonText(Canonical::prolog));
        const bool isHollow = tag.kind == Markup::Kind::startTag && rest.starts_with("</") &&
                              tag.text.find('>') == tag.text.size() - 1; // a decoder ends the tag at a quoted ">", too
        if (isHollow) takeMarkup(rest);
        const std::string_view inside = insideOf(tag);
        out.putBetween("<", inside.substr(0, inside.find_last_not_of(xmlSpaces) + 1),
                       isHollow || tag.kind == Markup::Kind::emptyTag ? "/>" : ">");
        if (tag.kind != Markup::Kind::emptyTag) keepsSpace = tag.kind == Markup::Kind::startTag && !isHollow && isString(rest);
    }
}

} // namespace

bool isElement(VyrGlobal& world, std::string_view text, Receiver receiver)
{
    if (!isWellFormedXml(text, Fragment::oneElement)) return false;
    const Restore errorRoutine{world.errorRoutine, failSilently};
    return attempt([&] { decode::checkStored(world, text, receiver); }) == 0;
}

std::string_view requireElement(VyrGlobal& world, std::string_view text)
{
    if (!isWellFormedXml(text, Fragment::oneElement)) raise(world, Row::misencodedValue);
    decode::checkStored(world, text, Receiver::any);
    for (;;) {
        takeCharacterData(text);
        if (const Markup tag = takeMarkup(text); tag.opensElement()) return trimmed(insideOf(tag));
    }
}

std::string_view rootContent(VyrGlobal& world, std::string_view stored, Scratch& room)
{
    std::string_view document = withoutNamespaces(stored, room);
    for (std::string_view rest = document; isAllXmlSpace(takeCharacterData(rest)) && !rest.empty(); document = rest) {
        Markup root = takeMarkup(rest);
        if (!root.opensElement()) continue;
        if (takeAttribute(root.text) || !isWellFormedXml(document, Fragment::oneElement)) break;
        return root.kind == Markup::Kind::emptyTag ? std::string_view{} : decode::storedContent(world, rest);
    }
    raise(world, Row::misencodedValue);
}

std::string_view withoutUnusedPrefixes(VyrGlobal& world, std::string_view stored, Scratch& room)
{
    const std::string_view text = withoutDeclaration(stored);
    if (!text.starts_with('<')) return text;
    std::string_view rest = text;
    const Markup root = takeMarkup(rest);
    if (!root.opensElement() || root.text.find("xmlns:") == root.text.npos) return text;

    Scratch prefixes{world};
    const std::span declared = declaredPrefixes(root.text, text, prefixes);
    copyTag(root.text, room, [declared](std::string_view attribute) {
        return attribute.starts_with("xmlns:") &&
               !std::ranges::lower_bound(declared, attribute.substr(6), {}, &DeclaredPrefix::name)->isUsed;
    });
    room.append(asOctets(rest));
    return asText(room.octets());
}

std::string_view withoutNamespaces(std::string_view stored, Scratch& room)
{
    const std::string_view text = withoutDeclaration(stored);
    if (text.find(':') == text.npos && text.find("xmlns") == text.npos) return text;
    for (std::string_view rest = text; !rest.empty();) {
        room.append(asOctets(takeCharacterData(rest)));
        if (rest.empty()) break;
        const Markup markup = takeMarkup(rest);
        if (!markup.opensElement() && markup.kind != Markup::Kind::endTag) {
            room.append(asOctets(markup.text));
            continue;
        }
        std::string_view tag = markup.text;
        const std::size_t opening = markup.opensElement() ? 1 : 2;
        room.append(asOctets(tag.substr(0, opening)));
        tag.remove_prefix(opening);
        tag.remove_prefix(tag.substr(0, tag.find_first_of(" \t\r\n/>")).find(':') + 1);
        copyTag(tag, room, [](std::string_view attribute) { return attribute == "xmlns" || attribute.starts_with("xmlns:"); });
    }
    return asText(room.octets());
}

void putContent(Encoder& out, std::string_view text)
{
    if (out.isCanonical) return putCanonical(out, text);
    if (text.find('&') == text.npos) return out.put(text);
    while (!text.empty()) {
        putText(out, takeCharacterData(text));
        if (!text.empty()) out.put(takeMarkup(text).text);
    }
}

void putElement(Encoder& out, std::string_view text) { putContent(out, out.isCanonical ? trimmed(text) : text); }

} // namespace vyr::xer::encode
