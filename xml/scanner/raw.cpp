// Text that is wanted as it was written: QNames, the content of skipped and kept elements, attribute values in quotes.
#include <algorithm>

#include "xml/scanner/scanner.hpp"
#include "xml/text/prefixes.hpp"

namespace vyr::xml {
namespace {

// Follows the markup of an element's content just far enough to find the element's end.
class RawContent
{
public:
    // Without a capture, entities are not resolved.
    RawContent(Reader& reader, Entities& entities, TextBuffer* capture, std::size_t limit, Row tooLong)
        : reader_{reader}, entities_{entities}, capture_{capture}, limit_{limit}, tooLong_{tooLong}
    {
    }

    // Ends after the "</" of the element's own end tag.
    void read()
    {
        for (std::uint64_t depth = 0;;) {
            plainText();
            const char octet = reader_.take();
            if (octet == '&') {
                reference(false);
            } else if (octet != '<') {
                lineEnd(octet, "&#13;");
            } else if (depth == 0 && reader_.skip('/')) {
                return;
            } else {
                add('<');
                markup(depth);
            }
        }
    }

private:
    template <class Octets>
    void add(Octets octets)
    {
        if (!capture_) return;
        capture_->append(octets);
        if (capture_->size() > limit_) reader_.fail(tooLong_, capture_->size());
    }

    // Stops at the limit, so that the message names the first octet too many wherever the input's blocks end.
    void plainText()
    {
        const std::string_view run = reader_.takeRun(rawOctet);
        if (!capture_) return;
        const std::string_view fitting = run.substr(0, limit_ - capture_->size());
        reader_.source.at -= run.size() - fitting.size();
        capture_->append(fitting);
    }

    char take()
    {
        const char octet = reader_.take();
        add(octet);
        return octet;
    }

    // Whoever reads the text again normalises its line ends. A CR of the document, which is one, must not join an LF that comes
    // from an entity behind it; one that comes from an entity is none, and has to be written in another way.
    void lineEnd(char octet, std::string_view writtenCr)
    {
        if (octet != '\r')
            add(octet);
        else if (reader_.source.origin == Source::Origin::entity)
            add(writtenCr);
        else if (!reader_.isNextHere('\n'))
            add('\n');
    }

    void expect(std::string_view octets, Row row)
    {
        for (const char octet : octets)
            if (take() != octet) reader_.fail(row);
    }

    // Reads up to and including the first "last" that follows at least so many of "repeated".
    void readUpTo(char repeated, int count, char last, std::string_view writtenCr = "\n")
    {
        for (int seen = 0;;) {
            const char octet = reader_.take();
            lineEnd(octet, writtenCr);
            if (octet == last && seen == count) return;
            seen = octet == repeated ? std::min(seen + 1, count) : 0;
        }
    }

    // After "<".
    void markup(std::uint64_t& depth)
    {
        switch (take()) {
            case '/':
                --depth;
                while (take() != '>') continue;
                return;
            case '?': take(); return readUpTo('?', 1, '>');
            case '!': return commentOrCdata();
            default: depth += startTag();
        }
    }

    void commentOrCdata()
    {
        const char octet = take();
        if (octet == '[') {
            expect("CDATA[", Row::xmlCdataExpected);
            return readUpTo(']', 2, '>', "]]>&#13;<![CDATA[");
        }
        if (octet != '-') reader_.fail(Row::xmlTagSyntax);
        expect("-", Row::xmlCommentExpected);
        readUpTo('-', 1, '-');
        expect(">", Row::xmlCommentExpected);
    }

    // Whether content follows.
    bool startTag()
    {
        for (char octet = take(); octet != '>'; octet = take()) {
            if (octet == '"' || octet == '\'') value(octet);
            if (octet != '/') continue;
            expect(">", Row::xmlTagSyntax);
            return false;
        }
        return true;
    }

    void value(char quote)
    {
        for (const std::size_t level = reader_.level();;) {
            const char octet = reader_.take();
            if (octet == '<') reader_.fail(Row::xmlBadAttribute);
            if (octet == '&') {
                reference(true);
            } else if (octet == quote && reader_.level() > level) { // from an entity: it must not end the captured value
                add(std::string_view{quote == '"' ? "&quot;" : "&apos;"});
            } else {
                lineEnd(octet, " ");
                if (octet == quote) return;
            }
        }
    }

