#include "bench/allocations.hpp"

#include <cstddef>

namespace {

constinit thread_local std::uint64_t count = 0; // shared, it would be what makes threads slow each other

} // namespace

std::uint64_t vyr::bench::allocations() { return count; }

// The program's functions stand in for those of glibc, which has a second name for each.
#pragma GCC visibility push(default)
extern "C" {

void* __libc_malloc(std::size_t size);
void* __libc_calloc(std::size_t number, std::size_t size);
void* __libc_realloc(void* block, std::size_t size);

void* malloc(std::size_t size)
{
    ++count;
    return __libc_malloc(size);
}

void* calloc(std::size_t number, std::size_t size)
{
    ++count;
    return __libc_calloc(number, size);
}

void* realloc(void* block, std::size_t size)
{
    ++count;
    return __libc_realloc(block, size);
}
}
#pragma GCC visibility pop
