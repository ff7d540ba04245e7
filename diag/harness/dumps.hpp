// How the harness shows encodings. Long ones are shortened, so that a report stays readable.
#pragma once

#include <cstdint>

#include "vyr/flags.h"
#include "vyr/world.h"

namespace vyr::harness {

constexpr bool isXml(std::uint32_t rules) { return rules == VYR_XER || rules == VYR_CXER || rules == VYR_EXER; }

// As vyrPrintHex; but from 1024 octets on, 14 or more equal octets are shown as the first and their number:
//
//     30820800 00...(length=2000)         01020304 ...
void printHex(VyrGlobal& world, const VyrBuf& encoding);

} // namespace vyr::harness
