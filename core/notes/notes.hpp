// The "notes": a decoder's side tables about the value that it builds (relocation.hpp explains their purpose).
//
// They are allocated on first use and kept until the world ends.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "core/notes/paths.hpp"
#include "core/notes/references.hpp"
#include "core/notes/relocation.hpp"
#include "core/notes/scopes.hpp"
#include "platform/spare_stack.hpp"

namespace vyr {

// The encoded form of a CONTAINING value whose contents were decoded: it stays until the constraints are checked.
struct KeptEncoding
{
    Place place;
    std::uint32_t size;           // of the encoded form itself, without what it points to
    void* data = nullptr;         // what it points to: a call block
    std::uint32_t heldOctets = 0; // its share of containedOctets
};

struct WorldNotes
{
    References references;
    Scopes scopes;
    Paths paths;
    std::vector<KeptEncoding> keptEncodings;
    std::uint64_t containedOctets = 0;  // of all encoded forms that are kept or being decoded; counted under RESTRAIN
    std::vector<void*> replacedObjects; // marked objects that held the encodings of open types, now decoded

    // Conversion from XML: the handles of encodings that came as hexadecimal digits. Others that the value holds are XML.
    std::vector<const void*> digitEncodings;

    std::shared_ptr<void> ofChecker; // the constraint checker's own state

    platform::SpareStack spareStack; // see deep_calls.hpp

    void forgetRelations();
    void forgetEncodings();
    void forgetObjects();
};

WorldNotes& notesOf(VyrGlobal& world);
WorldNotes* findNotes(const VyrGlobal& world); // nullptr: nothing was ever noted

// For exported functions that serve a decoder: outside its call there is no current table and no error routine.
inline bool isInCall(const VyrGlobal* world) { return world && world->block && world->errorRoutine; }

// For the end of a world.
void freeNotes(VyrGlobal& world);

} // namespace vyr
