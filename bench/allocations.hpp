// Counts what the whole process allocates, libraries that it loads included.
#pragma once

#include <cstdint>

namespace vyr::bench {

// Calls of malloc, calloc and realloc so far.
std::uint64_t allocations();

} // namespace vyr::bench
