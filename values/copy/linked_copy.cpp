// The copier that decoders reach through VyrWorldBlock.copyRoutine.
//
// With a source it puts a copy into the value that is being decoded. Without one it gives a decoded value new blocks in place
// of those it has: the decoder frees the old ones together with the other blocks of its tentative decode.
#include <algorithm>
#include <cstring>

#include "core/base/undo.hpp"
#include "core/memory/locked.hpp"
#include "core/model/components.hpp"
#include "core/model/facts.hpp"
#include "core/notes/notes.hpp"
#include "values/copy/copier.hpp"
#include "vyr/flags.h"
#include "vyr/link.h"

namespace vyr {
namespace {

void copyInto(VyrGlobal& world, const VyrTypeEntry& type, const std::uint8_t* source, std::uint8_t* place)
{
    if (!(type.flags & VYR_TYPE_POINTER))
        std::memcpy(place, source, std::min<std::uint64_t>(usedOctets(valueAt(world, type, source)), type.size));
    Copier{world}.ownAt(type, source, place);
}

// ---- New blocks for a decoded value ----

// Updates the decoder's notes (core/notes/) that point into a moved block. They are among the most recent ones. Many open types
// may have the same key.
void redirectNotes(VyrGlobal& world, const VyrTypeEntry& type, bool isReferenced, const void* from, void* to)
{
    WorldNotes* const notes = findNotes(world);
    if (!notes) return;
    const auto redirect = [&](std::size_t first, std::size_t end, auto placeAt) {
        while (end-- > first)
            if (Place& place = placeAt(end); place.block == from) return void(place.block = to);
    };
    auto& references = notes->references;
    auto& openTypes = notes->scopes.openTypes();
    auto& encodings = notes->keptEncodings;
    const Family family = kindInfo(type).family;
    const std::size_t first = openTypes.taken(), end = openTypes.size();
    if (isReferenced) redirect(0, references.size(), [&](std::size_t i) -> Place& { return references[i]; });
    for (std::size_t i = first; isReferenced && i < end; ++i)
        if (openTypes[i].key.block == from) openTypes[i].key.block = to;
    if (family == Family::openType) redirect(first, end, [&](std::size_t i) -> Place& { return openTypes[i].place; });
    if (family == Family::containing)
        redirect(0, encodings.size(), [&](std::size_t i) -> Place& { return encodings[i].place; });
}

// isReferenced: a component relation may refer to the value.
void renewBlocks(VyrGlobal& world, const VyrTypeEntry& type, std::uint8_t* place, bool isReferenced)
{
    if (type.flags & VYR_TYPE_POINTER) {
        const void* const before = load<void*>(place);
        Copier{world}.ownAt(type, place, place);
        return redirectNotes(world, type, isReferenced, before, load<void*>(place));
    }
    const Value value = valueAt(world, type, place);
    switch (value.kind().family) {
        case Family::structure:
            for (const Component component : Components{value}) {
                if (!component.hasValue()) continue;
                const bool isRelated = component.field->flags & VYR_FIELD_REFERENCED && world.nestedDecFlags & AUTOMATIC_ENCDEC;
                renewBlocks(world, *component.type, place + component.field->offset, isRelated);
            }
            return;
        case Family::choice: {
            const Component alternative = chosenAlternative(value);
            if (alternative.hasValue()) renewBlocks(world, *alternative.type, place + type.dataOffset, isReferenced);
            return;
        }
        default: Copier{world}.ownAt(type, place, place);
    }
}

// source: where the value or the pointer to it lies. A handle of NULL gets a new block.
void copyLinked(VyrGlobal* world, const VyrTypeEntry* type, void** handle, std::uint32_t* offset, const void* source)
{
    const bool isReferenced = world->internalFlags & VYR_IF_LINKED_COPY;
    const Restore flags{world->internalFlags, world->internalFlags | VYR_IF_LINKED_COPY};
    const auto* const value = static_cast<const std::uint8_t*>(source);
    if (source && !*handle) {
        *handle = Copier{*world}.copyAt(*type, value, true);
        *offset = 0;
        return;
    }
    const Locked block{*world, *handle};
    if (source)
        copyInto(*world, *type, value, block.at() + *offset);
    else
        renewBlocks(*world, *type, block.at() + *offset, isReferenced);
}

} // namespace
} // namespace vyr

void vyrLinkCpyValue(VyrGlobal* world)
{
    if (world && world->block) world->block->copyRoutine = vyr::copyLinked;
}
