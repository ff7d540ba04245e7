// A hash table in working memory of the call. It grows with its entries.
//
//     struct Entry { const void* address; int pdu; bool hasKeyOf(const Entry& other) const; };
//     CallTable<Entry> met{world};
//     if (!met.add({address, pdu})) return;     // it has an entry of this key
//
// The address belongs to the key, and is never nullptr.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "core/memory/call_array.hpp"

namespace vyr {

template <class Entry>
class CallTable
{
public:
    explicit CallTable(VyrGlobal& world) : world_{world} {}

    // The entry of the same key, or nullptr.
    const Entry* find(const Entry& key) const
    {
        if (count_ == 0) return nullptr;
        const Entry& entry = placeOf(key);
        return entry.address ? &entry : nullptr;
    }

    // False when there is an entry of this key, which then stays as it is.
    bool add(const Entry& added)
    {
        if (2 * count_ == capacity_) grow();
        Entry& entry = placeOf(added);
        if (entry.address) return false;
        entry = added;
        ++count_;
        return true;
    }

private:
    // The entry of this key, or the free one that it may take.
    Entry& placeOf(const Entry& key) const
    {
        // The elements of an array have addresses at equal distances. One multiplication would leave some of them side by side.
        constexpr std::uint64_t factor = 0x9E3779B97F4A7C15;
        std::uint64_t hash = std::uint64_t{reinterpret_cast<std::uintptr_t>(key.address)} * factor;
        hash = (hash ^ hash >> 32) * factor;
        for (std::uint64_t index = hash >> 32;; ++index) {
            Entry& entry = entries_[index & (capacity_ - 1)];
            if (!entry.address || entry.hasKeyOf(key)) return entry;
        }
    }

    [[gnu::noinline]] void grow()
    {
        const std::span<const Entry> old{entries_, capacity_};
        const std::size_t next = tables_[0] ? 1 : 0;
        capacity_ = std::max<std::size_t>(32, 2 * capacity_);
        entries_ = tables_[next].emplace(world_, capacity_).data();
        for (const Entry& entry : old)
            if (entry.address) placeOf(entry) = entry;
        tables_[1 - next].reset();
    }

    VyrGlobal& world_;
    std::array<std::optional<CallArray<Entry>>, 2> tables_; // they take turns when the hash table grows
    Entry* entries_ = nullptr;
    std::size_t capacity_ = 0; // a power of two, of which at most half is in use
    std::size_t count_ = 0;
};

} // namespace vyr
