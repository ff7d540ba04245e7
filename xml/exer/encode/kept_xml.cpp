// XML that a value holds as text: ANY-ATTRIBUTES (X.693 18), ANY-ELEMENT (19), and what a decoder kept of a newer version.
#include <algorithm>
#include <charconv>
#include <optional>

#include "core/primitives/utf8.hpp"
#include "xml/exer/encode/encoder.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/stored_binary.hpp"
#include "xml/text/fragment_check.hpp"
#include "xml/text/markup.hpp"
#include "xml/text/reserved_namespaces.hpp"
#include "xml/text/xml_name.hpp"

namespace vyr::exer::encode {
namespace {

// ---- Attributes ----

struct AttributeText
{
    std::string_view uri, localName;
    std::string_view value; // with its quotes
};

// For a text of nothing but spaces the search gives npos, and min turns that into the whole
// length.
void skipSpace(std::string_view& text) { text.remove_prefix(std::min(text.find_first_not_of(xmlSpaces), text.size())); }

// Cuts the next word off the front of text, together with the space on both sides of it. The word
// is empty when text is used up, and the whole rest when none of the ends occurs.
std::string_view takeWord(std::string_view& text, std::string_view ends)
{
    skipSpace(text);
    const std::string_view word = text.substr(0, text.find_first_of(ends));
    text.remove_prefix(word.size());
    skipSpace(text);
    return word;
}

// [uri] name = "value". A URI may hold "=" but no space, so the name is found from the value's opening quote backwards.
std::optional<AttributeText> splitAttribute(std::string_view text)
{
    // Without any other character npos + 1 wraps to 0, and the empty text fails the length test
    // below.
    text = text.substr(0, text.find_last_not_of(xmlSpaces) + 1);
    if (text.size() < 2 || (text.back() != '"' && text.back() != '\'')) return std::nullopt;
    // The search starts one octet before the closing quote, so that it can't find that quote
    // itself.
    const std::size_t opening = text.rfind(text.back(), text.size() - 2);
    if (opening == text.npos) return std::nullopt;

    std::string_view names = text.substr(0, opening);
    names = names.substr(0, names.find_last_not_of(xmlSpaces) + 1);
    if (!names.ends_with('=')) return std::nullopt;
    names.remove_suffix(1);
    const std::string_view first = takeWord(names, xmlSpaces), second = takeWord(names, xmlSpaces);
    // A single word is the local name, and of two the first is the URI: urn:a b = "1" gives urn:a,
    // b and "1" with its quotes.
    const AttributeText parts{second.empty() ? std::string_view{} : first, second.empty() ? first : second,
                              text.substr(opening)};
    // Only the last value was split off, so an earlier one shows up among the names: x="1" y="2"
    // would yield the URI x="1" and the name y. An apostrophe alone may belong to a URI, hence
    // only the pair =' is refused there.
    const bool hasOneValue =
        parts.localName.find('=') == text.npos && parts.uri.find('"') == text.npos && parts.uri.find("='") == text.npos;
    // Something left in names is a third word, which has no meaning here.
    return !first.empty() && names.empty() && hasOneValue ? std::optional{parts} : std::nullopt;
}

// XML 1.0 2.2, Char.
bool isXmlCharacter(std::uint32_t character)
{
    if (character < ' ') return character == '\t' || character == '\n' || character == '\r';
    return character < 0xD800 || (character >= 0xE000 && character <= 0x10FFFF && character != 0xFFFE && character != 0xFFFF);
}

// What stands between "&" and ";" (XML 1.0 4.1). An entity may be declared in the application's DTD.
bool isReference(std::string_view text)
{
    // checkXmlName yields something true for a bad name, hence the negation.
    if (!text.starts_with('#')) return !checkXmlName(text, Colon::never);
    const bool isHex = text.starts_with("#x");
    const char* const end = text.data() + text.size();
    std::uint32_t character = 0;
    // Comparing ptr is enough. Without digits, or when the number overflows, from_chars leaves
    // character at 0, which isXmlCharacter refuses; and any octet after the digits keeps ptr from
    // reaching the end. So #x41 passes as 0x41, while #x and #65a fail.
    return std::from_chars(text.data() + 1 + isHex, end, character, isHex ? 16 : 10).ptr == end && isXmlCharacter(character);
}

// XML 1.0 3.1, AttValue. A lenient reader would take an overlong UTF-8 form of the quote for the value's end.
bool isAttributeValue(std::string_view value)
{
    // The value comes with its quotes, and they pass through the loop like other characters.
    for (Octets rest = asOctets(value); !rest.empty();) {
        const std::size_t before = rest.size();
        const auto character = takeUtf8(rest);
        if (!character || *character == '<' || !isXmlCharacter(*character)) return false;
        // C0 A2, a long form of the quote 0x22, uses up two octets where utf8Size gives 1.
        if (std::cmp_not_equal(utf8Size(*character), before - rest.size())) return false;
        if (*character != '&') continue;
        // The reference is only looked at, not taken from rest, so its characters go through the
        // loop again as ordinary ones.
        const std::size_t end = asText(rest).find(';');
        if (end == value.npos || !isReference(asText(rest.first(end)))) return false;
    }
    return true;
}

// ---- Elements ----

void checkElement(const Encoder& encoder, std::string_view text)
{
    // Comes first because the steps below take it for granted that the text begins with "<" and a
    // name.
    if (!isWellFormedXml(text, Fragment::onlyElement)) encoder.failWith(Row::exerAnyElementFormat, text);
    constexpr std::string_view nameEnds = " \t\r\n/>";
    const std::string_view name = text.substr(1, text.find_first_of(nameEnds) - 1);
    const std::size_t colon = name.find(':');
    if (colon != name.npos) {
        const std::string_view prefix = name.substr(0, colon);
        // Setting bit 0x20 makes an ASCII capital small, so xmlfoo and XMLfoo are both refused.
        // The prefix xml itself has just three letters and is not caught here.
        const bool isReserved =
            prefix.size() > 3 && (prefix[0] | 0x20) == 'x' && (prefix[1] | 0x20) == 'm' && (prefix[2] | 0x20) == 'l';
        if (isReserved || checkXmlName(prefix, Colon::never)) encoder.failWith(Row::exerWrongPrefix, prefix);
    }
    // Without a colon npos + 1 wraps to 0, which leaves the whole name.
    const std::string_view localName = name.substr(colon + 1);
    if (checkXmlName(localName, Colon::never)) encoder.failWith(Row::exerWrongUnprefixedName, localName);

    // If the last "<" is also the first, the element is a single empty tag with no end tag to
    // compare. In <a><b/></a> it is at 7, and the name to compare starts at 9, after "</".
    if (const std::size_t last = text.rfind('<'); last != 0) {
        const std::string_view endTag = text.substr(last + 2);
        if (endTag.substr(0, endTag.find_first_of(nameEnds)) != name) encoder.failWith(Row::exerAnyElementFormat, text);
    }
}

// ---- Unknown extensions: the second component of their holder has the texts ----

// What names the type of a kept element under USE-TYPE. uri: the attribute's namespace.
std::optional<std::string_view> typeAttributeIn(std::string_view tag, std::string_view uri)
{
    // Looks for a prefixed attribute named type. A prefix that the tag doesn't declare counts as
    // the right one, while one declared for another namespace ends the search with nullopt, which
    // the caller treats as a possible match.
    for (std::string_view rest = tag; auto attribute = takeAttribute(rest);) {
        const std::string_view name = attribute->name;
        if (!name.ends_with(":type")) continue;
        const auto declared = declaredNamespace(tag, name.substr(0, name.find(':')));
        if (declared && *declared != uri) break;
        return takeWord(attribute->value, xmlSpaces);
    }
    return std::nullopt;
}

// Whether a name in the start tag may be that of the component: its namespace counts as far as the tag declares it.
bool mayName(const ValueFrame& whole, std::string_view name, std::string_view tag, const Component& component)
{
    const std::size_t colon = name.find(':');
    const bool hasPrefix = colon != name.npos;
    if (component.name != name.substr(colon + 1)) return false;
    const std::string_view uri = whole.encoder.namespaces.uriOf(component.type->nsIndex);
    // Where the tag can't settle the namespace, the answer leans towards yes, since the callers
    // refuse an element that may be taken for a known one.
    const auto declared = declaredNamespace(tag, hasPrefix ? name.substr(0, colon) : "");
    if (!declared) return hasPrefix || uri.empty(); // the document may declare the prefix
    // References are not expanded, so only the part before the first one is compared. A declared
    // urn:a&amp;b thus matches the URI urn:a&b, but also urn:abc.
    const std::size_t reference = declared->find('&');
    return reference == declared->npos ? *declared == uri : uri.starts_with(declared->substr(0, reference));
}

// Whether the component has an element that bears its name.
bool hasElement(const Type& whole, const Component& component)
{
    // Component numbers start at 1, while orderIndex counts from 0. The component of USE-ORDER
    // and, under EMBED-VALUES, the first one have no element of their own name.
    const std::size_t index = component.plan->number - 1;
    return !component.elementName.empty() && !component.type->info.is(VYR_EXER_ATTRIBUTE, VYR_EXER_ANY_ATTRIBUTES) &&
           index != whole.info.orderIndex() && !(index == 0 && whole.info.is(VYR_EXER_EMBED_VALUES));
}

} // namespace

bool isNamedLikeAComponent(const ValueFrame& whole, std::string_view element)
{
    // element is this function's own copy of the view, so the caller's text stays whole when the
    // tag is taken off.
    const std::string_view tag = takeMarkup(element).text;
    std::string_view name = tag.substr(1, tag.find_first_of(" \t\r\n/>") - 1);
    const bool isByType = namesByType(whole.type);
    if (isByType) {
        const auto type = typeAttributeIn(tag, whole.encoder.namespaces.uriOf(whole.encoder.table.controlNs));
        // A type name with a reference in it can't be compared as it stands, so it too counts as a
        // match.
        if (!type || type->find('&') != type->npos) return true; // without the attribute it is the first alternative
        name = *type;
    }
    return std::ranges::any_of(whole.type.components, [&](const Component& component) {
        // The component that holds the unknown texts is left out, as are removed ones: neither is
        // something that a kept element could be mistaken for.
        const bool isKnown = !component.plan->isRemoved && !component.plan->holdsUnknown;
        return isKnown && (isByType || hasElement(whole.type, component)) && mayName(whole, name, tag, component);
    });
}

namespace {

void writeKeptElement(ValueFrame& text, const ValueFrame& holder)
{
    // Needs a holder that was made as a part of another frame, since the names to compare with are
    // those of its parent's components.
    if (text.item.text().starts_with('<') && isNamedLikeAComponent(*holder.parent, text.item.text()))
        holder.encoder.fail(Row::misencodedValue);
    callVariant(text, VYR_EXER_VARIANT_ANY_ELEMENT);
}

// The frame returned points to holder as its parent, so holder must outlive it. If the texts are
// held through a pointer, the frame's constructor follows it and fails on null.
ValueFrame textsOf(const ValueFrame& holder)
{
    if (holder.type.components.size() < 2) holder.encoder.fail(Row::notImplementedYet);
    const Component& texts = holder.type.components[1];
    return {holder, *texts.type, holder.at + texts.plan->offset, holder.context};
}

// Hands each text to use in list order, with whether it is an element. Everything that does not
// start with "<" counts as an attribute, and the three callers must share this test so that what
// is counted is also what gets written.
template <class Use>
void forKeptTexts(const ValueFrame& holder, Use use)
{
    const ValueFrame list = textsOf(holder);
    const Elements elements{list.value()};
    if (elements.missing()) holder.encoder.fail(Row::nullInInput);
    for (auto element = elements.begin(); element != elements.end(); ++element) {
        // Stands inside the loop, so that a holder without any texts is not refused.
        refuseUnknownBinary(holder.encoder.world);
        ValueFrame frame{list, *list.type.element, element.place(), holder.context};
        // The variants read their text from item, so it must be set before use is called.
        frame.item = dataOf(frame);
        use(frame, frame.item.text().starts_with('<'));
    }
}

} // namespace

bool writeKeptAttributes(const ValueFrame& holder)
{
    bool hasElements = false;
    forKeptTexts(holder, [&](ValueFrame& frame, bool isElement) {
        // Elements can't go into the start tag. They are only noted here and are left to
        // writeKeptElements.
        hasElements |= isElement;
        if (!isElement) callVariant(frame, VYR_EXER_VARIANT_ANY_ATTRIBUTE);
    });
    return hasElements;
}

bool writeKeptElements(const ValueFrame& holder)
{
    XmlWriter& out = holder.encoder.out;
    bool hasElements = false;
    // Raised before the first line break, so that the kept elements line up as children, and taken
    // back after the last.
    out.indent += 2;
    forKeptTexts(holder, [&](ValueFrame& frame, bool isElement) {
        if (!isElement) return;
        hasElements = true;
        if (mayBreakLines(holder)) out.newLine();
        writeKeptElement(frame, holder);
        // One embedded text follows each element, kept ones included. Skipping it here would shift
        // the later texts to the wrong places.
        if (holder.embedded) writeNextText(*holder.embedded);
    });
    out.indent -= 2;
    return hasElements;
}

std::uint64_t countKeptElements(const ValueFrame& holder)
{
    std::uint64_t count = 0;
    forKeptTexts(holder, [&count](const ValueFrame&, bool isElement) { count += isElement; });
    return count;
}

// An alternative keeps a single text and not a list, so the second component is itself the string.
void writeKeptAlternative(const ValueFrame& holder)
{
    refuseUnknownBinary(holder.encoder.world);
    ValueFrame text = textsOf(holder);
    text.item = dataOf(text);
    writeKeptElement(text, holder);
}

} // namespace vyr::exer::encode

