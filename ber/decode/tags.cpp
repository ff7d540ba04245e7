// Explicit tags (X.690 8.14), and what the trace is told of each value's tags and contents.
#include <algorithm>
#include <array>

#include "ber/decode/readers.hpp"
#include "core/memory/locked.hpp"
#include "core/model/facts.hpp"

namespace vyr::ber::decode {
namespace {

using Tags = std::span<const std::uint16_t>;

// A mismatch goes to report. If report returns, decoding goes on with the header that was found.
void checkInnerTag(Decoder& decoder, Header inner, std::uint16_t expected)
{
    if (inner.tag() != expected) report(decoder.world, Row::tagMismatch, Detail::tag(inner.tag(), expected));
}

// Calls read with the innermost header, and see with each on the way. tags: those after that of header.
template <class See, class Read>
void behindTags(Decoder& decoder, Tags tags, Header header, const See& see, const Read& read)
{
    // Comes before the test for the end, so the innermost header is seen too. For tags A, B and C
    // the caller passes the header of A and {B, C}: A is seen, B checked and seen, C checked and
    // seen, then read gets the header of C.
    see(header);
    if (tags.empty()) return read(header);
    // Each level runs within the callback of the one around it, so read is called while all outer
    // tags are still open.
    decoder.insideTag(header, [&](Header inner) {
        checkInnerTag(decoder, inner, tags[0]);
        behindTags(decoder, tags.subspan(1), inner, see, read);
    });
}

// ---- Traces ----

void traceSimple(Decoder& decoder, const TracedElement& element, std::uint8_t* place)
{
    const bool hasOwnBlock = Target::needsBlock(element.type, place);
    // Without a place the value is the root. A value that needs a block of its own is reached
    // through the pointer at place, and any other lies in the decoder's current block, where own
    // stays null.
    void* const own = !place ? decoder.root : hasOwnBlock ? load<void*>(place) : nullptr;
    const Walked walked{decoder.world, own ? own : decoder.block.handle, element.type.size};
    // A null pointer to an own block gives a null value, not the address of the pointer.
    const std::uint8_t* const at = own ? walked.at() : hasOwnBlock ? nullptr : place;
    // The exchange hands the count over once and leaves 0 for the next value.
    decoder.trace->simple(element, Value{decoder.world, element.type, at}, std::exchange(decoder.leftOut, 0));
}

// Values with parts are put between begin and end, others get a single call of simple after they
// are read. For an open type the choice falls only once its contents have been read.
void readTraced(Decoder& decoder, const Type& type, const TracedElement& element, Header header, std::uint8_t* place)
{
    // The contents of a contained value are decoded by a call of their own, which has a trace too.
    const bool isContaining = type.family == Family::containing && containedParts(decoder.table, *type.entry).decoded &&
                              !(decoder.world.apiFlags & VYR_API_KEEP_CONTAINED);
    if (kindInfo(*type.entry).hasParts() || isContaining) {
        decoder.trace->begin(element);
        type.readContents(decoder, type, header, place);
    } else {
        const bool isOpenType = type.family == Family::openType;
        // Points to the caller's element, so it must not stay set after this call.
        if (isOpenType) decoder.openType = &element;
        decoder.leftOut = 0;
        type.readContents(decoder, type, header, place);
        // An open type whose pointer is still set here was not taken up while its contents were
        // read, and is traced as a simple value. If the pointer was cleared meanwhile, the element
        // is closed with end below.
        if (!isOpenType || std::exchange(decoder.openType, nullptr)) return traceSimple(decoder, element, place);
    }
    // end gets the number of tags with a negative length: lengths of -1, 5 and -1 give 2.
    decoder.trace->end(static_cast<int>(std::ranges::count_if(element.tags, [](TracedTag tag) { return tag.length < 0; })));
}

} // namespace

// The case of exactly two tags, without recursion. type.tags must have at least two entries, and
// header is that of the first, which isn't compared here.
void readExplicitTag(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    if (type.tags.size() > 2) [[unlikely]]
        return readAllTags(decoder, type, header, place);
    decoder.insideTag(header, [&](Header inner) {
        checkInnerTag(decoder, inner, type.tags[1]);
        type.readContents(decoder, type, inner, place);
    });
}

void readAllTags(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Tags tags = isDeferred(type) ? tagsAround(decoder, type) : type.tags;
    std::array<TracedTag, mostTracedTags> seen;
    std::size_t count = 0;
    const auto see = [&](Header one) {
        // Without tags nothing is recorded, though see is still called with the header. Tags
        // beyond the room in seen are left out of the trace but are checked and read as usual.
        if (count < std::min(tags.size(), seen.size())) seen[count++] = tracedTag(one);
    };
    // The first tag is that of header and is skipped. An empty span has to stay whole, since
    // subspan(1) would reach past its end.
    behindTags(decoder, tags.subspan(!tags.empty()), header, see, [&](Header inner) {
        if (!decoder.trace) return type.readContents(decoder, type, inner, place);
        readTraced(decoder, type, {*type.entry, {seen.data(), count}, tags.empty() || inner.constructed()}, inner, place);
    });
}

void Decoder::raiseEmptyTag(Header header) const
{
    // An indefinite length gets the more precise message first. If report returns, the raise below
    // still ends the call.
    if (header.indefinite()) report(world, Row::tagExpectedFoundEoc);
    raise(world, Row::inconsistentLengths);
}

void Decoder::traceKept(const VyrTypeEntry& type, Header header, void* block, std::uint32_t length)
{
    // Has to live until trace->encoding returns, which reads the octets through it.
    const Locked octets{world, block};
    const TracedTag tags[] = {tracedTag(header)};
    trace->encoding({type, tags, header.constructed()}, {octets.at(), length});
}

} // namespace vyr::ber::decode
