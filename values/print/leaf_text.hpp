// Value notation of identifiers and times, and the names of marked objects.
#pragma once

#include <cstdint>

#include "core/model/value.hpp"
#include "values/print/line_out.hpp"
#include "vyr/values.h"

namespace vyr {

// { 1 2 840 }. Malformed contents octets are shown in hexadecimal, with at most `most` digits.
void writeIdentifier(LineOut& out, const Value& identifier, std::uint64_t most = noLimit);

// "20240229103000.500+0100", "240229103000Z". Without isUniversal a difference of 0 stands for local time.
void writeTime(LineOut& out, const VyrTypeEntry& type, const VyrTimeStruct& time, bool isUniversal);

// What a marked object stands for, given the pointer that the value holds.
const char* fileName(VyrGlobal& world, const std::uint8_t* object);
std::intptr_t socketNumber(VyrGlobal& world, const std::uint8_t* object);

} // namespace vyr
