/*
 * Keeps each list as a count followed by its entries in the one tags array, named by the index of
 * the count, and copies octets into blocks that stay put as more are added.
 */
#include "tests/support/table_records.hpp"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <string>

namespace vyr::test {

void cannot(std::string_view what) { throw std::logic_error("table builder: " + std::string{what}); }

TableRecords::TableRecords()
{
    values.grow(1);
    tags.grow(1);
    constraints.grow(1);
}

std::uint16_t TableRecords::tagList(const std::vector<std::uint16_t>& list)
{
    if (list.empty()) return 0;
    const std::uint16_t index = tags.add(static_cast<std::uint16_t>(list.size()));
    for (const std::uint16_t tag : list) tags.add(tag);
    return index;
}

// Pairs {0x8001, 2} and {0x8000, 1} are stored as 2, 0x8000, 1, 0x8001, 2: the count is of pairs,
// not of slots.
std::uint16_t TableRecords::lookupList(std::vector<std::pair<std::uint16_t, std::uint16_t>> pairs)
{
    if (pairs.empty()) return 0;
    std::sort(pairs.begin(), pairs.end());
    const std::uint16_t index = tags.add(static_cast<std::uint16_t>(pairs.size()));
    for (const auto& [tag, meaning] : pairs) {
        tags.add(tag);
        tags.add(meaning);
    }
    return index;
}

void* TableRecords::copy(const void* octets, std::size_t size)
{
    // The extra element covers the remainder and keeps the block from being empty when size is 0.
    std::vector<std::max_align_t>& block = storage_.emplace_back(size / sizeof(std::max_align_t) + 1);
    if (size != 0) std::memcpy(block.data(), octets, size);
    return block.data();
}

const char* TableRecords::text(std::string_view text)
{
    return static_cast<const char*>(copy(std::string{text}.c_str(), text.size() + 1));
}

} // namespace vyr::test
