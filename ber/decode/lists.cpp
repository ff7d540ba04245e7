// SET OF and SEQUENCE OF (X.690 8.10 and 8.12). The order of a SET OF is that of the input, also under DER and CER.
#include <algorithm>

#include "ber/decode/readers.hpp"
#include "ber/decode/tags.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/call/frame.hpp"

namespace vyr::ber {
namespace {

class ElementReader
{
public:
    ElementReader(Decoder& decoder, const VyrTypeEntry& type, Header header)
        : decoder_{decoder},
          world_{decoder.world},
          type_{type},
          elementType_{decoder.table.types[type.index]},
          tag_{outermostTag(decoder.table, elementType_)},
          nested_{world_, type.kind},
          contents_{decoder.input, constructedLength(header)},
          part_{world_, VYR_FRAME_ELEMENT}
    {
    }

    // The most elements that are kept. Those beyond are passed over.
    void limit(std::uint64_t limit) { limit_ = std::min(limit_, limit); }
    void limitTo(std::optional<std::uint64_t> keepCount, bool isBounded)
    {
        hasKeepCount_ = keepCount.has_value();
        if (keepCount) limit(*keepCount);
        if (isBounded && !keepCount) limit(static_cast<std::uint64_t>(type_.bound));
    }

    void read(std::uint8_t* place)
    {
        const TypePlan& type = decoder_.plan.of(type_);
        limit(roomFor(type, place));
        const auto stated = type.links == Links::none ? contents_.count() : std::nullopt;
        if (stated) limit(*stated);
        PlacedList list{decoder_, type, place, stated ? limit_ : PlacedList::unknownCount};
        part_.enter(nullptr, 0, elementType_);
        Header header;
        while (next(header)) {
            part_.name(nullptr, ++number_);
            if ((tag_ != 0 && header.tag() != tag_) || kept_ == limit_) [[unlikely]] {
                passOver(header);
                continue;
            }
            decoder_.value(elementType_, header, list.next());
            ++kept_;
        }
        if (isOver_) [[unlikely]]
            raiseOver();
        list.finish();
    }

private:
    bool next(Header& header)
    {
        if (decoder_.input.readPlain(header)) return true;
        if (contents_.isRead()) return false;
        const OutsideParts outside{part_};
        return contents_.next(header);
    }

    std::int32_t constructedLength(Header header) const
    {
        if (!header.constructed()) [[unlikely]]
            raise(world_, Row::constructedExpected);
        return header.length();
    }

    [[noreturn, gnu::cold]] void raiseOver()
    {
        const OutsideParts outside{part_};
        raise(world_, Row::sizeOfString, limit_ + number_ - kept_);
    }

    [[gnu::cold]] void passOver(Header header)
    {
        const bool isReported = header.tag() == 0 && !header.constructed();
        const bool fits = tag_ == 0 || header.tag() == tag_;
        const OutsideParts outside{part_};
        if (!fits && !isReported) report(world_, Row::tagMismatch, Detail::tag(header.tag(), tag_));
        if (fits && !(type_.flags & VYR_TYPE_EXTENSIBLE) && !hasKeepCount_) isOver_ = true;
        decoder_.skip(header);
    }

    Decoder& decoder_;
    VyrGlobal& world_;
    const VyrTypeEntry& type_;
    const VyrTypeEntry& elementType_;
    const std::uint16_t tag_; // 0: any
    const NestedValue nested_;
    Contents contents_;
    Frame part_;
    std::uint64_t limit_ = UINT64_MAX;
    std::uint32_t number_ = 0;
    std::uint64_t kept_ = 0;
    bool isOver_ = false;
    bool hasKeepCount_ = false;
};

// ---- How many are kept ----

bool isBounded(const Decoder& decoder, const VyrTypeEntry& type)
{
    constexpr unsigned truncates = VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE;
    return (type.flags & truncates) == truncates && type.bound >= 0 && !decoder.has(NOCONSTRAIN);
}

} // namespace

void readList(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    ElementReader elements{decoder, type, header};
    const bool isInPlace = formOf(type) == Form::varying && !(type.flags & VYR_TYPE_POINTER);
    const bool isBoundedInPlace = isInPlace && type.flags & VYR_TYPE_SIZE_BOUNDED;
    elements.limitTo(keepCount(decoder.world, type), isBoundedInPlace || isBounded(decoder, type));
    elements.read(place);
}

} // namespace vyr::ber
