// Open types, ANY and CONTAINING: values that hold another value, or its encoding.
//
//     <value><Point>...</Point></value>      the element of a PDU: decoded when its type is known, else kept as text
//     <value>0A0B</value>                    an encoding under other rules, in hexadecimal digits
//     <value>PFBvaW50Lz4=</value>            BASE64: of the PDU's XML when its type is known, else of any encoding
//
// A type whose decoding is deferred looks in the document as it would otherwise: its own element is what is kept. Without one
// it is decoded at once.
#include <optional>

#include "coder/contents_type.hpp"
#include "coder/decode/containing.hpp"
#include "coder/decode/open_type_target.hpp"
#include "coder/decode/placed_string.hpp"
#include "values/copy/copier.hpp"
#include "xml/exer/decode/kept_xml.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/stored_binary.hpp"
#include "xml/text/contents_frame.hpp"

namespace vyr::exer::decode {
namespace {

// The PDU at the pending start tag.
void* readNestedPdu(Decoder& decoder, int pdu)
{
    const VyrTypeEntry& type = contentsType(decoder.world, pdu);
    const ContentsFrame contents{decoder.world, pdu, type};
    return decoder.readPdu(pdu, type);
}

[[gnu::noinline]] void* readUndeferred(ValueFrame& frame, int pdu)
{
    Decoder& decoder = frame.decoder;
    const VyrTypeEntry& entry = contentsType(decoder.world, pdu);
    const ContentsFrame contents{decoder.world, pdu, entry};
    Type type = decoder.types.ofPdu(pdu, planOf(decoder.world).of(entry));
    if (!frame.type.hasElement) type.hasElement = false; // UNTAGGED belongs to the reference
    if (!type.readsStartTag) enterContent(frame);
    return decoder.builder.wholeValue(*type.plan, [&](std::uint8_t* place) {
        ValueFrame{.decoder = decoder,
                   .type = type,
                   .place = place,
                   .tag = frame.tag,
                   .flags = frame.flags,
                   .embedded = frame.embedded,
                   .order = frame.order,
                   .around = frame.around}
            .read();
    });
}

// The octets stay until the next text is read.
Octets keepElement(Decoder& decoder)
{
    xml::Tag& tag = decoder.scanner.tag();
    const std::string_view text = openTypeText(decoder, tag);
    decoder.close(tag);
    decoder.scanner.next();
    return asOctets(text);
}

// ---- Open types and ANY ----

// Out of line, like the other rare paths: their locals would lie on the stack at each level of nested open types.
[[gnu::noinline]] Octets readEncoding(ValueFrame& frame, bool isBase64, Scratch& room)
{
    if (frame.has(atStartTag)) return asOctets(openTypeText(frame.decoder, *frame.tag));
    if (frame.decoder.scanner.isStartTag()) return keepElement(frame.decoder);
    Collected octets{frame.decoder, room};
    isBase64 ? readBase64(frame, octets) : readHex(frame, octets);
    if (octets.isCut()) frame.decoder.scanner.fail(Row::sizeOfString, octets.total());
    return octets.octets();
}

[[gnu::noinline]] void* readBase64Pdu(ValueFrame& frame, int pdu)
{
    xml::Scanner& scanner = frame.decoder.scanner;
    const InputPosition position = scanner.lastPosition();
    Scratch room{frame.decoder.world};
    const Octets xml = readEncoding(frame, true, room);
    const xml::PushedText text{scanner, {asText(xml), position}, xml::Syntax::content};
    scanner.nextNonSpace();
    void* const value = readNestedPdu(frame.decoder, pdu);
    frame.decoder.requireNoRest();
    return value;
}

// A deferred value may be a string that begins with white space.
void skipSpaceBefore(const ValueFrame& frame)
{
    if (!isDeferred(frame.type.entry())) frame.decoder.scanner.skipSpace();
}

void readOpenType(ValueFrame& frame, bool isBase64)
{
    Decoder& decoder = frame.decoder;
    xml::Scanner& scanner = decoder.scanner;
    const VyrTypeEntry& type = frame.type.entry();
    const bool isOpenType = type.kind == VYR_KIND_OPEN_TYPE;
    const auto kept = [&] {
        const Octets encoding = readEncoding(frame, isBase64, decoder.text);
        const std::uint32_t refusing = STRICT_ENCODING_DECODING_RULES | (isOpenType ? AUTOMATIC_ENCDEC : 0);
        if (encoding.empty() && decoder.world.decFlags & refusing)
            scanner.fail(isOpenType ? Row::emptyOpenType : Row::emptyAny);
        return encoding;
    };
    const bool isDigits = !isBase64 && !frame.has(atStartTag) && scanner.isCharacter();
    if (const TypePlan& any = *frame.type.plan; any.family != Family::openType) {
        placeString(decoder.builder, any, frame.place, kept());
        if (isDigits && !any.isPointer) noteDigits(decoder.world, loadPointer(frame.place + any.dataOffset));
        return;
    }

    ++decoder.openTypesRead;
    const OpenTypeTarget target{decoder.builder, type, frame.place};
    const InputPosition start = scanner.isTag() ? scanner.tag().name.position : InputPosition{};
    if (const int pdu = isOpenType && (isBase64 || scanner.isTag()) ? target.findContents({start.line, start.column}) : 0) {
        const bool isElement = scanner.isTag();
        target.setDecoded(isElement ? readNestedPdu(decoder, pdu) : readBase64Pdu(frame, pdu));
        target.setPdu(pdu);
        if (isElement) scanner.next();
        return;
    }
    if (!isOpenType) {
        target.setPdu(type.index);
        if (!frame.has(atStartTag) || decoder.has(IGNORE_DEFER_DECODING))
            return target.setDecoded(readUndeferred(frame, type.index));
    }

    // As under XER: digits tell nothing about their rules, so strict decoding wants contents of a known type as XML.
    const bool refusesDigits = isOpenType && decoder.has(STRICT_ENCODING_DECODING_RULES) && !isConverting(decoder.world);
    if (isDigits && refusesDigits && target.isKnownButUncheckable()) scanner.fail(Row::xmlTagExpected);
    const Octets encoding = kept();
    void* const handle = decoder.builder.copyOf(encoding);
    if (isDigits) noteDigits(decoder.world, handle);
    target.setEncoding(handle, static_cast<std::uint32_t>(encoding.size()));
}

// ---- CONTAINING ----

// Lends the scanner's input to readContaining. The scanner gets it back even after a failure, because this may be an attempt.
struct LentInput
{
    template <class Use>
    void lend(Use&& use) const
    {
        int code = 0;
        scanner.lendInput([&](Input& input) {
            input.lend([&](void** handle, std::uint32_t* size, std::uint32_t* position) {
                unsigned char* block = nullptr;
                code = attempt([&] { block = use(handle, size, position); });
                return block;
            });
        });
        if (code != 0) unwind(code);
    }

