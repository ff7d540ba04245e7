// The name tables of an E-XER table, in each of their forms.
#pragma once

#include <map>
#include <string>
#include <utility>

#include "tests/support/table_records.hpp"
#include "vyr/exer_table.h"

namespace vyr::test {

// A record that lives as long as the table.
template <class Record>
const Record* kept(TableRecords& records, const Record& record)
{
    return static_cast<const Record*>(records.copy(&record, sizeof record));
}

template <class Record>
const Record* kept(TableRecords& records, const std::vector<Record>& array)
{
    return static_cast<const Record*>(records.copy(array.data(), array.size() * sizeof(Record)));
}

// The namespace is the E-XER table's own text, or nullptr.
using QualifiedName = std::pair<const char*, std::string>;

// A single name gets the form for one, unless it is hashed.
VyrExerNameTable nameTable(TableRecords& records, const std::map<std::string, std::uint16_t>& names, bool hashed);

// In the form for one namespace where that serves; else hashed names that differ share a table, and others go by namespace.
const VyrExerQualifiedNames* qualifiedNames(TableRecords& records, const std::map<QualifiedName, std::uint16_t>& names,
                                            bool hashed);

} // namespace vyr::test
