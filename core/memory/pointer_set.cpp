#include "core/memory/pointer_set.hpp"

#include <array>

#include "vyr/memory.h"

namespace vyr {
namespace {

constexpr std::array<std::uint32_t, 256> crcTable = [] {
    std::array<std::uint32_t, 256> table{};
    for (std::uint32_t octet = 0; octet < table.size(); ++octet) {
        std::uint32_t remainder = octet << 24;
        for (int bit = 0; bit < 8; ++bit) remainder = remainder << 1 ^ (remainder >> 31 ? 0x04C11DB7 : 0);
        table[octet] = remainder;
    }
    return table;
}();

} // namespace

std::uint32_t hashKey(std::uint32_t key)
{
    std::uint32_t crc = 0;
    for (int octet = 0; octet < 4; ++octet, key >>= 8) crc = crc << 8 ^ crcTable[crc >> 24 ^ (key & 0xFF)];
    return crc;
}

bool contains(const VyrPointerSet* set, const void* address)
{
    if (!set) return false;
    const auto key = reinterpret_cast<std::uintptr_t>(address);
    const std::uint32_t bucket = hashKey(static_cast<std::uint32_t>(key)) & set->mask;
    if (bucket >= set->bucketCount) return false;
    for (const VyrPointerSetNode* node = set->buckets[bucket]; node; node = node->next)
        if (node->key == key) return true;
    return false;
}

void freePointerSet(VyrGlobal& world, void* set)
{
    if (!set) return;
    const auto* const pointers = static_cast<VyrPointerSet*>(set);
    for (std::uint32_t bucket = 0; bucket < pointers->bucketCount; ++bucket) {
        for (VyrPointerSetNode* node = pointers->buckets[bucket]; node;) {
            VyrPointerSetNode* const next = node->next;
            vyrFree(&world, node);
            node = next;
        }
    }
    vyrFree(&world, pointers->buckets);
    vyrFree(&world, set);
}

const VyrPointerSet* pointerSetOf(const VyrGlobal& world)
{
    for (auto* table = static_cast<const RunTimeTable*>(world.runTimeTables); table; table = table->next)
        if (table->kind == RunTimeTable::pointerSet) return static_cast<const VyrPointerSet*>(table->data);
    return nullptr;
}

} // namespace vyr
