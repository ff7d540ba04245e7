// The E-XER decoder's allocator. It can free at one stroke all that a tentative decoding has allocated.
//
//     AllocationFrame frame{scanner.memory()};
//     while (attempt([&] { decode(candidate); }) != 0) {      // allocates with memory.allocValue and memory.allocHandle
//         frame.freeAll();
//         ...
//     }
//     frame.close();                                          // allocations go to the frame around again,
//     copyOut(value);                                         // and what the attempt built lasts to the end of the scope
//
// Outside of any frame a value's blocks come from the memory manager as in every decoder. Inside of one they are blocks of the
// call, which no value may keep.
#pragma once

#include <cstddef>

#include "core/memory/manager.hpp"
#include "xml/scanner/hash_table.hpp"

namespace vyr::xml {

class AllocationFrame;

class DecoderMemory
{
public:
    explicit DecoderMemory(VyrGlobal& world) : world_{world} {}

    // All deal in the memory manager's handles. A value block's octets are not set; those of a call block are 0.
    void* allocValue(std::size_t size, bool root = false)
    {
        return current_ ? allocHandle(size) : memory::allocUnset(world_, size, root);
    }
    void* allocHandle(std::size_t size);
    void free(void* handle); // inside of a frame: a block of that frame or of one around it

    bool isTentative() const { return current_ != nullptr; }

    // For VyrWorldBlock.allocHooks, so that the copier allocates through the memory of the scanner at
    // VyrWorldBlock.exerScanner.
    static const decltype(VyrWorldBlock::allocHooks) hooks;

private:
    friend class AllocationFrame;

    VyrGlobal& world_;
    AllocationFrame* current_ = nullptr;
};

class AllocationFrame
{
public:
    explicit AllocationFrame(DecoderMemory& memory) : memory_{memory}, outer_{memory.current_}, blocks_{memory.world_}
    {
        memory.current_ = this;
    }
    ~AllocationFrame();
    AllocationFrame(const AllocationFrame&) = delete;
    AllocationFrame& operator=(const AllocationFrame&) = delete;

    // Frees the frame's blocks and makes it the current frame again.
    void freeAll();

    void close() { memory_.current_ = outer_; }

private:
    friend class DecoderMemory;

    DecoderMemory& memory_;
    AllocationFrame* const outer_;
    HashTable blocks_; // by handle; the value is the handle again, or nullptr once it is freed
};

} // namespace vyr::xml
