/*
 * Finds the nth entry of a list inside holder by way of the control table, and returns its length
 * and address without copying the octets.
 */
#include "core/base/access.hpp"
#include "vyr/messages.h"
#include "vyr/open_types.h"
#include "vyr/world_block.h"

using namespace vyr;

int vyrGetExtensionAddition(VyrGlobal* world, const void* holder, std::uint32_t n, VyrBuf* addition)
{
    if (!holder || !addition) return VYR_RC_BAD_ARGUMENT;
    const VyrExtParms* const parms = world && world->block ? world->block->extParms : nullptr;
    if (!parms || parms->version < 14 || !parms->extensionHolder) return VYR_RC_BAD_REPRESENTATION;

    const VyrControlTable& table = *world->controlTable;
    const VyrFieldEntry& field = table.fields[parms->extensionHolder->index + 1];
    const VyrTypeEntry& array = table.types[field.type];
    const VyrTypeEntry& element = table.types[array.index];
    const auto* const list = static_cast<const std::uint8_t*>(holder) + field.offset;
    *addition = {};
    // n counts from 0: with three entries, 2 is the last and 3 is refused, which leaves addition
    // empty.
    if (n >= loadUnsigned(list, array.lenWidth)) return VYR_RC_BAD_ARGUMENT;

    // Entries lie side by side: with an element size of 16, entry 2 starts 32 octets into the
    // data.
    const std::uint8_t* const encoding = loadPointer(list + array.dataOffset) + std::size_t{n} * element.size;
    addition->length = static_cast<std::uint32_t>(loadUnsigned(encoding, element.lenWidth));
    addition->value = load<unsigned char*>(encoding + element.dataOffset);
    return 0;
}
