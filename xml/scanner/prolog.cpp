// What precedes the root element: byte-order mark, XML declaration, comments, processing instructions, DOCTYPE (XML 1.0 2.8).
#include <algorithm>

#include "vyr/flags.h"
#include "xml/scanner/dtd.hpp"
#include "xml/scanner/markup.hpp"
#include "xml/scanner/scanner.hpp"

namespace vyr::xml {
namespace {

constexpr Row badDeclaration = Row::xmlBadDeclaration;

bool isUtf8(std::string_view encoding)
{
    const auto upper = [](char octet) { return isAsciiLetter(octet) ? static_cast<char>(octet & ~0x20) : octet; };
    const auto is = [&](std::string_view name) { return std::ranges::equal(encoding, name, {}, upper); };
    return is("UTF-8") || is("US-ASCII");
}

// Reads name="token". The token is valid until the buffer is used again.
Text readPseudoAttribute(Reader& reader, std::string_view name, TextBuffer& buffer)
{
    if (!reader.keyword(name)) reader.fail(badDeclaration);
    reader.skipSpace();
    reader.expect('=', badDeclaration);
    reader.skipSpace();
    const char quote = reader.take();
    if (quote != '"' && quote != '\'') reader.fail(badDeclaration);

    const InputPosition position = reader.source.position();
    if (name != "version" && !isAsciiLetter(reader.need())) reader.refuse(badDeclaration);
    buffer.clear();
    while (isOf(reader.need(), nameOctet) && isOf(reader.need(), plainOctet)) buffer.append(reader.take());
    if (reader.take() != quote || buffer.size() == 0) reader.fail(badDeclaration);
    return {buffer.view(), position};
}

// After "<?xml".
void readXmlDeclaration(Reader& reader, Arena& arena, TextBuffer& buffer)
{
    reader.skipSpace();
    const std::string_view version = arena.copy(readPseudoAttribute(reader, "version", buffer).text);
    reader.skipSpace();

    std::optional<std::string_view> encoding;
    if (reader.need() == 'e') {
        const Text name = readPseudoAttribute(reader, "encoding", buffer);
        const bool isRelaxed = (reader.world.internalFlags & VYR_IF_RELAXED) != 0;
        if (!isRelaxed && !isUtf8(name.text)) reader.fail(Row::xmlEncodingUnsupported, name, NameCheck::none);
        encoding = arena.copy(name.text);
        reader.skipSpace();
    }

    Standalone standalone = Standalone::absent;
    if (reader.need() == 's') {
        const std::string_view answer = readPseudoAttribute(reader, "standalone", buffer).text;
        if (answer != "yes" && answer != "no") reader.fail(badDeclaration);
        standalone = answer == "yes" ? Standalone::yes : Standalone::no;
        reader.skipSpace();
    }
    reader.expect('?', badDeclaration);
    reader.expect('>', badDeclaration);
    if (reader.listener) reader.listener->xmlDeclaration(version, encoding, standalone);
}

// Nearly every document has the declaration in this spelling, or none.
void skipUsualDeclaration(Reader& reader)
{
    Source& source = reader.source;
    const bool isUsual = !reader.listener && std::string_view{source.at, source.end}.starts_with(xmlDeclaration);
    if (isUsual) source.at += xmlDeclaration.size();
}

// XML 1.0 4.3.3: EF BB BF for UTF-8. The other two are those of UTF-16.
void skipByteOrderMark(Reader& reader)
{
    for (const char octet : {'\xFE', '\xFF'})
        if (reader.skip(octet)) reader.fail(Row::xmlEncodingUnsupported, "UTF-16");
    if (!reader.skip('\xEF')) return;
    reader.expect('\xBB', Row::xmlStartTagOrDoctypeExpected);
    reader.expect('\xBF', Row::xmlStartTagOrDoctypeExpected);
}

} // namespace

Tag& Scanner::readProlog()
{
    constexpr Row noMarkup = Row::xmlStartTagOrDoctypeExpected;
    if (!reader_.has(Options::noByteOrderMark)) skipByteOrderMark(reader_);

    std::optional<std::string_view> doctype;
    for (skipUsualDeclaration(reader_);;) {
        reader_.skipSpace();
        reader_.expect('<', noMarkup);
        if (reader_.skip('?')) {
            // Also behind a comment, where XML allows no declaration: it may name another encoding.
            const std::string_view target = reader_.name().text;
            if (target == "xml")
                readXmlDeclaration(reader_, elements_, markup_);
            else
                readProcessingInstruction(reader_, target, markup_);
        } else if (!reader_.skip('!')) {
            break;
        } else if (reader_.skip('-')) {
            readComment(reader_, markup_);
        } else {
            reader_.expect('D', Row::xmlTagSyntax);
            if (reader_.has(Options::doctypeIsBadSyntax)) fail(Row::xmlTagSyntax);
            if (reader_.has(Options::refusesDoctype)) fail(Row::xmlDoctypeNotAllowed);
            if (doctype) fail(Row::xmlDuplicateDtd);
            doctype = readDoctype(reader_, entities_, lasting_, markup_);
        }
    }

    readMarkup();
    if (isEndTag()) fail(Row::xmlStartOrEmptyTagExpected);
    Tag& root = tag();
    if (doctype && (flags_ & STRICT_ENCODING_DECODING_RULES) && *doctype != root.name.text)
        fail(Row::xmlRootNotDoctype, root.name);
    return root;
}

} // namespace vyr::xml
