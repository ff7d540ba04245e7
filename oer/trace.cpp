#include "oer/trace.hpp"

#include "oer/formats.hpp"
#include "vyr/messages.h"

namespace vyr::oer {

void Trace::print(const Type& type, About about, std::uint64_t value, const char* text)
{
    traceValue(world_, *type.entry, about, static_cast<std::int64_t>(value), text);
}

void Trace::open(const Type& type, About about, std::uint64_t value)
{
    print(type, about, value, "");
    ++world_.traceLevel;
}

void Trace::leaf(const Type& type, std::uint64_t length, std::string_view text)
{
    print(type, About::length, length, text_.plain(text));
}

void Trace::number(const Type& type, std::uint64_t length, std::uint64_t number, bool isSigned)
{
    print(type, About::length, length, isSigned ? text_.number(static_cast<std::int64_t>(number)) : text_.number(number));
}

void Trace::octets(const Type& type, Octets octets) { print(type, About::length, octets.size(), text_.hex(octets)); }

void Trace::characters(const Type& type, Octets octets)
{
    print(type, About::length, octets.size(), isUtf8(type) ? text_.hex(octets) : text_.quoted(asText(octets)));
}

void Trace::wideCharacters(const Type& type, const std::uint8_t* characters, std::uint64_t count)
{
    print(type, About::length, count, text_.characters(characters, static_cast<std::size_t>(count), widthOf(type)));
}

void Trace::identifier(const Type& type, Octets contents)
{
    const bool isRelative = type.entry->kind == VYR_KIND_RELATIVE_OID_ENCODED;
    print(type, About::length, contents.size(),
          type.family == Family::encodedOid ? text_.identifier(contents, isRelative) : text_.arcs({contents, false}));
}

void Trace::total(VyrGlobal& world, std::uint64_t octets)
{
    printTrace(world, {.about = About::total, .value = static_cast<std::int64_t>(octets)});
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
