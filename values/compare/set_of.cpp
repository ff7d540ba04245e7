// The elements of one list are found by a digest of their values, and compared with those of the other that have the same: the
// time goes with the number of elements, not with its square.
#include "values/compare/set_of.hpp"

#include <cstdint>
#include <optional>
#include <utility>

#include "core/base/undo.hpp"
#include "core/memory/call_array.hpp"
#include "core/memory/call_table.hpp"
#include "core/model/elements.hpp"
#include "values/compare/compare.hpp"
#include "values/compare/digest.hpp"

namespace vyr {
namespace {

// Whether trying an element in vain is cheap. Others may hold sets that try in their turn: the work would double at each level.
bool isSimple(const VyrTypeEntry& element)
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

// The elements of a list, from one on, that have no equal in the other list yet.
//
// An octet of a message may stand for eight elements, so each takes only four octets here: the number of the next element with
// the same digest. Those with the same digest thus form a ring, where the first follows the last, and are tried in their order.
class Unmatched
{
public:
    Unmatched(const Value& list, const Elements& elements, Elements::Iterator first, std::uint64_t count, Digests& digests)
        : list_{list},
          elementType_{elements.elementType()},
          first_{first.place()},
          following_{list.world, count + 1},
          rings_{list.world, count}
    {
        if (list.kind().links != Links::none) places_.emplace(list.world, count + 1);
        std::uint32_t number = 0;
        for (auto element = first; element != elements.end(); ++element) {
            ++number;
            if (places_) places_->data()[number] = element.place();
            Ring& ring = rings_.findOrAdd({static_cast<std::uint32_t>(digests.of(*element)), number});
            following(number) = ring.last == number ? number : std::exchange(following(ring.last), number);
            ring.last = number;
        }
    }

    // Takes out an element that equals this one. False when there is none.
    bool match(const Value& other, std::uint64_t digest)
    {
        Ring* const ring = rings_.find({static_cast<std::uint32_t>(digest), 0});
        if (!ring) return false;
        std::uint32_t before = ring->last;
        do {
            const std::uint32_t number = following(before);
            if (number == 0) return false;
            if (sameValue(element(number), other)) {
                following(before) = number == before ? 0 : following(number);
                if (number == ring->last) ring->last = before;
                return true;
            }
            before = number;
        } while (before != ring->last);
        return false;
    }

private:
    struct Ring
    {
        std::uint32_t digest; // half of it
        std::uint32_t last;   // never 0. When all are matched, 0 follows it

        bool isFree() const { return last == 0; }
        std::uint32_t hash() const { return digest; }
        bool hasKeyOf(const Ring& other) const { return digest == other.digest; }
    };

    std::uint32_t& following(std::uint32_t number) { return following_.data()[number]; }
    Value element(std::uint32_t number) const
    {
        const std::uint8_t* const place =
            places_ ? places_->data()[number] : first_ + std::size_t{number - 1} * list_.type.count;
        return valueIn(list_.world, elementType_, place);
    }

    const Value& list_;
    const VyrTypeEntry& elementType_;
    const std::uint8_t* const first_;
    CallArray<std::uint32_t> following_;                   // by the elements' numbers, from 1
    std::optional<CallArray<const std::uint8_t*>> places_; // of a linked list
    CallTable<Ring> rings_;
};

} // namespace

bool sameInAnyOrder(const Value& a, const Value& b)
{
    const Elements listA{a};
    const Elements listB{b};
    if (listA.missing() || listB.missing()) return false;

    // The comparison of an enclosing SET OF has hashed most of the elements already, and keeps their digests unless it leaves
    // contents out.
    Digests own{a.world};
    auto* const outer = static_cast<Digests*>(a.world.elementDigests);
    Digests& digests = outer && !outer->leavesContentsOut ? *outer : own;
    const Restore forInnerSets{a.world.elementDigests, &digests};

    // Usually the elements are in the same order, so that is tried first.
    auto restA = listA.begin();
    auto restB = listB.begin();
    const bool triesInOrder = !outer || isSimple(listA.elementType());
    while (triesInOrder && restA != listA.end() && restB != listB.end() && sameValue(*restA, *restB)) ++restA, ++restB;
    std::uint64_t count = 0;
    auto endA = restA;
    auto endB = restB;
    for (; endA != listA.end() && endB != listB.end(); ++endA, ++endB) ++count;
    if (endA != listA.end() || endB != listB.end()) return false;
    if (count == 0) return true;
    if (count == 1) return !triesInOrder && sameValue(*restA, *restB); // if tried, this pair has been found to differ
    if (count >= UINT32_MAX) raise(a.world, Row::lengthTooLong, count);

    std::optional<Unmatched> unmatched;
    unmatched.emplace(a, listA, restA, count, digests);
    for (auto element = restB; element != listB.end();) {
        const std::uint64_t digest = digests.of(*element);
        if (digests.startOver()) {
            unmatched.emplace(a, listA, restA, count, digests);
            element = restB;
            continue;
        }
        if (!unmatched->match(*element, digest)) return false;
        ++element;
    }
    return true;
}

} // namespace vyr
