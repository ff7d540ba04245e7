// A hash of a value: equal for values that sameValue finds equal, and mostly different for others.
//
// The hash is seeded, so that a sender can't prepare many colliding values to make a comparison of SET OF values quadratic.
#pragma once

#include <cstdint>
#include <utility>

#include "core/memory/call_table.hpp"
#include "core/model/value.hpp"
#include "platform/process.hpp"

namespace vyr {

class Digests
{
public:
    explicit Digests(VyrGlobal& world) : known_{world} {}

    std::uint64_t of(const Value& value);

    // For values that will be hashed again: keeps the digest if the value is large. These are DEFAULT values, and the elements
    // of a SET OF inside the hashed value: that is compared by their digests later, and without those kept each level of
    // nesting would hash all levels below it again.
    std::uint64_t ofRepeated(const Value& value);

    // Whether all digests must be computed again, now without the contents of CONTAINING values: one that has both forms equals
    // one that is only encoded, whose decoded form can't be hashed. True at most once.
    bool startOver() { return hasBothForms && hasOnlyEncoding && !std::exchange(leavesContentsOut, true); }

    const std::uint64_t seed = platform::hashSeed();
    std::uint64_t work = 0; // values and octets hashed, without those in elements whose digests are kept
    bool hasBothForms = false;
    bool hasOnlyEncoding = false;
    bool leavesContentsOut = false;

private:
    struct Known : AddressKey
    {
        const VyrTypeEntry* type;
        std::uint64_t digest;

        bool hasKeyOf(const Known& other) const { return address == other.address && type == other.type; }
    };

    CallTable<Known> known_;
};

} // namespace vyr
