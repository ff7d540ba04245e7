// SEQUENCE OF and SET OF (X.690 8.10, 8.12). DER and CER sort the encodings of a SET OF's elements (11.6).
#include <array>
#include <utility>

#include "ber/encode/strings.hpp"
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"

namespace vyr::ber::encode {
namespace {

bool isSorted(const Context& context, const Type& type) { return type.family == Family::setOf && context.isSorting(); }

// Written forward, a linked list is counted only where its number of elements matters.
bool needsCount(const Context& context, const Type& type)
{
    return isSorted(context, type) || type.entry->flags & VYR_TYPE_SIZE_BOUNDED;
}

// forEach(put) calls put(place) for each element, in the order of writing.
template <bool hasParts, Order order, class ForEach>
[[gnu::always_inline]] inline void putElements(Encoder<order>& encoder, const Type& type, std::uint64_t count, bool isArray,
                                               ForEach forEach)
{
    const Type& element = *type.berElement;
    const std::size_t start = encoder.beginContents(type);
    if (hasParts) encoder.out.beginParts();
    Frame part{encoder.world, VYR_FRAME_ELEMENT};
    part.enter(nullptr, 0, *element.entry);
    forEach([&](const std::uint8_t* place) {
        order == Order::forward ? part.enterNextElement() : part.name(nullptr, static_cast<std::int64_t>(count--));
        encoder.write(element, place);
        if (hasParts) encoder.out.endPart();
    });
    if (hasParts) encoder.out.endParts(false);
    if (encoder.tryEndContents(type, start)) return;
    // When the output runs full here, the message names the last element of an unsorted array with one tag, else the list.
    if (isArray && type.tags.size() == 1 && !isSorted(encoder, type)) return encoder.endLongContents(type, start);
    const OutsideParts outside{part};
    encoder.endLongContents(type, start);
}

template <Order order, class ForEach>
[[gnu::noinline]] void putSorted(Encoder<order>& encoder, const Type& type, std::uint64_t count, ForEach forEach)
{
    putElements<true>(encoder, type, count, false, forEach);
}

template <Order order, class ForEach>
[[gnu::always_inline]] inline void putList(Encoder<order>& encoder, const Type& type, std::uint64_t count, bool isArray,
                                           ForEach forEach)
{
    if (count > 1 && isSorted(encoder, type)) return putSorted(encoder, type, count, forEach);
    putElements<false>(encoder, type, count, isArray, forEach);
}

// Slow path: errors, and memory managers whose handles are not addresses.
template <Order order>
[[gnu::noinline]] void writeListSlowPath(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const Value list = encoder.valueOf(type, value);
    const Elements elements{list, order};
    if (elements.missing()) raise(encoder.world, Row::nullInInput);
    const bool isCounted = order == Order::backward || needsCount(encoder, type);
    const std::uint64_t count = type.links == Links::none ? list.length() : isCounted ? elements.count() : 0;
    checkLength(encoder, type, count);
    putList(encoder, type, count, false, [&](auto put) {
        for (auto element = elements.begin(); element != elements.end(); ++element) put(element.place());
    });
}

template <Form form, Order order>
void writeArray(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const PlainData array = plainData<form>(encoder, type, value);
    if (!array.data) return writeListSlowPath(encoder, type, value);
    putList(encoder, type, array.units, true, [array, &type](auto put) {
        const std::uint8_t* at = order == Order::forward ? array.data : array.data + array.units * type.stride;
        for (std::size_t left = array.units; left != 0; --left)
            put(order == Order::forward ? std::exchange(at, at + type.stride) : at -= type.stride);
    });
}

void writeLinked(Encoder<Order::forward>& encoder, const Type& type, const std::uint8_t* value)
{
    if (!encoder.hasPlainHandles) return writeListSlowPath(encoder, type, value);
    std::uint64_t count = 0;
    if (needsCount(encoder, type))
        for (const std::uint8_t* node = loadPointer(value); node; node = loadPointer(node)) ++count;
    checkLength(encoder, type, count);
    putList(encoder, type, count, false, [value, &type](auto put) {
        for (const std::uint8_t* node = loadPointer(value); node; node = loadPointer(node)) put(node + type.dataOffset);
    });
}

// The way back is noted on the way out, since applications need not set the links to previous nodes: the first nodes here, the
// others on the memory manager's stack.
void writeLinked(Encoder<Order::backward>& encoder, const Type& type, const std::uint8_t* value)
{
    if (!encoder.hasPlainHandles) return writeListSlowPath(encoder, type, value);
    std::array<const std::uint8_t*, 32> first;
    std::size_t count = 0;
    for (const std::uint8_t* node = loadPointer(value); node; node = loadPointer(node), ++count) {
        if (count < first.size())
            first[count] = node;
        else
            memory::pushListNode(encoder.world, const_cast<std::uint8_t*>(node));
    }
    checkLength(encoder, type, count);
    putList(encoder, type, count, false, [&](auto put) {
        for (std::size_t index = count; index-- != 0;)
            put((index < first.size() ? first[index] : popNode(encoder.world, type.dataOffset + type.stride)) +
                type.dataOffset);
    });
}

} // namespace

Routine listRoutine(const Type& type)
{
    if (type.links != Links::none) return {writeLinked, writeLinked};
    return type.form == Form::varying ? Routine{writeArray<Form::varying>, writeArray<Form::varying>}
                                      : Routine{writeArray<Form::pointer>, writeArray<Form::pointer>};
}

} // namespace vyr::ber::encode
