// A decoded value as a text without addresses, to compare it with others. The text shows what encodings don't: presence maps,
// the places of absent components with their DEFAULT values or zeros, and values that no encoder accepts.
#pragma once

#include <set>
#include <string>

#include "vyr/world.h"

namespace vyr::fuzz {

struct ValueImage
{
    std::string text;
    std::set<const VyrTypeEntry*> types;  // of all its parts
    bool hasEncodings = false;            // of ANY, of unknown extensions, or of open and contained types that were not decoded
    bool hasSkippedAlternative = false;   // a CHOICE has none, since the one that came is unknown
    bool hasBothForms = false;            // an open type has its encoding beside its decoded value
    bool hasUnknownBehindDefault = false; // unknown additions follow a component that has a DEFAULT
    bool hasDefaultAddition = false;      // an addition has a DEFAULT, and no bit for its presence
    bool hasDefaultList = false;          // so has a linked list

    bool operator==(const ValueImage&) const = default;
};

ValueImage imageOf(VyrGlobal& world, int pdu, const void* value);

} // namespace vyr::fuzz
