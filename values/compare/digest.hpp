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

    // Keeps the digest of a large value. For DEFAULT values, and for the elements of a SET OF within a value that is being
    // hashed: until that SET OF is compared, or each level of nesting would hash all levels below it again.
    std::uint64_t ofRepeated(const Value& value);

    // Whether the digests so far can't be compared with each other and must all be computed again. True at most once: a
    // CONTAINING value that has both forms equals one that is only encoded, so where both occur, contents are left out.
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
