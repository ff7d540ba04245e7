// Whose an element is that can't come next by this version of the schema. A newer version has added it, or it is misplaced.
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
//     <first>Ann</first><title>Dr</title><mail>a@b</mail>          an extension of Name
//
// What may come next are components and extensions of this value, then those behind it in the values around it, and so on up to
// the first component that must come. The first rule that applies decides:
//
// 1. An element whose name the schema has here is not new. It ends an UNTAGGED value if it may come next behind that. Otherwise
//    it is late or repeated, and refused.
// 2. It is a new alternative or identifier of the component that must come, or of the next item if the list has an element of
//    its own.
// 3. It is an extension of the first value that may have one.
// 4. It begins the first component that need not come but can begin with a new element, or the next item of an UNTAGGED list.
// 5. It is refused.
//
// If several of the rules 2 to 4 apply, the next known element tells more, since the new one must fit before it. What could
// only come behind the known one doesn't count then, and if that can't come yet, something must stand before it: 4 precedes 3.
//
// An element that only a wildcard (ANY-ELEMENT) takes is known where that may come next, so it ends an UNTAGGED value too.
// Elsewhere it may be new. So behind a new one it counts as the next known element only with VYR_SKIP_UNKNOWN_XML, and only if
// it begins the component that must come: else the new one would be taken for that, and this one be dropped.
//
// At the beginning of an extensible CHOICE it is a new alternative. But if the next known element belongs to an alternative
// that may begin with a new one, and can't come behind the CHOICE, it is that alternative.
//
// The elements of a SET come in any order, so everything new is an extension if a SET may have one.
//
// With VYR_SKIP_UNKNOWN_XML every value may have extensions everywhere, and they are dropped. Of the items, only those may be
// new that one element completes: an extensible CHOICE or ENUMERATED, or a CHOICE with such UNTAGGED alternatives. Whether a
// dropped element was the new alternative of an addition, or of a component of a SET, is found at the end: see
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

// Of the pending element, which none of the value's components that may come next begins with. next: the first one of these, in
// a SEQUENCE. seen: those of a SET that have come.
Owner ownerOf(const ValueFrame& value, std::size_t next = 0, const std::uint8_t* seen = nullptr);

// For Type::unknown, from that of the types in it.
Unknown unknownIn(const Type& type);

} // namespace vyr::exer::decode
