// Whose an element is that can't come next as the schema stands: one that only newer versions know, or one that is misplaced.
//
//     const Owner owner = ownerOf(frame, next);
//
// An UNTAGGED value has no element of its own. So several values may share the children of one element, and each may have
// grown:
//
//     Person  ::= SEQUENCE { name [UNTAGGED] Name, contact [UNTAGGED] Contact, age INTEGER OPTIONAL, ... }
//     Name    ::= SEQUENCE { first UTF8String, last UTF8String OPTIONAL, ... }
//     Contact ::= CHOICE { mail UTF8String, phone UTF8String, ... }
//
//     <first>Ann</first><fax>12</fax><age>7</age>                  a new alternative of Contact
//     <first>Ann</first><title>Dr</title><mail>a@b</mail>          an addition to Name
//
// The way of such an element are the places where the next element may stand: from here on in this value, then behind it in the
// values around it, up to the first component that must come. The first rule that applies decides.
//
// 1. If the schema knows the element here, it is no new one. It ends an UNTAGGED value if it stands on the way behind that.
//    Otherwise it is late or repeated, and refused.
// 2. The component that must come takes it, if that can be a new alternative or identifier. So does the next item of a list
// with
//    an element of its own.
// 3. It is an extension of the first value on the way that may have one there.
// 4. The first component on the way that need not come takes it, if one can begin with an unknown element. So does an item of
// an
//    UNTAGGED list.
// 5. It is refused.
//
// If several of the rules 2 to 4 would do, the next element that the schema knows is looked for, since the unknown one must fit
// before it. The way ends where that may stand. If it is not on the way, a component is missing before it, and rule 4
// precedes 3.
//
// In a SET the elements come in any order. So an extensible one takes every unknown element as an extension.
//
// With VYR_SKIP_UNKNOWN_XML all values may have extensions everywhere, which are dropped. Only an extensible CHOICE or
// ENUMERATED is an unknown item then. In a SET, a new alternative that must come is found missing at the end: see
// Structure::require.
#pragma once

#include <cstddef>
#include <cstdint>

#include "xml/exer/decode/decoder.hpp"

namespace vyr::exer::decode {

struct Owner
{
    enum What : std::uint8_t
    {
        refused,
        component, // or alternative, or item: read it
        extension, // of the value; of a CHOICE, a new alternative
        endsValue  // it belongs to a value around this one
    };

    What what;
    std::size_t index = 0; // of the component or alternative
};

// Of the pending element, which is no component of the value that may come next. next: the first component of a SEQUENCE that
// may. seen: those of a SET that have come.
Owner ownerOf(const ValueFrame& value, std::size_t next = 0, const std::uint8_t* seen = nullptr);

// For Type::unknown, from that of the types in it.
Unknown unknownIn(const Type& type);

} // namespace vyr::exer::decode
