/*
 * Entries stand in a deque in order of arrival, and hash chains link them by number. A chain holds
 * just the newest entry for a scope and field, and that one remembers the entry it displaced.
 * Dropping therefore goes from the back, one entry at a time, and puts displaced entries back into
 * their chains.
 */
#include "core/notes/references.hpp"

#include <algorithm>
#include <utility>

namespace vyr {

std::size_t References::bucketOf(std::uint32_t scope, std::uint16_t field) const
{
    // Consecutive scopes hash to neighbouring buckets, which keeps an in-order decode cache-friendly. The factor spreads the
    // fields of a scope.
    return (scope + field * 0x9E3779B1u) & (buckets_.size() - 1);
}

std::uint32_t References::find(std::uint32_t scope, std::uint16_t field) const
{
    // Before the first add() there are no buckets, and the mask in bucketOf() needs at least one.
    if (entries_.empty()) return none;
    std::uint32_t number = buckets_[bucketOf(scope, field)];
    while (number != none && !matches(number, scope, field)) number = entries_[number].next;
    return number;
}

void References::add(std::uint32_t scope, std::uint16_t field, const Place& place)
{
    if (entries_.size() == buckets_.size()) grow();
    entries_.push_back({place, scope, field, none, none});
    enter(static_cast<std::uint32_t>(entries_.size() - 1));
}

// Takes the entry with the same scope and field out of its chain, and gives its number or none.
std::uint32_t References::unlink(const Entry& like)
{
    std::uint32_t* link = &buckets_[bucketOf(like.scope, like.field)];
    while (*link != none && !matches(*link, like.scope, like.field)) link = &entries_[*link].next;
    return *link == none ? none : std::exchange(*link, entries_[*link].next);
}

void References::link(std::uint32_t number)
{
    Entry& entry = entries_[number];
    entry.next = std::exchange(buckets_[bucketOf(entry.scope, entry.field)], number);
}

void References::enter(std::uint32_t number)
{
    // If number 3 and then number 9 have the same key, 9 hides 3: look-up gives 9, and 3 is linked
    // again when 9 is dropped.
    entries_[number].hidden = unlink(entries_[number]);
    link(number);
}

void References::dropLast()
{
    const Entry& last = entries_.back();
    // The last entry is still in its chain, since only a later one could have displaced it; so
    // this search ends.
    std::uint32_t* link = &buckets_[bucketOf(last.scope, last.field)];
    while (*link != entries_.size() - 1) link = &entries_[*link].next;
    *link = last.next;
    if (last.hidden != none) this->link(last.hidden);
    entries_.pop_back();
}

void References::shorten(std::size_t size)
{
    while (entries_.size() > size) dropLast();
}

void References::dropScope(std::uint32_t number)
{
    while (!entries_.empty() && entries_.back().scope >= number) dropLast();
}

void References::grow()
{
    buckets_.assign(std::max<std::size_t>(16, 2 * buckets_.size()), none);
    // Oldest first, so that the same entries end up hidden as before.
    for (std::uint32_t number = 0; number < entries_.size(); ++number) enter(number);
}

void References::clear()
{
    if (entries_.empty()) return;
    entries_.clear();
    std::ranges::fill(buckets_, none);
}

} // namespace vyr
