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
// The first rule that applies decides. "Next" are the components that may come now: those of this value, then those of the
// values around it, up to the first one that must come.
//
// 1. An element that the schema knows here is no new one. It ends an UNTAGGED value if it may come next around that. Otherwise
//    it is late or repeated, and refused.
// 2. It is the component that must come next, if that can be a new alternative or identifier. So is the next item of a list.
//    But if the next element that the schema knows is this component, or comes before it, rule 3 goes first.
// 3. It is an extension of the first value on this way that may have one here.
// 4. It is the first component on this way that need not come, and can begin with an unknown element.
// 5. It is refused.
//
// With VYR_SKIP_UNKNOWN_XML every value may have extensions everywhere, and they are dropped. An UNTAGGED list then has no
// unknown items. The elements of a SET come in any order, so there a new alternative is an extension if the SET may have one.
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
