#include "ber/decode/string_contents.hpp"

#include <array>
#include <bit>

#include "ber/decode/capture.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/integers.hpp"
#include "core/primitives/utf8.hpp"

namespace vyr::ber {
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
            decoder_.joined.append(contents.octets);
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

bool isUtf8(const VyrTypeEntry& type)
{
    return kindInfo(type).family == Family::characterString && type.subKind == utf8StringTag;
}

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

// Decoding went on, so the text must not end early: the octet that it has least often stands for each NUL.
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

StringContents unusualBits(Decoder& decoder, std::span<const std::uint8_t> octets)
{
    if (octets.empty()) {
        if (decoder.has(STRICT_ENCODING_DECODING_RULES)) report(decoder.world, Row::misencodedValue);
        return {};
    }
    if (octets[0] != 0) report(decoder.world, Row::firstOctetNotUpTo7);
    const std::span<const std::uint8_t> bits = octets.subspan(1);
    return {bits, 8 * std::uint64_t{bits.size()}};
}

StringContents joinSegments(Decoder& decoder, Header header, bool isBits)
{
    if (isBits && header.length() == 0) return unusualBits(decoder, {});
    Joined joined{decoder, isBits};
    joined.add(header);
    return joined.contents();
}

std::uint64_t limitInBlock(const Decoder& decoder, const VyrTypeEntry& type)
{
    constexpr unsigned isStrict = VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE;
    const Form form = formOf(type);
    const bool isOpen = type.flags & VYR_TYPE_EXTENSIBLE && form != Form::varying;
    const bool isLimited =
        (type.flags & isStrict) == isStrict && type.bound >= 0 && !decoder.has(NOCONSTRAIN) && !isOpen && !isClockText(type);
    return isLimited ? static_cast<std::uint64_t>(type.bound) - (form == Form::text && type.bound != 0) : UINT64_MAX;
}

void shorten(const VyrTypeEntry& type, StringContents& contents, std::uint64_t length)
{
    const Unit unit = kindInfo(type).unit;
    if (isUtf8(type))
        while (length != 0 && (contents.octets[length] & 0xC0) == 0x80) --length;
    contents.octets = contents.octets.first(static_cast<std::size_t>(octetsOf(unit, length)));
    contents.length = length;
    contents.unusedBits = unit == Unit::bit ? -length & 7 : 0;
}

void cut(Decoder& decoder, const VyrTypeEntry& type, StringContents& contents, std::uint64_t limit)
{
    const bool isNamed = isBitString(type) && type.index != 0;
    const Used used = isNamed ? findUsed(contents) : Used{};
    const bool isLeftOut = (isNamed && used.bits <= limit) || type.flags & VYR_TYPE_EXTENSIBLE;
    if (isLeftOut) {
        const std::size_t octets = contents.octets.size();
        shorten(type, contents, limit);
        decoder.leftOut += octets - contents.octets.size();
        return;
    }

    std::uint64_t length = isNamed ? std::min(8 * used.octets, contents.length) : contents.length;
    if (isUtf8(type)) {
        const auto characters = countUtf8(contents.octets);
        if (!characters) raise(decoder.world, Row::badUtf8);
        length = *characters;
    }
    raise(decoder.world, Row::sizeOfString, length);
}

void checkNuls(Decoder& decoder, const VyrTypeEntry& type, std::span<std::uint8_t> text)
{
    if (text.empty() || !std::memchr(text.data(), 0, text.size())) return;
    report(decoder.world, Row::embeddedNul);
    if (type.subKind != utf8StringTag) replaceNuls(text);
}

StringObject moveToObject(Decoder& decoder, const VyrTypeEntry& type, Header header)
{
    if (header.constructed()) raise(decoder.world, Row::objectHandleFragmented);
    const bool isBits = isBitString(type);
    auto octets = static_cast<std::uint32_t>(header.length());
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
    const Header data{header.tag(), false, static_cast<std::int32_t>(octets)};
    return {octets != 0 ? keepInObject(decoder, data, {}).handle : nullptr, length};
}

void readObject(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const auto [object, length] = moveToObject(decoder, type, header);
    const Target target{decoder, type, place};
    storeUnsigned(decoder.world, target.at(), type.lenWidth, length, Row::sizeTooLong);
    store<void*>(target.at() + type.dataOffset, object);
}

} // namespace vyr::ber
