// Field entries of a control table.
#pragma once

#include "tests/support/table_types.hpp"

namespace vyr::test {

class TableBuilder;

// Puts the components of a SEQUENCE, SET or CHOICE into the table, unless they are there already.
const Parts::Place& placeComponents(TableBuilder& t, const Type& type);

// The index of a component's entry by its name: for a type that is being placed, and for one that is in the table.
std::uint16_t fieldIndex(TableBuilder& t, const Type& type, std::string_view name);
std::uint16_t fieldIndex(const TableRecords& records, const VyrTypeEntry& type, std::string_view name);

} // namespace vyr::test
