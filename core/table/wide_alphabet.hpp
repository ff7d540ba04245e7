// Permitted alphabets of the control table that span several rows of ISO 10646: the functions of vyr/alphabets.h, and a
// membership test.
#pragma once

#include <cstdint>

namespace vyr {

bool alphabetContains(const std::uint32_t* alphabet, std::uint32_t character);

} // namespace vyr
