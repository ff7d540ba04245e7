// Start tags with their attributes, end tags, and the checks at an element's end (XML 1.0 3.1).
#include <algorithm>
#include <cstring>
#include <utility>

#include "core/base/reversed.hpp"
#include "vyr/flags.h"
#include "xml/scanner/scanner.hpp"
#include "xml/text/reserved_namespaces.hpp"

namespace vyr::xml {

// Reads start and end tags and checks an element's attributes when it ends. A start tag becomes
// the innermost open element at once, but its names get their namespaces only after its attributes
// are read, since a declaration may follow the names that rely on it. Short ways serve names and
// values that lie in one piece and end tags that match exactly; the rest goes to slower methods
// with the same results. An end tag is recorded first and compared with its element later. Tag
// records and copied texts live in elements_, while markup_ holds one value at a time during its
// gathering.
[[gnu::always_inline]] inline void Scanner::readName(Name& name)
{
    Source& source = reader_.source;
    const char* const colon = source.at + runLength(asOctets({source.at, source.end}), localNameOctets);
    // The short way leaves the name's text where it lies in the source, so it needs a source that
    // lasts. A run that is empty, holds a prefix or reaches the end of the window goes to
    // readAnyName.
    if (colon == source.at || colon == source.end || *colon == ':' || !source.lasts) return readAnyName(name);
    name = {{{source.at, colon}, source.position()}, 0, nullptr};
    source.at = colon;
}

void Scanner::readAnyName(Name& name)
{
    const Text text = reader_.name();
    // Without a colon, find returns npos and adding 1 wraps to 0, which is how Name says it has no
    // prefix. For "p:id" the colon is at 1, so the local name starts at 2.
    name = {{reader_.keep(text.text, elements_), text.position}, text.text.find(':') + 1, nullptr};
}

// After "<".
void Scanner::readStartTag()
{
    Source& source = reader_.source;
    Tag& tag = elements_.make<Tag>();
    // The "<" is already taken, so its place is one octet back.
    tag.offset = source.offset() - 1;
    tag.attributes = {};
    tag.declarations = nullptr;
    tag.isInDocument = source.origin == Source::Origin::document;
    tag.parent = open_;
    tag.depth = ++reader_.depth;
    open_ = &tag;

    source.isInMarkup = true;
    readName(tag.name);
    tag.isEmpty = false;
    // If ">" follows the name directly, the empty attribute and declaration lists set above stand,
    // and both attribute steps are passed over.
    const bool mayHaveAttributes = !reader_.skip('>');
    if (mayHaveAttributes) readAttributes(tag);
    source.isInMarkup = false;

    // This must wait for readAttributes: in <p:a xmlns:p="urn:x"> the tag's own prefix is declared
    // after its name.
    tag.name.namespaceName = namespaces_.ofElement(tag.name);
    if (mayHaveAttributes) resolveAttributes(tag);
    tag.endOffset = lastTagEnd_ = source.offset();
    // Taken last, so that the mark also covers the declarations, attributes and texts put into the
    // arena for this tag.
    tag.end = elements_.mark();
    item_ = startTagItem;
}

// The rest of a start tag after its name.
void Scanner::readAttributes(Tag& tag)
{
    attributes_.clear();
    // last points to the link that the next declaration fills, which keeps the list in document
    // order without a search for its tail.
    for (Declaration** last = &tag.declarations;;) {
        // Space is optional before ">" and "/>" but required before an attribute, so it is noted
        // here and judged only once both ends are ruled out. In a="1"b="2" the second attribute is
        // refused.
        const bool isSeparated = reader_.skipSpace();
        if (reader_.skip('>')) break;
        if (reader_.skip('/')) {
            reader_.expect('>', Row::xmlTagSyntax);
            tag.isEmpty = true;
            break;
        }
        if (!isSeparated) reader_.refuse(Row::xmlBadAttribute);

        Attribute attribute;
        attribute.depth = tag.depth;
        readName(attribute.name);
        reader_.skipSpace();
        reader_.expect('=', Row::xmlEqualSignExpected);
        reader_.skipSpace();
        const char quote = reader_.take();
        if (quote != '"' && quote != '\'') fail(Row::xmlBadAttribute);
        readValue(attribute, quote);

        if (Namespaces::isDeclaration(attribute.name)) {
            Declaration& declaration = elements_.make<Declaration>();
            // markup_ is free as a buffer here, because gatherValue has already copied the value
            // out of it. The view may lie in markup_, so use it before the next value is read.
            const std::string_view name = expand(attribute, markup_);
            namespaces_.declare(declaration, attribute.name, {name, attribute.value.position});
            *last = &declaration;
            last = &declaration.nextInTag;
            if (reader_.listener) reader_.listener->namespaceDeclared(declaration);
            // Unless declarations are kept, they don't appear among the tag's attributes.
            if (!reader_.has(Options::keepsDeclarations)) continue;
        }
        // The records are gathered outside elements_, because texts of names and values may go
        // into that arena between them, and tag.attributes must be one unbroken array.
        std::memcpy(attributes_.extend(sizeof attribute), &attribute, sizeof attribute);
    }
    if (attributes_.size() == 0) return;
    void* const records = std::memcpy(elements_.allocate(attributes_.size()), attributes_.data(), attributes_.size());
    tag.attributes = {static_cast<Attribute*>(records), attributes_.size() / sizeof(Attribute)};
}

void Scanner::resolveAttributes(Tag& tag)
{
    for (Attribute& attribute : Reversed{tag.attributes})
        attribute.name.namespaceName = namespaces_.ofAttribute(attribute.name);
}

// ---- Attribute values ----

void Scanner::readValue(Attribute& attribute, char quote)
{
    Source& source = reader_.source;
    attribute.value.position = source.position();
    attribute.value.text = reader_.takeRun(plainValueOctet);
    // The run stops at either quote, so a value such as "it's" is gathered too. Only the value's
    // own quote right after the run allows the short way.
    if (source.at == source.end || *source.at != quote) return gatherValue(attribute, quote);
    // The has... flags keep their false defaults here, as the run can hold neither quotes nor "&".
    attribute.value.text = reader_.keep(attribute.value.text, elements_);
    ++source.at;
}

// The rest of a value that holds references, quotes or line ends, or goes beyond the window.
void Scanner::gatherValue(Attribute& attribute, char quote)
{
    constexpr std::size_t none = SIZE_MAX;
    const std::size_t level = reader_.level();
    std::size_t reference = none; // where the one that is open begins
    InputPosition referencePosition{};

    markup_.clear();
    markup_.append(attribute.value.text);
    for (;;) {
        const char octet = reader_.take();
        // A quote from an entity's text is data. Only one read at the level where the value began
        // can close it.
        const bool isFromEntity = reader_.level() > level;
        if (octet == '<') fail(Row::xmlBadAttribute);
        if (octet == '&' || (octet == quote && !isFromEntity)) {
            // A reference must reach its ";" before another "&" or the closing quote: "&amp"
            // without one fails here.
            if (reference != none) fail(Row::xmlBadEntityReference);
            if (octet == quote) break;
            // The index of the "&" itself, which is appended just below.
            reference = markup_.size();
            referencePosition = position();
        }
        // An entity's CR is no part of a line end. In the value it could be taken for one, so it becomes its space at once.
        markup_.append(octet == '\r' && reader_.source.origin == Source::Origin::entity ? ' ' : octet);
        if (octet == ';' && reference != none) resolveInValue(std::exchange(reference, none), referencePosition, isFromEntity);
        // While a reference is open, octets are taken singly: ";" is a plain value octet, and a
        // run would swallow it unseen.
        if (reference == none) markup_.append(reader_.takeRun(plainValueOctet));
    }

    const std::string_view value = attribute.value.text = elements_.copy(markup_.view());
    attribute.hasApostrophe = value.find('\'') != value.npos;
    attribute.hasQuotationMark = value.find('"') != value.npos;
    // With replacesReferences, an "&" in the value is a finished character and must not be
    // expanded again: "a&amp;b" is stored as "a&b". Without the option it stays as written and
    // expand replaces it later.
    attribute.hasReference = value.find('&') != value.npos && !reader_.has(Options::replacesReferences);
}

// The value gathered so far ends with a reference, which begins at start.
void Scanner::resolveInValue(std::size_t start, InputPosition position, bool isFromEntity)
{
    // The ";" is already appended. For "x&lt;" start is 1, reference is "lt;" and name is "lt".
    std::string_view reference = markup_.view().substr(start + 1);
    const Text name{reference.substr(0, reference.size() - 1), position};
    if (name.text.empty()) fail(Row::xmlBadEntityReference);
    if (!name.text.starts_with('#') && !predefinedEntity(name.text)) {
        // name is a view into markup_, so the entity is entered before the reference is cut off.
        entities_.enter(name, true);
        // A CR in front of the reference must not join an LF after it. Read as a value it is a space, so it becomes one now.
        const bool followsCr = markup_.view().substr(0, start).ends_with('\r');
        // For "a", CR, "&e;" start is 2; one octet more is cut, which leaves "a" for the space to
        // follow.
        markup_.shorten(start - followsCr);
        if (followsCr) markup_.append(' ');
        return;
    }

    // White space from an entity's text is read as a space even where a reference stands for it.
    const bool isReplaced = reader_.has(Options::replacesReferences);
    if (!isReplaced && !isFromEntity) return;
    const std::uint32_t character = takeReference(reader_, reference);
    // Without the option only tab, LF and CR go on from here: &#10; in an entity's text becomes a
    // space, while &#65; stays as written. The test against space comes first, so the cast to char
    // loses nothing.
    if (!isReplaced && !(character < ' ' && isOf(static_cast<char>(character), spaceOctet))) return;
    markup_.shorten(start);
    markup_.appendUtf8(isReplaced ? character : ' ');
}

// The result is the attribute's own text or a view of result_. The latter holds only until result_
// changes.
std::string_view Scanner::expandedValue(const Attribute& attribute)
{
    charge(attribute.value.text.size());
    return expand(attribute, result_);
}

std::string_view Scanner::expand(const Attribute& attribute, TextBuffer& buffer) const
{
    std::string_view rest = attribute.value.text;
    if (!attribute.hasReference) return rest;
    buffer.clear();
    for (std::size_t ampersand; (ampersand = rest.find('&')) != rest.npos;) {
        buffer.append(rest.substr(0, ampersand));
        rest.remove_prefix(ampersand + 1);
        // takeReference moves rest past the ";". What it yields is not searched again, so
        // "&amp;lt;" gives "&lt;" and not "<".
        buffer.appendUtf8(takeReference(reader_, rest));
    }
    buffer.append(rest);
    return buffer.view();
}

// ---- End tags ----

inline void Scanner::finishEndTag()
{
    reader_.source.isInMarkup = false;
    lastTagEnd_ = reader_.source.offset();
    item_ = endTagItem;
}

// After "</". The name of an end tag that fits the innermost element is that element's own text, so that requireEndTag only
// has to compare addresses.
void Scanner::readEndTag()
{
    Source& source = reader_.source;
    // An entity's text may end only elements deeper than source.depth, so it can't close one that
    // was open around it.
    if (source.origin == Source::Origin::entity && reader_.depth <= source.depth) fail(Row::xmlEntityNotWellFormed);

    const std::string_view expected = open_->name.text;
    const std::size_t size = expected.size();
    // The strict comparison leaves room for the ">" at source.at[size]. A tag such as "</a >" does
    // not fit and takes the longer way.
    const bool fits = static_cast<std::size_t>(source.end - source.at) > size && source.at[size] == '>' && size != 0 &&
                      equalShort(source.at, expected.data(), size);
    if (!fits) [[unlikely]]
        return readOtherEndTag();
    endTag_ = {{expected, source.position()}, open_->name.localStart, nullptr};
    source.at += size + 1;
    finishEndTag();
}

void Scanner::readOtherEndTag()
{
    reader_.source.isInMarkup = true;
    Text name = reader_.name();
    if (name.text == open_->name.text) {
        // Take the element's own text here too, or the comparison of addresses would miss a name
        // that matches.
        name.text = open_->name.text;
    } else {
        // A wrong name is no error yet. It is copied, as the reader moves on before compareEndTag
        // can report it.
        strayName_.clear();
        strayName_.append(name.text);
        name.text = strayName_.view();
    }
    endTag_ = {name, name.text.find(':') + 1, nullptr};
    reader_.skipSpace();
    reader_.expect('>', Row::xmlTagSyntax);
    finishEndTag();
}

void Scanner::compareEndTag(const Tag& tag)
{
    skipSpace();
    if (!isEndTag()) fail(Row::xmlEndTagExpected);
    if (endTag_.text != tag.name.text) fail(Row::xmlEndTagMismatch, endTag_);
}

// ---- The end of an element ----

void Scanner::discardElement(Tag& tag)
{
    if (!tag.isEmpty) {
        skipContent();
        requireEndTag(tag);
    }
    // With false, unused attributes of a skipped element pass, but repeated control attributes
    // still fail.
    checkAttributes(tag, false);
    if (!reader_.has(Options::keepsScope)) closeScope(tag);
}

void Scanner::markRepeated(Tag& tag)
{
    // Up to 16 attributes are compared in pairs, at most 120 comparisons. Beyond that a hash table
    // keeps the work from growing with the square of their number.
    constexpr std::size_t few = 16;
    const auto counts = [](const Attribute& attribute) { return attribute.state != Attribute::State::removed; };
    HashTable seen{world()};
    for (Attribute& attribute : tag.attributes) {
        const Name& name = attribute.name;
        if (!counts(attribute)) continue;
        if (tag.attributes.size() > few) {
            // The first of a name finds nullptr and stays unmarked; later ones are marked. Names
            // match by namespace and local part, so p:a and q:a repeat each other if both prefixes
            // stand for one namespace.
            attribute.isRepeated = std::exchange(seen[{name.namespaceName, name.local()}], &attribute) != nullptr;
        } else {
            attribute.isRepeated = std::any_of(tag.attributes.data(), &attribute, [&](const Attribute& earlier) {
                return counts(earlier) && earlier.name.is(name.namespaceName, name.local());
            });
        }
    }
}

bool Scanner::isSchemaHint(const Name& attribute) const
{
    const std::string_view name = attribute.local();
    return !controlNamespace_ && (name == "schemaLocation" || name == "noNamespaceSchemaLocation") && attribute.namespaceName &&
           attribute.namespaceName == schemaInstanceNamespace;
}

bool Scanner::isUnknown(const Attribute& attribute) const
{
    const bool isControl = controlNamespace_ && attribute.name.namespaceName == controlNamespace_;
    return attribute.state == Attribute::State::unused && !isControl && !(flags_ & VYR_SKIP_UNKNOWN_XML) &&
           !isSchemaHint(attribute.name);
}

bool Scanner::hasMore(const Tag& tag) const
{
    return isStartTag() || std::ranges::any_of(tag.attributes, [this](const Attribute& one) { return isUnknown(one); });
}

void Scanner::checkAttributes(Tag& tag, bool reportsUnused)
{
    bool isMarked = false;
    // Goes from the last attribute to the first, so of several faults the one latest in the tag is
    // reported.
    for (const Attribute& attribute : Reversed{tag.attributes}) {
        if (attribute.state == Attribute::State::removed) continue;
        const bool isUnused = reportsUnused && attribute.state == Attribute::State::unused;
        if (!controlNamespace_ || attribute.name.namespaceName != controlNamespace_) {
            if (isUnused && isUnknown(attribute)) fail(Row::exerUnknownAttribute, attribute.name);
            continue;
        }
        if (isUnused && attribute.name.local() == "nil") fail(Row::exerNilNotAllowed, tag.name);
        // Marking waits for the first control attribute and runs once. It writes to the records
        // this loop reads, so the next line sees the result.
        if (!std::exchange(isMarked, true)) markRepeated(tag);
        if (attribute.isRepeated) fail(Row::exerAttributeRepeated, attribute.name);
    }
}

} // namespace vyr::xml
