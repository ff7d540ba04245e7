// The contents of open types that a check has met. Each constraint on an open type asks for a check of its contents, which may
// hold open types again: done every time, two constraints would take 2^n times as long at n levels.
//
//     if (!met.add(pdu, decoded)) return;
#pragma once

#include "core/memory/call_table.hpp"

namespace vyr {

class MetContents
{
public:
    explicit MetContents(VyrGlobal& world) : entries_{world} {}

    // False when they were added before. decoded: the pointer that the open type holds.
    bool add(int pdu, const void* decoded) { return entries_.add({decoded, pdu}); }

private:
    struct Entry
    {
        const void* address;
        int pdu;

        bool hasKeyOf(const Entry& other) const { return address == other.address && pdu == other.pdu; }
    };

    CallTable<Entry> entries_;
};

} // namespace vyr
