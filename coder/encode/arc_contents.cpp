#include "coder/encode/arc_contents.hpp"

#include <algorithm>

#include "vyr/flags.h"

namespace vyr {

std::uint8_t* putArcs(VyrGlobal& world, Arcs arcs, std::uint8_t* at, std::uint64_t largest, Row row)
{
    constexpr int tooLarge = 3; // the message's detail, after the rule numbers of ArcRules
    ArcRules rules;
    std::uint64_t first = 0;
    for (std::uint64_t index = 0; const auto arc = arcs.next(); ++index) {
        if (const auto rule = rules.broken(*arc)) raise(world, row, *rule);
        if (index == 0) {
            first = *arc;
            continue;
        }
        const std::uint64_t wrapped = index == 1 ? 40 * first + *arc : *arc;
        if (std::max(*arc, wrapped) > largest) raise(world, row, tooLarge);
        const ArcOctets subidentifier = index == 1 ? ArcOctets::ofFirstTwo(first, *arc) : ArcOctets{*arc};
        at = std::ranges::copy(subidentifier.octets(), at).out;
    }
    return at;
}

void refuseEmptyIdentifier(VyrGlobal& world)
{
    if (!(world.decFlags & VYR_RELAXED)) raise(world, Row::misencodedValue);
}

} // namespace vyr
