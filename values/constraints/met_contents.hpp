// What a check has met, where a value would else be checked once for each constraint that asks for it. Such values may hold
// others of their kind: two constraints would take 2^n times as long at n levels.
//
//     if (!met.add(pdu, decoded)) return;
#pragma once

#include <optional>

#include "core/memory/call_table.hpp"
#include "vyr/control_table.h"

namespace vyr {

class MetContents
{
public:
    explicit MetContents(VyrGlobal& world) : world_{world}, entries_{world} {}

    // The contents of an open type: false when they were added before. decoded: the pointer that the open type holds.
    bool add(int pdu, const void* decoded) { return entries_.add({{decoded}, pdu}); }

    // Whether a value belongs to a type that a constraint includes, once that is known. The answer may differ behind EXCEPT.
    struct Membership : AddressKey
    {
        const VyrTypeEntry* type;
        bool negated;
        bool belongs;

        bool hasKeyOf(const Membership& other) const
        {
            return address == other.address && type == other.type && negated == other.negated;
        }
    };
    const Membership* find(const Membership& like) const { return memberships_ ? memberships_->find(like) : nullptr; }
    void add(const Membership& membership)
    {
        if (!memberships_) memberships_.emplace(world_);
        memberships_->add(membership);
    }

private:
    struct Entry : AddressKey
    {
        int pdu;

        bool hasKeyOf(const Entry& other) const { return address == other.address && pdu == other.pdu; }
    };

    VyrGlobal& world_;
    CallTable<Entry> entries_;
    std::optional<CallTable<Membership>> memberships_; // few tables include one type in another
};

} // namespace vyr
