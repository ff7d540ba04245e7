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
    std::set<const VyrTypeEntry*> types; // of all its parts
    bool hasEncodings = false;           // of ANY, of unknown extensions, or of open and contained types that were not decoded
    bool hasSkippedAlternative = false;  // a CHOICE has none, since the one that came is unknown
    bool hasBothForms = false;           // an open type has its encoding beside its decoded value
    bool hasNoForm = false;              // an open or contained type has neither
    bool lacksZeros = false;             // a BIT STRING with named bits is shorter than its SIZE allows
    bool hasPaddedArc = false;           // the contents octets of an identifier have an arc that begins with 0x80
    bool hasHexAsEncoding = false;       // the octets of a stored encoding are all hexadecimal digits
    bool hasEmptyDefaultList = false;    // a linked list with a DEFAULT and no bit for its presence is empty
    bool hasSharedDefault = false;       // a component without a presence bit points at its DEFAULT value in the table
    bool hasSpecialAsNumber = false;     // a mixed REAL holds a number that is sent as a special value, after an underflow

    // The rest follows from the text. Under E-XER each world has its own copy of the types.
    bool operator==(const ValueImage& other) const { return text == other.text; }
};

ValueImage imageOf(VyrGlobal& world, int pdu, const void* value);

} // namespace vyr::fuzz
