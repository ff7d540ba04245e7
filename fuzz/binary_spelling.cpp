/*
 * Rewrites a finished encoding as another encoding of the same value, in one pass from left to
 * right. For OER the type steers the walk: octets are taken off the front of rest_ and appended to
 * all_, some unchanged, while lengths and counts may get zeros in front. PER is handled without a
 * type, since just the fragment headers at the start are split up. Both trust their input to be a
 * complete encoding of the value: sizes read from it are used without a check against the octets
 * left.
 */
#include "fuzz/binary_spelling.hpp"

#include <algorithm>
#include <bit>
#include <utility>

#include "core/primitives/integers.hpp"

namespace vyr::fuzz {
namespace {

using Octets = std::vector<std::uint8_t>;
using Read = std::span<const std::uint8_t>;

class OerSpeller
{
public:
    OerSpeller(Read octets, Random& random, EmptyContents empty) : rest_{octets}, random_{random}, empty_{empty} {}

    // Gives its result by moving all_ out, so a speller serves for one call.
    Octets write(const oer::Type& type)
    {
        value(type);
        write(rest_); // a PDU without octets is sent as 00
        return std::move(all_);
    }

private:
    void value(const oer::Type& type)
    {
        switch (type.family) {
            case Family::null: return;
            case Family::boolean: return write(take(1));
            // A first octet below 0x80 is the value itself, otherwise its low seven bits count the
            // octets behind it: 82 01 00 takes three.
            case Family::enumerated: return write(take(rest_[0] < 0x80 ? 1 : 1 + (rest_[0] & 0x7F)));
            case Family::structure: return components(type);
            case Family::choice: alternative(type, tag()); return;
            case Family::setOf:
            case Family::sequenceOf: return elements(type);
            default: break;
        }
        // With withoutOctets, 01 00 becomes a bare length of 00. A BOOLEAN FALSE in an open type
        // looks the same, so the caller must know that the other reading is acceptable.
        if (type.family == Family::openType && empty_ == EmptyContents::withoutOctets) {
            const Read held = contents();
            return sized(held.size() == 1 && held[0] == 0 ? Read{} : held);
        }
        if (!type.isFixed) return sized(contents());
        const bool isNumber = type.family == Family::integer;
        // A fixed size has no length in front, so there is nothing to respell. It counts octets
        // for an integer, and units for other types.
        write(take(isNumber ? type.fixedSize : octetsOf(type.unit, type.fixedSize)));
    }

    void components(const oer::Type& type)
    {
        const oer::Members& root = type.layout->root;
        // The extension bit and the presence bits share whole octets: 8 presence bits and an
        // extension bit take 2.
        const Read preamble = take((root.preambleBits + type.isExtensible + 7) / 8);
        write(preamble);
        // Bit 0 is the extension bit if there is one, so presence bits start at 1 then. The bit
        // advances just for components that own one; the others are read unconditionally.
        std::size_t bit = type.isExtensible;
        for (const oer::Component& component : root.components)
            if (!component.hasPreambleBit || isSet(preamble, bit++)) value(*component.oer);
        if (!type.isExtensible || !isSet(preamble, 0)) return;

        const Read additions = contents();
        sized(additions);
        // The first octet counts the unused bits of the bitmap and is no part of it. A set bit
        // stands for one addition behind a length: 02 07 80 announces one. Additions are copied
        // whole, with only their lengths respelled.
        for (const std::uint8_t octet : additions.subspan(1))
            for (int left = std::popcount(octet); left != 0; --left) sized(contents());
    }

    std::uint16_t tag()
    {
        // The top two bits are the class. A number of 3F means that it follows in groups of seven
        // bits, high bit set on all but the last: BF 81 00 has class 2 and number 128, and returns
        // 0x8080. The tag's own octets are written unchanged.
        const std::uint8_t first = rest_[0];
        std::size_t size = 1;
        unsigned number = first & 0x3F;
        if (number == 0x3F)
            for (number = 0; size == 1 || rest_[size - 1] & 0x80; ++size) number = number << 7 | (rest_[size] & 0x7F);
        write(take(size));
        return static_cast<std::uint16_t>(first >> 6 << 14 | number);
    }

