#include "ber/decode/structure.hpp"

#include "ber/decode/capture.hpp"

namespace vyr::ber {

void StructureReader::specialComponent(const VyrFieldEntry& field, unsigned number, Header header)
{
    if (isRemoved(field)) [[unlikely]] {
        report(Row::removedFieldValue, number);
        return skip(header);
    }
    if (field.flags & VYR_FIELD_MAY_BE_ABSENT) markPresent(field);
    const VyrTypeEntry& type = typeOf(field);
    std::uint8_t* const place = value_ + field.offset;
    part_.enter(&field, number, type);
    decoder_.value(type, header, place);
    noteComponent(world_, field, type, decoder_.block.handle, static_cast<std::uint32_t>(place - decoder_.block.at));
}

void StructureReader::refuse(Header header)
{
    const OutsideParts outside{part_};
    part_.name(nullptr, 0);
    vyr::report(world_, Row::tagNotRecognized, Detail::tag(header.tag()));
    decoder_.skip(header);
}

void StructureReader::skip(Header header)
{
    const OutsideParts outside{part_};
    decoder_.skip(header);
}

void StructureReader::addUnknown(unsigned holder, Header header)
{
    const VyrFieldEntry& field = this->field(holder);
    if (!unknown_) {
        markPresent(field);
        unknown_.emplace(decoder_, typeOf(field), value_ + field.offset);
    }
    part_.enter(&field, holder, typeOf(field));
    const Encoding encoding = keepElement(decoder_, header);
    if (decoder_.trace) decoder_.traceKept(unknown_->entryType(), header, encoding.handle, encoding.length);
    unknown_->add(encoding.handle, encoding.length);
}

} // namespace vyr::ber
