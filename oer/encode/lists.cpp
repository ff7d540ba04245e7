// SEQUENCE OF and SET OF (X.696 17, 19). A SET OF keeps its order.
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {

void writeList(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    const Value list = encoder.valueOf(type, value);
    const Elements elements{list};
    const std::uint64_t count = elements.count();
    if (elements.missing()) raise(world, Row::nullInInput);
    if (type.links == Links::none && count != list.length()) raise(world, Row::sizeExceeded, list.length());
    if (type.links != Links::none && count > type.enforcedBound) checkBound(encoder, type, type.enforcedBound + 1);

    const int octets = unsignedLength(count);
    encoder.putNumber(static_cast<std::uint8_t>(octets), count, static_cast<unsigned>(octets));
    if (encoder.trace) [[unlikely]]
        encoder.trace->open(type, Trace::About::count, count);
    const Type& elementType = *type.oerElement;
    Frame part{world, VYR_FRAME_ELEMENT};
    part.enter(nullptr, 0, *elementType.entry);
    for (auto element = elements.begin(); element != elements.end(); ++element) {
        part.enterNextElement();
        encoder.write(elementType, element.place());
    }
    if (encoder.trace) [[unlikely]]
        encoder.trace->close();
}

} // namespace vyr::oer
