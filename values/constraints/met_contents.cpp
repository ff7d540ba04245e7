/*
 * Keeps pairs of PDU number and address in a hash table with open addressing, so that add() can
 * tell a new pair from a known one. add() calls grow() before find(), which keeps the table at
 * most half full: find() needs a free entry to end its search.
 */
#include "values/constraints/met_contents.hpp"

#include <algorithm>
#include <cstdint>
#include <span>

namespace vyr {

bool MetContents::add(int pdu, const void* decoded)
{
    if (2 * count_ == capacity_) grow();
    Entry& entry = find(pdu, decoded);
    if (entry.decoded) return false;
    entry = {decoded, pdu};
    ++count_;
    return true;
}

// The entry of these contents, or the free one that they may take.
MetContents::Entry& MetContents::find(int pdu, const void* decoded) const
{
    const std::uint64_t hash = std::uint64_t{reinterpret_cast<std::uintptr_t>(decoded)} * 0x9E3779B97F4A7C15;
    for (std::uint64_t index = hash >> 32;; ++index) {
        // The mask needs a power of two; grow() starts at 32 and multiplies by 4.
        Entry& entry = entries_[index & (capacity_ - 1)];
        if (!entry.decoded || (entry.decoded == decoded && entry.pdu == pdu)) return entry;
    }
}

void MetContents::grow()
{
    const std::span<const Entry> old{entries_, capacity_};
    const std::size_t next = tables_[0] ? 1 : 0;
    capacity_ = std::max<std::size_t>(32, 4 * capacity_);
    entries_ = tables_[next].emplace(world_, capacity_).data();
    for (const Entry& entry : old)
        if (entry.decoded) find(entry.pdu, entry.decoded) = entry;
    tables_[1 - next].reset();
}

} // namespace vyr
