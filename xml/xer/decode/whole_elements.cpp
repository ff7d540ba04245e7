#include "xml/xer/decode/whole_elements.hpp"

#include <algorithm>

#include "xml/text/writer.hpp"

namespace vyr::xer::decode {
namespace {

// Follows the tags of the element whose start tag has been read, to find its end and to refuse mixed content, which XER does
// not have: text may stand only in an element that holds nothing else but empty elements.
//
// It counts the depth and keeps no names, so any nesting takes no memory.
class OpenElement
{
public:
    bool isOpen() const { return depth_ != 0; }

    // White space counts under CXER only.
    void passText(Reader& input)
    {
        while (input.peek() != '<') {
            const Octets run = input.takeLongRun([](auto octets) { return octets != '<'; });
            if (input.isCanonical || !std::ranges::all_of(run, isXmlSpace)) hasText_ = true;
        }
    }

    // False: there is text where the tag does not allow it.
    bool add(Token tag) { return tag == Token::start ? addStartTag() : tag == Token::end ? addEndTag() : addEmptyTag(); }

private:
    bool addStartTag()
    {
        ++depth_;
        isAfterEndTag_ = false;
        return !hasText_;
    }
    bool addEmptyTag() const { return !(hasText_ && isAfterEndTag_); }
    bool addEndTag()
    {
        const bool isMixed = hasText_ && isAfterEndTag_;
        --depth_;
        isAfterEndTag_ = true;
        hasText_ = false;
        return !isMixed;
    }

    std::uint64_t depth_ = 1;
    bool hasText_ = false;
    bool isAfterEndTag_ = false; // of an element inside the innermost one
};

// Up to the "</" of the element that is open.
void skipContent(Reader& input)
{
    for (OpenElement element;;) {
        element.passText(input);
        const Token token = input.next(Gap::inWord);
        if (token == Token::text) continue; // a comment
        if (!element.add(token)) input.fail(Row::xmlEndTagExpected);
        if (!element.isOpen()) return;
        if (token == Token::end) input.readEndTag();
    }
}

} // namespace

void skipElement(Reader& input)
{
    if (input.token != Token::start) return;
    skipContent(input);
    input.readEndTag();
}

Capture::Capture(Decoder& decoder, bool makesObject)
    : decoder_{decoder}, input_{decoder.input}, copy_{decoder.text, makesObject ? &object_ : nullptr}
{
    copy_.text.clear();
}

void Capture::tag(std::string_view opening, std::string_view name, std::string_view closing)
{
    for (const std::string_view piece : {opening, name, closing}) input_.addToCopy(copy_, asOctets(piece));
}

namespace {

// Names and attributes pass unchecked.
[[gnu::always_inline]] inline Token passToTagEnd(Reader& input, bool mayBeEmpty)
{
    input.takeRun([](std::uint8_t octet) { return continuesName[octet]; });
    std::uint8_t found = input.octet();
    while (found != '>' && found != '/' && found != '<') found = input.octet();
    if (found == '>') return Token::start;
    if (found == '<' || !mayBeEmpty || input.octet() != '>') input.fail(Row::xmlTagSyntax);
    return Token::empty;
}

// After "<". Of an end tag only "/" is read; a comment gives Token::text.
[[gnu::always_inline]] inline Token passTag(Reader& input)
{
    const std::uint8_t first = input.peek();
    if (first == '!') {
        input.skipMarkup();
        return Token::text;
    }
    if (first != '/' && first != '>' && first != '?') return passToTagEnd(input, true);
    if (input.octet() != '/') input.fail(Row::xmlTagNameExpected);
    return Token::end;
}

// Up to the "</" of the element that is open.
void passContent(Reader& input)
{
    for (OpenElement element;;) {
        element.passText(input);
        input.octet();
        const Token token = passTag(input);
        if (token == Token::text) continue;
        if (!element.add(token)) input.fail(Row::xmlTagSyntax);
        if (!element.isOpen()) return;
        if (token == Token::end) passToTagEnd(input, false);
    }
}

// From after the first tag, or from after its "<".
void passElement(Reader& input, Token first)
{
    if (first == Token::opening) first = passTag(input);
    if (first != Token::start) return;
    passContent(input);
    passToTagEnd(input, false);
}

// Nothing but white space, comments and instructions may follow a stored element.
void checkEnd(Reader& input)
{
    while (!input.hasOnlySpaceLeft()) {
        if (input.octet() != '<' || (input.peek() != '!' && input.peek() != '?')) input.fail(Row::xmlEndTagExpected);
        input.skipMarkup();
    }
}

} // namespace

void Capture::element()
{
    const Token first = input_.token;
    const bool mayStay = first == Token::opening && input_.staysInPlace() && !copy_.object && copy_.length == 0;
    if (first != Token::opening)
        tag("<", input_.name, first == Token::empty ? "/>" : ">");
    else if (!mayStay)
        tag("<", "", "");
    input_.beginCopy(copy_, mayStay ? 1 : 0);
    passElement(input_, first);

    // Only now is it certain that no further block has come.
    if (mayStay && input_.staysInPlace())
        inPlace_ = input_.endCopyInPlace();
    else
        input_.endCopy();
}

void Capture::content()
{
    input_.beginCopy(copy_);
    passContent(input_);
    input_.endCopy();
    copy_.length -= 2;
    copy_.text.shorten(copy_.text.size() - 2);
    input_.token = Token::end;
}

void* Capture::finish(const TypePlan& type)
{
    const Octets text = inPlace_.empty() ? copy_.text.octets() : inPlace_;
    if (ValueTrace* const trace = decoder_.trace) trace->leaf(type, length(), trace->text.quoted(asText(text)));
    if (!copy_.object) return decoder_.copyOf(text);
    if (const int code = memory::completeSegment(decoder_.world, &object_)) unwind(code);
    decoder_.world.block->keepEncoding = 1;
    return object_;
}

void checkStored(VyrGlobal& world, std::string_view text, Receiver receiver)
{
    const Scratch unused{world};
    Reader input{world, unused, text};
    if (input.look() != Token::opening) input.fail(Row::xmlStartTagExpected);
    if (receiver == Receiver::any) {
        const std::uint8_t* const start = input.window().data();
        input.readTag();
        skipElement(input);
        input.continueAt(start); // what can be skipped may still hold an instruction, which can't be kept
    }
    passElement(input, Token::opening);
    checkEnd(input);
}

std::string_view storedContent(VyrGlobal& world, std::string_view text)
{
    const Scratch unused{world};
    Reader input{world, unused, text};
    skipContent(input);
    input.continueAt(asOctets(text).data());
    passContent(input);
    const auto size = static_cast<std::size_t>(input.window().data() - asOctets(text).data()) - 2;
    passToTagEnd(input, false);
    checkEnd(input);
    return text.substr(0, size);
}

} // namespace vyr::xer::decode
