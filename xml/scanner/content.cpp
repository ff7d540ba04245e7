// The next item: characters in UTF-8, line ends, CDATA sections, and the white-space modes.
#include "core/primitives/utf8.hpp"
#include "xml/scanner/markup.hpp"
#include "xml/scanner/scanner.hpp"

namespace vyr::xml {

// Most octets that are not plain characters begin a tag or are the line end between two tags.
void Scanner::readSpecial(Row impossibleLead)
{
    Source& source = reader_.source;
    // Both octets must be in the window, since at[1] is read without a refill. A "<" that ends a
    // block goes to readAny, whose peek can fetch the next block.
    if (source.end - source.at < 2 || source.syntax != Syntax::content) return readAny(impossibleLead);
    if (source.at[0] == '<' && source.at[1] == '/') {
        source.at += 2;
        return readEndTag();
    }
    if (source.at[0] == '<' && isOf(source.at[1], nameOctet)) {
        ++source.at;
        return readStartTag();
    }
    if (source.at[0] != '\n') return readAny(impossibleLead);
    item_ = *source.at++;
    source.startLine();
}

void Scanner::readAny(Row impossibleLead)
{
    Source& source = reader_.source;
    for (;;) {
        // Asked before plainClass is reset, since readBracket marks a held bracket with class 0.
        // That bracket has already been taken from the source, so it is handled again without
        // reading an octet.
        const bool heldBracket = source.holdsBracket();
        source.plainClass = plainOctet;
        if (!heldBracket && reader_.peek() == Reader::endOfInput) return clear();
        const char octet = heldBracket ? ']' : *source.at++;
        // Worked out on each pass, because markup without an item and entity references send the
        // loop round again, perhaps with another syntax or source.
        const bool knowsMarkup = source.syntax == Syntax::content || source.syntax == Syntax::attributeValue;

        if (octet == '<' && knowsMarkup) {
            if (readMarkup()) return;
        } else if (octet == '&' && knowsMarkup) {
            if (const std::optional<std::uint32_t> character = entities_.readReference()) return deliver(*character);
        } else if (octet == ']' && source.syntax == Syntax::cdata) {
            if (readBracket()) return;
        } else if (isOf(octet, spaceOctet)) {
            readLineEnd(octet);
            // CR LF is one item by now and gives one space. White space from a character reference
            // goes through deliver instead, so &#10; stays a line feed.
            if (source.syntax == Syntax::attributeValue) item_ = ' ';
            return;
        } else if (static_cast<std::uint8_t>(octet) >= 0x80) {
            return readUtf8(static_cast<std::uint8_t>(octet), impossibleLead);
        } else {
            return deliver(static_cast<std::uint32_t>(octet));
        }
    }
}

void Scanner::deliver(std::uint32_t character)
{
    // Must come before the check, because isSpace looks at the item: a tab passes, a 1 fails.
    setCharacter(character);
    if (character < ' ' && !isSpace()) fail(Row::xmlBadDocumentCharacter, character);
}

// XML 1.0 2.11: CR LF and a lone CR are read as LF. A CR in an entity's text was written as a character reference, and stays.
void Scanner::readLineEnd(char octet)
{
    Source& source = reader_.source;
    if (octet == '\r' && source.origin != Source::Origin::entity) {
        if (reader_.isNextHere('\n')) ++source.at;
        octet = '\n';
    }
    if (octet == '\n') source.startLine();
    item_ = octet;
}

// RFC 3629 3: only the shortest form, no surrogates, nothing above 10FFFF.
void Scanner::readUtf8(std::uint8_t lead, Row impossibleLead)
{
    if (lead >= 0xF8 && impossibleLead != Row::badUtf8) fail(impossibleLead, lead);
    const int length = utf8Length(lead);
    if (length < 2 || length > 4) fail(Row::badUtf8);

    // The shift binds tighter than the mask. For E2 82 AC the length is 3, the mask 0F and the
    // start value 2; the loop then makes 82 and 20AC.
    std::uint32_t character = lead & 0x7Fu >> length;
    for (int index = 1; index < length; ++index) {
        const int octet = reader_.peek();
        if (octet == Reader::endOfInput) fail(Row::badUtf8);
        if ((octet & 0xC0) != 0x80) reader_.refuse(Row::badUtf8);
        ++reader_.source.at;
        character = character << 6 | (static_cast<std::uint32_t>(octet) & 0x3F);
    }
    // The size check finds longer forms: C1 81 gives 41, which needs one octet, not two.
    if (utf8Size(character) != length || isSurrogate(character) || character > 0x10FFFF) fail(Row::badUtf8);
    setCharacter(character);
}

// After a "]" in a CDATA section. False when it began the section's end.
bool Scanner::readBracket()
{
    Source& source = reader_.source;
    const auto follows = [&](char octet) {
        if (reader_.peek() == Reader::endOfInput) fail(Row::xmlCdataNotFinished);
        return reader_.skip(octet);
    };
    // With "]]]>" the first call takes two brackets, finds no ">", delivers one and holds the
    // other. The next call starts from the held one, takes the third and the ">", and ends the
    // section.
    if (follows(']')) {
        if (follows('>')) {
            source.syntax = Syntax::content;
            source.isInMarkup = false;
            if (reader_.listener) reader_.listener->cdataEnds();
            return false;
        }
        source.plainClass = 0; // the second bracket may still begin the end
    }
    item_ = ']';
    return true;
}

// After "<". Whether the markup was an item.
bool Scanner::readMarkup()
{
    Source& source = reader_.source;
    // Set before more is read, so that leaveEntity fails if an entity ends inside markup that it
    // began. For a CDATA section it stays set until readBracket finds the end.
    source.isInMarkup = true;
    if (reader_.skip('/')) {
        readEndTag();
        return true;
    }
    if (reader_.skip('?')) {
        readProcessingInstruction(reader_, reader_.name().text, markup_);
        source.isInMarkup = false;
        return false;
    }
    if (!reader_.skip('!')) {
        readStartTag();
        return true;
    }
    if (reader_.skip('-')) {
        readComment(reader_, markup_);
        source.isInMarkup = false;
        return false;
    }
    // Only a CDATA section is left, so "<!DOCTYPE" in content fails here.
    reader_.expect('[', Row::xmlTagSyntax);
    if (!reader_.keyword("CDATA")) fail(Row::xmlCdataExpected);
    reader_.expect('[', Row::xmlCdataExpected);
    source.syntax = Syntax::cdata;
    if (reader_.listener) reader_.listener->cdataStarts();
    return false;
}

// ---- White space ----

void Scanner::nextNonSpace()
{
    Source& source = reader_.source;
    do {
        // A held bracket comes before the octets at source.at, so skipping blanks now would lose
        // those that follow it. Line ends are left to nextAscii, because they must be counted.
        if (!source.holdsBracket()) {
            const char* at = source.at;
            while (at != source.end && (*at == ' ' || *at == '\t')) ++at;
            source.at = at;
        }
        nextAscii();
    } while (isSpace());
}

void Scanner::setWhiteSpace(WhiteSpace mode)
{
    reader_.source.whiteSpace = mode;
    if (mode != WhiteSpace::replace && mode != WhiteSpace::collapse) return;
    reader_.source.isAfterSpace = isSpace();
    if (isSpace()) item_ = ' ';
}

void Scanner::applyWhiteSpaceMode()
{
    Source& source = reader_.source;
    if (source.whiteSpace == WhiteSpace::keep) return;
    // Expects a white-space item. When collapsing, the first of a run becomes a space and sets
    // isAfterSpace; the second comes here and is replaced by the next item that is not white
    // space.
    if (source.whiteSpace == WhiteSpace::drop || (source.whiteSpace == WhiteSpace::collapse && source.isAfterSpace)) {
        nextNonSpace();
        source.isAfterSpace = false;
        return;
    }
    item_ = ' ';
    source.isAfterSpace = true;
}

// ---- Several characters at once ----

std::string_view Scanner::utf8()
{
    return {reinterpret_cast<const char*>(utf8_), static_cast<std::size_t>(putUtf8(character(), utf8_))};
}

// Extends the item to a run without copying. This needs the item to be the one octet before
// source.at; otherwise only the item is returned, from utf8_. A run stops at the window's end, so
// a long text comes in several pieces.
template <class Class>
std::string_view Scanner::takeRun(Class belongs)
{
    if (!isInWindow()) return utf8();
    Source& source = reader_.source;
    const char* const first = source.at - 1;
    source.at += runLength(asOctets({source.at, source.end}), belongs);
    return {first, source.at};
}

std::string_view Scanner::run() { return takeRun(plainOctets); }
std::string_view Scanner::word() { return isSpace() ? utf8() : takeRun(wordOctets); }

} // namespace vyr::xml
