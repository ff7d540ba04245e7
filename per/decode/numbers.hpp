// The building blocks of PER: whole numbers, lengths and fragments (X.691 11.5 to 11.9). Each function advances `bit`.
#pragma once

#include <cstdint>

#include "per/decode/decoder.hpp"

namespace vyr::per {

// The offset from the lower bound. span: the upper bound less the lower one; the field may hold more than that.
std::uint64_t readConstrained(Decoder& decoder, Bit& bit, std::uint64_t span);
std::uint64_t readSemiConstrained(Decoder& decoder, Bit& bit);
std::uint64_t readNormallySmall(Decoder& decoder, Bit& bit);

// Returns the two's complement. A negative number for an unsigned type raises Row::unsignedTooLong.
std::uint64_t readUnconstrained(Decoder& decoder, Bit& bit, bool isSigned);

// A length without bounds, or that of one fragment.
struct Length
{
    std::uint32_t count;
    bool isLast;
};
Length readLength(Decoder& decoder, Bit& bit);

// The lengths of one value, fragment by fragment.
//
//     Fragments fragments{decoder, type, bit, type.sizes, room};
//     do {
//         const Fragment fragment = fragments.next(bit);
//         ... read fragment.count units ...
//     } while (!fragments.isComplete());
//
// The units so far are checked against the type's bounds before they are read: Row::sizeOfString.
class Fragments
{
public:
    // Reads the extension bit. room: the most units that the value's memory takes.
    Fragments(Decoder& decoder, const Type& type, Bit& bit, const SizeRule& rule, std::uint64_t room);
    explicit Fragments(Decoder& decoder) : decoder_{decoder} {} // without bounds

    Fragment next(Bit& bit);
    bool isComplete() const { return current_.isLast; }
    std::uint64_t total() const { return current_.first + current_.count; }
    const SizeRule& rule() const { return rule_; }

private:
    void checkTotal(Bit bit) const;

    Decoder& decoder_;
    const Type* type_ = nullptr;
    SizeRule rule_;
    std::uint64_t maxSize_ = UINT64_MAX;
    Fragment current_{0, 0, false, 0};
};

// The next octets, contiguous; valid as long as the buffer.
Octets readOctets(Decoder& decoder, Bit& bit, std::uint32_t count, SpillBuffer& buffer);

} // namespace vyr::per
