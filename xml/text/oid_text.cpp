#include "xml/text/oid_text.hpp"

#include "core/model/arcs.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/arc_octets.hpp"
#include "xml/text/number_text.hpp"

namespace vyr {
namespace {

bool exceedsBound(const VyrTypeEntry& type, std::uint64_t length)
{
    return type.flags & VYR_TYPE_SIZE_BOUNDED && type.bound >= 0 && length > static_cast<std::uint64_t>(type.bound);
}

// Returns the number of arcs.
template <class Check>
std::uint64_t writeDotted(XmlWriter& out, Arcs& arcs, Check check)
{
    std::uint64_t count = 0;
    while (const auto arc = arcs.next()) {
        check(*arc);
        if (count++ != 0) out.put('.');
        writeInteger(out, *arc);
    }
    return count;
}

void writeEncoded(XmlWriter& out, const Value& value)
{
    const Piece contents = onlyPiece(value, formOf(value.type));
    if (contents.length == 0 || contents.missing()) raise(value.world, Row::oidTooLarge, 0);
    if (!contents.data) raiseNoOctets(value.world, contents.object);
    const bool isExtensible = (value.type.flags & VYR_TYPE_EXTENSIBLE) != 0;
    if (contents.units < contents.length || (!isExtensible && exceedsBound(value.type, contents.length)))
        raise(value.world, Row::sizeExceeded, contents.length);
    Arcs arcs{value};
    writeDotted(out, arcs, [](std::uint64_t) {});
    if (arcs.malformed()) raise(value.world, Row::arcTooLong, contents.length);
}

void checkCount(const Value& value, std::uint64_t count)
{
    if (count < 2) raise(value.world, Row::oidTooLarge, count);
    if (exceedsBound(value.type, count) || (value.kind().form == Form::varying && count > roomInPlace(value.type)))
        raise(value.world, Row::sizeExceeded, count);
}

} // namespace

void writeObjectIdentifier(XmlWriter& out, const Value& value)
{
    if (value.kind().family == Family::encodedOid) return writeEncoded(out, value);
    Arcs arcs{value};
    if (arcs.malformed()) raise(value.world, Row::oidTooLarge, 0);
    const bool isLinked = value.kind().isLinked();
    if (!isLinked) checkCount(value, value.load<std::uint16_t>());
    ArcRules rules;
    const std::uint64_t count = writeDotted(out, arcs, [&](std::uint64_t arc) {
        if (const auto place = rules.broken(arc)) raise(value.world, Row::oidTooLarge, *place);
    });
    if (isLinked) checkCount(value, count);
}

} // namespace vyr
