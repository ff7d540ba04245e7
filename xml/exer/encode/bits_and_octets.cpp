// BIT STRING as digits or as the names of its bits; OCTET STRING in hexadecimal or BASE64 (X.693 21).
#include "core/primitives/named_bits.hpp"
#include "xml/exer/encode/encoder.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/ascii.hpp"
#include "xml/text/octet_text.hpp"

namespace vyr::exer::encode {
namespace {

// TEXT may give a bit a name that a decoder would take for two, or for digits where the value begins with it.
bool isReadable(std::string_view name, bool isFirst)
{
    const bool readsAsDigits = isFirst && (name.starts_with('0') || name.starts_with('1'));
    return !name.empty() && !readsAsDigits && name.find_first_of(xmlSpaces) == name.npos;
}

// Calls use with the name of each bit that is set. False at the first that has none.
template <class Use>
bool forNamesOfBits(const ValueFrame& frame, Item bits, Use use)
{
    bool isFirst = true;
    for (std::size_t bit = 0; bit < bits.count; ++bit) {
        if (!(bits.data[bit / 8] & 0x80 >> bit % 8)) continue;
        const char* const name = nameOfValue(frame.info().namedValues(), bit);
        if (!name || !isReadable(name, std::exchange(isFirst, false))) return false;
        use(std::string_view{name});
    }
    return true;
}

// Writes nothing unless all bits that are set have names.
[[gnu::noinline]] bool writeNamesOfBits(const ValueFrame& frame, Item bits)
{
    std::size_t length = 0;
    if (!forNamesOfBits(frame, bits, [&length](std::string_view name) { length += (length != 0) + name.size(); })) return false;

    XmlWriter& out = frame.encoder.out;
    const bool hasOwnLines = !frame.info().has(VYR_EXER_TEXT) && !frame.stands(inAttribute | inMixedContent) &&
                             out.isTooLong(length + frame.endTagLength());
    if (hasOwnLines) out.beginOwnLines();
    bool isFirst = true;
    forNamesOfBits(frame, bits, [&](std::string_view name) {
        if (hasOwnLines && !isFirst && out.isTooLong(1 + name.size())) out.newLine();
        if (!std::exchange(isFirst, false)) out.put(' ');
        writeText(frame, name);
    });
    if (hasOwnLines) out.endOwnLines();
    return true;
}

void writeBitString(const ValueFrame& frame, Item bits)
{
    XmlWriter& out = frame.encoder.out;
    const Info info = frame.info();
    if (frame.type.entry->index != 0) {
        bits.count = static_cast<std::size_t>(significantBits(bits.data, bits.count));
        // Without a digit it would be no item of a LIST, or mean the default.
        if (bits.count == 0 && (frame.stands(inList) || info.extra().defaultForEmpty)) return out.put('0');
        if (!frame.stands(inList) && info.namesAreText() && writeNamesOfBits(frame, bits)) return;
    }
    if (!mayBreakLines(frame) || frame.stands(inAttribute | inList) || info.is(VYR_EXER_MODIFIED_ENCODINGS))
        writeBits(out, bits.data, bits.count);
    else
        writeGroupedBits(out, bits.data, bits.count, frame.endTagLength());
}

void writeOctetString(ValueFrame& frame)
{
    callVariant(frame, frame.info().is(VYR_EXER_BASE64) ? VYR_EXER_VARIANT_BASE64_OCTET : VYR_EXER_VARIANT_OCTET);
}

} // namespace

void writeBitsOrOctets(ValueFrame& frame)
{
    frame.type.plan->unit == Unit::bit ? writeBitString(frame, frame.item) : writeOctetString(frame);
}

} // namespace vyr::exer::encode

using namespace vyr;
using namespace vyr::exer::encode;

void _vyr_eex_unbnd_bit(VyrExerEncFrame* frame) { writeBitString(*frame, dataOf(*frame)); }

void _vyr_eex_pad_bit(VyrExerEncFrame* frame)
{
    const Pieces pieces{frame->value()};
    const Piece bits = *pieces.begin();
    writeBitString(*frame, {bits.data, static_cast<std::size_t>(bits.units)});
}

void _vyr_eex_unbnd_octet(VyrExerEncFrame* frame)
{
    frame->item = dataOf(*frame);
    writeOctetString(*frame);
}

void _vyr_eex_normal_unbnd_octet(VyrExerEncFrame* frame)
{
    if (frame->encoder.out.isCompact() || frame->stands(inAttribute | inList) || frame->info().is(VYR_EXER_MODIFIED_ENCODINGS))
        writeHex(frame->encoder.out, frame->item.octets());
    else
        writeGroupedHex(frame->encoder.out, frame->item.octets(), frame->endTagLength());
}

void _vyr_eex_base64_unbnd_octet(VyrExerEncFrame* frame)
{
    if (frame->stands(inAttribute | inList))
        writeBase64(frame->encoder.out, frame->item.octets());
    else
        writeBase64Lines(frame->encoder.out, frame->item.octets(), frame->endTagLength());
}
