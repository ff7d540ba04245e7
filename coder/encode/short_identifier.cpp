/*
 * Turns the arcs of an identifier into contents octets in one pass, straight into the object's own
 * array. The constructor picks the arc width, convertArcs hides an array or a linked list behind a
 * next function, and convert joins the first two arcs and writes groups of 7 bits. A result of 0
 * leaves the value to the coder, whatever has been written by then.
 */
#include "coder/encode/short_identifier.hpp"

#include <algorithm>
#include <utility>

#include "core/memory/manager.hpp"
#include "core/primitives/arc_octets.hpp"

namespace vyr {
namespace {

// next(arc) gives the next arc, or false behind the last. The result is the number of octets, or 0.
template <class Arc, class Next>
[[gnu::always_inline]] inline std::size_t convert(std::uint8_t* const contents, Next next)
{
    Arc first, arc;
    if (!next(first) || !next(arc)) return 0;
    // Below 0.0 a third rule holds, see ArcRules.
    if (first > 2 || arc >= (first == 2 ? 0x8000u : 40u) || (first | arc) == 0) return 0;
    // 1.2 gives 42, the octet 0x2A; 2.999 gives 1079, written as 0x88 0x37. The limit on the
    // second arc keeps the sum at 32847 or less, which fits a 16-bit Arc.
    arc = static_cast<Arc>(40 * first + arc);
    std::uint8_t* at = contents;
    do {
        if (arc >= 0x80) {
            if (std::cmp_greater(arc, UINT32_MAX)) return 0;
            for (int shift = 7 * (arcLength(arc) - 1); shift != 0; shift -= 7)
                *at++ = static_cast<std::uint8_t>(arc >> shift | 0x80);
        }
        *at++ = arc & 0x7F;
    } while (next(arc));
    return static_cast<std::size_t>(at - contents);
}

template <class Arc>
std::size_t convertArcs(std::uint8_t* contents, const TypePlan& type, const std::uint8_t* value)
{
    // A negative bound is none, and becomes a great one.
    std::size_t left = std::min<std::size_t>(ShortIdentifier::mostArcs, static_cast<std::uint32_t>(type.entry->bound));
    const std::size_t dataOffset = type.dataOffset;
    if (type.links != Links::none) {
        const std::uint8_t* node = value;
        const std::size_t size = convert<Arc>(contents, [&](Arc& arc) {
            node = loadPointer(node);
            if (!node || left-- == 0) return false;
            arc = load<Arc>(node + dataOffset);
            return true;
        });
        // The list must have ended: a node still at hand means more arcs than allowed, or that
        // convert gave up early.
        return node ? 0 : size;
    }
    const std::size_t count = load<std::uint16_t>(value);
    const std::uint8_t* at = type.form == Form::pointer ? loadPointer(value + dataOffset) : value + dataOffset;
    if (count > left || !at) return 0;
    return convert<Arc>(contents, [&, left = count, stride = type.stride](Arc& arc) mutable {
        if (left-- == 0) return false;
        arc = load<Arc>(std::exchange(at, at + stride));
        return true;
    });
}

} // namespace

ShortIdentifier::ShortIdentifier(const VyrGlobal& world, const TypePlan& type, const std::uint8_t* value)
{
    // Arcs of varying form lie in the value itself. Other forms may need a pointer followed, which
    // is done here only with plain handles.
    const bool isReadable = memory::plainHandles(world) || type.form == Form::varying;
    switch (isReadable ? type.entry->lenWidth : 0) {
        case 2: size_ = convertArcs<std::uint16_t>(octets_.data(), type, value); break;
        case 4: size_ = convertArcs<std::uint32_t>(octets_.data(), type, value); break;
        case 8: size_ = convertArcs<std::uint64_t>(octets_.data(), type, value); break;
        default: size_ = 0;
    }
}

} // namespace vyr
