// Alphabets of the control table that reach across rows: the functions of vyr/alphabets.h, and whether a character belongs to
// one.
#pragma once

#include <cstdint>

namespace vyr {

bool alphabetContains(const std::uint32_t* alphabet, std::uint32_t character);

} // namespace vyr
