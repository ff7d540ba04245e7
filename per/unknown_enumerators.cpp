#include "per/unknown_enumerators.hpp"

#include <algorithm>

namespace vyr::per {
namespace {

// The least number in [from, to) that the count, which grows with it, has passed the rank at.
template <class Count>
std::int64_t select(std::int64_t from, std::int64_t to, std::int64_t rank, const Count& countUpTo)
{
    while (from < to) {
        const std::int64_t middle = from + (to - from) / 2;
        countUpTo(middle) > rank ? to = middle : from = middle + 1;
    }
    return from;
}

std::int64_t leastOf(const TypePlan& type)
{
    if (type.lengthWidth >= 4) return INT32_MIN; // as the tables hold them
    return type.isSigned ? -(std::int64_t{1} << (8 * type.lengthWidth - 1)) : 0;
}

} // namespace

UnknownEnumerators::UnknownEnumerators(const TypePlan& type, const Enumerators& known)
    : known_{known}, least_{leastOf(type)}, last_{known.additions.back()}
{
    // There are as many numbers below the split as known ones in the whole range, so the known ones above find free ones below.
    split_ = least_ + knownBelow(last_ - std::ssize(known.additions) + 1);
}

// Both lists ascend.
std::int64_t UnknownEnumerators::knownBelow(std::int64_t number) const
{
    const auto count = [&](std::span<const std::int32_t> list) {
        return std::ranges::lower_bound(list, number, std::ranges::less{}) - list.begin();
    };
    return count(known_.root) + count(known_.additions);
}

std::optional<std::int32_t> UnknownEnumerators::numberOf(std::uint64_t index) const
{
    if (last_ < split_ || index > static_cast<std::uint64_t>(last_ - split_)) return std::nullopt;
    const std::int64_t number = last_ - static_cast<std::int64_t>(index);
    const std::int64_t rank = knownBelow(number);
    if (knownBelow(number + 1) == rank) return static_cast<std::int32_t>(number);
    return static_cast<std::int32_t>(select(least_, split_, rank - knownBelow(split_),
                                            [&](std::int64_t free) { return free + 1 - least_ - knownBelow(free + 1); }));
}

std::optional<std::uint64_t> UnknownEnumerators::indexOf(std::int32_t number) const
{
    std::int64_t own = number;
    if (number < split_) {
        const std::int64_t rank = number - least_ - knownBelow(number) + knownBelow(split_);
        own = select(split_, last_, rank, [&](std::int64_t known) { return knownBelow(known + 1); });
    }
    const std::int64_t index = last_ - own;
    if (index < std::ssize(known_.additions)) return std::nullopt;
    return static_cast<std::uint64_t>(index);
}

} // namespace vyr::per