    // After "&".
    void reference(bool inAttribute)
    {
        if (reader_.skip('#')) {
            add(std::string_view{"&#"});
            characterReference(reader_, [&] { return take(); });
            return;
        }
        if (!capture_) {
            take();
            while (take() != ';') continue;
            return;
        }
        if (!isOf(reader_.need(), nameOctet)) reader_.refuse(Row::xmlBadEntityReference);
        const Text name = reader_.name();
        reader_.expect(';', Row::xmlBadEntityReference);
        if (!predefinedEntity(name.text)) return entities_.enter(name, inAttribute);
        add('&');
        add(name.text);
        add(';');
    }

    Reader& reader_;
    Entities& entities_;
    TextBuffer* const capture_;
    const std::size_t limit_;
    const Row tooLong_;
};

bool escapesApostrophes(const Attribute& attribute) { return attribute.hasApostrophe && attribute.hasQuotationMark; }

} // namespace

void Scanner::skipContent()
{
    RawContent{reader_, entities_, nullptr, 0, Row::valueBufferTooSmall}.read();
    readEndTag();
}

std::string_view Scanner::captureContent(std::size_t limit, Row tooLong)
{
    result_.clear();
    RawContent{reader_, entities_, &result_, limit, tooLong}.read();
    readEndTag();
    return result_.view();
}

// Elsewhere the offsets would name foreign octets, and a reference to an entity would outlive the entity's declaration.
std::optional<std::string_view> Scanner::verbatim(const Tag& tag, std::uint64_t end) const
{
    if (!tag.isInDocument || entities_.areDeclared() || end < tag.offset) return std::nullopt;
    return reader_.inBlock(tag.offset, end);
}

// Only names before colons count: a word such as unit="m" must not change a text that is kept as it stands, nor its length.
bool Scanner::usesOuterPrefix(const Tag& tag, std::string_view text)
{
    for (std::size_t colon = 0; (colon = text.find(':', colon)) != text.npos; ++colon) {
        std::size_t start = colon;
        while (start != 0 && isInPrefix(text[start - 1])) --start;
        if (start != colon && namespaces_.isDeclaredOutside(text.substr(start, colon - start), tag.depth)) return true;
    }
    return false;
}

// Any name counts, also a mere word: a declaration too many does no harm here.
void Scanner::collectPrefixes(std::string_view text)
{
    namespaces_.beginUse();
    forEachName(text, [this](std::string_view name) { namespaces_.use(name); });
}

std::size_t Scanner::writtenSize(const Declaration& declaration)
{
    return std::string_view{R"( xmlns:="")"}.size() + declaration.prefix().size() + declaration.nameLength;
}

Name Scanner::readQName()
{
    const std::string_view first = isCharacter() ? utf8() : std::string_view{};
    Name name{{{}, {reader_.source.line, position().column - static_cast<std::uint32_t>(first.size())}}, 0, nullptr};
    if (first.empty()) return name;

    const std::size_t depth = std::min(scopeDepth_, reader_.depth); // next may read the start tag of a child
    result_.clear();
    do {
        result_.append(utf8());
        next();
    } while (isCharacter() && (item_ >= 0x80 || isOf(static_cast<char>(item_), nameOctet)));
    name.text = result_.view();
    name.localStart = name.text.find(':', 1) + 1; // a leading colon is left to the name check
    name.namespaceName = namespaces_.ofQName(name, depth);
    return name;
}

std::size_t Scanner::quotedSize(const Attribute& attribute)
{
    const std::string_view value = attribute.value.text;
    const auto escaped = static_cast<std::uint64_t>(escapesApostrophes(attribute) ? std::ranges::count(value, '\'') : 0);
    // On 32 bits a size that no block can have is better than one that has wrapped.
    return static_cast<std::size_t>(std::min<std::uint64_t>(2 + value.size() + 5 * escaped, PTRDIFF_MAX));
}

char* Scanner::writeQuoted(const Attribute& attribute, char* out) const
{
    std::string_view rest = attribute.hasReference ? attribute.value.text : std::string_view{};
    for (std::size_t ampersand; (ampersand = rest.find('&')) != rest.npos;) {
        rest.remove_prefix(ampersand + 1);
        takeReference(reader_, rest);
    }

    const char quote = attribute.hasQuotationMark ? '\'' : '"';
    *out++ = quote;
    for (const char octet : attribute.value.text) {
        if (octet == '\'' && escapesApostrophes(attribute))
            out = std::ranges::copy(std::string_view{"&apos;"}, out).out;
        else
            *out++ = octet;
    }
    *out++ = quote;
    return out;
}

} // namespace vyr::xml
