// SEQUENCE OF and SET OF. CXER's order of the items of a SET OF is not checked.
#include <algorithm>

#include "coder/decode/nesting.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/call/frame.hpp"
#include "xml/xer/decode/parts.hpp"
#include "xml/xer/decode/whole_elements.hpp"

namespace vyr::xer::decode {
namespace {

// For an item that does not begin just as the plan expects. Returns its name from the plan, not from the input.
[[gnu::noinline]] std::string_view readItemTag(Decoder& decoder, const Type& list)
{
    Reader& input = decoder.input;
    const Type& item = *list.item;
    // Decides which of the names counts. If the item type has an alternative name, the plain tag
    // is accepted for NULL items alone. A list with an itemField takes neither the alternative nor
    // the tolerated name.
    const bool isNull = item.family == Family::null;
    input.readTag();
    const std::string_view other = list.itemField ? std::string_view{} : alternativeNameOf(decoder.world, item);
    if (input.name == other) return other;
    if (input.name == list.itemTag.text && (other.empty() || isNull)) return list.itemTag.text;
    if (input.name == item.toleratedName && !list.itemField) return item.toleratedName;
    input.failWithName(isNull ? Row::xmlComponentUnknown : Row::xmlElementTypeMismatch, input.name);
}

[[gnu::cold]] void skipItems(Reader& input)
{
    // Starts at the first surplus item and stops at the list's end tag, where readItems would have
    // stopped too. Text between the elements is still an error.
    for (; input.token != Token::end; input.look()) {
        if (input.token == Token::text) input.fail(Row::xmlStartTagExpected);
        input.readTag();
        skipElement(input);
    }
}

// Items beyond the limit are dropped where the application asks for that, or newer versions may send more than fit.
void readItems(Decoder& decoder, const Type& type, std::uint8_t* place, PlacedList& list)
{
    Reader& input = decoder.input;
    const Type& item = *type.item;
    const auto wanted = type.hasAttributes ? keepCount(decoder.world, *type.entry) : std::nullopt;
    // A count set by the application replaces the type's own bound, but the room at this place
    // limits both.
    const std::uint64_t limit = wanted ? std::min(*wanted, roomFor(type, place)) : decoder.limitOf(type, place);

    Frame part{decoder.world, VYR_FRAME_ELEMENT};
    part.enter(type.itemField, 0, *item.entry);
    for (; input.token != Token::end; lookBehind(input, part)) {
        // Comes before the limit check, so the frame already stands at the surplus item when that
        // check fails.
        part.enterNextElement();
        // With a limit of 3 the fourth item finds count() at 3. It either fails with size 4 or is
        // skipped with all that follow.
        if (list.count() >= limit) [[unlikely]] {
            if (!wanted && !type.isExtensible) input.fail(Row::sizeOfString, limit + 1);
            return skipItems(input);
        }
        if (type.hasBareItems) {
            // Set again for each item, because enterContent and keepDeferred clear the flag when
            // they use it.
            decoder.isBareItem = true;
            // An open type would otherwise take the text for hexadecimal digits.
            if (input.token == Token::text && item.family == Family::openType) decoder.refuseValue(item);
            decoder.read(item, list.next());
        } else if (input.token == Token::text) {
            input.fail(Row::xmlStartTagExpected);
        } else if (!item.hasAttributes && input.takeTag(type.itemTag)) {
            decoder.readElement(item, list.next(), type.itemTag);
        } else {
            const std::string_view name = readItemTag(decoder, type);
            decoder.readElement(item, list.next(), name);
        }
    }
}

} // namespace

void readList(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    Reader& input = decoder.input;
    const NestedStructure nested{decoder.world};
    if (decoder.trace) [[unlikely]]
        decoder.trace->open(type, ValueTrace::About::count, 0);
    // Must be noted before look() replaces the token. After an empty-element tag nothing more may
    // be read.
    const bool hasContent = input.token == Token::start;
    const bool hasItems = hasContent && input.look() != Token::end;
    // Under CXER an empty list has to be written as an empty-element tag, not as a start and an
    // end tag.
    if (hasContent && !hasItems) input.refuseIfCanonical(Canonical::emptyElement);

    // The number of items is not known before the end tag, except that an empty list is known to
    // have 0.
    PlacedList list{decoder, type, place, hasItems ? PlacedList::unknownCount : 0};
    if (hasItems) readItems(decoder, type, place, list);
    list.finish();
    if (decoder.trace) [[unlikely]]
        decoder.trace->close();
}

} // namespace vyr::xer::decode
