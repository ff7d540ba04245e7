#include <cstring>

#include "core/call/call.hpp"
#include "core/model/components.hpp"
#include "core/model/contents.hpp"
#include "core/model/elements.hpp"
#include "values/compare/compare.hpp"
#include "values/compare/leaves.hpp"
#include "values/compare/set_of.hpp"
#include "values/time/iso_time.hpp"
#include "vyr/compare_copy.h"
#include "vyr/flags.h"

namespace vyr {
namespace {

using Compare = bool (*)(const Value&, const Value&);

bool sameOctets(const Value& a, const Value& b) { return std::memcmp(a.at, b.at, a.type.size) == 0; }
bool sameNumber(const Value& a, const Value& b)
{
    const int width = static_cast<int>(a.type.size);
    return loadUnsigned(a.at, width) == loadUnsigned(b.at, width);
}

// ---- Components and alternatives ----

[[gnu::noinline]] bool sameComponents(const Value& a, const Value& b, Compare same)
{
    for (const VyrFieldEntry& field : fieldsOf(a.table(), a.type)) {
        if (isRemoved(field) || (!isPresent(a, field) && !isPresent(b, field))) continue;
        if (!same(valueOrDefault(a, field), valueOrDefault(b, field))) return false;
    }
    return true;
}

[[gnu::noinline]] bool sameAlternative(const Value& a, const Value& b, Compare same)
{
    const Component x = chosenAlternative(a);
    const Component y = chosenAlternative(b);
    return x.number == y.number && (!x.hasValue() || same(x.value(), y.value()));
}

[[gnu::noinline]] bool sameElements(const Value& a, const Value& b)
{
    const Elements x{a};
    const Elements y{b};
    if (x.missing() || y.missing()) return false;
    auto element = x.begin();
    auto other = y.begin();
    for (; element != x.end() && other != y.end(); ++element, ++other)
        if (!sameValue(*element, *other)) return false;
    return element == x.end() && other == y.end();
}

// ---- Encodings and what they hold ----

Piece encodingOf(const Value& openType, const OpenTypeParts& parts)
{
    if (parts.length == 0) return {};
    const HeldData held = heldData(openType, parts.encoding, parts.length);
    return {held.data, held.data ? parts.length : 0, parts.length, parts.encoding, held.object};
}

bool sameContents(const Value& a, const OpenTypeParts& x, const Value& b, const OpenTypeParts& y)
{
    if (!isLeftOut(a.world, DONT_DO_DECODED) && (x.decoded || y.decoded)) {
        if (!x.decoded || !y.decoded || x.pdu != y.pdu || x.pdu == 0) return false;
        const VyrTypeEntry* const type = findContentsPdu(a.world, a.table(), x.pdu);
        if (!type) raise(a.world, Row::openTypeCopyFailed);
        const std::size_t size = placeSize(*type);
        return sameValue(valueIn(a.world, *type, a.mapped(x.decoded, size)),
                         valueIn(b.world, *type, b.mapped(y.decoded, size)));
    }
    return isLeftOut(a.world, DONT_DO_ENCODED) || samePiece(a, encodingOf(a, x), b, encodingOf(b, y));
}

[[gnu::noinline]] bool sameOpenType(const Value& a, const Value& b)
{
    if (!sameContents(a, openTypeParts(a), b, openTypeParts(b))) return false;
    if (const auto compare = reinterpret_cast<VyrUserFieldCompare>(a.world.userFieldCompare))
        if (compare(&a.world, a.at, b.at) != 0) raise(a.world, Row::userFieldFunctionFailed);
    return true;
}

[[gnu::noinline]] bool sameContaining(const Value& a, const Value& b)
{
    const VyrControlTable& table = a.table();
    const ContainedParts parts = containedParts(table, a.type);
    const auto encodedIn = [&](const Value& value) {
        return valueIn(value.world, table.types[parts.encoded->type], value.at + parts.encoded->offset);
    };
    const bool leaveEncoded = isLeftOut(a.world, DONT_DO_ENCODED);

    if (parts.decoded && !isLeftOut(a.world, DONT_DO_DECODED)) {
        const VyrTypeEntry& type = table.types[parts.decoded->type];
        const auto* const x = a.follow(parts.decoded->offset, placeSize(type));
        const auto* const y = b.follow(parts.decoded->offset, placeSize(type));
        if (x && y) {
            const InContents contentsOfA{a.world, parts};
            const InContents contentsOfB{b.world, parts};
            return sameValue(valueIn(a.world, type, x), valueIn(b.world, type, y));
        }
        const auto hasEncoding = [&](const Value& value) {
            const Value encoded = encodedIn(value);
            return encoded && totalUnits(encoded) != 0;
        };
        const bool bothEncoded = isComparing(a.world) && !leaveEncoded && hasEncoding(a) && hasEncoding(b);
        if ((x || y) && !bothEncoded) return false;
    }
    return leaveEncoded || sameValue(encodedIn(a), encodedIn(b));
}

} // namespace

// ---- DEFAULT values ----

Value valueOrDefault(const Value& structure, const VyrFieldEntry& field)
{
    if (!isPresent(structure, field)) return defaultOf(structure.world, field);
    return valueIn(structure.world, structure.table().types[field.type], structure.at + field.offset);
}

bool isDefault(VyrGlobal& world, const VyrFieldEntry& field, const void* place)
{
    const Value value = defaultOf(world, field);
    return value && sameObject(valueIn(world, value.type, place), value);
}

// ---- The two comparators ----

namespace {

// Kinds that no control table has.
[[gnu::noinline]] bool sameOfNoKind(const Value& a, const Value& b)
{
    constexpr std::uint32_t afterAllInUse = VYR_KIND_TIME + 1;
    if (a.type.kind < afterAllInUse) return true;
    if (a.type.kind < VYR_KIND_COUNT && a.type.kind != 82) return sameOctets(a, b);
    report(a.world, Row::impossible, 2002);
    return false;
}

} // namespace

bool sameValue(const Value& a, const Value& b)
{
    if (!a || !b) return a.at == b.at;
    switch (a.kind().family) {
        case Family::none:
        case Family::classField:
        case Family::null: return true;
        case Family::integer:
        case Family::enumerated: return sameNumber(a, b);
        case Family::boolean: return (*a.at != 0) == (*b.at != 0);
        case Family::real: return sameReal(a, b);
        case Family::hugeInteger: return sameHugeInteger(a, b);
        case Family::characterString:
            if (isClockText(a.type)) return sameTime(textOf(a), textOf(b), timeType(a.type.subKind));
            return sameString(a, b);
        case Family::bitString:
        case Family::octetString:
        case Family::any:
        case Family::encodedOid: return sameString(a, b);
        case Family::timeText: return sameTime(textOf(a), textOf(b));
        case Family::timeStruct: return sameTime(a.load<VyrTimeStruct>(), b.load<VyrTimeStruct>());
        case Family::objectIdentifier: return sameArcs(a, b);
        case Family::structure: return sameComponents(a, b, sameValue);
        case Family::choice: return sameAlternative(a, b, sameValue);
        case Family::sequenceOf: return sameElements(a, b);
        case Family::setOf: return sameInAnyOrder(a, b);
        case Family::openType: return sameOpenType(a, b);
        case Family::containing: return sameContaining(a, b);
    }
    return false;
}

bool sameObject(const Value& a, const Value& b)
{
    if (!a || !b) return a.at == b.at;
    switch (a.kind().family) {
        case Family::integer:
        case Family::enumerated: return sameNumber(a, b);
        case Family::structure: return sameComponents(a, b, sameObject);
        case Family::choice: return chosenAlternative(a).field && sameAlternative(a, b, sameObject);
        case Family::real: return a.type.kind == VYR_KIND_REAL ? sameOctets(a, b) : sameReal(a, b);
        case Family::none: return sameOfNoKind(a, b);
        default: return sameValue(a, b);
    }
}

} // namespace vyr
