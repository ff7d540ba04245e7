// Plain octets through the memory manager, block by block: for services that copy or convert data without decoding it.
//
//     input.open();
//     output.begin();
//     for (auto block = input.block(); !block.empty(); block = input.next()) output.put(block);
//     input.close();
//     output.finish();
//
// The manager handles buffers, marked objects and newly allocated memory alike. After a failure, call close and discard; they
// may fail too, so no destructor calls them.
#pragma once

#include <cstdint>
#include <span>

#include "core/base/octets.hpp"
#include "vyr/memory_manager.h"

namespace vyr {

class BlockInput
{
public:
    using Block = std::span<const std::uint8_t>;

    BlockInput(VyrGlobal& world, const VyrBuf& source) : world_{world}, handle_{source.value}, length_{source.length} {}

    void open();
    Block block() const { return block_; }
    Block next(); // empty at the end

    // used: octets consumed of the current block. Returns the number of octets left (-1: unknown), and their address in *rest.
    std::int32_t close(std::uint32_t used = 0, void** rest = nullptr);

private:
    VyrGlobal& world_;
    void* handle_;
    std::uint32_t length_;
    Block block_;
    bool isOpen_ = false;
};

class BlockOutput
{
public:
    // target: a buffer, unless its address is NULL or its length 0. isObject: a marked object.
    BlockOutput(VyrGlobal& world, VyrBuf& target, bool isObject = false)
        : world_{world}, target_{target}, isGiven_{isObject || (target.value && target.length != 0)}
    {
    }

    void begin();
    void put(std::uint8_t octet)
    {
        while (next_ == end_) flush();
        *next_++ = octet;
    }
    void put(Octets octets);

    void finish();  // target becomes the result
    void discard(); // an allocated target is cleared; the caller's stays

private:
    void flush();
    void pass();
    void setBlock(std::uint8_t* block, std::uint32_t size);

    VyrGlobal& world_;
    VyrBuf& target_;
    bool isGiven_;
    bool isOpen_ = false;
    void* handle_ = nullptr;
    std::uint8_t* block_ = nullptr;
    std::uint8_t* next_ = nullptr;
    std::uint8_t* end_ = nullptr;
    std::uint64_t passed_ = 0; // octets in blocks that are complete
};

} // namespace vyr
