// Fast path for an OBJECT IDENTIFIER that is held as arcs: its contents octets (X.690 8.19), which PER and OER send as well.
//
//     std::array<std::uint8_t, longestShortArcs> contents;
//     const std::size_t size = ShortArcs<std::uint32_t, Form::varying>{world, type, value}.writeAt(contents.data());
//     if (size == 0) return slowPath();
//
// It raises no error. An identifier that is long, has an arc beyond 32 bits or may break a rule is left to the coder, since
// each has its own limits and messages.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

#include "core/memory/manager.hpp"
#include "core/primitives/arc_octets.hpp"
#include "core/table/plan.hpp"

namespace vyr {

inline constexpr std::uint32_t mostShortArcs = 20;
inline constexpr std::size_t longestShortArcs = mostShortArcs * arcLength(UINT32_MAX); // octets

// form: of the array, or fixed for a linked list.
template <class Arc, Form form>
class ShortArcs
{
public:
    static constexpr bool isLinked = form == Form::fixed;

    [[gnu::always_inline]] ShortArcs(const VyrGlobal& world, const TypePlan& type, const std::uint8_t* value)
        : at_{value}, step_{isLinked ? type.dataOffset : type.stride}
    {
        if (form != Form::varying && !memory::plainHandles(world)) return;
        left_ = std::min(mostShortArcs, static_cast<std::uint32_t>(type.entry->bound)); // a negative bound is none
        if constexpr (!isLinked) {
            const std::size_t most = std::exchange(left_, load<std::uint16_t>(value));
            at_ = form == Form::pointer ? loadPointer(value + type.dataOffset) : value + type.dataOffset;
            if (left_ > most || (form == Form::pointer && !at_)) return;
        }
        Arc first, second;
        if (left_ < 2 || !next(first) || !next(second)) return;
        // For 0.0, firstTwo_ stays 0 as well: the slow path checks the rule for the third arc (ArcRules).
        if (first <= 2 && (second < 40 || (first == 2 && second < 0x8000)))
            firstTwo_ = static_cast<std::uint32_t>(40 * first + second);
    }

    // These write up to longestShortArcs octets, once, and return their number: 0 when the identifier is left to the coder.
    [[gnu::always_inline]] std::size_t writeAt(std::uint8_t* const start)
    {
        if (firstTwo_ == 0) return 0;
        std::uint8_t* place = put(start, firstTwo_);
        for (Arc arc; next(arc); place = put(place, static_cast<std::uint32_t>(arc)))
            if (std::cmp_greater(arc, UINT32_MAX)) return 0;
        return isLinked && at_ ? 0 : static_cast<std::size_t>(place - start);
    }
    [[gnu::always_inline]] std::size_t writeBefore(std::uint8_t* const end) requires(!isLinked)
    {
        if (firstTwo_ == 0) return 0;
        std::uint8_t* place = end;
        for (const std::uint8_t* at = at_ + left_ * step_; left_ != 0; --left_) {
            const auto arc = load<Arc>(at -= step_);
            if (std::cmp_greater(arc, UINT32_MAX)) return 0;
            place = putBefore(place, static_cast<std::uint32_t>(arc));
        }
        return static_cast<std::size_t>(end - putBefore(place, firstTwo_));
    }

private:
    bool next(Arc& arc)
    {
        if ((isLinked && !(at_ = loadPointer(at_))) || left_ == 0) return false;
        --left_;
        arc = load<Arc>(isLinked ? at_ + step_ : std::exchange(at_, at_ + step_));
        return true;
    }

    static std::uint8_t* putBefore(std::uint8_t* place, std::uint32_t number)
    {
        *--place = static_cast<std::uint8_t>(number);
        if (number < 0x80) [[likely]]
            return place;
        *place &= 0x7F;
        while ((number >>= 7) != 0) *--place = static_cast<std::uint8_t>(number | 0x80);
        return place;
    }
    static std::uint8_t* put(std::uint8_t* place, std::uint32_t number)
    {
        if (number >= 0x80) {
            if (number >> 14) {
                if (number >> 28) *place++ = static_cast<std::uint8_t>(number >> 28 | 0x80);
                if (number >> 21) *place++ = static_cast<std::uint8_t>(number >> 21 | 0x80);
                *place++ = static_cast<std::uint8_t>(number >> 14 | 0x80);
            }
            *place++ = static_cast<std::uint8_t>(number >> 7 | 0x80);
            number &= 0x7F;
        }
        *place = static_cast<std::uint8_t>(number);
        return place + 1;
    }

    const std::uint8_t* at_;     // the next arc of an array, or the link to the next node
    const std::size_t step_;     // from arc to arc, or from a node to its arc
    std::size_t left_ = 0;       // arcs of an array; nodes that a list may still have
    std::uint32_t firstTwo_ = 0; // as one number
};

// Calls use.operator()<Arcs>() with the ShortArcs class for a type. Only arcs of 2, 4 and 8 octets have one;
// for others it calls otherwise().
template <class Use, class Otherwise>
[[gnu::always_inline]] inline auto withShortArcs(const TypePlan& type, Use use, Otherwise otherwise)
{
    const auto forArc = [&]<class Arc>(Arc) {
        if (type.form == Form::varying) return use.template operator()<ShortArcs<Arc, Form::varying>>();
        if (type.form == Form::pointer) return use.template operator()<ShortArcs<Arc, Form::pointer>>();
        return use.template operator()<ShortArcs<Arc, Form::fixed>>();
    };
    switch (type.entry->lenWidth) {
        case 2: return forArc(std::uint16_t{});
        case 4: return forArc(std::uint32_t{});
        case 8: return forArc(std::uint64_t{});
        default: return otherwise();
    }
}

} // namespace vyr
