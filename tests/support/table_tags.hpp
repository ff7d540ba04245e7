// Tags of types, and the lists by which decoders find a component by its tag.
#pragma once

#include <cstdint>
#include <vector>

#include "tests/support/table_types.hpp"

namespace vyr::test {

// A type's tags, outermost first.
std::vector<std::uint16_t> tagsOf(const Type& type);

// Those that its encoding may begin with: one, or the alternatives' for a CHOICE without a tag, or 0 for any.
std::vector<std::uint16_t> firstTags(const Type& type);

// Gives components without tags [0], [1], ... (X.680 25.7).
void tagAutomatically(std::vector<Field>& fields);

// A component on its way into the table: in its place, with its final tags and flags.
struct Component
{
    Type type;
    const Field* field;
    std::uint8_t flags;

    bool isAddition() const { return (flags & (VYR_FIELD_ADDITION | VYR_FIELD_GROUP)) != 0; }
    bool mayBeLeftOut() const { return (flags & (VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT)) != 0; } // a removed one is
    bool holdsUnknown() const { return field->role == Field::Role::unknown; }
};

struct TagLists
{
    std::uint32_t index = 0; // for VyrTypeEntry.subKind
    bool inExtParms = false; // into VyrExtParms.componentTags, with one tag a component
};

// insertionPoint: the number of the component that newer versions add theirs before; 0 when the type is not extensible.
TagLists listTags(TableRecords& records, const Type& type, const std::vector<Component>& components, int insertionPoint);

} // namespace vyr::test
