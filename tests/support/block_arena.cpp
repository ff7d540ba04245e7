/*
 * Maps one memory file twice and hands out blocks by their place in the first mapping, while
 * address leads to the same place in the second. allocate goes upwards from top_ and surrounds a
 * block with guard octets, which release checks. AddressSanitizer poison in the second mapping
 * covers what lies outside the live blocks. close and open keep a count that decides whether the
 * first mapping can be touched.
 */
#include "tests/support/block_arena.hpp"

#include <gtest/gtest.h>
#include <sanitizer/asan_interface.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace vyr::test {
namespace {

constexpr std::size_t room = std::size_t{1} << (sizeof(void*) == 8 ? 29 : 26); // addresses, of which none is used twice

// Octets around each block that nobody may change, and what freed blocks are filled with.
constexpr std::size_t guard = 16;
constexpr unsigned char guardOctet = 0xA5;
constexpr unsigned char freedOctet = 0xDD;

char* map(int file)
{
    void* const address = mmap(nullptr, room, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_NORESERVE, file, 0);
    return address == MAP_FAILED ? nullptr : static_cast<char*>(address);
}

bool untouched(const char* octets)
{
    return std::all_of(octets, octets + guard, [](char octet) { return static_cast<unsigned char>(octet) == guardOctet; });
}

} // namespace

BlockArena::BlockArena()
{
    const int file = memfd_create("blocks", MFD_CLOEXEC);
    const bool sized = file >= 0 && ftruncate(file, room) == 0;
    handles_ = sized ? map(file) : nullptr;
    octets_ = sized ? map(file) : nullptr;
    // The two mappings keep the file alive, so its descriptor can go now.
    if (file >= 0) ::close(file);
    if (!handles_ || !octets_) {
        ADD_FAILURE() << "no memory for the test manager";
        std::abort();
    }
    ASAN_POISON_MEMORY_REGION(octets_, room);
}

BlockArena::~BlockArena()
{
    ASAN_UNPOISON_MEMORY_REGION(octets_, room);
    munmap(handles_, room);
    munmap(octets_, room);
}

void BlockArena::close()
{
    if (closed_++ == 0) mprotect(handles_, room, PROT_NONE);
}

void BlockArena::open()
{
    if (--closed_ == 0) mprotect(handles_, room, PROT_READ | PROT_WRITE);
}

void* BlockArena::allocate(std::size_t size)
{
    const std::size_t start = top_ + guard;
    // The first test keeps room - size in the second from wrapping below zero when size is huge.
    if (size > room - 2 * guard || start + guard > room - size) return nullptr;
    char* const octets = octets_ + start;
    ASAN_UNPOISON_MEMORY_REGION(octets - guard, size + 2 * guard);
    std::memset(octets - guard, guardOctet, guard);
    std::memset(octets, 0, size);
    std::memset(octets + size, guardOctet, guard);
    ASAN_POISON_MEMORY_REGION(octets - guard, guard);
    ASAN_POISON_MEMORY_REGION(octets + size, guard);
    // Rounds up to a multiple of 16, so that start is one as well. A block of 5 octets at top_ 0
    // starts at 16 and moves top_ to 48.
    top_ = (start + size + guard + 15) / 16 * 16;
    blocks_.emplace(handles_ + start, size);
    return handles_ + start;
}

void BlockArena::clear()
{
    while (closed_ > 0) open();
    ASAN_POISON_MEMORY_REGION(octets_, top_); // not all of it, for who clears often
    blocks_.clear();
    top_ = 0;
}

bool BlockArena::release(const void* handle)
{
    const auto block = blocks_.find(static_cast<const char*>(handle));
    if (block == blocks_.end()) return false;
    const std::size_t size = block->second;
    char* const octets = static_cast<char*>(address(handle));
    ASAN_UNPOISON_MEMORY_REGION(octets - guard, size + 2 * guard);
    EXPECT_TRUE(untouched(octets - guard) && untouched(octets + size)) << "written beside a block of " << size << " octets";
    std::memset(octets, freedOctet, size);
    ASAN_POISON_MEMORY_REGION(octets - guard, size + 2 * guard);
    blocks_.erase(block);
    // With no block left, the addresses are used again from the front; until then a freed handle
    // stays out of use.
    if (blocks_.empty()) top_ = 0;
    return true;
}

bool BlockArena::holds(const void* pointer) const
{
    // Unsigned subtraction turns a pointer below handles_ into a huge number, so one comparison
    // tests both ends.
    return reinterpret_cast<std::uintptr_t>(pointer) - reinterpret_cast<std::uintptr_t>(handles_) < room;
}

void* BlockArena::address(const void* handle) const { return octets_ + (static_cast<const char*>(handle) - handles_); }

} // namespace vyr::test
