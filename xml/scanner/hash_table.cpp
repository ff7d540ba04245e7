/*
 * Maps keys to pointers by open addressing: a lookup starts at the entry that the hash gives and
 * steps on until it meets the key or a free entry. Entries are never removed one by one, so a free
 * entry proves that the key is absent. The array lives in a memory handle, which growth replaces
 * and the destructor frees.
 */
#include "xml/scanner/hash_table.hpp"

#include <memory>
#include <utility>

#include "core/base/errors.hpp"
#include "core/memory/manager.hpp"

namespace vyr::xml {
namespace {

std::uint64_t mix(std::uint64_t hash, std::uint64_t more)
{
    hash = (hash ^ more) * 0x9E3779B97F4A7C15;
    // Multiplication carries only upwards, and the index uses the low bits, so the high half is
    // folded down.
    return hash ^ hash >> 32;
}

void release(VyrGlobal& world, void* handle)
{
    if (!handle) return;
    memory::endAccess(world, handle);
    memory::freeHandle(world, handle);
}

} // namespace

HashTable::~HashTable()
{
    if (handle_) quietly(world_, [&] { release(world_, handle_); });
}

HashTable::Entry& HashTable::entryFor(const Key& key) const
{
    std::uint64_t hash = mix(mix(0, reinterpret_cast<std::uintptr_t>(this)), reinterpret_cast<std::uintptr_t>(key.address));
    for (const char octet : key.text) hash = mix(hash, static_cast<std::uint8_t>(octet));
    for (auto index = static_cast<std::size_t>(hash);; ++index) {
        Entry& entry = entries_[index & (entries_.size() - 1)];
        if (!entry.isTaken || entry.key == key) return entry;
    }
}

void*& HashTable::operator[](const Key& key)
{
    // Also true for 0 == 0, so the first call allocates 8 entries. Growing at half full leaves a
    // free entry to end each search.
    if (2 * taken_ == entries_.size()) grow();
    Entry& entry = entryFor(key);
    if (!entry.isTaken) {
        entry = {key, nullptr, true};
        ++taken_;
    }
    return entry.value;
}

void HashTable::grow()
{
    const std::size_t count = entries_.empty() ? 8 : 2 * entries_.size();
    if (count > PTRDIFF_MAX / sizeof(Entry)) raise(world_, Row::outOfMemory, std::uint64_t{count} * sizeof(Entry));
    void* const handle = memory::allocHandle(world_, count * sizeof(Entry));
    auto* const entries = static_cast<Entry*>(memory::lockHandle(world_, handle));
    std::uninitialized_value_construct_n(entries, count);

    // The new array is installed first, because entryFor searches entries_. The old memory is
    // released only after the copy.
    for (const Entry& entry : std::exchange(entries_, {entries, count}))
        if (entry.isTaken) entryFor(entry.key) = entry;
    release(world_, std::exchange(handle_, handle));
}

} // namespace vyr::xml
