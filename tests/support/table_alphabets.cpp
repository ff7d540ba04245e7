/*
 * Turns the characters a string type permits into the data by which PER swaps a character for its
 * index. When the codes span at most 256 values, the result is a flat list of octets with an index
 * table; otherwise the characters are merged into ranges and packed as a search tree. Either way
 * three neighbouring slots in the shared values describe it. Callers pass at least one character.
 */
#include "tests/support/table_alphabets.hpp"

#include <cstring>
#include <span>
#include <vector>

namespace vyr::test {

std::u32string alphabetOf(int universalTag)
{
    std::u32string characters;
    const auto addRange = [&characters](char32_t first, char32_t last) {
        for (char32_t character = first; character <= last; ++character) characters += character;
    };
    switch (universalTag) {
        case 18: return U" 0123456789";
        case 19: return U" '()+,-./0123456789:=?ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
        case 22: addRange(0, 127); break;
        case 26: addRange(32, 126); break;
        default: break;
    }
    return characters;
}

std::uint16_t alphabetTables(TableRecords& records, const std::u32string& characters, bool isWide)
{
    constexpr std::uint8_t built = 0xFF;
    const std::uint16_t slot = records.values.grow(3);
    // The flat form keeps each character as an octet, so a span of 0xFF still fits. An alphabet
    // from 0x41 to 0x416 spans 0x3D5 and gets a tree.
    if (characters.back() - characters.front() > 0xFF) {
        // Start-up has nothing to fill in for a tree.
        constexpr std::uintptr_t isTree = 0x1000;
        const std::vector<std::uint8_t> done(4 + 257, built);
        records.values[slot] = isTree;
        records.values[slot + 1] = alphabetTree(records, characters);
        records.values[slot + 2] = records.address(done.data(), done.size());
        return slot;
    }
    // A wide alphabet from 0x410 to 0x44F has base 0x410 and octets 0 to 0x3F. Narrow characters
    // stay as they are and must lie below 128 to have an entry.
    const std::uint32_t base = isWide ? characters.front() : 0;
    std::vector<std::uint8_t> octets;
    for (const char32_t character : characters) octets.push_back(static_cast<std::uint8_t>(character - base));

    // An entry a character, then the mark; in front, for wide characters, the base.
    std::vector<std::uint8_t> indexes(isWide ? 4 + 257 : 129);
    if (isWide) std::memcpy(indexes.data(), &base, sizeof base);
    records.values[slot] = octets.size();
    records.values[slot + 1] = records.address(octets.data(), octets.size());
    records.values[slot + 2] = records.address(indexes.data(), indexes.size());
    return slot;
}

namespace {

struct Range
{
    std::uint32_t index; // of the first character in the alphabet
    char32_t first, last;
};

// The middle node, what is below it, what is above it.
void addTree(std::vector<std::uint32_t>& words, std::span<const Range> ranges)
{
    const std::size_t start = words.size();
    const std::size_t middle = ranges.size() / 2;
    const Range& range = ranges[middle];
    const bool isRange = range.first != range.last;
    // With A-Z, a-z and 0x416 the root is a-z: index 26, bits 30 and 25, then both ends. A-Z
    // follows at word 4, and 0x416 at word 8, which the root's low bits hold.
    words.insert(words.end(), {range.index, std::uint32_t{isRange} << 30 | std::uint32_t{middle != 0} << 25, range.first});
    if (isRange) words.push_back(range.last);
    if (middle != 0) addTree(words, ranges.first(middle));
    if (middle + 1 < ranges.size()) {
        // Looked up by position, because adding the lower part may have moved the words.
        words[start + 1] |= static_cast<std::uint32_t>(words.size() - start);
        addTree(words, ranges.subspan(middle + 1));
    }
}

} // namespace

std::uintptr_t alphabetTree(TableRecords& records, const std::u32string& characters)
{
    std::vector<Range> ranges;
    for (std::uint32_t index = 0; index < characters.size(); ++index) {
        const char32_t character = characters[index];
        if (!ranges.empty() && ranges.back().last + 1 == character)
            ranges.back().last = character;
        else
            ranges.push_back({index, character, character});
    }
    std::vector<std::uint32_t> words;
    addTree(words, ranges);
    return records.address(words.data(), words.size());
}

} // namespace vyr::test
