/*
 * Binary search through a list of tag and number pairs, which must be sorted by tag.
 */
#include "core/table/tag_lookup.hpp"

#include <algorithm>

namespace vyr {
namespace {

struct Pair
{
    std::uint16_t tag;
    std::uint16_t number;
};

} // namespace

unsigned findTag(const std::uint16_t* tags, std::int64_t list, std::uint16_t tag)
{
    if (list <= 0 || tags[list] == 0) return 0;
    const auto* const first = reinterpret_cast<const Pair*>(tags + list + 1);
    const auto* const last = first + tags[list];
    const auto* const found =
        std::lower_bound(first, last, tag, [](const Pair& pair, std::uint16_t wanted) { return pair.tag < wanted; });
    if (found != last && found->tag == tag && found->number != 0) return found->number;
    // Tag 0 sorts first: with the pairs {0, 5}, {0x8001, 3}, tag 0x8001 gives 3 and 0x8002 gives
    // 5.
    return first->tag == 0 ? first->number : 0;
}

} // namespace vyr
