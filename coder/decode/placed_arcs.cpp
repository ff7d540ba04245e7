/*
 * Unpacks a short OBJECT IDENTIFIER straight into an array of 32-bit arcs, or else through a stack
 * buffer into linked nodes or a PlacedList. The buffered path checks the arcs before it allocates.
 */
#include "coder/decode/placed_arcs.hpp"

#include <algorithm>
#include <array>

#include "coder/decode/placed_list.hpp"

namespace vyr {
namespace {

using Arc = std::uint32_t;

[[gnu::noinline]] bool placeFromBuffer(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, Octets contents,
                                       std::uint64_t mostArcs)
{
    // The first number gives two arcs, so 32 octets can hold 33.
    std::array<Arc, shortArcsOctets + 1> buffer;
    const std::span<const Arc> arcs{buffer.data(),
                                    unpackArcs(contents, reinterpret_cast<std::uint8_t*>(buffer.data()), buffer.size())};
    if (arcs.empty() || arcs.size() > mostArcs) return false;
    const int width = type.entry->lenWidth;
    const auto fitsTwoOctets = [](Arc arc) { return arc <= UINT16_MAX; };
    // Fields of 4 or 8 octets take every unpacked arc; those of 2 only if none exceeds 65535.
    if (width != 4 && width != 8 && (width != 2 || !std::ranges::all_of(arcs, fitsTwoOctets))) return false;

    if (PlainNodes::isFormOf(type) && builder.linksDirectly()) {
        std::uint8_t* last = place;
        for (const Arc arc : arcs) {
            last = PlainNodes::append(builder, type, place, last);
            storeInteger(last + type.dataOffset, width, arc);
        }
        return true;
    }
    if (arcs.size() > roomFor(type, place)) return false;
    PlacedList list{builder, type, place, arcs.size()};
    for (const Arc arc : arcs) storeInteger(list.next(), width, arc);
    list.finish();
    return true;
}

} // namespace

bool placeShortArcs(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, Octets contents, std::uint64_t mostArcs)
{
    // Empty contents wrap around to the greatest size and are refused here too.
    if (contents.size() - 1 >= shortArcsOctets) return false;
    // Unpacking stops at the capacity, so a capacity within mostArcs enforces both limits.
    if (place && isArrayOfArcs(type) && type.capacity <= mostArcs) return fillArrayOfArcs(type, place, contents);
    return placeFromBuffer(builder, type, place, contents, mostArcs);
}

} // namespace vyr
