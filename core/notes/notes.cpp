/*
 * Owns the side tables that hang on a world's block, from first use to release, and lets a decoder
 * act on just their newest part. A mark stores the length of each table; later those lengths tell
 * which entries to relocate when data moves, or where to cut the tables when data is discarded.
 */
#include "core/notes/notes.hpp"

#include "core/base/access.hpp"

namespace vyr {
namespace {

// Larger containers are released between calls, so that one large value does not hold memory for good.
template <class Container>
void forget(Container& container, std::size_t size)
{
    constexpr std::size_t mostKept = 1024;
    if (size > mostKept)
        container = Container{};
    else
        container.clear();
}

} // namespace

void WorldNotes::forgetRelations()
{
    // Dropping entries leaves the bucket array at its size, so its length, not the number of
    // entries, tells how much memory is held.
    forget(references, references.room());
    forget(scopes, scopes.openTypes().size() + scopes.openTypes().contexts());
    forget(paths, paths.size());
}

void WorldNotes::forgetEncodings()
{
    forget(keptEncodings, keptEncodings.size());
    containedOctets = 0;
}

void WorldNotes::forgetObjects() { forget(replacedObjects, replacedObjects.size()); }

WorldNotes& notesOf(VyrGlobal& world)
{
    if (!world.block->notes) world.block->notes = new WorldNotes;
    return *findNotes(world);
}

WorldNotes* findNotes(const VyrGlobal& world) { return world.block ? static_cast<WorldNotes*>(world.block->notes) : nullptr; }

void freeNotes(VyrGlobal& world)
{
    delete findNotes(world);
    world.block->notes = nullptr;
}

// ---- Values that move ----

NotesSince::NotesSince(const VyrGlobal& world) : world_{world}
{
    WorldNotes* const notes = findNotes(world);
    // Without notes the marks stay at their defaults, so everything noted later counts as made
    // after the mark.
    if (!notes) return;
    references_ = notes->references.size();
    openTypes_ = notes->scopes.mark();
    elements_ = notes->paths.elements();
    encodings_ = notes->keptEncodings.size();
    digitEncodings_ = notes->digitEncodings.size();
}

template <class Change>
void NotesSince::change(Change change) const
{
    WorldNotes* const notes = findNotes(world_);
    if (!notes) return;
    for (std::size_t i = references_; i < notes->references.size(); ++i) change(notes->references[i]);
    WaitingOpenTypes& openTypes = notes->scopes.openTypes();
    for (std::size_t i = openTypes_.count; i < openTypes.size(); ++i) {
        change(openTypes[i].place);
        change(openTypes[i].key);
    }
    for (std::size_t i = encodings_; i < notes->keptEncodings.size(); ++i) change(notes->keptEncodings[i].place);
}

void NotesSince::follow(const void* from, void* to, std::uint32_t shift) const
{
    change([&](Place& place) {
        // With a shift of 8, offset 16 in the old block becomes 24 in the new one. Keys that are
        // still unknown have a null block, so their scope numbers are left alone as long as from
        // is not null.
        if (place.block == from) place = {to, place.offset + shift};
    });
}

void NotesSince::forget() const
{
    WorldNotes* const notes = findNotes(world_);
    if (!notes) return;
    notes->references.shorten(references_);
    notes->keptEncodings.resize(encodings_);
    notes->digitEncodings.resize(digitEncodings_);
    if (notes->scopes.openTypes().size() == openTypes_.count) return;
    notes->paths.shorten(elements_);
    notes->scopes.shorten(openTypes_);
}

} // namespace vyr
