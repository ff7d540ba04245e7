// BOOLEAN, NULL and REAL (X.690 8.2, 8.8 and 8.5).
#include <algorithm>
#include <array>
#include <functional>

#include "ber/decode/readers.hpp"
#include "ber/real.hpp"
#include "coder/decode/placed_real.hpp"
#include "core/model/facts.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber::decode {
namespace {

void storeText(Decoder& decoder, const Type& type, std::uint8_t* place, std::string_view text)
{
    if (!Target::needsBlock(*type.entry, place)) return placeRealText(decoder, type, place, text);
    const Target target{decoder, *type.entry, place, text.size() + 1};
    std::ranges::copy(text, target.at());
}

// A number, or the pointer to a text.
void storeMixed(Decoder& decoder, const Type& type, std::uint8_t* place, const RealContents& contents)
{
    const Target target{decoder, type, place};
    std::uint8_t* const data = target.at() + type.dataOffset;
    storeSigned(decoder.world, target.at(), type.lengthWidth, contents.isText(), Row::sizeTooLong);
    if (contents.isText()) return store<void*>(data, decoder.copyOf(asOctets(contents.text), 1));
    storeReal(decoder.world, data, sizeof(double), contents.toNumber(decoder.world));
}

} // namespace

void readBoolean(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Octets octets = decoder.primitive(header);
    if (octets.size() != 1) report(decoder.world, Row::misencodedValue);
    const bool isTrue = octets.size() == 1 ? octets[0] != 0 : std::ranges::any_of(octets, std::identity{});
    const Target target{decoder, type, place};
    store<std::uint8_t>(target.at(), isTrue);
}

void readNull(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    if (!decoder.primitive(header).empty()) report(decoder.world, Row::misencodedValue);
    const Target target{decoder, type, place}; // its octet, if it has one, is 0 already
}

void readReal(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const DecodeReal decode = realDecoder(decoder.world);
    const RealContents contents = decode(decoder.world, decoder.primitive(header), RealRules::basic);
    if (type.entry->kind == VYR_KIND_REAL_MIXED) return storeMixed(decoder, type, place, contents);
    if (type.entry->kind == VYR_KIND_REAL_DECIMAL) {
        std::array<char, 32> room;
        return storeText(decoder, type, place, contents.toText(room));
    }
    const double number = contents.toNumber(decoder.world);
    const Target target{decoder, type, place};
    storeReal(decoder.world, target.at(), static_cast<int>(type.size), number);
}

} // namespace vyr::ber::decode
