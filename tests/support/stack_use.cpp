/*
 * Measures stack use by running the work on a thread whose stack was mapped for it, then looking
 * up from the low end for the first word that is no longer zero.
 */
#include "tests/support/stack_use.hpp"

#include <pthread.h>
#include <sys/mman.h>

#include <cstdint>

#include "tests/support/table_records.hpp"

namespace vyr::test {
namespace {

struct Measurement
{
    const std::function<void()>& work;
    const std::uint8_t* bottom;
    std::size_t used = 0;
};

// The stack is fresh from the system, all zeros.
[[gnu::no_sanitize_address]] void* measure(void* argument)
{
    auto& measurement = *static_cast<Measurement*>(argument);
    measurement.work();
    // The stack grows down towards bottom, so the first word that isn't zero marks how far the
    // work came.
    const auto* deepest = reinterpret_cast<const std::uintptr_t*>(measurement.bottom);
    while (*deepest == 0) ++deepest;
    measurement.used = reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0)) - reinterpret_cast<std::uintptr_t>(deepest);
    return nullptr;
}

} // namespace

std::size_t stackUsedBy(const std::function<void()>& work)
{
    // Has to be more than the work takes, and so more than stackBudget, which is 3 MiB without
    // NDEBUG.
    constexpr std::size_t size = 4 * 1024 * 1024;
    void* const stack = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (stack == MAP_FAILED) cannot("no memory for a stack");
    Measurement measurement{work, static_cast<const std::uint8_t*>(stack)};
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstack(&attributes, stack, size);
    pthread_t thread;
    if (pthread_create(&thread, &attributes, measure, &measurement) != 0) cannot("no thread");
    // Until the join, the thread still uses the stack and may not have written used.
    pthread_join(thread, nullptr);
    pthread_attr_destroy(&attributes);
    munmap(stack, size);
    return measurement.used;
}

} // namespace vyr::test
