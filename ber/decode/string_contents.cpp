#include "ber/decode/string_contents.hpp"

#include <array>
#include <bit>

#include "ber/decode/capture.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/integers.hpp"
#include "core/primitives/utf8.hpp"

namespace vyr::ber::decode {
namespace {

// Puts the segments of a string together.
class Joined
{
public:
    Joined(Decoder& decoder, bool isBits) : decoder_{decoder}, isBits_{isBits} { decoder.joined.clear(); }

    void add(Header header)
    {
        readSegments(decoder_, header, isBits_, [this](Header segment) {
            // Only the last one may end within an octet.
            if (unusedBits_ != 0) report(decoder_.world, Row::firstOctetNotZero);
            if (segment.constructed()) return add(segment);
            const StringContents contents = isBits_ ? readBits(decoder_, segment) : readOctets(decoder_, segment);
            decoder_.input.append(decoder_.joined, contents.octets);
            unusedBits_ = contents.unusedBits;
        });
    }
    StringContents contents() const
    {
        const auto octets = decoder_.joined.octets();
        return {octets, isBits_ ? 8 * std::uint64_t{octets.size()} - unusedBits_ : octets.size(), unusedBits_};
    }

private:
    Decoder& decoder_;
    const bool isBits_;
    std::uint8_t unusedBits_ = 0;
};

bool isUtf8(const Type& type) { return type.family == Family::characterString && isUtf8String(*type.entry); }

// Octets up to the last one that is not 0, and bits up to the last 1.
struct Used
{
    std::uint64_t octets = 0;
    std::uint64_t bits = 0;
};

Used findUsed(const StringContents& contents)
{
    std::uint8_t mask = static_cast<std::uint8_t>(0xFF << contents.unusedBits);
    for (std::size_t size = contents.octets.size(); size != 0; --size, mask = 0xFF) {
        const unsigned octet = contents.octets[size - 1] & mask;
        if (octet != 0) return {size, 8 * std::uint64_t{size} - std::countr_zero(octet)};
    }
    return {};
}

// For a decode that goes on after the message: the text must not end early, so its rarest octet replaces each NUL.
void replaceNuls(std::span<std::uint8_t> text)
{
    constexpr std::uint8_t enough = 8;
    std::array<std::uint8_t, 256> seen{};
    for (const std::uint8_t octet : text) seen[octet] += seen[octet] < enough;
    std::uint8_t rarest = 127;
    for (std::uint8_t octet = 255; octet != 0; --octet) {
        if (seen[octet] < seen[rarest]) rarest = octet;
    }
    std::ranges::replace(text, std::uint8_t{0}, rarest);
}

} // namespace

StringContents unusualBits(Decoder& decoder, Octets octets)
{
    if (octets.empty()) {
        if (decoder.has(STRICT_ENCODING_DECODING_RULES)) report(decoder.world, Row::misencodedValue);
        return {};
    }
    if (octets[0] != 0) report(decoder.world, Row::firstOctetNotUpTo7);
    const Octets bits = octets.subspan(1);
    return {bits, 8 * std::uint64_t{bits.size()}};
}

StringContents joinSegments(Decoder& decoder, Header header, bool isBits)
{
    if (isBits && header.length() == 0) return unusualBits(decoder, {});
    Joined joined{decoder, isBits};
    joined.add(header);
    return joined.contents();
}

std::uint64_t limitInBlock(const Decoder& decoder, const Type& type)
{
    constexpr unsigned isStrict = VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE;
    const Form form = type.form;
    const bool isOpen = type.isExtensible && form != Form::varying;
    const bool isLimited = (type.entry->flags & isStrict) == isStrict && type.entry->bound >= 0 && !decoder.has(NOCONSTRAIN) &&
                           !isOpen && !isClockText(*type.entry);
    return isLimited ? static_cast<std::uint64_t>(type.entry->bound) - (form == Form::text && type.entry->bound != 0)
                     : UINT64_MAX;
}

void shorten(const Type& type, StringContents& contents, std::uint64_t length)
{
    const Unit unit = type.unit;
    if (isUtf8(type))
        while (length != 0 && (contents.octets[length] & 0xC0) == 0x80) --length;
    contents.octets = contents.octets.first(static_cast<std::size_t>(octetsOf(unit, length)));
    contents.length = length;
    contents.unusedBits = unit == Unit::bit ? -length & 7 : 0;
}

StringContents limited(Decoder& decoder, const Type& type, StringContents contents, std::uint64_t limit)
{
    if (contents.length <= limit) return contents;
    const Used used = type.hasNamedBits ? findUsed(contents) : Used{};
    const bool isLeftOut = (type.hasNamedBits && used.bits <= limit) || type.isExtensible;
    if (isLeftOut) {
        const std::size_t octets = contents.octets.size();
        shorten(type, contents, limit);
        decoder.leftOut += octets - contents.octets.size();
        return contents;
    }

    std::uint64_t length = type.hasNamedBits ? std::min(8 * used.octets, contents.length) : contents.length;
    if (isUtf8(type)) {
        const auto characters = countUtf8(contents.octets);
        if (!characters) raise(decoder.world, Row::badUtf8);
        length = *characters;
    }
    raise(decoder.world, Row::sizeOfString, length);
}

void reportNul(Decoder& decoder, const Type& type, std::span<std::uint8_t> text)
{
    report(decoder.world, Row::embeddedNul);
    if (!isUtf8String(*type.entry)) replaceNuls(text);
}

StringObject moveToObject(Decoder& decoder, const Type& type, Header header)
{
    if (header.constructed()) raise(decoder.world, Row::objectHandleFragmented);
    const bool isBits = type.unit == Unit::bit;
    auto octets = header.length();
    std::uint8_t unusedBits = 0;
    if (isBits && octets != 0) {
        unusedBits = decoder.input.octet();
        --octets;
        if (unusedBits > 7 || (octets == 0 && unusedBits != 0)) {
            report(decoder.world, Row::firstOctetNotUpTo7);
            unusedBits = 0;
        }
    }
    const std::uint64_t length = isBits ? 8 * std::uint64_t{octets} - unusedBits : octets;
    if (length > limitInBlock(decoder, type)) raise(decoder.world, Row::sizeOfString, length);
    return {octets != 0 ? keepInObject(decoder, header.withLength(octets), {}).handle : nullptr, length};
}

void readObject(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const auto [object, length] = moveToObject(decoder, type, header);
    const Target target{decoder, type, place};
    storeUnsigned(decoder.world, target.at(), type.lengthWidth, length, Row::sizeTooLong);
    store<void*>(target.at() + type.dataOffset, object);
}

} // namespace vyr::ber::decode
