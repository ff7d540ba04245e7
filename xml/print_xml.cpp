// vyrPrintXML. The text may come from a stranger and need not be XML: nothing is read outside of it, and depth costs no stack.
#include <algorithm>
#include <string_view>

#include "core/model/held_data.hpp"
#include "vyr/print.h"
#include "vyr/xml.h"
#include "xml/text/markup.hpp"

namespace vyr {
namespace {

using Kind = Markup::Kind;

void print(VyrGlobal& world, std::string_view text, const char* ending = "")
{
    constexpr std::size_t longestPiece = 2048;
    for (; text.size() > longestPiece; text.remove_prefix(longestPiece))
        vyrPrint(&world, "%.*s", int{longestPiece}, text.data());
    if (!text.empty() || *ending) vyrPrint(&world, "%.*s%s", static_cast<int>(text.size()), text.data(), ending);
}

// ---- Verbatim ----

// Prints a text that may come in several blocks, with LF for each CR LF.
class LinePrinter
{
public:
    explicit LinePrinter(VyrGlobal& world) : world_{world} {}

    void add(std::string_view block)
    {
        if (block.empty()) return;
        if (block[0] != '\n') finish();
        holdsCr_ = block.ends_with('\r');
        block.remove_suffix(holdsCr_);
        for (std::size_t end; (end = block.find('\n')) != block.npos; block.remove_prefix(end + 1))
            print(world_, block.substr(0, end != 0 && block[end - 1] == '\r' ? end - 1 : end), "\n");
        print(world_, block);
    }
    void finish(const char* ending = "") { print(world_, holdsCr_ ? "\r" : "", ending); }

private:
    VyrGlobal& world_;
    bool holdsCr_ = false; // the last block ended with it
};

// ---- Reindented ----

bool isMiscellaneous(const Markup& markup)
{
    return markup.kind == Kind::comment || markup.kind == Kind::instruction || markup.kind == Kind::declaration;
}

// Outside of attribute values, white space other than one blank becomes one blank, or nothing before punctuation.
void printStartTag(VyrGlobal& world, std::string_view tag)
{
    constexpr std::string_view punctuation = "=\"'/>";
    std::size_t printed = 0;
    for (std::size_t at = 0; (at = tag.find_first_of(" \t\r\n\"'", at)) != tag.npos;) {
        if (tag[at] == '"' || tag[at] == '\'') {
            at = tag.find(tag[at], at + 1) + 1;
            continue;
        }
        const std::size_t end = tag.find_first_not_of(xmlSpaces, at);
        if (tag.substr(at, end - at) != " ") {
            print(world, tag.substr(printed, at - printed), punctuation.find(tag[end]) != tag.npos ? "" : " ");
            printed = end;
        }
        at = end;
    }
    print(world, tag.substr(printed));
}

void printMarkup(VyrGlobal& world, const Markup& markup)
{
    if (markup.isComplete && markup.opensElement())
        printStartTag(world, markup.text);
    else if (markup.isComplete && markup.kind == Kind::endTag)
        print(world, markup.text.substr(0, markup.text.find_first_of(" \t\r\n>")), ">");
    else
        print(world, markup.text);
}

// Each of CR LF, CR and LF ends a line.
void printBetweenProlog(VyrGlobal& world, std::string_view text)
{
    for (std::size_t end; (end = text.find_first_of("\r\n")) != text.npos;) {
        print(world, text.substr(0, end), "\n");
        text.remove_prefix(end + (text.substr(end).starts_with("\r\n") ? 2 : 1));
    }
    print(world, text);
}

// Prints what stands before a piece of markup. Returns whether a line begins then.
bool printCharacters(VyrGlobal& world, std::string_view characters, const Markup& next)
{
    if (!isAllXmlSpace(characters)) {
        print(world, characters);
        return characters.ends_with('\n') || characters.ends_with('\r');
    }
    if (next.kind == Kind::cdata && characters.find_first_of("\r\n") == characters.npos) return false;
    print(world, "", "\n");
    return true;
}

// Indentation is capped, or deeply nested start tags would print a quadratic number of blanks.
constexpr int deepestIndent = 128;

void printIndented(VyrGlobal& world, std::string_view text)
{
    takeCharacterData(text);
    Markup markup;
    for (;; printBetweenProlog(world, takeCharacterData(text))) {
        if (text.empty()) return;
        markup = takeMarkup(text);
        if (!isMiscellaneous(markup)) break;
        print(world, markup.text, "\n");
    }

    printMarkup(world, markup);
    for (int level = markup.kind == Kind::startTag;; level += markup.kind == Kind::startTag) {
        const std::string_view characters = takeCharacterData(text);
        if (text.empty()) return;
        markup = takeMarkup(text);
        if (level == 0 && !isMiscellaneous(markup)) return;
        level -= markup.kind == Kind::endTag;
        if (printCharacters(world, characters, markup) && level != 0)
            vyrPrint(&world, "%*s", 2 * std::min(level, deepestIndent), "");
        printMarkup(world, markup);
    }
}

void printText(VyrGlobal& world, const void* data, std::uint32_t length, bool isPretty)
{
    const std::string_view text{static_cast<const char*>(data), length};
    if (isPretty) return printIndented(world, text);
    LinePrinter lines{world};
    lines.add(text);
    lines.finish();
}

void printChain(VyrGlobal& world, const ObjectChain* block, bool isPretty)
{
    if (!block->next) return printText(world, block->data, block->length, isPretty);
    LinePrinter lines{world};
    for (; block; block = block->next) lines.add({reinterpret_cast<const char*>(block->data), block->length});
    lines.finish("\n");
}

} // namespace
} // namespace vyr

void vyrPrintXML(VyrGlobal* world, const void* data, std::uint32_t length, unsigned char pretty)
{
    using namespace vyr;
    if (!world || !data) return;
    const MarkedObject object = markedObject(*world, data);
    if (object.kind == VYR_OBJECT_NONE)
        printText(*world, data, length, pretty != 0);
    else if (object.kind == VYR_MEMORY && object.what)
        printText(*world, object.what, length, pretty != 0);
    else if (object.kind == VYR_OBJECT_CHAIN && object.what)
        printChain(*world, static_cast<const ObjectChain*>(object.what), pretty != 0);
}
