#include "xml/xer/decode/whole_elements.hpp"

#include <algorithm>

#include "xml/text/writer.hpp"
#include "xml/xer/element_content.hpp"

namespace vyr::xer::decode {
namespace {

// The element whose start tag has been read.
class OpenElement : public ElementContent
{
public:
    OpenElement() { addStartTag(); }

    void passText(Reader& input)
    {
        while (input.peek() != '<') {
            const Octets run = input.takeLongRun([](auto octets) { return octets != '<'; });
            if (input.isCanonical || !std::ranges::all_of(run, isXmlSpace)) addText();
        }
    }

    // False for text beside an element that is not empty.
    bool add(Token tag) { return tag == Token::start ? addStartTag() : tag == Token::end ? addEndTag() : addEmptyTag(); }
};

} // namespace

void skipElement(Reader& input)
{
    if (input.token != Token::start) return;
    for (OpenElement element; element.isOpen();) {
        element.passText(input);
        const Token token = input.next(Gap::inWord);
        if (token == Token::text) continue; // a comment
        if (token == Token::end) input.readEndTag();
        if (!element.add(token)) input.fail(Row::xmlEndTagExpected);
    }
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

// Names and attributes are copied unchecked. The encoder checks a stored encoding before it writes it.
[[gnu::always_inline]] inline Token Capture::passToTagEnd(bool mayBeEmpty)
{
    input_.takeRun([](std::uint8_t octet) { return continuesName[octet]; });
    std::uint8_t found = input_.octet();
    while (found != '>' && found != '/' && found != '<') found = input_.octet();
    if (found == '>') return Token::start;
    if (found == '<' || !mayBeEmpty || input_.octet() != '>') input_.fail(Row::xmlTagSyntax);
    return Token::empty;
}

// After "<". Of an end tag only "/" is read; a comment gives Token::text.
[[gnu::always_inline]] inline Token Capture::passTag()
{
    const std::uint8_t first = input_.peek();
    if (first == '!') {
        input_.skipMarkup();
        return Token::text;
    }
    if (first != '/' && first != '>' && first != '?') return passToTagEnd(true);
    if (input_.octet() != '/') input_.fail(Row::xmlTagNameExpected);
    return Token::end;
}

// Up to the "</" of the element that is open.
void Capture::passContent()
{
    for (OpenElement element;;) {
        element.passText(input_);
        input_.octet();
        const Token token = passTag();
        if (token == Token::text) continue;
        if (!element.add(token)) input_.fail(Row::xmlTagSyntax);
        if (!element.isOpen()) return;
        if (token == Token::end) passToTagEnd(false);
    }
}

// From after the first tag, or from after its "<".
void Capture::passElement(Token first)
{
    if (first == Token::opening) first = passTag();
    if (first != Token::start) return;
    passContent();
    passToTagEnd(false);
}

void Capture::element()
{
    const Token first = input_.token;
    const bool mayStay = first == Token::opening && input_.staysInPlace() && !copy_.object && copy_.length == 0;
    if (first != Token::opening)
        tag("<", input_.name, first == Token::empty ? "/>" : ">");
    else if (!mayStay)
        tag("<", "", "");
    input_.beginCopy(copy_, mayStay ? 1 : 0);
    passElement(first);

    // Only now is it certain that no further block has come.
    if (mayStay && input_.staysInPlace())
        inPlace_ = input_.endCopyInPlace();
    else
        input_.endCopy();
}

void Capture::content()
{
    input_.beginCopy(copy_);
    passContent();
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

} // namespace vyr::xer::decode
