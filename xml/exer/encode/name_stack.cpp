/*
 * Looks names up in a stack whose entries are chained by hash, newest first. The head of a chain
 * holds the position of its newest entry, and each entry holds that of the next older one. Entries
 * leave in the reverse order of their arrival, so pop unlinks one by resetting the head of its
 * chain.
 */
#include "xml/exer/encode/name_stack.hpp"

#include <algorithm>
#include <new>
#include <utility>

namespace vyr::exer::encode {

std::uint32_t& NameStack::newestWith(std::string_view uri, std::string_view localName) const
{
    if (buckets().empty()) return newest_;

    // FNV-1a with a seed that the sender of a value can't know.
    std::uint64_t hash = reinterpret_cast<std::uintptr_t>(this);
    for (const std::string_view text : {uri, std::string_view{" "}, localName})
        for (const char octet : text) hash = (hash ^ static_cast<std::uint8_t>(octet)) * 0x100000001B3;
    return buckets()[(hash * 0x9E3779B97F4A7C15 >> 32) % buckets().size()];
}

std::uint32_t NameStack::find(std::string_view uri, std::string_view localName) const
{
    std::uint32_t position = newestWith(uri, localName);
    while (position != notFound && (entries()[position].uri != uri || entries()[position].localName != localName))
        position = entries()[position].older;
    return position;
}

void NameStack::link(std::uint32_t position)
{
    Entry& entry = entries()[position];
    entry.older = std::exchange(newestWith(entry.uri, entry.localName), position);
}

void NameStack::push(const Entry& entry)
{
    constexpr std::size_t few = 16;
    // The 17th push makes 64 buckets for 16 entries; the 65th makes 256 for 64.
    if (size_ >= std::max(few, buckets().size())) {
        buckets_.clear();
        buckets_.extend(std::size_t{size_} * 4 * sizeof(std::uint32_t));
        std::ranges::fill(buckets(), notFound);
        // Going upwards leaves each chain newest first, as pop needs it.
        for (std::uint32_t position = 0; position < size_; ++position) link(position);
    }
    new (entries_.extend(sizeof entry)) Entry{entry};
    // The size grows before link runs, so entries() already covers the new entry.
    link(size_++);
}

void NameStack::pop()
{
    const Entry& top = entries().back();
    newestWith(top.uri, top.localName) = top.older;
    entries_.shorten(--size_ * sizeof(Entry));
}

} // namespace vyr::exer::encode