    xml::Scanner& scanner;
};

class ContainingReader
{
public:
    explicit ContainingReader(ValueFrame& frame)
        : frame_{frame},
          decoder_{frame.decoder},
          scanner_{decoder_.scanner},
          parts_{containedParts(*decoder_.world.walkTable, frame.type.entry())},
          string_{*frame.type.firstComponent->type}
    {
    }

    void read()
    {
        const bool decodes = parts_.decoded && !(decoder_.world.apiFlags & VYR_API_KEEP_CONTAINED);
        const void* const byDefault = isContentEmpty(scanner_) ? frame_.type.info.extra().defaultForEmpty : nullptr;
        if (parts_.rules == -1) {
            scanner_.skipSpace();
            if (decodes && scanner_.isTag() && !byDefault) return readElement();
            if (scanner_.isStartTag()) return keepElement();
        } else if (scanner_.isStartTag()) {
            decoder_.fail(string_);
        }
        const auto* const value = static_cast<const std::uint8_t*>(byDefault);
        if (decodes && value && loadPointer(value + parts_.decoded->offset)) return copyDecoded(value);
        readString(value);
    }

private:
    // The XML of the contents stands where the string's bits or octets would, so its size constraint is about that.
    std::uint64_t checkedLength(std::uint64_t octets) const
    {
        const std::uint64_t length = string_.plan->unit == Unit::bit ? 8 * octets : octets;
        if (length > limitOf(decoder_, *string_.plan, nullptr)) scanner_.fail(Row::sizeExceeded, length);
        return length;
    }

