#include "coder/decode/placed_arcs.hpp"

#include <algorithm>
#include <array>

#include "coder/decode/placed_list.hpp"

namespace vyr {
namespace {

using Arc = std::uint32_t;

// Whether the value is a count and an array of 32-bit arcs, in place.
bool isArrayOfArcs(const TypePlan& type, const std::uint8_t* place)
{
    return type.form == Form::varying && place && !type.isPointer && type.stride == sizeof(Arc) &&
           type.entry->lenWidth == sizeof(Arc);
}

// Writes up to contents.size() + 1 arcs and returns their number, or 0 for contents that the fast path leaves alone.
[[gnu::always_inline]] inline std::size_t unpack(std::span<const std::uint8_t> contents, std::uint8_t* arcs)
{
    if (contents.back() >= 0x80) return 0;
    std::uint8_t* next = arcs + sizeof(Arc);
    const std::uint8_t* at = contents.data();
    do {
        Arc number = *at++;
        if (number >= 0x80) [[unlikely]] {
            number -= 0x80;
            if (number == 0) return 0;
            do {
                if (number >> 21 != 0) return 0;
                number = number << 7 | (*at & 0x7Fu);
            } while (*at++ >= 0x80);
        }
        store<Arc>(next, number);
        next += sizeof(Arc);
    } while (at != contents.data() + contents.size());

    // The first two arcs a and b are encoded as 40a + b.
    const Arc pair = load<Arc>(arcs + sizeof(Arc));
    const Arc first = (pair >= 40) + (pair >= 80);
    store<Arc>(arcs, first);
    store<Arc>(arcs + sizeof(Arc), pair - 40 * first);
    return static_cast<std::size_t>(next - arcs) / sizeof(Arc);
}

[[gnu::noinline]] bool placeFromBuffer(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place,
                                       std::span<const std::uint8_t> contents, std::uint64_t mostArcs)
{
    std::array<Arc, shortArcsOctets + 1> buffer;
    const std::span<const Arc> arcs{buffer.data(), unpack(contents, reinterpret_cast<std::uint8_t*>(buffer.data()))};
    if (arcs.empty() || arcs.size() > mostArcs) return false;
    const int width = type.entry->lenWidth;
    const auto fitsTwoOctets = [](Arc arc) { return arc <= UINT16_MAX; };
    if (width != 4 && width != 8 && (width != 2 || !std::ranges::all_of(arcs, fitsTwoOctets))) return false;

    if (PlainNodes::isFormOf(type) && builder.isPlain()) {
        std::uint8_t* last = place;
        for (const Arc arc : arcs) {
            last = PlainNodes::append(builder, type, place, last);
            storeInteger(last + type.dataOffset, width, arc);
        }
        return true;
    }
    if (arcs.size() > roomFor(type, place)) return false;
    if (isArrayOfArcs(type, place)) {
        store<std::uint16_t>(place, static_cast<std::uint16_t>(arcs.size()));
        copyShort(place + type.dataOffset, reinterpret_cast<const std::uint8_t*>(arcs.data()), arcs.size_bytes());
        return true;
    }
    PlacedList list{builder, type, place, arcs.size()};
    for (const Arc arc : arcs) storeInteger(list.next(), width, arc);
    list.finish();
    return true;
}

} // namespace

bool placeShortArcs(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::span<const std::uint8_t> contents,
                    std::uint64_t mostArcs)
{
    if (contents.size() - 1 >= shortArcsOctets) return false;

    // An array takes the arcs directly if it has room for as many as the contents could hold.
    const bool isDirect = isArrayOfArcs(type, place) && contents.size() < std::min<std::uint64_t>(type.capacity, mostArcs);
    if (!isDirect) return placeFromBuffer(builder, type, place, contents, mostArcs);
    const std::size_t count = unpack(contents, place + type.dataOffset);
    store<std::uint16_t>(place, static_cast<std::uint16_t>(count));
    return count != 0;
}

} // namespace vyr
