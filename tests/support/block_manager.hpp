// A memory manager for tests, which makes the library prove that it keeps to memory_manager.h.
//
//     const BlockManager::InUse manager;    // worlds that are set up from here on get it
//     BlockManager::inputBlock = 1;         // input arrives octet by octet
//     BlockManager::outputBlock = 3;        // and output leaves in blocks of three
//     BlockManager::failAt = n;             // the n-th allocation from now on fails
//
// Handles of value blocks and call blocks are no plain addresses: while a call, a walk through a value or its freeing runs,
// memory can be touched only through what lockHandle, beginValueWalk and readHandlePart answer, and code that forgets to ask
// faults. Between calls a handle can be read like any pointer, so a test looks at a decoded value as usual.
//
// Misuse fails the running test: a handle that is none, a block freed twice or written beyond its end, a call that ends without
// having begun, anything left over at the end of InUse. One manager serves the whole program, one thread at a time.
#pragma once

#include <cstddef>

#include "vyr/memory_manager.h"

namespace vyr::test {

class BlockManager
{
public:
    static const VyrMemMgrTable* table();

    static std::size_t inputBlock;  // octets of decoder input in a block; 0: all in one
    static std::size_t outputBlock; // room in a block of encoder output; 0: 4096. Also cuts a caller's buffer into pieces
    static long failAt;             // counts down; 0: nothing fails. What is left tells whether the allocation was reached

    // Blocks of every sort that nobody has freed yet, and allocations since the last reset.
    static std::size_t liveBlocks();
    static long allocations();

    // Forgets and frees everything, and puts the settings above back to 0.
    static void reset();

    // The address to read a handle at while a call runs: for hooks that a test lets the library call.
    static const void* readable(const void* handle);

    // The manager's use by a test. Worlds have to end before it does.
    class InUse
    {
    public:
        InUse();
        ~InUse();
        InUse(const InUse&) = delete;
        InUse& operator=(const InUse&) = delete;

    private:
        const VyrMemMgrTable* before_;
    };
};

} // namespace vyr::test
