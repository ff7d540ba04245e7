// What the encoder prints with DEBUGPDU. A simple value is written as always, and described afterwards.
#include <array>

#include "coder/encode/filled_bits.hpp"
#include "coder/trace/text.hpp"
#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/messages/keep_message.hpp"
#include "core/model/facts.hpp"
#include "core/primitives/integers.hpp"
#include "values/real/display.hpp"
#include "values/real/special.hpp"
#include "values/time/struct_text.hpp"
#include "xml/xer/encode/encoder.hpp"

namespace vyr::xer::encode {
namespace {

using About = TraceRecord::About;

void print(const Element& element, About about, std::int64_t number, const char* text = "")
{
    traceValue(element.out.world(), element.type->entry(), about, number, text);
}

const char* realText(TraceText& text, const RealValue& real)
{
    const VyrRealSpecial special = real.selector == 0 ? specialOf(real.number, real.width) : specialNamed(real.text);
    if (special != VYR_REAL_ORDINARY) return specialNotation(special);
    if (real.selector == 0) return text.real(real.number);
    std::array<char, shortDecimal + 1> room;
    TextOut shortened{room};
    shortenDecimal(shortened, real.text, ExponentSign::timesTenTo);
    return text.plain(shortened.text());
}

// Only what is sent: the last octet may hold bits that don't belong to the value. count becomes the number sent.
const char* bitsText(TraceText& text, const Element& string, const std::uint8_t* bits, std::uint64_t& count)
{
    const std::uint64_t held = count;
    count = sentBits(string, bits, held);
    Scratch sent{string.out.world()};
    return text.hex({fillBits(sent, bits, std::min(held, count), count), static_cast<std::size_t>(octetsOf(Unit::bit, count))});
}

// length: the characters of the content. Strings put their own length in its place.
const char* stringText(TraceText& text, const Element& element, std::uint64_t& length)
{
    const Value value = element.value();
    const Pieces pieces{value};
    const Piece piece = *pieces.begin();
    const KindInfo& kind = value.kind();
    const Octets octets{piece.data, static_cast<std::size_t>(octetsOf(kind.unit, piece.units))};
    switch (kind.family) {
        case Family::hugeInteger: return text.hex(octets);
        case Family::encodedOid: return text.identifier(octets, value.type.kind == VYR_KIND_RELATIVE_OID_ENCODED);
        case Family::octetString: length = 2 * piece.units; return text.hex(octets);
        case Family::bitString: length = piece.units; return bitsText(text, element, piece.data, length);
        default: break;
    }
    length = piece.units;
    if (kind.unit != Unit::octet)
        return text.characters(piece.data, static_cast<std::size_t>(piece.units), kind.unit == Unit::character2 ? 2 : 4);
    const Octets sent = kind.form == Form::fixed ? withoutPadding(octets) : octets;
    length = sent.size();
    return isUtf8String(value.type) ? text.hex(sent) : text.quoted(asText(sent));
}

const char* valueText(TraceText& text, const Element& element, std::uint64_t& length)
{
    const Value value = element.value();
    switch (value.kind().family) {
        case Family::null: return "NULL";
        case Family::boolean: return *value.at ? "TRUE" : "FALSE";
        case Family::integer:
        case Family::enumerated:
            return value.kind().isSigned ? text.number(value.signedAt(0, value.type.lenWidth)) : text.number(value.length());
        case Family::real: return realText(text, realValue(value));
        case Family::objectIdentifier: return text.arcs(Arcs{value});
        case Family::timeStruct: {
            const StructText time{
                value.world, value.load<VyrTimeStruct>(), timeTypeOfStruct(value.type), {.keepsSeconds = true}};
            return text.quoted(asText(time.octets()));
        }
        default: return stringText(text, element, length);
    }
}

void writeSimple(Element& element)
{
    Encoder& out = element.out;
    const std::size_t start = out.written();
    if (const int code = attempt([&] { element.type->write(&element); })) {
        if (!forbidsPrinting(code)) {
            const KeepMessage message{out.world()};
            print(element, About::length, TraceRecord::failed);
        }
        unwind(code);
    }
    const std::size_t tags = element.name->text.empty() ? 0 : 2 * element.name->endTagLength() - 1;
    std::uint64_t length = std::max(out.written() - start, tags) - tags;
    TraceText text{out.world()};
    const char* const shown = valueText(text, element, length);
    print(element, About::length, static_cast<std::int64_t>(length), shown);
}

} // namespace

void writeTraced(Element& element)
{
    VyrGlobal& world = element.out.world();
    const VyrTypeEntry& type = element.type->entry();
    const bool tracesItself =
        hasElementContent(type) || type.kind == VYR_KIND_CONTAINING || typeAttribute(world, type, TypeAttribute::userFunction);
    if (!tracesItself) return writeSimple(element);
    const Restore level{world.traceLevel};
    element.type->write(&element);
}

void traceParts(const Element& whole, About about, std::uint64_t number)
{
    print(whole, about, static_cast<std::int64_t>(number));
    ++whole.out.world().traceLevel;
}

void traceText(const Element& element, About about, std::string_view text)
{
    const Family family = element.type->plan->family;
    const bool isXml = text.empty() || text[0] == '<';
    const bool isOctets = about == About::length && (family == Family::any || !isXml);
    TraceText shown{element.out.world()};
    print(element, about, static_cast<std::int64_t>(text.size()), isOctets ? shown.hex(asOctets(text)) : shown.quoted(text));
}

void traceString(const Element& string, const std::uint8_t* data, std::uint64_t length)
{
    TraceText text{string.out.world()};
    const bool isBits = string.type->plan->unit == Unit::bit;
    std::uint64_t digits = isBits ? length : 2 * length;
    const char* const shown =
        isBits ? bitsText(text, string, data, digits) : text.hex({data, static_cast<std::size_t>(length)});
    print(string, About::length, static_cast<std::int64_t>(digits), shown);
}

} // namespace vyr::xer::encode
