// SET OF and SEQUENCE OF (X.691 20 and 22). Elements go in the order in which the value holds them.
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"
#include "per/encode/numbers.hpp"

namespace vyr::per {
namespace {

// next() gives the place of each element in turn. before: how many have been written.
template <class Next>
Bit writeElements(Encoder& encoder, const Type& type, Bit bit, std::uint64_t before, std::uint64_t count, Next&& next)
{
    // before numbers the first element for the frame, so that a later fragment goes on counting
    // where the last one stopped. next() is called once for each element and in order, as the
    // callers' functions step forward with each call.
    const Type& element = *type.elementType;
    Frame part{encoder.world, VYR_FRAME_ELEMENT};
    part.enter(type.elementField, static_cast<std::int64_t>(before), *element.entry);
    for (; count != 0; --count) {
        part.enterNextElement();
        bit = encoder.write(element, bit, next());
    }
    return bit;
}

// form: of an array, or fixed for linked nodes.
template <Form form>
Bit writeShortList(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const FastForm& fastForm = type.fastForm;
    // The room is for the count only. Elements are written by their own routines, which see to
    // theirs.
    const Bit end = fastForm.endFrom(bit);
    if (!encoder.out.hasRoom(end)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);

    std::uint64_t count = 0;
    const std::uint8_t* at = value;
    if constexpr (form == Form::fixed) {
        // A linked list is walked twice, because the count stands before the elements. The head
        // and each node hold the next pointer at their start, so the same load serves for both.
        for (const std::uint8_t* node = loadPointer(value); node; node = loadPointer(node)) ++count;
    } else {
        count = loadUnsigned(value, type.lengthWidth);
        at = form == Form::pointer ? loadPointer(value + type.dataOffset) : value + type.dataOffset;
    }
    // A NULL data pointer is accepted for an empty list; with elements to read, the slow path
    // deals with it. Nothing has been stored yet, so that path can begin again at bit.
    if (!fastForm.covers(count) || (form == Form::pointer && !at && count != 0)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);

    // With a bias of 2, a list of three elements stores 1.
    encoder.out.store(bit, count - fastForm.bias, static_cast<unsigned>(end - bit));
    return writeElements(encoder, type, end, 0, count, [&] {
        // at starts as the head and moves to a node before its element is used. For arrays it is
        // the other way round: the current place is returned, then at moves on by a stride.
        if constexpr (form == Form::fixed) return (at = loadPointer(at)) + type.dataOffset;
        return std::exchange(at, at + type.stride);
    });
}

Bit writeList(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const Value list = encoder.valueOf(type, value);
    const bool isLinked = type.links != Links::none;
    const Elements elements{list};
    if (elements.missing()) raise(encoder.world, Row::nullInInput);
    const std::uint64_t count = elements.count();
    // An array that yields fewer elements than its length claims is refused before anything is
    // written.
    if (!isLinked && count < list.length()) raise(encoder.world, Row::sizeOfString, list.length());

    SizeRule rule = type.sizes;
    bit = beginSize(encoder, type, bit, rule, count);
    // The iterator lives outside the fragment routine, so each fragment takes up the elements
    // where the one before ended. The place is read before the step, which would otherwise skip
    // the first element.
    auto element = elements.begin();
    return writeFragments(encoder, bit, rule, count, [&](Bit at, const Fragment& fragment) {
        if (encoder.trace) encoder.trace->elements(type, rule, fragment);
        return writeElements(encoder, type, at, fragment.first, fragment.count, [&] {
            const std::uint8_t* const place = element.place();
            ++element;
            return place;
        });
    });
}

} // namespace

Writers listWriters(const Type& type)
{
    // Form::fixed stands for linked nodes here, so links must be tested before the form.
    if (!type.fastForm.exists) return {writeList};
    return {writeList, type.links != Links::none    ? writeShortList<Form::fixed>
                       : type.form == Form::pointer ? writeShortList<Form::pointer>
                                                    : writeShortList<Form::varying>};
}

} // namespace vyr::per
