#include "ber/decode/tags.hpp"

#include "core/table/kind.hpp"

namespace vyr::ber {

bool hasNoTagOfItsKind(const VyrTypeEntry& type)
{
    const Family family = kindInfo(type).family;
    return family == Family::choice || family == Family::any || family == Family::openType;
}

bool hasAnyTag(const VyrControlTable& table, const VyrTypeEntry& type)
{
    return table.tags[type.tagIndex] == 0 && hasNoTagOfItsKind(type) && type.kind != VYR_KIND_CHOICE;
}

} // namespace vyr::ber
