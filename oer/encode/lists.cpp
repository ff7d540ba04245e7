// SEQUENCE OF and SET OF (X.696 17, 19). A SET OF keeps its order.
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {
namespace {

// putEach(frame) writes the elements, and enters each in the frame.
template <class PutEach>
[[gnu::always_inline]] inline void putList(Encoder& encoder, const Type& type, std::uint64_t count, PutEach putEach)
{
    // The count is itself preceded by its length in octets: no elements give 01 00, and 300 give
    // 02 01 2C.
    const int octets = count < 256 ? 1 : unsignedLength(count);
    encoder.putNumber(static_cast<std::uint8_t>(octets), count, static_cast<unsigned>(octets));
    Frame part{encoder.world, VYR_FRAME_ELEMENT};
    part.enter(nullptr, 0, *type.oerElement->entry);
    putEach(part);
}

// Handles each form of list through Elements, and is the only route here that traces the list
// itself.
[[gnu::noinline]] void putListSlowPath(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const Value list = encoder.valueOf(type, value);
    const Elements elements{list};
    const std::uint64_t count = elements.count();
    if (elements.missing()) raise(world, Row::nullInInput);
    // An array must yield as many elements as its length states, or the count sent would not match
    // the elements behind it.
    if (type.links == Links::none && count != list.length()) raise(world, Row::sizeExceeded, list.length());
    // The error names the bound plus one, not the real count. Under NOCONSTRAIN checkBound returns
    // and the list is written.
    if (type.links != Links::none && count > type.enforcedBound) checkBound(encoder, type, type.enforcedBound + 1);

    if (encoder.trace) encoder.trace->open(type, Trace::About::count, count);
    putList(encoder, type, count, [&](Frame& part) {
        for (auto element = elements.begin(); element != elements.end(); ++element) {
            part.enterNextElement();
            encoder.write(*type.oerElement, element.place());
        }
    });
    if (encoder.trace) encoder.trace->close();
}

// Walks the nodes twice, because the count goes out before the first element. A node starts with
// the pointer to the next one, and its element lies at dataOffset.
[[gnu::noinline]] void putLinkedList(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    std::uint64_t count = 0;
    for (const std::uint8_t* node = loadPointer(value); node; node = loadPointer(node)) ++count;
    // The slow path decides whether an excess is an error.
    if (count > type.enforcedBound) return putListSlowPath(encoder, type, value);
    putList(encoder, type, count, [&](Frame& part) {
        for (const std::uint8_t* node = loadPointer(value); node; node = loadPointer(node)) {
            part.enterNextElement();
            encoder.write(*type.oerElement, node + type.dataOffset);
        }
    });
}

} // namespace

void writeList(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    // Linked lists are sorted out first, since the code below reads a length field that they do
    // not have.
    if (type.links != Links::none && encoder.hasFastPaths) return putLinkedList(encoder, type, value);
    if (type.safeLengths == 0 || !encoder.hasFastPaths) return putListSlowPath(encoder, type, value);
    const std::uint64_t count = loadUnsigned(value, type.lengthWidth);
    const std::uint8_t* element = value + type.dataOffset;
    if (type.form == Form::pointer) element = loadPointer(element);
    // A NULL array is accepted for a count of 0, as the loop then never touches it. With elements
    // stated, the slow path deals with it.
    if (count >= type.safeLengths || (!element && count != 0)) return putListSlowPath(encoder, type, value);

    putList(encoder, type, count, [&](Frame& part) {
        for (std::uint64_t left = count; left != 0; --left, element += type.stride) {
            part.enterNextElement();
            encoder.write(*type.oerElement, element);
        }
    });
}

} // namespace vyr::oer
