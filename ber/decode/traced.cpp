// What the decoder tells the trace. While it is on, all values are read in here.
#include <array>

#include "ber/decode/readers.hpp"
#include "ber/decode/tags.hpp"
#include "core/memory/locked.hpp"
#include "core/model/facts.hpp"

namespace vyr::ber {

// The headers met on the way to one value, outermost first. One object in traced is shared by
// reference through all levels of tracedBehind.
class Decoder::SeenTags
{
public:
    void add(Header header)
    {
        // No type has nearly as many tags as there is room for.
        if (count_ != tags_.size()) tags_[count_++] = {header.tag(), header.length()};
    }
    // The span points into this object and must not outlive it. Only the first count_ entries have
    // been given values.
    std::span<const TracedTag> all() const { return std::span{tags_}.first(count_); }

private:
    std::array<TracedTag, 24> tags_;
    std::size_t count_ = 0;
};

// header is that of tags[0], so the search goes on with the rest. A type without tags is traced
// with an empty list and as constructed, whatever the header says.
void Decoder::traced(std::span<const std::uint16_t> tags, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    SeenTags seen;
    if (tags.empty()) return tracedRead({type, {}, true}, header, place);
    seen.add(header);
    tracedBehind(tags.subspan(1), seen, type, header, place);
}

// Takes off one tag a level until none is left, then reads the value with the innermost header.
// That happens inside the callbacks, so seen and the outer encodings are still there when the
// trace gets them.
void Decoder::tracedBehind(std::span<const std::uint16_t> tags, SeenTags& seen, const VyrTypeEntry& type, Header header,
                           std::uint8_t* place)
{
    if (tags.empty()) return tracedRead({type, seen.all(), header.constructed()}, header, place);
    inside(header, [&](Header next) {
        if (next.tag() != tags[0]) report(world, Row::tagMismatch, Detail::tag(next.tag(), tags[0]));
        seen.add(next);
        tracedBehind(tags.subspan(1), seen, type, next, place);
    });
}

// Calls the reader once and shapes the trace around it: begin and end for a value with parts, a
// single call afterwards for a simple one.
void Decoder::tracedRead(const TracedElement& element, Header header, std::uint8_t* place)
{
    const VyrTypeEntry& type = element.type;
    const auto read = [&] { readerOf(type)(*this, type, header, place); };
    const auto end = [&] {
        // Counts the tags with a negative length, so lengths of -1 and 12 give 1.
        trace->end(static_cast<int>(std::ranges::count_if(element.tags, [](TracedTag tag) { return tag.length < 0; })));
    };
    // The contents of a contained value are decoded by a call of their own, which has a trace too.
    const bool isContaining = kindInfo(type).family == Family::containing && containedParts(table, type).decoded &&
                              !(world.apiFlags & VYR_API_KEEP_CONTAINED);
    if (hasParts(type) || isContaining) {
        trace->begin(element);
        read();
        return end();
    }
    const bool isOpenType = kindInfo(type).family == Family::openType;
    if (isOpenType) opening_ = &element;
    // Cleared so that traceSimple tells only what this value left out.
    leftOut = 0;
    read();
    // A null opening_ means that the open type was taken up during read, and its element only
    // needs its end. Otherwise the exchange clears the pointer, which must not outlast element,
    // and the value is traced as simple.
    if (isOpenType && !std::exchange(opening_, nullptr)) return end();
    traceSimple(element, place);
}

void Decoder::traceSimple(const TracedElement& element, std::uint8_t* place)
{
    const bool isApart = Target::needsBlock(element.type, place);
    // Three cases: no place means the root, a value apart is found through the pointer at place,
    // and one within the current block leaves own null, so that place itself is used.
    void* const own = !place ? root : isApart ? load<void*>(place) : nullptr;
    const Walked walked{world, own ? own : block.handle, element.type.size};
    const std::uint8_t* const at = own ? walked.at() : isApart ? nullptr : place;
    trace->simple(element, Value{world, element.type, at}, std::exchange(leftOut, 0));
}

void Decoder::traceKept(const VyrTypeEntry& type, Header header, void* block, std::uint32_t length)
{
    // Keeps the octets reachable while the trace reads them, so it has to be declared before that
    // call.
    const Locked octets{world, block};
    const TracedTag tags[] = {{header.tag(), header.length()}};
    trace->encoding({type, tags, header.constructed()}, {octets.at(), length});
}

} // namespace vyr::ber
