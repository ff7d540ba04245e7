// Decodes a value of VYR_KIND_CONTAINING whose contents lie in an OCTET STRING or BIT STRING of the encoding.
//
//     readContaining(builder, input, type, place, [&](const VyrTypeEntry& string, std::uint8_t* encoded) { ... });
//
// The decoder reads the string; the contents are then decoded by a nested call, under their own rules.
#pragma once

#include <cstdint>

#include "coder/decode/input.hpp"
#include "coder/decode/value_builder.hpp"
#include "core/base/undo.hpp"
#include "core/notes/waiting.hpp"
#include "core/table/types.hpp"
#include "vyr/flags.h"
#include "vyr/open_types.h"

namespace vyr {

// The outcome of decoding the contents. A failure is raised only after the decoder's input is reopened, because a decoder that
// tries alternatives continues reading.
struct ContainedOutcome
{
    void raiseFailure(VyrGlobal& world) const;

    unsigned char* block; // of the input, opened again
    int code;
    std::int32_t rules;
    bool isFilled;
};

// Like vyrDecodeContainedType, but returns a failure of the contents instead of raising it.
ContainedOutcome decodeContained(VyrGlobal& world, const VyrTypeEntry& type, void** handle, std::uint32_t* size,
                                 std::uint32_t* position, Place place, TextPosition text);

// input: an Input, or another class with the same lend().
template <class Lender, class ReadString>
void readContaining(ValueBuilder& builder, Lender& input, const VyrTypeEntry& type, std::uint8_t* place,
                    ReadString&& readString, TextPosition text = {})
{
    VyrGlobal& world = builder.world;
    const ContainedParts parts = containedParts(*world.walkTable, type);
    const VyrTypeEntry& string = world.walkTable->types[parts.encoded->type];
    const Target target{builder, type, place};
    std::uint8_t* const encoded = target.at() + parts.encoded->offset;
    if (!parts.decoded || world.apiFlags & VYR_API_KEEP_CONTAINED) return readString(string, encoded);

    const Restore state{world.block->state, world.block->state | VYR_STATE_STORED_ENCODING};
    {
        const Restore memory{builder.inCallMemory, true};
        readString(string, encoded);
    }
    const Place value = builder.placeOf(target.at());
    ContainedOutcome outcome{};
    input.lend([&](void** handle, std::uint32_t* size, std::uint32_t* position) {
        outcome = decodeContained(world, type, handle, size, position, value, text);
        return outcome.block;
    });
    outcome.raiseFailure(world);
}

} // namespace vyr
