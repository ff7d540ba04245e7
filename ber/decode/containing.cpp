// Contents constraints: an OCTET STRING or BIT STRING whose contents are decoded too.
#include "ber/decode/readers.hpp"
#include "core/base/undo.hpp"
#include "core/model/facts.hpp"
#include "vyr/open_types.h"

namespace vyr::ber {

void readContaining(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const ContainedParts parts = containedParts(decoder.table, type);
    const VyrTypeEntry& string = decoder.table.types[parts.encoded->type];
    const Target target{decoder, type, place};
    std::uint8_t* const encoded = target.at() + parts.encoded->offset;
    if (!parts.decoded || world.apiFlags & VYR_API_KEEP_CONTAINED) return readerOf(string)(decoder, string, header, encoded);

    const Restore state{world.block->state, world.block->state | VYR_STATE_STORED_ENCODING};
    {
        const Restore memory{decoder.inCallMemory, true};
        readerOf(string)(decoder, string, header, encoded);
    }
    const auto offset = static_cast<std::uint32_t>(target.at() - decoder.block.at);
    decoder.input.lend([&](void** handle, std::uint32_t* size, std::uint32_t* position) {
        return vyrDecodeContainedType(&world, &type, handle, size, position, decoder.block.handle, offset, 0, 0);
    });
}

} // namespace vyr::ber
