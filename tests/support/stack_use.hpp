// How much stack something takes.
//
//     EXPECT_LT(stackUsedBy([&] { world.decode<Nested>(VYR_BER, deepest); }), stackBudget);
#pragma once

#include <cstddef>
#include <functional>

namespace vyr::test {

// For 64 levels of anything, so that they fit a thread with 128 KiB. Only an optimised library is held to it.
#ifdef NDEBUG
inline constexpr std::size_t stackBudget = 110 * 1024;
#else
inline constexpr std::size_t stackBudget = 3 * 1024 * 1024;
#endif

// Runs the work on a thread of its own, and gives the octets down to the deepest one that it wrote.
std::size_t stackUsedBy(const std::function<void()>& work);

} // namespace vyr::test
