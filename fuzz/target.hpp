// What every fuzz target gives: the function that libFuzzer calls, and inputs for the plain program (main.cpp).
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "fuzz/random.hpp"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

namespace vyr::fuzz {

std::vector<std::uint8_t> randomInput(Random& random);

} // namespace vyr::fuzz
