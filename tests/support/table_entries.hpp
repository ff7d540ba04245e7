// Type entries of a control table: which kind holds a type in a C++ type, where its parts lie, what constrains it.
#pragma once

#include "tests/support/table_types.hpp"

namespace vyr::test {

class TableBuilder;

VyrTypeEntry typeEntry(TableBuilder& t, const Type& type);

} // namespace vyr::test
