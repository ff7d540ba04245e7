#include "core/primitives/integers.hpp"

#include "vyr/values.h"

namespace vyr {

void reportMisfit(VyrGlobal& world, Row row, std::uint64_t number) { report(world, row, number); }

void raiseUnknownWidth(VyrGlobal& world, int width) { raise(world, Row::unknownSize, width); }

} // namespace vyr

std::int64_t vyr_twos_comp_int(const unsigned char* octets, std::int32_t count)
{
    if (!octets || count < 1) return 0;
    return vyr::twosComplement({octets, static_cast<std::size_t>(count)});
}
