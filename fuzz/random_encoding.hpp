// Encodings for random types: mostly right, so that they lead deep into a decoder, and now and then a little wrong.
#pragma once

#include <cstdint>
#include <vector>

#include "fuzz/random.hpp"
#include "vyr/control_table.h"

namespace vyr::fuzz {

// In BER, of a value of PDU 1 in a table of RandomTypes. isForXml: what ANY and open types of no known type hold is XML too.
std::vector<std::uint8_t> randomBer(const VyrControlTable& table, Random& random, bool isForXml);

// The same value in many spellings. It is right, unless it may be wrong.
std::vector<std::uint8_t> berOfValue(const VyrControlTable& table, Random value, Random spelling, bool mayBeWrong);

} // namespace vyr::fuzz