    // isAddition: of a CHOICE around it, which then sends it behind a length.
    bool alternative(const oer::Type& type, std::uint16_t tag, bool isAddition = false)
    {
        for (const oer::Component& one : std::span{type.alternatives, type.componentCount}) {
            // An alternative without a tag is searched as a CHOICE of its own. A failed search has
            // taken and written nothing, so the loop can go on.
            if (!one.hasTag && alternative(*one.oer, tag, isAddition || one.isAddition)) return true;
            if (!one.hasTag || one.tag != tag) continue;
            isAddition || one.isAddition ? sized(contents()) : value(*one.oer);
            return true;
        }
        return false;
    }

    void elements(const oer::Type& type)
    {
        const Read count = contents();
        Octets padded(random_.chance(30) ? random_.below(4) : 0);
        padded.insert(padded.end(), count.begin(), count.end());
        sized(padded);
        std::uint64_t left = 0;
        // The count comes from the original octets, not the padded ones; 01 05 may be sent as 03
        // 00 00 05, and five elements follow either way.
        for (const std::uint8_t octet : count) left = left << 8 | octet;
        for (; left != 0; --left) value(*type.oerElement);
    }

    // ---- Octets ----

    Read take(std::size_t size)
    {
        const Read taken = rest_.first(size);
        rest_ = rest_.subspan(size);
        return taken;
    }

    // Behind a length.
    Read contents()
    {
        const std::uint8_t first = take(1)[0];
        if (first < 0x80) return take(first);
        std::size_t length = 0;
        for (const std::uint8_t octet : take(first & 0x7F)) length = length << 8 | octet;
        return take(length);
    }

    void sized(Read contents)
    {
        const std::size_t length = contents.size();
        const int longer = random_.chance(30) ? 1 + static_cast<int>(random_.below(3)) : 0;
        if (length < 0x80 && longer == 0) {
            all_.push_back(static_cast<std::uint8_t>(length));
        } else {
            // A length of 5 with two more octets becomes 83 00 00 05.
            int octets = std::min(unsignedLength(length) + longer, 4); // that the decoder takes
            all_.push_back(static_cast<std::uint8_t>(0x80 | octets));
            while (octets-- != 0) all_.push_back(static_cast<std::uint8_t>(std::uint64_t{length} >> 8 * octets));
        }
        write(contents);
    }

    // Bit 0 is the highest of the first octet; bit 9 is 0x40 of the second.
    static bool isSet(Read bits, std::size_t bit) { return (bits[bit / 8] & 0x80 >> bit % 8) != 0; }
    void write(Read octets) { all_.insert(all_.end(), octets.begin(), octets.end()); }

    Read rest_;
    Random& random_;
    const EmptyContents empty_;
    Octets all_;
};

} // namespace

std::vector<std::uint8_t> respelledOer(std::span<const std::uint8_t> octets, const oer::Type& type, Random& random,
                                       EmptyContents empty)
{
    return OerSpeller{octets, random, empty}.write(type);
}

std::vector<std::uint8_t> respelledPer(std::span<const std::uint8_t> octets, std::size_t unit, Random& random)
{
    constexpr std::size_t fragment = 16 * 1024;
    Octets all;
    // Headers from C0 up announce multiples of 16K units. C4 may become C1 and C3, each followed
    // by its share of the contents. The loop ends at the first smaller length, which must be there
    // even after full fragments, and is copied with everything behind it.
    while (octets[0] >= 0xC0) {
        std::size_t left = octets[0] & 0x3F;
        for (octets = octets.subspan(1); left != 0;) {
            const std::size_t taken = 1 + random.below(static_cast<std::uint32_t>(left));
            const Read contents = octets.first(taken * fragment * unit);
            all.push_back(static_cast<std::uint8_t>(0xC0 | taken));
            all.insert(all.end(), contents.begin(), contents.end());
            octets = octets.subspan(contents.size());
            left -= taken;
        }
    }
    all.insert(all.end(), octets.begin(), octets.end());
    return all;
}

} // namespace vyr::fuzz
