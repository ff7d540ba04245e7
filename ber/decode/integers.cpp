// INTEGER (X.690 8.3).
#include "core/integers.hpp"

#include "ber/decode/readers.hpp"

namespace vyr::ber {
namespace {

// The number of any octets. Where a message comes back, what the value gets in place of a number.
std::int64_t signedNumber(Decoder& decoder, std::span<const std::uint8_t> octets)
{
    if (octets.empty()) {
        report(decoder.world, Row::misencodedValue);
        return 0;
    }
    const std::int64_t number = twosComplement(octets);
    const bool isNeedlesslyLong = octets.size() > 1 && (octets[0] == 0 || octets[0] == 0xFF) && (octets[0] ^ octets[1]) < 0x80;
    if (isNeedlesslyLong && !decoder.relaxed) report(decoder.world, Row::integerNeedlesslyLong);
    if (octets.size() <= 8) return number;
    report(decoder.world, Row::integerTooLong, octets.size());
    return octets[0] < 0x80 ? INT32_MAX : INT32_MIN;
}

[[gnu::noinline]] void readUnusualInteger(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const std::int64_t number = signedNumber(decoder, decoder.primitive(header));
    const Target target{decoder, type, place};
    storeSigned(decoder.world, target.at(), type.lenWidth, number);
}

} // namespace

void readInteger(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    std::int64_t number;
    const bool isUsual =
        !header.constructed() && !Target::needsBlock(type, place) && decoder.input.peekNumber(header.length(), number);
    if (!isUsual) return readUnusualInteger(decoder, type, header, place);
    decoder.input.skip(static_cast<std::uint32_t>(header.length()));
    storeSigned(decoder.world, place, type.lenWidth, number);
}

} // namespace vyr::ber
