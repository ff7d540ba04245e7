/*
 * Changes encodings a little, so that they stay close enough to valid ones to get deep into a
 * decoder. XML is edited by element: elementsIn finds the offsets, one edit uses them, and the
 * next edit scans again because they no longer hold. Packed encodings are changed by bits and
 * octets, and damage does the same for any kind. The mutators work in place, whereas
 * withSwappedElements and withEntities return a new document, or an empty one if the given one
 * doesn't suit. All chance comes from the Random passed in.
 */
#include "fuzz/mutations.hpp"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

namespace vyr::fuzz {
namespace {

using Octets = std::vector<std::uint8_t>;

// The limit must fit in 32 bits, and callers pass at least 1.
std::size_t below(std::size_t limit, Random& random) { return random.below(static_cast<std::uint32_t>(limit)); }

// Drops the first bits of one octet and moves up all that follows, with zero bits coming in at the
// end; the size stays. From 0xAB 0xCD, 4 bits make 0xBC 0xD0.
void shiftFrom(Octets& octets, std::size_t first, unsigned bits)
{
    // Goes forward, so that the next octet still has its old value when its upper bits are taken.
    for (std::size_t i = first; i < octets.size(); ++i)
        octets[i] = static_cast<std::uint8_t>(octets[i] << bits | (i + 1 < octets.size() ? octets[i + 1] >> (8 - bits) : 0));
}

// ---- XML ----

constexpr std::string_view texts[] = {"",
                                      " ",
                                      "0",
                                      "-0",
                                      "+1",
                                      "007",
                                      "-1",
                                      "255",
                                      "65536",
                                      "4294967296",
                                      "-9223372036854775809",
                                      "18446744073709551616",
                                      "1.5E3",
                                      "1E999",
                                      "1.",
                                      ".5",
                                      "INF",
                                      "NaN",
                                      "true",
                                      "1 0 1",
                                      "0aF",
                                      "AB CD",
                                      "QUJD",
                                      "QQ==",
                                      "1.2.840",
                                      "2.999.18446744073709551616",
                                      "iso(1).3",
                                      "1..2",
                                      "240229103000Z",
                                      "20240229103000.5+0100",
                                      "2024-02-29",
                                      "P1M",
                                      "<true/>",
                                      "<false></false>",
                                      "<a/>",
                                      "<PLUS-INFINITY/>",
                                      "<NOT-A-NUMBER/>",
                                      "<nul/>",
                                      "<bel />"};

// What may stand between tags or amid text.
constexpr std::string_view markup[] = {" ",          "\r\n\t",
                                       "<!-- c -->", "<!-- -- -->",
                                       "<?pi x?>",   "<![CDATA[<]]>",
                                       "]]>",        "&lt;",
                                       "&amp;",      "&quot;",
                                       "&#65;",      "&#x1F642;",
                                       "&#0;",       "&#xD800;",
                                       "&#x110000;", "&#;",
                                       "&e;",        "&",
                                       "\xC3\xA9",   "\xC1\x81",
                                       "\xF0\x9F",   "\xEF\xBB\xBF",
                                       "<new/>",     "<new a='>'><newer>1</newer></new>",
                                       "</new>",     "<p:new xmlns:p='urn:p'/>"};

// These go right behind the name in a start tag, hence the space at the front of each. Some are
// malformed, such as a name without a value or the same name twice.
constexpr std::string_view attributes[] = {" ",
                                           " a='1'",
                                           " a=\"&lt;\" a=''",
                                           " a",
                                           " xmlns='urn:p'",
                                           " xmlns=''",
                                           " p:a='1'",
                                           " xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' xsi:nil='true'",
                                           " xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' xsi:type='f0'"};

// For the place before the outermost element. One entity refers to another twice, and one refers
// to itself.
constexpr std::string_view prologs[] = {"<!-- c -->", "<?pi x?>", "<!DOCTYPE T1 SYSTEM 't.dtd'>",
                                        "<!DOCTYPE T1 [<!ENTITY d '1'><!ENTITY e '&d;&d;'>]>",
                                        "<!DOCTYPE T1 [<!ENTITY e '&e;'>]>"};

// Offsets in a document. An empty-element tag has no contents.
struct Element
{
    // For an element a with the text 12, these are 0, 3, 5 and 9: its start tag, what follows
    // that, its end tag and what follows that. In an empty-element tag the last three are equal,
    // so an insertion at contents lands behind the element.
    std::size_t begin, contents, contentsEnd, end;
    std::string name;
};

// Good enough for what an encoder wrote; the outermost element comes last.
std::vector<Element> elementsIn(const std::string& text)
{
    // open is a stack. An end tag closes the top element whatever its name, so children come
    // before their parents in closed.
    std::vector<Element> open, closed;
    for (std::size_t at = text.find('<'); at != text.npos; at = text.find('<', at + 1)) {
        const std::size_t last = text.find('>', at);
        // The text ends within a tag; elements still open are left out.
        if (last == text.npos) break;
        const char first = text[at + 1];
        if (first == '?' || first == '!' || (first == '/' && open.empty())) continue;
        if (first == '/') {
            // Until now, the later offsets held the end of the start tag.
            closed.push_back(open.back());
            closed.back().contentsEnd = at;
            closed.back().end = last + 1;
            open.pop_back();
            continue;
        }
        const std::string name = text.substr(at + 1, text.find_first_of(" />", at) - at - 1);
        (text[last - 1] == '/' ? closed : open).push_back({at, last + 1, last + 1, last + 1, name});
    }
    return closed;
}

// The contents aren't escaped, because they may be elements themselves.
std::string tagged(const std::string& name, std::string_view contents)
{
    return std::string{"<"}.append(name).append(">").append(contents).append("</").append(name).append(">");
}

// Makes one change, or none if there is no element. The two elements chosen may be the same, or
// one may lie within the other.
void mutateElement(std::string& text, Random& random)
{
    const std::vector<Element> elements = elementsIn(text);
    if (elements.empty()) return;
    const Element one = random.among(elements), other = random.among(elements);
    const std::string whole = text.substr(one.begin, one.end - one.begin);
    const std::string contents = text.substr(one.contents, one.contentsEnd - one.contents);
    const auto replaceBy = [&](const std::string& replacement) { text.replace(one.begin, whole.size(), replacement); };
    // 11 and 12 both fall to the default, so a new text is twice as likely as any other change.
    switch (random.below(13)) {
        case 0: return replaceBy("");
        case 1: return replaceBy(whole + whole);
        // Only the name and contents are kept; attributes of the start tag are lost.
        case 2: return replaceBy(tagged(other.name, contents));
        case 3: return replaceBy(std::string{"<"}.append(one.name).append("/>"));
        // If other lies within one, the element then contains a copy of itself.
        case 4: text.insert(other.begin, whole); return;
        case 5: // moves it to the front of an earlier one
            // Erasing first is fine, since other begins earlier and its offset doesn't move. If
            // one lies within other, it ends up in front of it.
            if (other.begin < one.begin) text.erase(one.begin, whole.size()).insert(other.begin, whole);
            return;
        case 6: {
            std::string nested = contents;
            // With two levels, the contents stand in other within other within one. Seventy levels
            // try how a decoder copes with depth.
            for (int levels = random.oneOf({1, 2, 70}); levels != 0; --levels) nested = tagged(other.name, nested);
            return replaceBy(tagged(one.name, nested));
        }
        case 7: text.insert(one.begin + 1 + one.name.size(), random.among(attributes)); return;
        // The outermost element is the last in the list, so this lands in front of it, where a
        // document type may stand.
        case 8: text.insert(elements.back().begin, random.among(prologs)); return;
        // The 1 added allows the place behind the last character, and makes empty contents a valid
        // choice.
        case 9: text.insert(one.contents + below(contents.size() + 1, random), random.among(markup)); return;
        case 10: text.insert(random.oneOf({one.begin, one.contents, one.contentsEnd}), random.among(markup)); return;
        default: return replaceBy(tagged(one.name, random.among(texts)));
    }
}

} // namespace

// Exchanges two adjacent elements of different names, so the length stays the same. The result is
// empty if there is no such pair.
std::vector<std::uint8_t> withSwappedElements(std::span<const std::uint8_t> document, Random& random)
{
    const std::string text{document.begin(), document.end()};
    const std::vector<Element> elements = elementsIn(text);
    std::vector<std::pair<Element, Element>> neighbours;
    for (const Element& one : elements) {
        // Skips indentation. Behind a last child comes the end tag of its parent, where no element
        // begins, so nothing is found.
        const auto next = std::ranges::find(elements, text.find_first_not_of(" \n", one.end), &Element::begin);
        if (next != elements.end() && next->name != one.name) neighbours.emplace_back(one, *next);
    }
    if (neighbours.empty()) return {};
    const auto [first, second] = random.among(neighbours);
    const auto part = [&](std::size_t begin, std::size_t end) { return text.substr(begin, end - begin); };
    // What stands between the two stays in the middle: A, line end, B becomes B, line end, A.
    const std::string swapped = part(0, first.begin) + part(second.begin, second.end) + part(first.end, second.begin) +
                                part(first.begin, first.end) + text.substr(second.end);
    return {swapped.begin(), swapped.end()};
}

// Makes up to three changes, and may make none.
void damage(std::vector<std::uint8_t>& octets, Random& random)
{
    for (std::uint32_t left = random.below(4); left != 0 && !octets.empty(); --left) {
        // Chosen anew each time, because the changes below alter the size and invalidate
        // iterators.
        const std::uint32_t at = random.below(static_cast<std::uint32_t>(octets.size()));
        const auto place = octets.begin() + at;
        switch (random.below(5)) {
            case 0: *place = static_cast<std::uint8_t>(random.below(256)); break;
            case 1: *place ^= static_cast<std::uint8_t>(1 << random.below(8)); break;
            case 2: octets.erase(place); break;
            case 3: octets.insert(place, *place); break;
            // Cuts off everything from here on. At 0 nothing is left, which is why the loop checks
            // for empty octets.
            default: octets.resize(at); break;
        }
    }
}

// Octets can't become empty in the loop, since its changes keep the size or add to it. Empty input
// goes to damage, which leaves it alone.
void mutatePacked(Octets& octets, Random& random)
{
    if (octets.empty() || random.chance(30)) return damage(octets, random);
    for (std::uint32_t left = 1 + random.below(2); left != 0; --left) {
        const std::size_t at = below(octets.size(), random);
        const auto place = octets.begin() + at;
        switch (random.below(5)) {
            case 0:
                *place = random.oneOf<std::uint8_t>({0x00, 0x01, 0x7F, 0x80, 0x81, 0x84, 0x88, 0xBF, 0xC1, 0xC4, 0xFF});
                break;
            // By 1 to 7 bits, so what follows is no longer where octet boundaries had it.
            case 1: shiftFrom(octets, at, 1 + random.below(7)); break;
            case 2: octets.insert(place, 1 + random.below(9), random.oneOf<std::uint8_t>({0x00, 0xC4, 0xFF})); break;
            // Takes two of the five numbers, so a single flipped bit is the most frequent change.
            default: *place ^= static_cast<std::uint8_t>(1 << random.below(8)); break;
        }
    }
    // So that a decoder that is out of step gets further than to the end of its input.
    for (std::uint32_t left = random.oneOf({0, 4, 40}); left != 0; --left)
        octets.push_back(static_cast<std::uint8_t>(random.below(4)));
}

// Replaces an element by a reference to nested entities. e0 is the element itself and each further
// one is ten of the one before, so e5 stands for 100,000 copies in a short document.
std::vector<std::uint8_t> withEntities(std::span<const std::uint8_t> document)
{
    std::string text{document.begin(), document.end()};
    const std::vector<Element> elements = elementsIn(text);
    // There must be a child to repeat, and a document can't have a second document type. The
    // search also turns down documents with comments or CDATA.
    if (elements.size() < 2 || text.find("<!") != text.npos) return {};
    const Element& root = elements.back();
    const Element& repeated = elements[elements.size() - 2]; // the last child of the root, if the document is well-formed
    // It ended before the root did; if it also began before, it stands in front of the root and
    // not within it.
    if (repeated.begin < root.begin) return {};
    std::string entities = "<!DOCTYPE T1 [<!ENTITY e0 '";
    // The entity's value is in single quotes, so an apostrophe in it would end it too early.
    for (const char character : text.substr(repeated.begin, repeated.end - repeated.begin))
        entities += character == '\'' ? std::string{"&#39;"} : std::string{character};
    for (const char level : std::string_view{"12345"}) {
        // Closes the value of the entity before and opens the next. The last one is closed where
        // the text is inserted.
        entities += std::string{"'><!ENTITY e"} + level + " '";
        for (int count = 0; count < 10; ++count) entities += std::string{"&e"} + static_cast<char>(level - 1) + ';';
    }
    // The later place is changed first, so that root.begin still holds for the insertion.
    text.replace(repeated.begin, repeated.end - repeated.begin, "&e5;");
    text.insert(root.begin, entities + "'>]>");
    return {text.begin(), text.end()};
}

void mutateXml(Octets& octets, Random& random)
{
    std::string text{octets.begin(), octets.end()};
    // One or two changes; the second may hit what the first put in.
    for (std::uint32_t left = 1 + random.below(2); left != 0; --left) mutateElement(text, random);
    octets.assign(text.begin(), text.end());
    // Comes last, since elements may no longer be found in damaged text.
    if (random.chance(10)) damage(octets, random);
}

} // namespace vyr::fuzz