    void readElement() const
    {
        const Target target{decoder_.builder, *frame_.type.plan, frame_.place};
        const xml::Tag& tag = scanner_.tag();
        const std::optional<std::uint64_t> start = tag.isInDocument ? std::optional{tag.offset} : std::nullopt;
        store<void*>(target.at() + parts_.decoded->offset, readNestedPdu(decoder_, parts_.pdu));
        if (start && scanner_.lastTagEnd() > *start) checkedLength(scanner_.lastTagEnd() - *start);
        scanner_.next();
    }

    void keepElement() const
    {
        const Target target{decoder_.builder, *frame_.type.plan, frame_.place};
        const Octets text = exer::decode::keepElement(decoder_);
        placeString(decoder_.builder, *string_.plan, target.at() + parts_.encoded->offset, checkedLength(text.size()),
                    [text](std::uint8_t* data) { std::ranges::copy(text, data); });
    }

    void copyDecoded(const std::uint8_t* byDefault) const
    {
        const Target target{decoder_.builder, *frame_.type.plan, frame_.place};
        const std::uint8_t* const contents = loadPointer(byDefault + parts_.decoded->offset);
        store<void*>(target.at() + parts_.decoded->offset,
                     Copier{decoder_.world}.copyAt(contentsType(decoder_.world, parts_.pdu), contents, false));
    }

    void readString(const std::uint8_t* byDefault) const
    {
        const TypePlan& string = *string_.plan;
        const auto read = [&](const VyrTypeEntry&, std::uint8_t* place) {
            // Any default is copied through the builder, which may want it in the memory of the call.
            const auto* source = byDefault ? byDefault + parts_.encoded->offset : nullptr;
            if (!source && isContentEmpty(scanner_))
                source = static_cast<const std::uint8_t*>(string_.info.extra().defaultForEmpty);
            if (!source) return ValueFrame{decoder_, string_, place, frame_.tag, frame_.flags & isItem}.read();
            const std::uint64_t length = loadUnsigned(source, string.lengthWidth);
            placeString(decoder_.builder, string, place, length, [&](std::uint8_t* data) {
                std::copy_n(loadPointer(source + string.dataOffset), octetsOf(string.unit, length), data);
            });
        };
        const InputPosition position = scanner_.lastPosition();
        LentInput input{scanner_};
        ++decoder_.openTypesRead; // the contents may have some
        readContaining(decoder_.builder, input, frame_.type.entry(), frame_.place, read, {position.line, position.column});
    }

    ValueFrame& frame_;
    Decoder& decoder_;
    xml::Scanner& scanner_;
    const ContainedParts parts_;
    const Type& string_;
};

} // namespace
} // namespace vyr::exer::decode

using namespace vyr;
using namespace vyr::exer::decode;

void _vyr_dex_opentype(VyrExerDecFrame* frame)
{
    skipSpaceBefore(*frame);
    const bool isBase64 = frame->type.info.is(VYR_EXER_BASE64) && !frame->decoder.scanner.isTag();
    isBase64 ? readAs(*frame, VYR_EXER_VARIANT_BASE64_OPEN_TYPE) : readOpenType(*frame, false);
}

void _vyr_dex_normal_opentype(VyrExerDecFrame* frame)
{
    if (frame->type.plan->family == Family::containing) return ContainingReader{*frame}.read();
    skipSpaceBefore(*frame);
    readOpenType(*frame, false);
}

void _vyr_dex_base64_opentype(VyrExerDecFrame* frame) { readOpenType(*frame, true); }

void _vyr_dex_containing(VyrExerDecFrame* frame) { ContainingReader{*frame}.read(); }
