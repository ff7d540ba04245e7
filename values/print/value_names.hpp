// The names that a control table gives to values: of ENUMERATED types, INTEGERs, bits and OBJECT IDENTIFIERs.
#pragma once

#include <cstdint>

#include "core/model/value.hpp"

namespace vyr {

// Of an enumerator or a named number, and of a bit by its number; nullptr when it has none. A number of an unsigned type is its
// 64 bits.
const char* valueName(const VyrControlTable& table, const VyrTypeEntry& type, std::int64_t number);

// Of an OBJECT IDENTIFIER or a RELATIVE-OID.
const char* identifierName(const Value& identifier);

} // namespace vyr
