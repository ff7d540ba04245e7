#include "ber/decode/structure.hpp"

#include "core/model/access.hpp"

namespace vyr::ber {

bool StructureReader::prepare(const VyrFieldEntry& field, unsigned number, Header header)
{
    if (isRemoved(field)) [[unlikely]] {
        report(Row::removedFieldValue, number);
        decoder_.skip(header);
        return false;
    }
    markPresent(field);
    return true;
}

void StructureReader::refuse(Header header, std::uint16_t expected)
{
    vyr::report(world_, expected ? Row::tagMismatch : Row::tagNotRecognized, Detail::tag(header.tag, expected));
    decoder_.skip(header);
}

void StructureReader::addUnknown(unsigned holder, Header header)
{
    const VyrFieldEntry& field = this->field(holder);
    if (!unknown_) {
        markPresent(field);
        unknown_.emplace(decoder_, typeOf(field), target_.at() + field.offset);
    }
    part_.enter(&field, holder, typeOf(field));
    unknown_->add(header);
    part_.leave();
}

} // namespace vyr::ber
