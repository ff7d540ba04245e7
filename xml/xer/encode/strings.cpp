// BIT STRING, OCTET STRING and the character strings, with the times and IRIs that are held as characters.
#include "coder/encode/filled_bits.hpp"
#include "core/primitives/named_bits.hpp"
#include "values/oid/iri.hpp"
#include "xml/text/octet_text.hpp"
#include "xml/text/time_text.hpp"
#include "xml/xer/encode/encoder.hpp"

namespace vyr::xer::encode {
namespace {

// The empty RELATIVE-OID-IRI is refused even with NOCONSTRAIN.
[[gnu::noinline]] void checkIriText(const Element& string, std::string_view text)
{
    const Iri form = iriForm(string.type->entry().subKind);
    if (!string.out.has(NOCONSTRAIN) || (text.empty() && form == Iri::relative)) checkIri(string.out.world(), text, form);
}

[[gnu::noinline]] void writeClockTime(const Element& string, std::string_view text)
{
    string.writeElement([&] { writeTimeText(string.out, text, timeType(string.type->entry().subKind)); });
}

[[gnu::always_inline]] inline void writeText(const Element& string, Octets text)
{
    if (string.type->isClockTime && string.out.isCanonical) [[unlikely]]
        return writeClockTime(string, asText(text));
    if (text.empty()) return string.writeEmpty();
    string.writeElement([&] { writeCharacters(string.out, text, string.type->isUtf8, string.out.style); });
}

[[gnu::always_inline]] inline void writeCheckedText(const Element& string, const Piece& text)
{
    if (holdsIri(string.type->entry())) [[unlikely]]
        checkIriText(string, asText(text.octets()));
    writeText(string, text.octets());
}

[[gnu::always_inline]] inline void writeAllBits(const Element& string, const std::uint8_t* bits, std::uint64_t count)
{
    if (count == 0) return string.writeEmpty();
    Encoder& out = string.out;
    string.writeElement([&] {
        out.isCompact() ? writeBits(out, bits, count) : writeGroupedBits(out, bits, count, string.name->endTagLength());
    });
}

[[gnu::noinline]] void writeNamedBits(const Element& string, const std::uint8_t* bits, std::uint64_t count)
{
    const std::uint64_t sent = sentBits(string, bits, count);
    Scratch filled{string.out.world()};
    if (count < sent) bits = fillBits(filled, bits, count, sent);
    writeAllBits(string, bits, sent);
}

[[gnu::always_inline]] inline void writeBitElement(const Element& string, const std::uint8_t* bits, std::uint64_t count)
{
    string.type->entry().index != 0 ? writeNamedBits(string, bits, count) : writeAllBits(string, bits, count);
}

} // namespace

void writeOctetString(const Element& string, Octets octets)
{
    if (octets.empty()) return string.writeEmpty();
    Encoder& out = string.out;
    string.writeElement(
        [&] { out.isCompact() ? writeHex(out, octets) : writeGroupedHex(out, octets, string.name->endTagLength()); });
}

void writeBitString(const Element& string, const std::uint8_t* bits, std::uint64_t count)
{
    writeBitElement(string, bits, count);
}

std::uint64_t sentBits(const Element& string, const std::uint8_t* bits, std::uint64_t count)
{
    if (string.type->entry().index == 0) return count;
    const std::uint64_t fewest = string.out.isCanonical ? 0 : string.type->fewestBits;
    return std::max(significantBits(bits, count), fewest);
}

} // namespace vyr::xer::encode

using namespace vyr;
using namespace vyr::xer::encode;

void _vyr_ex_pad_bit(VyrXerEncFrame* frame)
{
    const Value value = frame->value();
    const std::uint64_t count = onlyPiece(value, Form::fixed).units;
    if (value.type.kind != VYR_KIND_BIT_STRING_INT) return writeBitString(*frame, value.at, count);
    const auto octets = bitsOfInteger(value);
    writeBitString(*frame, octets.data(), std::min<std::uint64_t>(count, 8 * octets.size()));
}

void _vyr_ex_unbnd_bit(VyrXerEncFrame* frame)
{
    const Piece bits = countedData(*frame);
    writeBitElement(*frame, bits.data, bits.units);
}

void _vyr_ex_unbnd_octet(VyrXerEncFrame* frame) { writeOctetString(*frame, countedData(*frame).octets()); }

void _vyr_ex_pad_char(VyrXerEncFrame* frame)
{
    writeText(*frame, withoutPadding(onlyPiece(frame->value(), Form::fixed).octets()));
}

void _vyr_ex_unbnd_char(VyrXerEncFrame* frame) { writeCheckedText(*frame, countedData(*frame)); }

void _vyr_ex_nlltrm_char(VyrXerEncFrame* frame)
{
    Encoder& out = frame->out;
    const Value value = frame->value();
    const Piece piece = onlyPiece(value, Form::text);
    const std::string_view text = asText(piece.octets());
    if (frame->type->isClockTime) return writeClockTime(*frame, text);
    checkLength(out, *frame->type, piece.length);
    if (value.type.kind == VYR_KIND_TIME && out.isCanonical)
        return frame->writeElement([&] { writeCanonicalIsoTime(out, text); });
    writeCheckedText(*frame, piece);
}

void _vyr_ex_4byte_char(VyrXerEncFrame* frame)
{
    const Piece text = dataOf(*frame, Form::pointer);
    if (text.units == 0) return frame->writeEmpty();
    const int width = frame->type->plan->unit == Unit::character2 ? 2 : 4;
    Encoder& out = frame->out;
    frame->writeElement([&] { writeWideCharacters(out, text.data, static_cast<std::size_t>(text.units), width, out.style); });
}
