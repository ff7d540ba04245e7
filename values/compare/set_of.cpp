// Elements are sorted by a digest of their values, and compared with those of the same digest only: the time goes with the
// number of elements, not with its square.
#include "values/compare/set_of.hpp"

#include <algorithm>
#include <cstdint>
#include <span>
#include <utility>

#include "core/base/undo.hpp"
#include "core/memory/call_array.hpp"
#include "core/model/elements.hpp"
#include "values/compare/compare.hpp"
#include "values/compare/digest.hpp"

namespace vyr {
namespace {

struct Element
{
    std::uint64_t digest;
    const std::uint8_t* place;
};

// Usually the elements are in the same order, so that is tried first. But a failed try must be cheap, or nested sets would
// double the work at each level.
bool isWorthATry(const VyrTypeEntry& element)
{
    switch (kindInfo(element).family) {
        case Family::structure:
        case Family::choice:
        case Family::setOf:
        case Family::sequenceOf:
        case Family::openType:
        case Family::containing: return false;
        default: return true;
    }
}

// The elements from `first` on, sorted by digest.
std::span<Element> sortRest(const Elements& list, Elements::Iterator first, Digests& digests, Element* room)
{
    Element* end = room;
    for (auto element = first; element != list.end(); ++element) *end++ = {digests.of(*element), element.place()};
    std::sort(room, end, [](const Element& a, const Element& b) { return a.digest < b.digest; });
    return {room, end};
}

} // namespace

bool sameInAnyOrder(const Value& a, const Value& b)
{
    const Elements listA{a};
    const Elements listB{b};
    if (listA.missing() || listB.missing()) return false;

    auto restA = listA.begin();
    auto restB = listB.begin();
    const bool tries = isWorthATry(listA.elementType());
    while (tries && restA != listA.end() && restB != listB.end() && sameValue(*restA, *restB)) ++restA, ++restB;
    std::uint64_t count = 0;
    auto endA = restA;
    auto endB = restB;
    for (; endA != listA.end() && endB != listB.end(); ++endA, ++endB) ++count;
    if (endA != listA.end() || endB != listB.end()) return false;
    if (count < 2) return count == 0 || (!tries && sameValue(*restA, *restB));

    const CallArray<Element> room{a.world, 2 * count};
    // The comparison of an enclosing SET OF has hashed most of the elements already.
    Digests own{a.world};
    auto* const outer = static_cast<Digests*>(a.world.elementDigests);
    Digests& digests = outer && !outer->leavesContentsOut ? *outer : own;
    std::span<Element> x, y;
    do {
        x = sortRest(listA, restA, digests, room.data());
        y = sortRest(listB, restB, digests, room.data() + count);
    } while (digests.startOver());
    const Restore forInnerSets{a.world.elementDigests, &digests};
    const auto valueOf = [](const Value& list, const Elements& elements, const Element& element) {
        return valueIn(list.world, elements.elementType(), element.place);
    };
    for (std::size_t i = 0; i < count; ++i) {
        // The elements before i are matched. The match for x[i] may come after others with the same digest.
        std::size_t match = i;
        while (match < count && x[i].digest == y[match].digest &&
               !sameValue(valueOf(a, listA, x[i]), valueOf(b, listB, y[match])))
            ++match;
        if (match == count || x[i].digest != y[match].digest) return false;
        std::swap(y[i], y[match]);
    }
    return true;
}

} // namespace vyr
