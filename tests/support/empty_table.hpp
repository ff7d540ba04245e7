// A control table without types, for tests that call vyrinit themselves and code no value.
#pragma once

#include "vyrapi.h"

namespace vyr::test {

inline const VyrControlTable emptyTable = [] {
    VyrControlTable table{};
    table.version = VYR_TABLE_VERSION;
    return table;
}();

} // namespace vyr::test
