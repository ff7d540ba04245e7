// A hash table in working memory of the call. It grows with its entries.
//
//     struct Entry : AddressKey { int pdu; bool hasKeyOf(const Entry& other) const; };
//     CallTable<Entry> met{world};
//     if (!met.add({{address}, pdu})) return;   // it has an entry of this key
//
// An entry of zeros is free. AddressKey is for keys with an address, which is never nullptr.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "core/memory/call_array.hpp"

namespace vyr {

struct AddressKey
{
    const void* address;

    bool isFree() const { return !address; }

    // The elements of an array have addresses at equal distances. One multiplication would leave some of them side by side.
    std::uint32_t hash() const
    {
        constexpr std::uint64_t factor = 0x9E3779B97F4A7C15;
        const std::uint64_t hash = std::uint64_t{reinterpret_cast<std::uintptr_t>(address)} * factor;
        return static_cast<std::uint32_t>((hash ^ hash >> 32) * factor >> 32);
    }
};

template <class Entry>
class CallTable
{
public:
    // expected: the entries that it is to hold without growing, but no more than some thousand.
    explicit CallTable(VyrGlobal& world, std::uint64_t expected = 16)
        : world_{world},
          capacity_{static_cast<std::size_t>(std::bit_ceil(std::clamp<std::uint64_t>(expected + expected / 2, 4, 4096)))}
    {
    }

    // The entry of the same key, or nullptr.
    Entry* find(const Entry& key) const
    {
        if (count_ == 0) return nullptr;
        Entry& entry = placeOf(key);
        return entry.isFree() ? nullptr : &entry;
    }

    // False when there is an entry of this key, which then stays as it is.
    bool add(const Entry& added)
    {
        const std::size_t before = count_;
        findOrAdd(added);
        return count_ != before;
    }

    // The entry of the same key, which is added if there is none. Adding another may move it.
    Entry& findOrAdd(const Entry& added)
    {
        if (!entries_ || count_ == capacity_ / 4 * 3) grow();
        Entry& entry = placeOf(added);
        if (entry.isFree()) {
            entry = added;
            ++count_;
        }
        return entry;
    }

private:
    // The entry of this key, or the free one that it may take.
    Entry& placeOf(const Entry& key) const
    {
        for (std::size_t index = key.hash();; ++index) {
            Entry& entry = entries_[index & (capacity_ - 1)];
            if (entry.isFree() || entry.hasKeyOf(key)) return entry;
        }
    }

    [[gnu::noinline]] void grow()
    {
        const std::span<const Entry> old{entries_, entries_ ? capacity_ : 0};
        const std::size_t next = tables_[0] ? 1 : 0;
        if (entries_) capacity_ *= 2;
        entries_ = tables_[next].emplace(world_, capacity_).data();
        for (const Entry& entry : old)
            if (!entry.isFree()) placeOf(entry) = entry;
        tables_[1 - next].reset();
    }

    VyrGlobal& world_;
    std::array<std::optional<CallArray<Entry>>, 2> tables_; // they take turns when the hash table grows
    Entry* entries_ = nullptr;
    std::size_t capacity_; // a power of two, of which at most three quarters are in use
    std::size_t count_ = 0;
};

} // namespace vyr
