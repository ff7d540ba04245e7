// INTEGER and ENUMERATED (X.690 8.3 and 8.4).
#include "core/primitives/integers.hpp"

#include <algorithm>
#include <utility>

#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "coder/enumerator_positions.hpp"
#include "core/model/facts.hpp"
#include "core/model/huge_integer.hpp"

namespace vyr::ber {
namespace {

// ---- Numbers of any octets. Where a message comes back, what the value gets in place of a number ----

bool isMisencoded(Decoder& decoder, std::span<const std::uint8_t> octets)
{
    if (octets.empty()) {
        report(decoder.world, Row::misencodedValue);
        return true;
    }
    const bool isNeedlesslyLong = octets.size() > 1 && (octets[0] == 0 || octets[0] == 0xFF) && (octets[0] ^ octets[1]) < 0x80;
    if (isNeedlesslyLong && !decoder.relaxed) report(decoder.world, Row::integerNeedlesslyLong);
    return false;
}

std::int64_t signedNumber(Decoder& decoder, std::span<const std::uint8_t> octets)
{
    if (isMisencoded(decoder, octets)) return 0;
    if (octets.size() <= 8) return twosComplement(octets);
    report(decoder.world, Row::integerTooLong, octets.size());
    return octets[0] < 0x80 ? INT32_MAX : INT32_MIN;
}

std::uint64_t unsignedNumber(Decoder& decoder, std::span<const std::uint8_t> octets)
{
    if (!octets.empty() && octets[0] >= 0x80 && !decoder.relaxed) raise(decoder.world, Row::negativeUnsigned);
    if (isMisencoded(decoder, octets)) return 0;
    if (octets.size() <= 8u + (octets[0] == 0)) return bigEndian(octets);
    report(decoder.world, Row::integerTooLong, octets.size());
    return UINT32_MAX;
}

void checkHugeLength(Decoder& decoder, std::size_t length)
{
    if (length == 0) report(decoder.world, Row::misencodedValue);
    if (length > longestHugeInteger) report(decoder.world, Row::hugeIntegerTooLong, length);
}

// The octets are kept as they came.
void checkHugeInteger(Decoder& decoder, const VyrTypeEntry& type, std::span<const std::uint8_t> octets)
{
    const bool isNegative = !octets.empty() && octets[0] >= 0x80;
    if (isNegative && !isSigned(type) && !decoder.relaxed) raise(decoder.world, Row::negativeUnsigned);
    if (!isMisencoded(decoder, octets)) checkHugeLength(decoder, octets.size());
}

// ---- ENUMERATED ----

} // namespace

void readInteger(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const std::int64_t number = signedNumber(decoder, decoder.primitive(header));
    const Target target{decoder, type, place};
    storeSigned(decoder.world, target.at(), type.lenWidth, number);
}

void readUnsigned(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const std::uint64_t number = unsignedNumber(decoder, decoder.primitive(header));
    const Target target{decoder, type, place};
    storeUnsigned(decoder.world, target.at(), type.lenWidth, number);
}

void readHugeInteger(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (decoder.makesObject(type)) {
        checkHugeLength(decoder, static_cast<std::uint32_t>(header.length()));
        return readObject(decoder, type, header, place);
    }
    const std::span<const std::uint8_t> octets = decoder.primitive(header);
    checkHugeInteger(decoder, type, octets);
    const Target target{decoder, type, place};
    storeUnsigned(decoder.world, target.at(), type.lenWidth, octets.size(), Row::sizeTooLong);
    store<void*>(target.at() + type.dataOffset, decoder.copyOf(octets));
}

void readEnumerated(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const bool isSigned = type.kind == VYR_KIND_ENUMERATED;
    if (!holdsPosition(decoder.table, type)) return (isSigned ? readInteger : readUnsigned)(decoder, type, header, place);

    const std::span<const std::uint8_t> octets = decoder.primitive(header);
    const std::uint32_t position = isSigned ? positionOfEnumerator(decoder.world, type, signedNumber(decoder, octets))
                                            : positionOfEnumerator(decoder.world, type, unsignedNumber(decoder, octets));
    const Target target{decoder, type, place};
    if (isSigned)
        storeSigned(decoder.world, target.at(), type.lenWidth, position);
    else
        storeUnsigned(decoder.world, target.at(), type.lenWidth, position);
}

} // namespace vyr::ber
