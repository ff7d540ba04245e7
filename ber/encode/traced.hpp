// What the encoder tells the trace. See encoder.hpp.
//
// A value is encoded as it always is, and traced by what that has put out: the tags are those of its type, and the lengths
// follow from the number of octets.
#pragma once

#include <array>

#include "ber/encode/encoder.hpp"
#include "ber/encode/segments.hpp"
#include "ber/encode/stored.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {

// X.690 8.1.2, 8.1.3
constexpr std::int64_t identifierOctets(std::uint16_t tag)
{
    const unsigned number = tag & tagNumber;
    return number < 31 ? 1 : number < 128 ? 2 : 3;
}

// The definite length in an element of size octets.
inline std::int64_t lengthIn(std::int64_t size, std::uint16_t tag)
{
    const std::int64_t rest = size - identifierOctets(tag);
    if (rest <= 128) return rest - 1;
    int octets = 1;
    while (unsignedLength(static_cast<std::uint64_t>(rest - 1 - octets)) > octets) ++octets;
    return rest - 1 - octets;
}

// Tags with their lengths, in an encoding of known size.
class TagLengths
{
public:
    explicit TagLengths(std::int64_t size) : size_{size} {}

    void addDefinite(std::uint16_t tag) { add(tag, size_ = lengthIn(size_, tag)); }
    void addIndefinite(std::uint16_t tag)
    {
        constexpr std::int64_t lengthAndEnd = 3;
        size_ -= identifierOctets(tag) + lengthAndEnd;
        add(tag, -1);
    }
    void add(std::uint16_t tag, std::int64_t length)
    {
        // No type has nearly as many tags as there is room for.
        if (count_ != tags_.size())
            tags_[count_++] = {tag, static_cast<std::int32_t>(std::min<std::int64_t>(length, INT32_MAX))};
    }
    std::int64_t size() const { return size_; } // of what is inside
    std::span<const TracedTag> all() const { return std::span{tags_}.first(count_); }

private:
    std::int64_t size_;
    std::array<TracedTag, 24> tags_;
    std::size_t count_ = 0;
};

template <Order order>
void Encoder<order>::traced(const VyrTypeEntry& type, const std::uint8_t* at)
{
    // The string of a contained value has no frame of its own: it is traced as that value.
    if (world_.frames->type != &type) return kinds[type.kind](*this, type, at);
    const Tags tags = tagsOf(table_, type);
    if (hasParts(type)) return tracedHolder(type, at, tags);
    if (kindInfo(type).family != Family::openType) return tracedLeaf(type, at, tags);

    const OpenTypeParts parts = openTypeParts(valueOf(type, at));
    const bool isEncoded = parts.length != 0 && parts.encoding;
    if (type.kind == VYR_KIND_OPEN_TYPE) return isEncoded ? tracedLeaf(type, at, tags) : tracedHolder(type, at, tags);
    // All tags are those of the value that an open type of one type holds, or its encoding has the last of them.
    if (!isEncoded) return tracedHolder(type, at, {});
    const std::size_t held = tagsOf(table_, contentsType(type.index)).size();
    const std::size_t stored = held - std::min<std::size_t>(held, type.dataOffset & 1);
    tracedLeaf(type, at, tags.first(tags.size() - std::min(tags.size(), stored)));
}

template <Order order>
void Encoder<order>::tracedHolder(const VyrTypeEntry& type, const std::uint8_t* at, Tags tags)
{
    const Encode encode = kinds[type.kind];
    TagLengths unknown{0};
    for (const std::uint16_t tag : tags) unknown.add(tag, -1);
    const TracedElement element{type, unknown.all(), true};
    if constexpr (isForward) {
        trace_->begin(element);
        encode(*this, type, at);
        return trace_->end(static_cast<int>(tags.size()));
    }
    const std::size_t start = out_.written();
    trace_->beginParts(element);
    encode(*this, type, at);
    TagLengths lengths{static_cast<std::int64_t>(out_.written() - start)};
    for (const std::uint16_t tag : tags) lengths.addDefinite(tag);
    trace_->endParts({type, lengths.all(), true});
}

// Whether a string was written as segments: CER cuts long ones, BER keeps those that the value has.
template <Order order>
bool Encoder<order>::isInSegments(const Value& string, std::int64_t length) const
{
    const Family family = string.kind().family;
    if (family != Family::bitString && family != Family::octetString && family != Family::characterString &&
        family != Family::containing)
        return false;
    if (rules_.isCer) return length > static_cast<std::int64_t>(Segments::most);
    if (rules_.isCanonical || !string.kind().isSegmented()) return false;
    return isForward || Pieces{string}.begin() == std::default_sentinel;
}

template <Order order>
void Encoder<order>::tracedLeaf(const VyrTypeEntry& type, const std::uint8_t* at, Tags tags)
{
    const std::size_t start = out_.written();
    kinds[type.kind](*this, type, at);

    const Value value = valueOf(type, at);
    const Family family = kindInfo(type).family;
    const bool isAround = family == Family::any || (family == Family::openType && !(type.dataOffset & 1));
    TagLengths lengths{static_cast<std::int64_t>(out_.written() - start)};
    bool isConstructed = isAround;
    for (std::size_t i = 0; i < tags.size(); ++i) {
        const bool isLast = i + 1 == tags.size() && !isAround;
        if (isLast && family == Family::openType)
            isConstructed = readIdentifier({value, openTypeParts(value)}).isConstructed;
        else if (isLast)
            isConstructed = isInSegments(value, lengthIn(lengths.size(), tags[i]));
        const bool isIndefinite = isForward && (!isLast || (isConstructed && family != Family::openType));
        isIndefinite ? lengths.addIndefinite(tags[i]) : lengths.addDefinite(tags[i]);
    }
    trace_->simple({type, lengths.all(), isConstructed}, value);
}

// An encoding that a decoder did not know begins with a tag of its own.
template <Order order>
void Encoder<order>::traceKept(const VyrTypeEntry& type, Octets encoding)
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
    const auto tag = static_cast<std::uint16_t>((first & 0xC0) << 8 | (number & tagNumber));
    const bool isIndefinite = size < encoding.size() && encoding[size] == 0x80;
    const auto length = isIndefinite ? -1 : lengthIn(static_cast<std::int64_t>(encoding.size()), tag);
    const TracedTag tags[] = {{tag, static_cast<std::int32_t>(length)}};
    trace_->encoding({type, tags, (first & 0x20) != 0}, encoding);
}

} // namespace vyr::ber
