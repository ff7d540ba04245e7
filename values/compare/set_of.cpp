// Most often the elements come in the same order. Those that don't are sorted by a digest of their values, and compared with
// those of the same digest only: the time goes with the number of elements, not with its square.
#include "values/compare/set_of.hpp"

#include <algorithm>
#include <cstdint>
#include <span>
#include <utility>

#include "core/memory/locked.hpp"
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

// Room for elements that ends with its scope, or else with the memory manager's call.
class Room
{
public:
    Room(VyrGlobal& world, std::uint64_t count) : world_{world}, block_{world, allocate(world, count)} {}
    ~Room()
    {
        quietly(world_, [&] { memory::freeHandle(world_, block_.handle()); });
    }

    Element* elements() const { return reinterpret_cast<Element*>(block_.at()); }

private:
    static void* allocate(VyrGlobal& world, std::uint64_t count)
    {
        void* const block =
            count <= PTRDIFF_MAX / sizeof(Element) ? memory::allocHandle(world, count * sizeof(Element)) : nullptr;
        if (!block) raise(world, Row::outOfMemory, count * sizeof(Element));
        return block;
    }

    VyrGlobal& world_;
    Locked block_;
};

// The elements from one on, by their digests.
std::span<Element> sortRest(const Elements& list, Elements::Iterator first, std::uint64_t seed, Element* room)
{
    Element* end = room;
    for (auto element = first; element != list.end(); ++element) *end++ = {digestOf(*element, seed), element.place()};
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
    while (restA != listA.end() && restB != listB.end() && sameValue(*restA, *restB)) ++restA, ++restB;
    std::uint64_t count = 0;
    auto endA = restA;
    auto endB = restB;
    for (; endA != listA.end() && endB != listB.end(); ++endA, ++endB) ++count;
    if (endA != listA.end() || endB != listB.end()) return false;
    if (count < 2) return count == 0;

    const Room room{a.world, 2 * count};
    const auto seed = reinterpret_cast<std::uintptr_t>(&a.world);
    const std::span<Element> x = sortRest(listA, restA, seed, room.elements());
    const std::span<Element> y = sortRest(listB, restB, seed, room.elements() + count);
    const auto valueOf = [](const Value& list, const Elements& elements, const Element& element) {
        return valueIn(list.world, elements.elementType(), element.place);
    };
    for (std::size_t i = 0; i < count; ++i) {
        // Elements before i have found their equals. The one for this may stand behind others with its digest.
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
