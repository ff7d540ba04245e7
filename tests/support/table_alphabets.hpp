// Permitted alphabets in a control table.
#pragma once

#include <cstdint>
#include <string>

#include "tests/support/table_records.hpp"

namespace vyr::test {

// The characters of a string type whose PER encoding depends on them; empty for the others.
std::u32string alphabetOf(int universalTag);

// The tables that PER maps characters with, for VyrTypeEntry.index. Start-up fills in the index table. Characters ascend.
std::uint16_t alphabetTables(TableRecords& records, const std::u32string& characters, bool isWide);

// An alphabet across planes: a tree of characters and ranges.
std::uintptr_t alphabetTree(TableRecords& records, const std::u32string& characters);

} // namespace vyr::test
