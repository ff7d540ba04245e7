// OCTET STRING, in hexadecimal digits or in BASE64.
#include "coder/decode/placed_string.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/text/digit_reading.hpp"

namespace vyr::exer::decode {
namespace {

// RFC 2045 6.8 has a reader ignore what is no part of the alphabet. Between "+" and "z" it is taken for damage instead.
class Base64Reader
{
public:
    Base64Reader(xml::Scanner& scanner, bool isWord) : scanner_{scanner}, isWord_{isWord} {}

    void read(Collected& octets)
    {
        while (skipForeign(false)) {
            std::uint32_t group = 0;
            int digits = 0;
            for (int position = 0; position < 4; ++position, scanner_.next()) {
                if (!skipForeign(true)) scanner_.fail(Row::exerBadBase64);
                const std::uint8_t value = base64Value(scanner_.character());
                const bool isPad = position >= 2 && scanner_.is('=');
                if (!isPad && (value == noDigit || digits++ != position)) scanner_.fail(Row::exerBadBase64);
                group = group << 6 | (isPad ? 0 : value);
            }
            const char three[] = {static_cast<char>(group >> 16), static_cast<char>(group >> 8), static_cast<char>(group)};
            octets.addRun({three, static_cast<std::size_t>(digits - 1)});
            if (digits < 4) break;
        }
        if (!isWord_) scanner_.skipSpace();
    }

private:
    // False at the end of the text.
    bool skipForeign(bool isInGroup) const
    {
        for (; scanner_.isCharacter(); scanner_.next()) {
            if (scanner_.character() >= '+' && scanner_.character() <= 'z') return true;
            if (!isWord_ || !scanner_.isSpace()) continue;
            if (isInGroup) scanner_.fail(Row::exerBase64ListSpace);
            break;
        }
        return false;
    }

    xml::Scanner& scanner_;
    const bool isWord_;
};

// The pairs of digits from the pending one on, as far as they lie in one piece and fit. False when there is none.
[[gnu::always_inline]] inline bool takePairs(xml::Scanner& scanner, Collected& octets)
{
    Octets digits = scanner.atHand();
    if (digits.size() / 2 > octets.room()) digits = digits.first(2 * static_cast<std::size_t>(octets.room()));
    const std::size_t pairs = runLength(digits, hexDigits) / 2;
    if (pairs == 0) return false;
    packHex(digits.first(2 * pairs), octets.extend(pairs));
    scanner.pass(2 * pairs - 1);
    return true;
}

[[gnu::always_inline]] inline void readHexDigits(ValueFrame& frame, Collected& octets)
{
    xml::Scanner& scanner = frame.decoder.scanner;
    const bool allowsSpace = !frame.has(isItem) && !frame.type.info.is(VYR_EXER_MODIFIED_ENCODINGS);
    const auto next = [&] {
        scanner.nextAscii();
        if (allowsSpace) scanner.skipSpace();
    };
    scanner.skipSpace();
    for (std::uint8_t high; (high = hexValue(scanner.character())) != noDigit; next()) {
        if (takePairs(scanner, octets)) continue;
        next();
        const std::uint8_t low = hexValue(scanner.character());
        octets.add(static_cast<std::uint8_t>(high << 4 | low));
        if (low == noDigit) [[unlikely]] {
            octets.requireFit(frame, octets.total());
            scanner.fail(Row::misencodedValue);
        }
    }
    frame.decoder.requireEndOfValue();
}

template <void (*read)(ValueFrame&, Collected&)>
void readOctets(ValueFrame& frame)
{
    if (takesDefault(frame)) return;
    Decoder& decoder = frame.decoder;
    Collected octets{decoder, decoder.text, limitOf(frame)};
    read(frame, octets);
    octets.requireFit(frame, octets.total());
    placeString(decoder.builder, *frame.type.plan, frame.place, octets.octets());
}

} // namespace

void readHex(ValueFrame& frame, Collected& octets) { readHexDigits(frame, octets); }

void readBase64(ValueFrame& frame, Collected& octets)
{
    Base64Reader{frame.decoder.scanner, frame.has(isItem)}.read(octets);
    frame.decoder.requireEndOfValue();
}

} // namespace vyr::exer::decode

using namespace vyr::exer::decode;

void _vyr_dex_unbnd_octet(VyrExerDecFrame* frame)
{
    readAs(*frame, frame->type.info.is(VYR_EXER_BASE64) ? VYR_EXER_VARIANT_BASE64_OCTET : VYR_EXER_VARIANT_OCTET);
}

void _vyr_dex_normal_unbnd_octet(VyrExerDecFrame* frame) { readOctets<readHexDigits>(*frame); }
void _vyr_dex_base64_unbnd_octet(VyrExerDecFrame* frame) { readOctets<readBase64>(*frame); }
