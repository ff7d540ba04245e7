// The contents of open types that a check has met. Each constraint on an open type asks for a check of its contents, which may
// hold open types again: done every time, two constraints would take 2^n times as long at n levels.
//
//     if (!met.add(pdu, decoded)) return;
#pragma once

#include <array>
#include <cstddef>
#include <optional>

#include "core/memory/call_array.hpp"

namespace vyr {

class MetContents
{
public:
    explicit MetContents(VyrGlobal& world) : world_{world} {}

    // False when they were added before. decoded: the pointer that the open type holds.
    bool add(int pdu, const void* decoded);

private:
    struct Entry
    {
        const void* decoded; // nullptr: free
        int pdu;
    };

    Entry& find(int pdu, const void* decoded) const;
    void grow();

    VyrGlobal& world_;
    std::array<std::optional<CallArray<Entry>>, 2> tables_; // they take turns when the hash table grows
    Entry* entries_ = nullptr;
    std::size_t capacity_ = 0; // a power of two, of which at most half is in use
    std::size_t count_ = 0;
};

} // namespace vyr
