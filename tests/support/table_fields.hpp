// Field entries of a control table.
#pragma once

#include "tests/support/table_types.hpp"

namespace vyr::test {

class TableBuilder;

// Puts the components of a SEQUENCE, SET or CHOICE into the table, unless they are there already.
const Parts::Place& placeComponents(TableBuilder& t, const Type& type);

// A name for messages and the printer: a slot in VyrControlTable.values, with room for moreSlots behind it.
std::uint16_t nameSlot(TableRecords& records, const std::string& name, std::size_t moreSlots = 0);

} // namespace vyr::test
