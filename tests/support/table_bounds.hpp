// What a type's constraints mean for its encodings.
#pragma once

#include "tests/support/table_types.hpp"

namespace vyr::test {

class TableBuilder;

// Adds the constraints to an entry that is complete otherwise, and the sizes, bounds and alphabets that coders go by.
void constrain(TableBuilder& t, const Type& type, VyrTypeEntry& entry);

} // namespace vyr::test
