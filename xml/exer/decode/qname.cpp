// USE-QNAME (X.693 36): a SEQUENCE of a namespace and a local name, written as prefix:name.
#include <cstring>

#include "core/call/frame.hpp"
#include "values/copy/copier.hpp"
#include "xml/exer/decode/parts.hpp"
#include "xml/exer/decode/text.hpp"
#include "xml/text/xml_name.hpp"

namespace vyr::exer::decode {
namespace {

xml::Name readName(const ValueFrame& frame)
{
    xml::Scanner& scanner = frame.decoder.scanner;
    scanner.skipSpace();
    const xml::Name name = scanner.readQName();
    if (!frame.has(isItem)) scanner.skipSpace();
    frame.decoder.requireEndOfValue();
    const std::optional<Row> fault = name.text.empty() ? Row::xmlBadNameCharacter : checkXmlName(name.text, Colon::afterPrefix);
    if (fault) scanner.fail(*fault, name, xml::NameCheck::none);
    return name;
}

void placePart(Decoder& decoder, const ComponentPlan& component, std::uint8_t* value, std::string_view text)
{
    const TypePlan& type = *component.type;
    std::uint8_t* const place = value + component.offset;
    const std::uint64_t limit = limitOf(decoder, type, place);
    if (text.size() > limit && !type.isExtensible) decoder.scanner.fail(Row::sizeOfString, text.size());
    placeText(decoder, type, place, text.substr(0, static_cast<std::size_t>(limit)));
    component.markPresent(value);
}

void readQName(ValueFrame& frame)
{
    Decoder& decoder = frame.decoder;
    const TypePlan& type = *frame.type.plan;
    const ComponentPlan& uri = type.components()[0];
    const ComponentPlan& local = type.components()[1];
    const Target target{decoder.builder, type, frame.place};
    std::uint8_t* const value = target.at();
    Frame part{decoder.world, VYR_FRAME_FIELD};

    if (decoder.scanner.isCharacter()) {
        const xml::Name name = readName(frame);
        part.enter(local);
        placePart(decoder, local, value, name.local());
        part.enter(uri);
        if (name.namespaceName) placePart(decoder, uri, value, name.namespaceName);
    } else if (const auto* const byDefault = static_cast<const std::uint8_t*>(frame.type.info.extra().defaultForEmpty)) {
        std::memcpy(value, byDefault, type.size);
        for (const ComponentPlan& component : type.components())
            if (component.isPresent(byDefault))
                Copier{decoder.world}.ownAt(*component.type->entry, byDefault + component.offset, value + component.offset);
    } else {
        const OutsideParts outside{part};
        part.name(local.field, local.number);
        decoder.scanner.fail(Row::fieldOmitted, local.number);
    }

    const RelationScope scope{decoder.world, *type.entry};
    if (uri.isPresent(value)) noteComponent(decoder.builder, uri, value + uri.offset);
    noteComponent(decoder.builder, local, value + local.offset);
}

} // namespace
} // namespace vyr::exer::decode

void _vyr_dex_qname_seq(VyrExerDecFrame* frame) { vyr::exer::decode::readQName(*frame); }
