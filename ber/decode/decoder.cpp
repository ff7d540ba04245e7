/*
 * Holds the state of a decoding call and finds the reader for a type by its kind. The constructor
 * takes the plan, tables and flags from the world, and the readers share them through the Decoder.
 * checkTag compares the first header with the type, and wholeValue provides the place that the
 * value is decoded into. Where a type has several tags, readTagged and behindTags go through them
 * one header at a time until the contents are reached.
 */
#include "ber/decode/decoder.hpp"

#include <initializer_list>
#include <utility>

#include "ber/decode/readers.hpp"
#include "ber/decode/tags.hpp"
#include "core/call/call.hpp"
#include "core/model/facts.hpp"

namespace vyr::ber {
namespace {

// Stands in for kinds without a reader, so that a lookup yields an error and not a call through a
// null pointer.
void readNothing(Decoder& decoder, const VyrTypeEntry&, Header, std::uint8_t*) { raise(decoder.world, Row::impossible, 4); }

constexpr auto readersByKind()
{
    std::array<Reader*, 256> table{};
    table.fill(readNothing);
    const auto set = [&table](Reader* reader, std::initializer_list<int> kinds) {
        for (const int kind : kinds) table[kind] = reader;
    };
    set(readInteger, {VYR_KIND_INTEGER});
    set(readUnsigned, {VYR_KIND_INTEGER_UNSIGNED});
    set(readHugeInteger, {VYR_KIND_HUGE_INTEGER});
    set(readEnumerated, {VYR_KIND_ENUMERATED, VYR_KIND_ENUMERATED_UNSIGNED});
    set(readBoolean, {VYR_KIND_BOOLEAN});
    set(readNull, {VYR_KIND_NULL});
    set(readReal, {VYR_KIND_REAL, VYR_KIND_REAL_DECIMAL, VYR_KIND_REAL_MIXED});
    set(readArcs, {VYR_KIND_OBJID_ARRAY, VYR_KIND_OBJID_LINK, VYR_KIND_OBJID_UNBND});
    set(readClockTime, {VYR_KIND_UTCTIME, VYR_KIND_GENERALIZEDTIME});

    set(readBitString, {VYR_KIND_BIT_STRING_UNBND});
    set(readOctetString, {VYR_KIND_OCTET_STRING_UNBND});
    set(readCharacterString, {VYR_KIND_CHAR_STRING_UNBND});
    set(readWideString, {VYR_KIND_BMP_STRING, VYR_KIND_UNIVERSAL_STRING});
    set(readVaryingString, {VYR_KIND_BIT_STRING_VARYING, VYR_KIND_OCTET_STRING_VARYING, VYR_KIND_CHAR_STRING_VARYING});
    set(readText, {VYR_KIND_CHAR_STRING_NLLTRM, VYR_KIND_TIME});
    set(readFixedString, {VYR_KIND_BIT_STRING_INT, VYR_KIND_BIT_STRING_PAD, VYR_KIND_CHAR_STRING_PAD});
    set(readEncodedOid, {VYR_KIND_OBJID_ENCODED, VYR_KIND_RELATIVE_OID_ENCODED});
    // Relies on the kinds between these two being consecutive. A kind added in between would get
    // this reader too, unless a later line sets another.
    for (int kind = VYR_KIND_OCTET_STRING_LINK_UNBND; kind <= VYR_KIND_CHAR_STRING_DLINK_UNBND; ++kind)
        table[kind] = readSegmentedString;
    set(readContaining, {VYR_KIND_CONTAINING});

    set(readSequence, {VYR_KIND_SEQUENCE, VYR_KIND_EMBEDDED_PDV, VYR_KIND_CHARACTER_STRING});
    set(readSet, {VYR_KIND_SET});
    set(readChoice, {VYR_KIND_CHOICE});
    set(readList, {VYR_KIND_SET_OF_ARRAY, VYR_KIND_SEQUENCE_OF_ARRAY});
    set(readList, {VYR_KIND_SET_OF_UNBND, VYR_KIND_SEQUENCE_OF_UNBND});
    set(readList, {VYR_KIND_SET_OF_LINK, VYR_KIND_SEQUENCE_OF_LINK, VYR_KIND_SET_OF_DLINK, VYR_KIND_SEQUENCE_OF_DLINK,
                   VYR_KIND_SET_OF_DLINK_HDR, VYR_KIND_SEQUENCE_OF_DLINK_HDR});
    set(readAny, {VYR_KIND_ANY_UNBND, VYR_KIND_ANY_LINK, VYR_KIND_ANY_DLINK});
    set(readOpenType, {VYR_KIND_OPEN_TYPE, VYR_KIND_OPEN_TYPE_REF_A, VYR_KIND_OPEN_TYPE_REF_B});
    return table;
}

} // namespace

// Built at compile time, so it is ready before any dynamic initialization runs.
constinit const std::array<Reader*, 256> readers = readersByKind();

Decoder::Decoder(VyrGlobal& world, std::uint32_t flags)
    : ValueBuilder{world},
      plan{planOf(world)},
      table{*world.walkTable},
      types{table.types},
      tags{table.tags},
      flags{flags},
      relaxed{(world.internalFlags & VYR_IF_RELAXED) != 0},
      input{world},
      joined{world}
{
    // Left empty otherwise, which is why the users of trace test it first.
    if (world.internalFlags & VYR_IF_TRACING) trace.emplace(world);
}

void* Decoder::wholeValue(const VyrTypeEntry& type, Header header)
{
    return ValueBuilder::wholeValue(plan.of(type), [&](std::uint8_t* place) { value(type, header, place); });
}

void Decoder::checkTag(const VyrTypeEntry& type, Header header)
{
    const std::uint16_t expected = outermostTag(table, type);
    // An expected tag of 0 means that the type has no outermost tag to compare, so any header
    // passes.
    if (expected != 0 && header.tag() != expected && !has(IGNORE_PDU_TAG))
        raise(world, Row::pduTagMismatch, Detail::tag(header.tag(), expected));
}

bool Decoder::mayMakeObject(const VyrTypeEntry& type) const
{
    // All three must hold: the block is not in the stored encoding state, COMPRESS is off, and the
    // type is not the one whose tag was ignored.
    return !(world.block->state & VYR_STATE_STORED_ENCODING) && !(world.decFlags & COMPRESS) && &type != untagged;
}

void Decoder::raiseEmptyTag(Header header)
{
    // The indefinite form gets a report of its own. If that returns, the call still ends in the
    // raise below.
    if (header.indefinite()) report(world, Row::tagExpectedFoundEoc);
    raise(world, Row::inconsistentLengths);
}

void Decoder::readTagged(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    std::span<const std::uint16_t> tags = tagsOf(decoder.table, type);
    if (type.kind == VYR_KIND_OPEN_TYPE_REF_A || type.kind == VYR_KIND_OPEN_TYPE_REF_B) tags = tagsAround(decoder, type);
    if (decoder.trace) return decoder.traced(tags, type, header, place);
    // The first tag belongs to the header already read, so only the rest is left to match. An
    // empty span is passed as it is, since subspan(1) of it would be undefined.
    decoder.behindTags(tags.empty() ? tags : tags.subspan(1), type, header, place);
}

// For a type with tags A, B and C, header is A's and tags holds B and C. The first round enters A
// and expects B, the second enters B and expects C, and the third finds no tags left and reads the
// contents with C's header.
void Decoder::behindTags(std::span<const std::uint16_t> tags, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    if (tags.empty()) return contents(type, header, place);
    inside(header, [&](Header next) {
        // If the report returns, decoding goes on as though the tag had matched.
        if (next.tag() != tags[0]) report(world, Row::tagMismatch, Detail::tag(next.tag(), tags[0]));
        behindTags(tags.subspan(1), type, next, place);
    });
}

} // namespace vyr::ber
