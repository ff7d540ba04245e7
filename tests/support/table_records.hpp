// The arrays of a control table while they grow. Nothing in them moves.
#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <string_view>
#include <utility>
#include <vector>

#include "vyr/world_block.h"

namespace vyr::test {

// Ends the test: the description can't become a table.
[[noreturn]] void cannot(std::string_view what);

// A vector that keeps its elements where they are.
template <class Record, std::size_t Most>
class Records
{
public:
    Records() { records_.reserve(Most); }

    // Appends empty records and gives the index of the first.
    std::uint16_t grow(std::size_t count)
    {
        const std::size_t first = records_.size();
        if (first + count > Most) cannot("the table is full");
        records_.resize(first + count);
        return static_cast<std::uint16_t>(first);
    }
    std::uint16_t add(const Record& record)
    {
        const std::uint16_t index = grow(1);
        records_[index] = record;
        return index;
    }

    Record& operator[](std::size_t index) { return records_[index]; }
    const Record& operator[](std::size_t index) const { return records_[index]; }
    const Record* data() const { return records_.data(); }
    std::size_t size() const { return records_.size(); }

private:
    std::vector<Record> records_;
};

class TableRecords
{
public:
    TableRecords();

    Records<VyrTypeEntry, 8192> types;
    Records<VyrFieldEntry, 32768> fields;
    Records<std::uintptr_t, 65535> values;         // slot 0 means none
    Records<std::uint16_t, 65535> tags;            // index 0 is the list of a type without tags
    Records<VyrConstraintNode, 32768> constraints; // node 0 is the list of a type without constraints
    Records<std::uint16_t, 8192> pduMap;
    Records<VyrNamedOidEntry, 1024> namedOids;
    Records<VyrComponentConstraint, 8192> componentConstraints;
    Records<VyrInfoObjectSet, 256> objectSets;
    Records<std::uint16_t, 65535> componentTags; // for VyrExtParms

    std::uint16_t flags = VYR_TABLE_ENUM_NAMES; // VyrTableFlags
    VyrExtParms extParms{};
    bool usesExtParms = false;

    // The index of a list of tags: their number, then the tags.
    std::uint16_t tagList(const std::vector<std::uint16_t>& list);

    // The same with pairs of a tag and what it stands for, sorted for bisection. Tag 0 stands for any other. 0 for an empty
    // list.
    std::uint16_t lookupList(std::vector<std::pair<std::uint16_t, std::uint16_t>> pairs);

    // Octets and texts that live as long as the table.
    void* copy(const void* octets, std::size_t size);
    const char* text(std::string_view text);
    template <class T>
    std::uintptr_t address(const T* data, std::size_t count)
    {
        return reinterpret_cast<std::uintptr_t>(copy(data, count * sizeof(T)));
    }

private:
    std::deque<std::vector<std::max_align_t>> storage_;
};

} // namespace vyr::test
