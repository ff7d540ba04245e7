// Information objects for the table builder, and constraints that refer to other types, components or objects.
//
//     struct Message { std::int32_t code; VyrOpenTypeValue content; };
//     struct Entry { std::int32_t code; std::uint16_t type; };             // an object: type is a PDU number
//     static Entry ping{1, 2}, pong{2, 3};
//
//     const Type entryClass = t.objectClass<Entry>("ENTRY").fields({
//         t.field("code", t.integer(), &Entry::code).with(VYR_FIELD_UNIQUE),
//         t.field("Type", t.typeField(), &Entry::type),
//     });
//     const ObjectSet entries = t.objectSet(entryClass, {&ping, &pong});
//     const Type message = t.sequence<Message>("Message");
//     const Type selected = t.openType().constrained(selectedBy(entries, "Type", {{message, "code", "code"}}));
//     message.fields({
//         t.field("code", t.integer().constrained(memberOf(entries, "code")), &Message::code),
//         t.field("content", selected, &Message::content),
//     });
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "tests/support/table_types.hpp"

namespace vyr::test {

struct ObjectSet
{
    std::uint16_t index;
    Type objectClass;
};

// The value is that of a field of one of the objects.
Constraint memberOf(const ObjectSet& set, std::string_view field);

// It is that field of the object whose keys equal other components of the value around it.
struct Reference
{
    Type around;
    std::string component;
    std::string key; // field of the class
    // reference: anywhere in the same scope; elementReference: in the same list element; outerReference: levels elements out.
    ConstraintKind kind = ConstraintKind::reference;
    int levels = 0;
};
Constraint selectedBy(const ObjectSet& set, std::string_view field, std::vector<Reference> references);

// An open type holds a value of this type, which becomes a PDU.
Constraint holds(const Type& type);

// The constraints of another type.
Constraint included(const Type& type);

// WITH COMPONENT: of each element.
Constraint withComponent(const Constraint& inner);

// WITH COMPONENTS, in the order of the components. The first form is a full specification: components that it leaves out must
// be absent.
enum class Rule : std::uint8_t
{
    none,
    absent,
    present,
    optional
};
struct ComponentRule
{
    std::string component;
    Rule presence = Rule::none;
    std::optional<Constraint> constraint = {};
};
Constraint withComponents(std::vector<ComponentRule> rules);
Constraint withSomeComponents(std::vector<ComponentRule> rules);

} // namespace vyr::test
