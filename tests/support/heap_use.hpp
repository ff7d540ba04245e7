// The most memory that a world's calls hold at once, value and working memory together.
//
//     const HeapUse heap{world};
//     world.decode<List>(VYR_BER, hostile);
//     EXPECT_LT(heap.most(), 20 * hostile.size());
//
// It asks malloc whenever the world allocates a value block or reports an error. Under a sanitizer malloc tells nothing.
#pragma once

#include <malloc.h>

#include <algorithm>
#include <cstdlib>

#include "vyrapi.h"

namespace vyr::test {

class HeapUse
{
public:
    explicit HeapUse(VyrGlobal& world) : before_{inUse()}
    {
        most_ = before_;
        vyrSetUserMallocFreeRealloc(
            &world, [](VyrGlobal*, std::size_t size) { return look(size), std::malloc(size); },
            [](VyrGlobal*, void* block) { std::free(block); }, nullptr);
        world.block->errorHook = [](VyrGlobal*) { look(0); };
    }

    std::size_t most() const { return most_ - before_; }
    long now() const { return static_cast<long>(inUse()) - static_cast<long>(before_); }

private:
    static std::size_t inUse()
    {
        const struct mallinfo2 info = mallinfo2();
        return info.uordblks + info.hblkhd;
    }
    static void look(std::size_t coming) { most_ = std::max(most_, inUse() + coming); }

    static inline std::size_t most_;
    std::size_t before_;
};

} // namespace vyr::test
