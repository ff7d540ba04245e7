/*
 * Manages the arena's chain of pages. When the top page is too full, startPage moves on to the
 * next one, which may be left from before a release, or allocates it; the destructor frees the
 * whole chain.
 */
#include "xml/scanner/arena.hpp"

#include <algorithm>
#include <utility>

#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"

namespace vyr::xml {

Arena::~Arena()
{
    if (first_) quietly(world_, [&] { freePages(first_); });
}

std::string_view Arena::copy(std::string_view text)
{
    char* const copy = static_cast<char*>(allocate(text.size() + 1));
    copy[text.copy(copy, text.size())] = '\0';
    return {copy, text.size()};
}

void Arena::startPage(std::size_t size)
{
    // Pages double, so that a short message clears few octets and a deep one makes few calls of the memory manager.
    constexpr std::size_t smallest = 2048 - 2 * sizeof(Page);
    constexpr std::size_t largest = 256 * 1024;
    if (size > PTRDIFF_MAX - 2 * sizeof(Page)) raise(world_, Row::outOfMemory, std::uint64_t{size});

    Page*& next = top_.page ? top_.page->next : first_;
    // A leftover page that is too small goes, together with all pages behind it.
    if (next && next->size < size) freePages(next);
    if (!next) {
        const std::size_t offset = top_.page ? top_.page->offset + top_.page->size : 0;
        // Taking the sum of the earlier pages as the size is what doubles them: with a 32-octet
        // header, 1984, 1984, 3968, 7936.
        const std::size_t room = std::max(aligned(size), std::clamp(offset, smallest, largest));
        void* const handle = memory::allocHandle(world_, sizeof(Page) + room);
        next = new (memory::lockHandle(world_, handle)) Page{nullptr, handle, room, offset};
    }
    top_ = {next, 0};
}

void Arena::freePages(Page*& first)
{
    while (first) {
        void* const handle = std::exchange(first, first->next)->handle;
        memory::endAccess(world_, handle);
        memory::freeHandle(world_, handle);
    }
}

} // namespace vyr::xml
