#include "oer/trace.hpp"

#include "oer/formats.hpp"
#include "vyr/messages.h"

namespace vyr::oer {

void Trace::leaf(const Type& type, std::uint64_t length, std::string_view shown)
{
    ValueTrace::leaf(type, length, text.plain(shown));
}

void Trace::number(const Type& type, std::uint64_t length, std::uint64_t number, bool isSigned)
{
    ValueTrace::leaf(type, length, isSigned ? text.number(static_cast<std::int64_t>(number)) : text.number(number));
}

void Trace::octets(const Type& type, Octets octets) { ValueTrace::leaf(type, octets.size(), text.hex(octets)); }

void Trace::characters(const Type& type, Octets octets)
{
    ValueTrace::leaf(type, octets.size(), isUtf8(type) ? text.hex(octets) : text.quoted(asText(octets)));
}

void Trace::wideCharacters(const Type& type, const std::uint8_t* characters, std::uint64_t count)
{
    ValueTrace::leaf(type, count, text.characters(characters, static_cast<std::size_t>(count), widthOf(type)));
}

void Trace::identifier(const Type& type, Octets contents)
{
    const bool isRelative = type.entry->kind == VYR_KIND_RELATIVE_OID_ENCODED;
    ValueTrace::leaf(type, contents.size(),
                     type.family == Family::encodedOid ? text.identifier(contents, isRelative) : text.arcs({contents, false}));
}

void Trace::failure(VyrGlobal* world)
{
    const bool isSerious = codeOf(static_cast<Row>(world->block->lastMessage)) == VYR_RC_SERIOUS_ERROR;
    if (isSerious || !world->frames || !world->frames->type) return;
    TraceRecord record = describeValue(*world, *world->frames->type);
    record.about = About::length;
    printXerOerTrace(world, &record);
}

} // namespace vyr::oer
