// OBJECT IDENTIFIERs that are held as arcs (X.690 8.19): in place, behind a pointer, or in a linked list.
#include <algorithm>
#include <bit>

#include "ber/decode/readers.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {
namespace {

using Octets = std::span<const std::uint8_t>;

// Takes the arcs out of contents octets one by one.
class ArcReader
{
public:
    ArcReader(Decoder& decoder, const VyrTypeEntry& type, Octets contents) : decoder_{decoder}, type_{type}, left_{contents}
    {
        if (contents.empty()) report(decoder.world, Row::misencodedValue);
    }

    // As many as there will be: each ends with an octet below 0x80, and the first two have one in common.
    std::size_t count() const
    {
        if (left_.empty()) return 0;
        return 1 + static_cast<std::size_t>(std::ranges::count_if(left_, isLast)) + !isLast(left_.back());
    }

    // place: nullptr to pass over it.
    void takeTo(std::uint8_t* place)
    {
        std::uint64_t arc = second_;
        if (place_ != 1) arc = takeNumber();
        if (place_ == 0) {
            const std::uint64_t first = std::min<std::uint64_t>(arc / 40, 2);
            second_ = arc - 40 * first;
            arc = first;
        }
        ++place_;
        if (place) storeUnsigned(decoder_.world, place, type_.lenWidth, arc, Row::arcTooLong);
    }

private:
    static bool isLast(std::uint8_t octet) { return octet < 0x80; }

    // X.690 8.19.2: base 128, the top bit set in every octet but the last.
    std::uint64_t takeNumber()
    {
        const std::uint8_t first = left_[0];
        if (!isLast(first)) return takeLongNumber();
        left_ = left_.subspan(1);
        return first;
    }
    [[gnu::noinline]] std::uint64_t takeLongNumber()
    {
        VyrGlobal& world = decoder_.world;
        if (left_[0] == 0x80) {
            if (!decoder_.relaxed) report(world, Row::arcNeedlesslyLong);
            while (left_.size() > 1 && left_[0] == 0x80) left_ = left_.subspan(1);
        }
        const auto end = std::ranges::find_if(left_, isLast);
        const bool isWhole = end != left_.end();
        const Octets octets = left_.first(static_cast<std::size_t>(end - left_.begin()) + isWhole);
        left_ = left_.subspan(octets.size());

        std::uint64_t number = 0;
        for (const std::uint8_t octet : octets) number = number << 7 | (octet & 0x7F);
        const std::uint64_t bits = std::bit_width((octets[0] & 0x7Fu) | 1) + 7 * std::uint64_t{octets.size() - 1};
        if (bits > 32) {
            report(world, Row::arcTooLong, bits);
            number = INT32_MAX;
        }
        if (!isWhole) report(world, Row::misencodedValue);
        return number;
    }

    Decoder& decoder_;
    const VyrTypeEntry& type_;
    Octets left_;
    int place_ = 0;
    std::uint64_t second_ = 0;
};

} // namespace

void readArcs(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    ArcReader arcs{decoder, type, decoder.primitive(header)};
    const TypePlan& plan = decoder.plan.of(type);
    const std::uint64_t count = arcs.count();
    const std::uint64_t bound = type.flags & VYR_TYPE_SIZE_BOUNDED && type.bound >= 0 ? type.bound : UINT64_MAX;
    const std::uint64_t kept = std::min({count, bound, roomFor(plan, place)});

    PlacedList list{decoder, plan, place, kept};
    for (std::uint64_t i = 0; i < count; ++i) arcs.takeTo(i < kept ? list.next() : nullptr);
    if (count > kept) raise(decoder.world, Row::sizeOfString, count);
    list.finish();
}

} // namespace vyr::ber
