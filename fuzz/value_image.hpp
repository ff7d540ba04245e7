// A decoded value as a text without addresses, to compare it with others. The text shows what encodings don't: presence maps,
// the places of absent components with their DEFAULT values or zeros, and values that no encoder accepts.
#pragma once

#include <string>

#include "vyr/world.h"

namespace vyr::fuzz {

struct ValueImage
{
    std::string text;
    bool hasBothForms = false;            // an open type has its encoding beside its decoded value
    bool hasUnknownBehindDefault = false; // unknown additions follow a component that has a DEFAULT
    bool hasDefaultInGroup = false;       // a member of a group of additions has a DEFAULT, and no bit for its presence

    bool operator==(const ValueImage&) const = default;
};

ValueImage imageOf(VyrGlobal& world, int pdu, const void* value);

} // namespace vyr::fuzz