using namespace vyr;
using namespace vyr::exer;
using namespace vyr::exer::encode;

void _vyr_eex_anyattr_nlltrm_char(VyrExerEncFrame* frame)
{
    Encoder& encoder = frame->encoder;
    const auto attribute = splitAttribute(frame->item.text());
    if (!attribute || !isAttributeValue(attribute->value)) encoder.failWith(Row::exerAnyAttributeFormat, frame->item.text());
    const auto& [uri, localName, value] = *attribute;

    // Only an item of ANY-ATTRIBUTES has a parent list with instructions that count. An attribute
    // kept from an unknown extension gets an empty Info instead.
    const Info list = frame->stands(isAnyAttribute) ? frame->parent->info() : Info{};
    const VyrExerRestriction* const restriction = list.restriction();
    if (!allows(restriction, uri)) encoder.failWith(Row::exerInvalidUri, uri);
    // Without a URI the name xmlns would declare a default namespace and not be an attribute at
    // all.
    if (checkXmlName(localName, Colon::never) || (uri.empty() && localName == "xmlns"))
        encoder.failWith(Row::exerWrongUnprefixedName, localName);

    // Either the list or the item type can ask for fresh prefixes, and one of them is enough to
    // bypass the table.
    const bool mayUseTable = !list.has(VYR_EXER_FRESH_PREFIXES) && !frame->info().has(VYR_EXER_FRESH_PREFIXES);
    // An attribute without a URI gets an empty binding and so no prefix.
    const Binding binding = uri.empty() ? Binding{} : encoder.namespaces.ofUri(uri, mayUseTable);
    const bool isGenerated = binding.prefix.number != Prefix::noNumber;
    const bool excludes = restriction && restriction->flags & VYR_EXER_EXCEPT;
    // The namespace of xmlns itself is refused in every case. Other URIs have their form checked
    // when the prefix was generated, or when the restriction is of the EXCEPT kind.
    if (uri == xmlnsNamespace || ((isGenerated || excludes) && !isValidUri(uri))) encoder.failWith(Row::exerWrongUri, uri);
    beginAttribute(encoder, binding, uri, localName);
    // value still has the quotes that the program chose, so it is written without adding any.
    encoder.out.put(value);
}

void _vyr_eex_anyel_nlltrm_char(VyrExerEncFrame* frame)
{
    checkMarkupFits(*frame);
    // Both checks come before the output, since the text is then copied octet for octet, with no
    // indentation added and no namespace declared for it here.
    checkElement(frame->encoder, frame->item.text());
    frame->encoder.out.put(frame->item.text());
}
