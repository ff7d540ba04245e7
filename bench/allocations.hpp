// Counts what the calling thread allocates, also inside libraries.
#pragma once

#include <cstdint>

namespace vyr::bench {

// Calls of malloc, calloc and realloc so far.
std::uint64_t allocations();

} // namespace vyr::bench
