// SET OF and SEQUENCE OF in all forms: items as elements, as a LIST (X.693 27), or as ANY-ATTRIBUTES (18).
#include <array>

#include "xml/exer/encode/element.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::exer::encode {

std::uint64_t excessiveCount(const Type& type, const Value& list, bool isChecking)
{
    const TypePlan& plan = *type.plan;
    // An array inside the value has room for its bound and no more, so its count is checked even
    // when constraint checks are off. The other forms are checked only if checksSize says so.
    const bool isInPlace = plan.form == Form::varying && !plan.isPointer;
    if (type.entry->bound < 0 || !(isInPlace || checksSize(*type.entry, isChecking))) return 0;
    const auto bound = static_cast<std::uint64_t>(type.entry->bound);
    std::uint64_t count = 0;
    if (plan.links == Links::none) {
        count = list.length();
    } else {
        const Elements nodes{list};
        // A linked list stores no count, so its nodes are walked, but never further than one past
        // the bound. With a bound of 3, a list of ten nodes gives 4, and a list that loops back on
        // itself still comes to an end.
        for (auto node = nodes.begin(); node != nodes.end() && count <= bound; ++node) ++count;
    }
    return count > bound ? count : 0;
}

[[gnu::noinline]] void checkCount(const ValueFrame& list)
{
    if (const std::uint64_t count = excessiveCount(list.type, list.value(), list.encoder.isChecking()))
        list.encoder.fail(Row::sizeExceeded, count);
}

namespace {

// One frame serves all items.
template <class Write>
[[gnu::always_inline]] inline void forEachItem(const ValueFrame& list, unsigned context, Write write)
{
    Encoder& encoder = list.encoder;
    const Type& item = *list.type.element;
    // Must come before the elements are read, because a count beyond the bound may be garbage.
    if (list.type.entry->bound >= 0) checkCount(list);
    const Elements elements{list.value()};
    if (elements.missing()) encoder.fail(Row::nullInInput);

    Frame part{encoder.world, VYR_FRAME_ELEMENT};
    part.enter(list.type.itemField, 0, *item.entry);
    ValueFrame frame{encoder, item, nullptr};
    frame.parent = &list;
    // Of the list's own context only the quotes and the mixed content still hold for its items.
    // The other flags describe the place of the list itself.
    frame.context = context | isListElement | (list.context & (inAttribute | inMixedContent));
    for (auto element = elements.begin(); element != elements.end(); ++element) {
        part.enterNextElement();
        frame.at = encoder.valueAt(item, element.place());
        // These were set while the item before was written. Left as they were, they would put the
        // end tag of a plain item on a new line or blank out a value.
        frame.hasChildElements = frame.isBlank = false;
        write(frame);
    }
}

[[gnu::always_inline]] inline void writeItem(ValueFrame& list, ValueFrame& item, std::string_view name, bool startsLine)
{
    item.name = name;
    // The items draw on the same embedded texts as the list, so that the texts stay in step with
    // the elements.
    item.embedded = list.embedded;
    list.hasChildElements |= writeElement(item, startsLine);
}

// Bare items that are character data would run together.
bool isTextItem(const Type& item)
{
    // As text, true and false would become truefalse, whereas the empty elements <true/><false/>
    // need nothing between them.
    const Family family = item.plan->family;
    return (family == Family::boolean || family == Family::enumerated) &&
           (item.info.namesAreText() || item.info.is(VYR_EXER_USE_NUMBER));
}

// Items that share lines, as many as fit: words, attributes, the empty elements of a value list.
[[gnu::noinline]] void writeRun(ValueFrame& list, std::string_view name)
{
    XmlWriter& out = list.encoder.out;
    const Info info = list.info();
    const bool isList = info.is(VYR_EXER_LIST), holdsQNames = info.has(VYR_EXER_HOLDS_QNAMES);
    const bool areAttributes = info.is(VYR_EXER_ANY_ATTRIBUTES) && list.stands(inAttribute);
    const bool isText = isList || holdsQNames || list.stands(inAttribute);
    const bool isSpaced = isList || (!isText && name.empty() && isTextItem(*list.type.element));
    // Line breaks are kept out of attribute values, of lists that hold QNames and of mixed
    // content.
    const bool hasLines = mayBreakLines(list) && !holdsQNames && !list.stands(inAttribute);

    if (hasLines) out.beginOwnLines();
    bool isFirst = true;
    forEachItem(list, (isList ? inList : 0u) | (areAttributes ? isAnyAttribute : 0u), [&](ValueFrame& item) {
        // The separator goes before each item but the first, so that none trails after the last. A
        // line break takes the place of the space.
        if (!std::exchange(isFirst, false)) {
            if (hasLines && out.column() >= out.lineLimit())
                out.newLine();
            else if (isSpaced)
                out.put(' ');
        }
        if (!isText) return writeItem(list, item, name, false);
        const std::size_t before = out.written();
        writeContent(item);
        // An item that wrote nothing would vanish between its spaces: three items with an empty
        // one in the middle would read as two words.
        if (isList && out.written() == before) list.encoder.fail(Row::exerEmptyListItem);
    });
    if (!hasLines) return;
    out.indent -= 2;
    // Items without an element around them, unless they are a LIST, have no end tag waiting for a
    // new line.
    if (isList || !list.name.empty()) out.newLine();
}

[[gnu::always_inline]] inline void writeItems(ValueFrame& list, std::string_view name)
{
    // Within an attribute value no item can have a line of its own, whatever the type says.
    if (!list.type.hasItemsOnOwnLines || list.stands(inAttribute)) return writeRun(list, name);
    const bool hasLines = mayBreakLines(list);
    forEachItem(
        list, 0, [&](ValueFrame & item) __attribute__((always_inline)) { writeItem(list, item, name, hasLines); });
    if (hasLines && !list.name.empty()) list.encoder.out.newLine();
}

// The program may give the items another name than that of their type.
[[gnu::noinline]] void writeRenamedItems(ValueFrame& list)
{
    const auto text = typeAttribute(list.encoder.world, *list.type.element->entry, TypeAttribute::elementName);
    std::string_view name = text && *text ? reinterpret_cast<const char*>(*text) : list.type.itemName;
    std::array<char, nameRoom> padded{};
    // A short name is copied into a zero-filled array, so that nameRoom octets can be read from
    // its start whatever its length. The array must last until writeItems returns, because the
    // item frames point into it.
    if (name.size() < nameRoom) name = {padded.data(), name.copy(padded.data(), nameRoom)};
    writeItems(list, name);
}

} // namespace
} // namespace vyr::exer::encode

using namespace vyr::exer::encode;

void _vyr_eex_unbnd_seqof(VyrExerEncFrame* frame)
{
    // The type attribute is looked up only for types that allow renaming, and the others go
    // straight to the name in the tables.
    if (frame->type.mayRenameItems) return writeRenamedItems(*frame);
    writeItems(*frame, frame->type.itemName);
}
// Elements walks arrays and linked lists alike, so the linked forms need no routine of their own.
void _vyr_eex_link_seqof(VyrExerEncFrame* frame) { _vyr_eex_unbnd_seqof(frame); }
void _vyr_eex_dlink_seqof(VyrExerEncFrame* frame) { _vyr_eex_unbnd_seqof(frame); }
