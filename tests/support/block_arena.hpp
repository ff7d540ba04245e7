// Memory whose blocks have two addresses: a handle, and the address to read and write at.
//
// Both lead to the same octets. While the arena is closed, the handles' pages can't be touched, so code that takes a handle for
// an address faults at once.
#pragma once

#include <cstddef>
#include <map>

namespace vyr::test {

class BlockArena
{
public:
    BlockArena();
    ~BlockArena();
    BlockArena(const BlockArena&) = delete;
    BlockArena& operator=(const BlockArena&) = delete;

    void close(); // may be repeated; opens after as many calls of open
    void open();

    // A zeroed block; nullptr when the arena is full.
    void* allocate(std::size_t size);

    void clear(); // frees all, and opens the arena

    // Whether the handle was one. Complains when something was written beside its block.
    bool release(const void* handle);

    bool owns(const void* handle) const { return blocks_.contains(static_cast<const char*>(handle)); }
    std::size_t size() const { return blocks_.size(); }

    // Whether a pointer leads into the part where the handles are, and the address behind it.
    bool holds(const void* pointer) const;
    void* address(const void* handle) const;

private:
    char* handles_;
    char* octets_;
    std::size_t top_ = 0;
    int closed_ = 0;
    std::map<const char*, std::size_t> blocks_;
};

} // namespace vyr::test
