#include "ber/decode/structure.hpp"

#include "ber/decode/capture.hpp"

namespace vyr::ber::decode {

void readRemovedOrReferenced(Decoder& decoder, const Component& component, Header header, std::uint8_t* value, Frame& part)
{
    if (component.isRemoved) {
        const OutsideParts outside{part};
        part.name(component.field, component.number);
        report(decoder.world, Row::removedFieldValue, component.number);
        return decoder.skip(header);
    }
    readPart(decoder, component, header, value, part);
    noteComponent(decoder, component, value + component.offset);
}

void Mismatches::report(Row row, const Component& component)
{
    const OutsideParts outside{part_};
    part_.name(component.field, component.number);
    vyr::report(decoder_.world, row, component.number);
}

void Mismatches::refuse(Header header)
{
    const OutsideParts outside{part_};
    part_.name(nullptr, 0);
    vyr::report(decoder_.world, Row::tagNotRecognized, Detail::tag(header.tag()));
    decoder_.skip(header);
}

void Mismatches::skip(Header header)
{
    const OutsideParts outside{part_};
    decoder_.skip(header);
}

void Mismatches::keep(Header header)
{
    const Component& holder = *type_.holder;
    Kept& kept = *kept_;
    if (!kept) {
        holder.markPresent(value_);
        kept.emplace(decoder_, *holder.entry, value_ + holder.offset);
    }
    part_.enter(holder);
    const Encoding encoding = keepElement(decoder_, header);
    if (decoder_.trace) decoder_.traceKept(kept->entryType(), header, encoding.handle, encoding.length);
    kept->add(encoding.handle, encoding.length);
}

} // namespace vyr::ber::decode
