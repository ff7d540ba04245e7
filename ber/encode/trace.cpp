// What the encoder tells the trace. A value is encoded by its usual routine and traced from the outside: the tags are those of
// its type, and the lengths follow from the number of octets that the routine has put out.
#include <algorithm>
#include <array>

#include "ber/encode/stored.hpp"
#include "ber/encode/strings.hpp"
#include "ber/trace/ber_trace.hpp"
#include "coder/contents_type.hpp"

namespace vyr::ber::encode {
namespace {

std::int64_t identifierSize(std::uint16_t tag) { return Header{tag, false}.size; }

// The definite length in an encoding of size octets.
std::int64_t lengthIn(std::int64_t size, std::uint16_t tag)
{
    const std::int64_t rest = size - identifierSize(tag);
    if (rest <= 128) return rest - 1;
    int octets = 1;
    while (unsignedLength(static_cast<std::uint64_t>(rest - 1 - octets)) > octets) ++octets;
    return rest - 1 - octets;
}

// Tags with their lengths, from the outside in, in an encoding of known size.
class TagLengths
{
public:
    explicit TagLengths(std::size_t size) : size_{static_cast<std::int64_t>(size)} {}

    void addDefinite(std::uint16_t tag) { add(tag, size_ = lengthIn(size_, tag)); }
    void addIndefinite(std::uint16_t tag)
    {
        constexpr std::int64_t lengthAndEnd = 3;
        size_ -= identifierSize(tag) + lengthAndEnd;
        add(tag, -1);
    }
    std::int64_t size() const { return size_; } // inside the last tag
    std::span<const TracedTag> all() const { return std::span{tags_}.first(count_); }

private:
    void add(std::uint16_t tag, std::int64_t length)
    {
        if (count_ != tags_.size())
            tags_[count_++] = {tag, static_cast<std::int32_t>(std::min<std::int64_t>(length, INT32_MAX))};
    }

    std::int64_t size_;
    std::array<TracedTag, mostTracedTags> tags_;
    std::size_t count_ = 0;
};

// A value whose parts have lines of their own.
template <Order order>
void traceConstructed(Encoder<order>& encoder, const Type& type, const std::uint8_t* value, Tags tags)
{
    BerTrace& trace = *encoder.trace;
    TagLengths lengths{0};
    for (const std::uint16_t tag : tags) lengths.addIndefinite(tag);
    const TracedElement element{*type.entry, lengths.all(), true};
    order == Order::forward ? trace.begin(element) : trace.beginParts(element);
    const std::size_t start = encoder.out.written();
    type.writeValue(encoder, type, value);
    if (order == Order::forward) return trace.end(static_cast<int>(tags.size()));

    lengths = TagLengths{encoder.out.written() - start};
    for (const std::uint16_t tag : tags) lengths.addDefinite(tag);
    trace.endParts({*type.entry, lengths.all(), true});
}

// Whether a string was written in segments: CER cuts long ones, BER keeps those that the value has.
bool isInSegments(const Context& context, bool isForward, const Value& string, std::int64_t length)
{
    using enum Family;
    const Family family = string.kind().family;
    if (family != bitString && family != octetString && family != characterString && family != containing) return false;
    if (context.isCanonical) return isForward && length > static_cast<std::int64_t>(CerSegments::most);
    return string.kind().isSegmented() && (isForward || Pieces{string}.begin() == std::default_sentinel);
}

// size: of the encoding that has been written.
void traceLeaf(const Context& context, bool isForward, const Type& type, const Value& value, Tags tags, std::size_t size)
{
    const bool isOpenType = type.family == Family::openType;
    const bool areAllExplicit = type.family == Family::any || (isOpenType && !isImplicit(type));
    TagLengths lengths{size};
    bool isConstructed = areAllExplicit;
    for (const std::uint16_t& tag : tags) {
        const bool isExplicit = &tag != &tags.back() || areAllExplicit;
        if (!isExplicit)
            isConstructed = isOpenType ? readIdentifier(context.world, {value, openTypeParts(value)}).isConstructed
                                       : isInSegments(context, isForward, value, lengthIn(lengths.size(), tag));
        const bool isIndefinite = isForward && (isExplicit || (isConstructed && !isOpenType));
        isIndefinite ? lengths.addIndefinite(tag) : lengths.addDefinite(tag);
    }
    context.trace->simple({value.type, lengths.all(), isConstructed}, value);
}

template <Order order>
void putTraced(Encoder<order>& encoder, const Type& type, const std::uint8_t* place)
{
    const Value value = encoder.valueOf(type, type.isPointer ? encoder.pointedAt(type, place) : place);
    Tags tags = type.tags;
    bool isLeaf = !value.kind().hasParts();
    if (type.family == Family::openType) {
        const OpenTypeParts parts = openTypeParts(value);
        isLeaf = parts.length != 0 && parts.encoding;
        if (value.type.kind != VYR_KIND_OPEN_TYPE) {
            // A bound open type hands all its tags to a decoded value. A stored encoding has the last of them.
            const std::size_t held = isLeaf ? encoder.typeOf(contentsType(encoder.world, value.type.index)).tags.size() : 0;
            const std::size_t notOwn = isLeaf ? held - std::min<std::size_t>(held, isImplicit(type)) : tags.size();
            tags = tags.first(tags.size() - std::min(tags.size(), notOwn));
        }
    }
    if (!isLeaf) return traceConstructed(encoder, type, value.at, tags);
    const std::size_t start = encoder.out.written();
    type.writeValue(encoder, type, value.at);
    traceLeaf(encoder, order == Order::forward, type, value, tags, encoder.out.written() - start);
}

} // namespace

constinit const Routine writeTraced{putTraced, putTraced};

void traceUnknown(BerTrace& trace, const VyrTypeEntry& type, Octets encoding)
{
    if (encoding.empty()) return;
    const std::uint8_t first = encoding[0];
    std::size_t size = 1;
    unsigned number = first & 0x1F;
    if (number == 0x1F) {
        number = 0;
        do number = number << 7 | (size < encoding.size() ? encoding[size] & 0x7F : 0);
        while (size < encoding.size() && encoding[size++] & 0x80);
    }
    const auto tag = static_cast<std::uint16_t>((first & 0xC0) << 8 | (number & highestTagNumber));
    const bool isIndefinite = size < encoding.size() && encoding[size] == indefiniteLength;
    const auto length = isIndefinite ? -1 : lengthIn(static_cast<std::int64_t>(encoding.size()), tag);
    const TracedTag tags[] = {{tag, static_cast<std::int32_t>(length)}};
    trace.encoding({type, tags, (first & 0x20) != 0}, encoding);
}

} // namespace vyr::ber::encode
