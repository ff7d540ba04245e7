// Working memory for the scanner's many small records: tags, attributes, namespace declarations, copies of names.
//
//     const Arena::Mark before = arena.mark();
//     Tag& tag = arena.make<Tag>();
//     tag.name.text = arena.copy(name);
//     arena.release(before);                    // frees all that was allocated after the mark
//
// Elements nest, so their records form a stack and no free list is needed. Pages are blocks of the call; released pages are
// used again. Nothing moves, and no destructor runs.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <new>
#include <span>
#include <string_view>
#include <type_traits>

#include "vyr/world.h"

namespace vyr::xml {

class Arena
{
    struct Page;

public:
    struct Mark
    {
        Page* page = nullptr;
        std::size_t used = 0;
    };

    explicit Arena(VyrGlobal& world) : world_{world} {}
    ~Arena();
    Arena(const Arena&) = delete;
    Arena& operator=(const Arena&) = delete;

    // Aligned for any of the scanner's records; the octets are not set.
    void* allocate(std::size_t size)
    {
        if (!top_.page || size > top_.page->size - top_.used) [[unlikely]]
            startPage(size);
        void* const block = reinterpret_cast<char*>(top_.page + 1) + top_.used;
        top_.used += aligned(size);
        return block;
    }

    template <class Record>
    Record& make()
    {
        static_assert(std::is_trivially_destructible_v<Record> && alignof(Record) <= alignment);
        return *new (allocate(sizeof(Record))) Record;
    }

    template <class Record>
    std::span<Record> copyOf(std::span<const Record> records)
    {
        if (records.empty()) return {};
        Record* const copies = static_cast<Record*>(allocate(records.size_bytes()));
        std::uninitialized_copy(records.begin(), records.end(), copies);
        return {copies, records.size()};
    }

    // A NUL follows the copy.
    std::string_view copy(std::string_view text);

    Mark mark() const { return top_; }
    void release(Mark mark) { top_ = mark; }
    static Mark later(Mark one, Mark other)
    {
        if (one.page == other.page) return one.used < other.used ? other : one;
        return !one.page || (other.page && one.page->offset < other.page->offset) ? other : one;
    }

private:
    static constexpr std::size_t alignment = 8;
    static constexpr std::size_t aligned(std::size_t size) { return (size + alignment - 1) / alignment * alignment; }

    struct alignas(alignment) Page
    {
        Page* next;
        void* handle;
        std::size_t size;   // of the data that follow this header, a multiple of the alignment
        std::size_t offset; // sizes of the pages before it, added up
    };

    [[gnu::cold]] void startPage(std::size_t size);
    void freePages(Page*& first);

    VyrGlobal& world_;
    Page* first_ = nullptr;
    Mark top_;
};

} // namespace vyr::xml
