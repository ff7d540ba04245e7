/*
 * Splits the input into tags and single octets of text, one block at a time. The quick paths in
 * the header take what lies whole in the current block; the functions here deal with white space,
 * markup and whatever is cut by the end of a block. After Token::opening just the "<" has been
 * read, so the caller must take the tag before it looks again. When peek or octet reaches the end
 * of a block, nextBlock saves the pending copy and the text position before it asks for more
 * input.
 */
#include "xml/xer/decode/reader.hpp"

#include <algorithm>
#include <cstring>
#include <utility>

#include "coder/decode/budgets.hpp"
#include "xml/text/digit_reading.hpp"
#include "xml/text/writer.hpp"

namespace vyr::xer::decode {

TagName::TagName(std::string_view name) : text{name}
{
    const Octets octets = asOctets(name);
    if (name.empty() || name.size() > longestTagName || !isAsciiLetter(octets.front()) || name.back() == '-') return;
    if (!std::ranges::all_of(octets, [](std::uint8_t octet) { return continuesName[octet]; })) return;
    // The ">" is put behind a name that leaves room for it, so that one comparison covers both:
    // "age" becomes "age>".
    if (name.copy(head_.data(), head_.size()) < head_.size()) head_[name.size()] = '>';
    // takeTag looks at two octets after the name, for "/>". For "age" at least 5 octets must
    // therefore be ahead.
    needed_ = std::max(name.size() + 2, head_.size());
}

// ---- Tokens ----

Token Reader::lookFurther(Gap gap)
{
    for (;;) {
        if (gap == Gap::skipped && !isCanonical) takeLongRun(xmlSpaceOctets);
        character = octet();
        if (character != '<') {
            if (gap != Gap::skipped || !isXmlSpace(character)) return token = Token::text;
            // White space gets here under CXER, which refuses it, or when the run above stopped at
            // the end of a block and goes on in the next one.
            refuseIfCanonical(Canonical::whitespace);
            continue;
        }
        const std::uint8_t first = peek();
        if (first == '/') {
            ++at_;
            return token = Token::end;
        }
        // Under CXER "<?" counts as an opening tag, and readName then refuses the "?". "<!" goes
        // on to skipMarkup, which refuses it itself.
        if (first != '!' && (first != '?' || isCanonical)) return token = Token::opening;
        skipMarkup();
        if (gap == Gap::inString) fail(Row::xmlUnexpectedComment);
        // The blank keeps the two sides of a comment apart: 4<!-- x -->2 reads as "4", " ", "2"
        // and not as 42.
        if (gap == Gap::inWord) {
            character = ' ';
            return token = Token::text;
        }
    }
}

// Returns the octet after the name. A name that may not stay in the window until its tag has ended is copied.
std::uint8_t Reader::readName()
{
    if (!isAsciiLetter(peek())) {
        ++at_;
        fail(Row::xmlTagNameExpected);
    }
    const auto isInName = [](std::uint8_t octet) { return continuesName[octet]; };
    name = asText(takeRun(isInName));
    // Skipping white space or reading "/>" may load the next block, and a name that points into
    // the old one would be lost.
    if (name.size() > longestTagName || ahead() < 2 || isXmlSpace(*at_)) [[unlikely]] {
        std::size_t size = 0;
        for (std::string_view run = name;; run = asText(takeRun(isInName))) {
            if (run.size() > longestTagName - size) {
                // Goes back to just after the first octet too many, so that the message gives that
                // position. If the limit were 10, with 6 octets stored and a run of 9, at_ would
                // go back by 4, to the end of the 11th octet. This never leaves the current block.
                at_ -= size + run.size() - (longestTagName + 1);
                fail(Row::xmlTagNameTooLong, longestTagName);
            }
            size += run.copy(&nameRoom_[size], run.size());
            if (!isInName(peek())) break;
        }
        name = {nameRoom_.data(), size};
    }
    // Needs no check for the end of the block: either two octets were ahead, or peek has just made
    // sure of one.
    const std::uint8_t after = *at_++;
    if (name.back() == '-') failWithName(Row::xmlTagNameInvalid, name);
    return after;
}

// Returns the first octet that is no white space. Under CXER white space itself comes back, and
// the callers refuse it as a syntax error.
std::uint8_t Reader::skipSpaceInTag(std::uint8_t first)
{
    while (isXmlSpace(first) && !isCanonical) first = octet();
    return first;
}

Token Reader::readTag()
{
    const std::uint8_t after = skipSpaceInTag(readName());
    if (after == '>') return token = Token::start;
    // An attribute ends here too: in <a b="1"> the octet after the blank is "b", neither ">" nor
    // "/".
    if (after != '/' || octet() != '>') fail(Row::xmlTagSyntax);
    return token = Token::empty;
}

void Reader::readEndTag()
{
    if (skipSpaceInTag(readName()) != '>') fail(Row::xmlTagSyntax);
}

void Reader::expectEnd(std::string_view expected)
{
    // The name of an opening tag is still unread. Reading it first lets a malformed tag be
    // reported as such, before the missing end tag is.
    if (token == Token::opening) readTag();
    if (token != Token::end) fail(Row::xmlEndTagExpected);
    readEndTag();
    if (name != expected) failWithName(Row::xmlEndTagMismatch, name);
}

// X.693 8.2.2 allows one declaration only. Any white space may stand for its blanks, and before its end.
void Reader::skipProlog()
{
    const auto skipSpace = [&] {
        while (isXmlSpace(peek())) ++at_;
    };
    const auto expect = [&](std::string_view text) {
        for (const char wanted : text) {
            const std::uint8_t found = octet();
            if (wanted == ' ' ? !isXmlSpace(found) : found != wanted) fail(Row::xmlStartTagExpected);
            if (wanted == ' ') skipSpace();
        }
    };
    if (asText(window()).starts_with(xmlDeclaration)) {
        at_ += xmlDeclaration.size();
        look();
        return;
    }
    skipSpace();
    expect("<");
    // Leaves the reader as look does after "<", so the caller can go on with the tag of the root
    // element.
    token = Token::opening;
    if (peek() != '?') return;
    expect(R"(?xml version="1.0" encoding="UTF-8")");
    skipSpace();
    expect("?>");
    look();
}

// ---- Comments, processing instructions, declarations ----

void Reader::skipMarkup()
{
    if (octet() == '?') return skipInstruction();
    refuseIfCanonical(Canonical::prolog);
    const std::uint8_t first = octet();
    if (first == '[') fail(Row::xmlCommentExpected); // a CDATA section is data, which must not get lost
    // "<!>" is complete already; skipDeclaration would search for another ">".
    first == '-' ? skipComment() : first == '>' ? void() : skipDeclaration();
}

// After "<!-". XML 1.0 2.5: the first "--" ends a comment.
void Reader::skipComment()
{
    if (octet() != '-') fail(Row::xmlCommentExpected);
    // The second octet is read only after a "-", so "a-b" goes on. After "--" nothing but ">" may
    // follow: a comment that ends in "--->" is an error.
    while (octet() != '-' || octet() != '-') {
    }
    if (octet() != '>') fail(Row::xmlCommentExpected);
}

void Reader::skipInstruction()
{
    while (octet() != '?' || peek() != '>') {
    }
    ++at_;
}

// A DOCTYPE may hold declarations in its turn. Literals and comments among them may hold anything.
void Reader::skipDeclaration()
{
    // depth counts the "<" that are still open. In <!DOCTYPE a [<!ELEMENT b ANY>]> it goes from 1
    // to 2, back to 1, and to 0 at the last ">".
    for (std::uint64_t depth = 1; depth != 0;) {
        const std::uint8_t found = octet();
        if (found == '"' || found == '\'') {
            while (octet() != found) {
            }
        } else if (found == '>') {
            --depth;
        } else if (found == '<') {
            const std::uint8_t second = octet();
            if (second == '?') {
                skipInstruction();
            } else if (second == '!' && peek() == '-') {
                // skipComment expects "<!-" to have been read.
                ++at_;
                skipComment();
            } else {
                // "<>" opens and closes at once, which leaves depth as it is.
                depth += second != '>';
            }
        }
    }
}

// ---- Character data ----

void Reader::skipTrailingSpace()
{
    refuseIfCanonical(Canonical::whitespace);
    look();
}

std::uint32_t Reader::readReference()
{
    const std::uint8_t first = octet();
    if (first == '#') return readCharacterReference();
    if (first != 'a' && first != 'l' && first != 'g') fail(Row::xmlBadEscape);
    // Of the named references just &amp;, &lt; and &gt; pass; &apos; fails at its "p".
    for (const char wanted : std::string_view{first == 'a' ? "mp;" : "t;"})
        if (octet() != wanted) fail(Row::xmlBadEscape);
    return first == 'a' ? '&' : first == 'l' ? '<' : '>';
}

std::uint32_t Reader::readCharacterReference()
{
    refuseIfCanonical(Canonical::escape);
    const std::uint8_t base = peek() == 'x' ? 16 : 10;
    if (base == 16) ++at_;
    std::uint32_t code = 0;
    bool hasDigits = false;
    std::uint8_t found;
    for (; hexValue(found = octet()) < base; hasDigits = true) {
        // 64 bits hold any 32-bit code times 16 plus a digit, so the check comes before anything
        // is lost. For &#x41; code is 4, then 4 * 16 + 1 = 65.
        const std::uint64_t more = std::uint64_t{code} * base + hexValue(found);
        if (more > UINT32_MAX) fail(Row::unsignedTooLong, code);
        code = static_cast<std::uint32_t>(more);
    }
    if (found != ';' || !hasDigits) fail(Row::xmlBadEscape);

    // XML 1.0 2.2
    const bool isAllowed = code < ' '       ? isXmlSpace(static_cast<std::uint8_t>(code))
                           : code <= 0xFFFF ? code < 0xD800 || (code >= 0xE000 && code <= 0xFFFD)
                                            : code <= 0x10FFFF;
    if (!isAllowed) fail(Row::xmlBadStringCharacter, code);
    return code;
}

bool Reader::hasOnlySpaceLeft()
{
    for (takeRun(isXmlSpace); at_ == end_; takeRun(isXmlSpace)) {
        // The position has to be brought up to date while the old block is there. At the end of
        // the input counting stays paused, and position_ is that of the end.
        const TextPosition position = pauseCounting();
        if (!tryRefill()) return true;
        countFrom(position);
    }
    return false;
}

// ---- The next block, and what has to be done with the one before ----

void Reader::nextBlock()
{
    // Must come before refill, because copied_ and at_ point into the block that is about to go.
    if (copy_) addToCopy(*copy_, {copied_, at_});
    // A BIT STRING takes eight digits for an octet, four times what mostCollected reckons with.
    if (text_.size() / 4 > mostCollected(world_)) raiseMemoryLimit(world_);
    const TextPosition position = pauseCounting();
    refill();
    countFrom(position);
    copied_ = at_;
}

void Reader::beginCopy(Copy& copy, std::size_t back)
{
    copy_ = &copy;
    // With back = 1, for example, a "<" that has just been read becomes part of the copy.
    copied_ = at_ - back;
}

Octets Reader::endCopyInPlace()
{
    // Right only if no block has ended since beginCopy, for nextBlock moves copied_. The result
    // points into the block and doesn't outlast it.
    const Octets octets{copied_, at_};
    if (octets.size() > INT32_MAX) fail(Row::lengthTooLong, octets.size());
    std::exchange(copy_, nullptr)->length = octets.size();
    return octets;
}

void Reader::endCopy() { addToCopy(*std::exchange(copy_, nullptr), {copied_, at_}); }

void Reader::addToCopy(Copy& copy, Octets octets)
{
    copy.length += octets.size();
    // Checked before the octets are stored, so a copy that is too long is never completed.
    if (copy.length > INT32_MAX) fail(Row::lengthTooLong, copy.length);
    copy.object ? addTo(copy.object, octets) : copy.text.append(octets);
}

// A CXER document counts as one line.
TextPosition Reader::textPosition()
{
    if (!counted_) return position_;
    // Moving counted_ up to at_ makes sure that no octet is counted twice, however often a
    // position is asked for.
    auto lineStart = std::exchange(counted_, at_);
    while (!isCanonical && lineStart != at_) {
        const void* const lineEnd = std::memchr(lineStart, '\n', static_cast<std::size_t>(at_ - lineStart));
        if (!lineEnd) break;
        lineStart = static_cast<decltype(lineStart)>(lineEnd) + 1;
        position_ = {position_.line + 1, 0};
    }
    position_.column += static_cast<std::uint32_t>(at_ - lineStart);
    return position_;
}

TextPosition Reader::pauseCounting()
{
    textPosition();
    counted_ = nullptr;
    return position_;
}

// ---- Messages ----

void Reader::fail(Row row, Detail detail) { raise(world_, row, detail); }

void Reader::failWithName(Row row, std::string_view tagName)
{
    const std::size_t size = std::min(tagName.size(), longestTagName);
    // memmove, because the name may already lie in nameRoom_, where readName puts it. A longer
    // name is cut to leave room for the final zero.
    if (size != 0) std::memmove(nameRoom_.data(), tagName.data(), size);
    nameRoom_[size] = 0;
    fail(row, nameRoom_.data());
}

void Reader::fail(Canonical broken) { fail(Row::xmlNotCanonical, reasonText(broken)); }

} // namespace vyr::xer::decode
