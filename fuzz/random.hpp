// Random choices that a seed repeats.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <iterator>

namespace vyr::fuzz {

// Copies go on separately with the same numbers, which lets a caller repeat choices.
class Random
{
public:
    // The + 1 turns seed 0 into state 1; from a state of zero the shifts would give nothing but
    // zero.
    explicit Random(std::uint32_t seed) : state_{seed * 0x9E3779B97F4A7C15 + 1} {}

    // 0 to limit - 1.
    std::uint32_t below(std::uint32_t limit)
    {
        state_ ^= state_ << 13;
        state_ ^= state_ >> 7;
        state_ ^= state_ << 17;
        // Scales the upper 32 bits to the limit: 0x80000000 with limit 10 gives 5.
        return static_cast<std::uint32_t>((state_ >> 32) * limit >> 32);
    }
    bool chance(std::uint32_t percent) { return below(100) < percent; }

    template <class Range>
    auto among(const Range& some)
    {
        // An empty range is not allowed: below(0) gives 0, and the first element would be read.
        return std::begin(some)[below(static_cast<std::uint32_t>(std::size(some)))];
    }
    template <class T>
    T oneOf(std::initializer_list<T> some)
    {
        return among(some);
    }

private:
    std::uint64_t state_;
};

} // namespace vyr::fuzz
