// Integers and presence bits for generated code and applications; the library itself uses core/base/access.hpp.
#include "core/base/access.hpp"
#include "vyr/values.h"

using namespace vyr;

int64_t vyr_get_int(const void* address, int width) { return loadSigned(address, width); }
uint64_t vyr_get_uint(const void* address, int width) { return loadUnsigned(address, width); }

namespace {

bool inMap(const void* map, int n, int width) { return map && n >= 0 && n / 8 < width; }

} // namespace

int vyr_check_bit(const void* map, int n, int width)
{
    return inMap(map, n, width) && presenceBit(map, static_cast<unsigned>(n), static_cast<unsigned>(width));
}

void vyr_set_bit(void* map, int n, int width)
{
    if (inMap(map, n, width)) setPresenceBit(map, static_cast<unsigned>(n), static_cast<unsigned>(width));
}
