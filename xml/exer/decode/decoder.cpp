/*
 * Decodes a PDU from its start tag and supplies steps that type routines share: passing over
 * elements, raising the error for an expected value and storing a default. readPdu matches the
 * pending tag against the PDU's type before it asks the builder for a value, whose place
 * readElement then fills. The scanner moves on with each element, so a caller must come with the
 * start tag still pending.
 */
#include "xml/exer/decode/decoder.hpp"

#include <algorithm>
#include <cstring>

#include "core/model/facts.hpp"
#include "values/copy/copier.hpp"
#include "xml/exer/name_tables.hpp"
#include "xml/text/type_names.hpp"

namespace vyr::exer::decode {

Decoder::Decoder(VyrGlobal& world, Input& input, std::uint32_t flags)
    : world{world},
      types{typesOf(world)},
      flags{flags},
      builder{world},
      scanner{world, input, {exer::namespacesOf(world), types.controlNamespace, flags}},
      text{world},
      octets{world}
{
}

void* Decoder::readPdu(int pdu, const VyrTypeEntry& entry)
{
    const Type& type = types.ofPdu(pdu, planOf(world).of(entry));
    requireStartTag();
    const xml::Name& name = scanner.tag().name;
    const bool fits = type.info.is(VYR_EXER_ANY_ELEMENT)
                          ? exer::allows(type.info.restriction(), exer::viewOf(name.namespaceName))
                          : name.is(type.namespaceName, exer::viewOf(type.info->name));
    if (!fits) scanner.fail(Row::xmlTagNotPdu, name);
    return builder.wholeValue(*type.plan, [&](std::uint8_t* place) { readElement(type, place); });
}

void Decoder::passEmptyElement()
{
    xml::Tag& tag = scanner.tag();
    enter(tag);
    close(tag);
    scanner.next();
}

void Decoder::skipElement()
{
    // Counts as one element read, however many are inside it.
    scanner.discardElement(scanner.tag());
    ++elementsRead;
    scanner.next();
}

void Decoder::fail(const Type& type) const
{
    const char* const name = ownOrXmlTypeName(world, type.entry());
    scanner.fail(Row::xmlValueExpected, name ? name : "");
}

void copyDefault(Decoder& decoder, const Type& type, std::uint8_t* place, const void* value)
{
    const VyrTypeEntry& entry = type.entry();
    // A value that stands in the slot is the pointer's own bits, so its source is the address of
    // the parameter.
    const auto* const source = static_cast<const std::uint8_t*>(standsInSlot(entry) ? &value : value);
    Copier copier{decoder.world};
    if (!place) {
        decoder.builder.root = copier.copyAt(entry, source, true);
        return;
    }
    // Copies no more than the octets in use, and at most entry.size of them; ownAt then completes
    // the place.
    if (!type.plan->isPointer)
        std::memcpy(place, source, std::min<std::uint64_t>(usedOctets(valueAt(decoder.world, entry, source)), entry.size));
    copier.ownAt(entry, source, place);
}

} // namespace vyr::exer::decode
