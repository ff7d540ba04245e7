// What selects the type of an open type's contents: the first constraint that can. Others may stand before it, as in
// OPERATION.&Type ({Operations}) ({Operations}{@code}).
//
//     A ::= SEQUENCE { code OPERATION.&code ({Operations}), argument OPERATION.&Type ({Operations}{@code}) }
//
// The object in Operations whose &code equals the component code names the type of argument (X.682 clause 10). Or the type is
// fixed: a type constraint (X.682 clause 11).
#pragma once

#include <cstdint>

#include "core/model/value.hpp"
#include "core/table/constraint_nodes.hpp"
#include "vyr/world.h"

namespace vyr {

// The selecting constraint; nullptr when the contents' type can't be determined for values of this type.
const VyrConstraintNode* selectingConstraint(const VyrControlTable& table, const VyrTypeEntry& type);

// The component that a relation refers to. Relations to several components select nothing.
struct SelectingComponent
{
    std::uint16_t field;
    std::uint16_t key; // field entry of the class, with which it is compared
    std::uint16_t levels;
    ConstraintKind kind; // reference, elementReference or outerReference: which scope it belongs to
};
SelectingComponent selectingComponent(const VyrControlTable& table, const VyrConstraintNode& relation);

// The PDU number of the contents; 0 when no object matches, or when the contents are themselves an open type. value: the
// address of the selecting component's value, or nullptr. Raises Row::badOpenTypePdu for an invalid PDU number, and when a set
// that is not extensible has no matching object.
int selectPdu(VyrGlobal& world, const VyrConstraintNode& constraint, const void* value);

// The PDU number that an object holds in a field of its class, or of the class of an object inside it; 0 for none. Where there
// are several inner objects, the one that gives the wanted number counts, else the first.
int pduInObject(const Value& object, const VyrFieldEntry& field, int wanted = 0);

} // namespace vyr
