// INTEGER (X.690 8.3).
#include "core/integers.hpp"

#include "ber/decode/readers.hpp"

namespace vyr::ber {
namespace {

// X.690 8.3.2: the first nine bits are neither all 0 nor all 1.
bool isNeedlesslyLong(std::span<const std::uint8_t> octets)
{
    return octets.size() > 1 && (octets[0] == 0 || octets[0] == 0xFF) && (octets[0] ^ octets[1]) < 0x80;
}

// Whatever is unusual about a number, and what it counts for when the call goes on.
[[gnu::cold]] std::int64_t unusualNumber(Decoder& decoder, std::span<const std::uint8_t> octets)
{
    if (octets.empty()) {
        report(decoder.world, Row::misencodedValue);
        return 0;
    }
    if (!decoder.relaxed && isNeedlesslyLong(octets)) report(decoder.world, Row::integerNeedlesslyLong);
    if (octets.size() <= 8) return twosComplement(octets);
    report(decoder.world, Row::integerTooLong, octets.size());
    return octets[0] < 0x80 ? INT32_MAX : INT32_MIN;
}

std::int64_t signedNumber(Decoder& decoder, std::span<const std::uint8_t> octets)
{
    if (octets.size() - 1 >= 8 || isNeedlesslyLong(octets)) [[unlikely]]
        return unusualNumber(decoder, octets);
    return twosComplement(octets);
}

} // namespace

void readInteger(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const std::int64_t number = signedNumber(decoder, decoder.primitive(header));
    const Target target{decoder, type, place};
    storeSigned(decoder.world, target.at(), type.lenWidth, number);
}

} // namespace vyr::ber
