/*
 * Checks values against rules that come with their type rather than from a constraint node, and
 * tells from the type alone whether such rules apply. checkIdentifier() and checkBuiltIn() pick
 * the check by family and string type, and let other values through. The predicates and
 * knownEnumerators() also feed the reduction to sets in allowedValues(), so a change to one of
 * them alters both the check of a value and the sets made in advance.
 */
#include "values/constraints/built_in.hpp"

#include <algorithm>

#include "core/model/pieces.hpp"
#include "core/table/string_types.hpp"
#include "values/oid/iri.hpp"
#include "vyr/world_block.h"

namespace vyr {
namespace {

// Relies on the numbering of the kinds: whatever lies between these two counts as a character
// string.
bool isCharacterString(const VyrTypeEntry& type)
{
    return type.kind >= VYR_KIND_CHAR_STRING_PAD && type.kind <= VYR_KIND_CHAR_STRING_UNBND;
}

// Whether a value must be one of the enumerators.
bool isClosed(const VyrTypeEntry& enumerated, bool isStrict) { return !(enumerated.flags & VYR_TYPE_EXTENSIBLE) || isStrict; }

void checkEncodedOid(Check& check, const Value& identifier)
{
    const Piece contents = onlyPiece(identifier, formOf(identifier.type));
    if (contents.missing()) raise(check.world, Row::nullInInput);
    if (!contents.data && contents.length != 0) return; // it lies in a file
    // The units are what can be read, so a greater length is reported before the last octet is
    // looked at.
    if (contents.length > contents.units) raise(check.world, Row::sizeExceeded, contents.length);
    const bool isRelaxed = (check.world.internalFlags & VYR_IF_RELAXED) != 0;
    // The top bit marks an octet whose arc goes on in the next one, so 2A 86 48 is complete while
    // 2A 86 breaks off. The octets before the last aren't examined.
    const bool endsInArc = contents.units != 0 && contents.data[contents.units - 1] & 0x80;
    // An empty identifier is refused too, unless the relaxed flag is set.
    if (endsInArc || (contents.units == 0 && !isRelaxed)) raise(check.world, Row::badObjectIdentifier, 0);
}

void checkIriText(Check& check, const Value& string)
{
    const Piece piece = onlyPiece(string, formOf(string.type));
    // Without data at hand there is no text to parse, so the string passes unread.
    if (!piece.data) return;
    const std::string_view text = asText(piece.octets());
    const std::optional<IriFault> fault = findIriFault(text, iriForm(string.type.subKind));
    if (!fault) return;
    TextOut quoted = check.newText();
    quote(quoted, *fault);
    raise(check.world, fault->row, quoted.text().data());
}

void checkEnumerated(Check& check, const Value& enumerated)
{
    const VyrTypeEntry& type = enumerated.type;
    const auto [root, additions] = knownEnumerators(check.table, type);
    // An unsigned kind has its number where other kinds have their length, hence length().
    const std::int64_t number =
        enumerated.kind().isSigned ? enumerated.signedAt(0, type.lenWidth) : static_cast<std::int64_t>(enumerated.length());

    const auto among = [&](std::span<const std::int32_t> values) {
        return std::ranges::find(values, static_cast<std::int32_t>(number)) != values.end();
    };
    const auto count = static_cast<std::int64_t>(root.values.size() + additions.values.size());
    // With indexes the number is a position that runs through the root and on into the additions:
    // 3 and 2 of them make 0..4 known. Otherwise the lists hold the numbers themselves, and a gap
    // between them is unknown.
    const bool isKnown = check.table.flags & VYR_TABLE_ENUM_INDEXES ? number >= 0 && number < count
                                                                    : among(root.values) || among(additions.values);
    if (!isKnown) raise(check.world, Row::notAmongEnumerated, number);
}

} // namespace

bool hasCheckedIri(const VyrTypeEntry& type)
{
    return holdsIri(type) && isCharacterString(type) && type.kind != VYR_KIND_CHAR_STRING_PAD;
}

bool hasBuiltInAlphabet(const VyrTypeEntry& type)
{
    // The flag takes a type out of both the check of its values and the reduction to sets.
    if (kindInfo(type).family != Family::characterString || type.flags & VYR_TYPE_ANY_ALPHABET) return false;
    using enum StringTag;
    const StringTag tag = stringTag(type);
    return tag == numericString || tag == printableString || tag == ia5String || tag == visibleString;
}

bool isHeldInUtf8(const VyrTypeEntry& type)
{
    const KindInfo& kind = kindInfo(type);
    return kind.family == Family::characterString && kind.unit == Unit::octet && isUtf8String(type);
}

// Containers answer false even when unconstrained, since what they hold can have constraints of
// its own. With userFunctionsOnly enumerators and repertoires no longer count, but an OID-IRI
// still does.
bool nothingToCheck(const VyrTypeEntry& type, bool isStrict, bool userFunctionsOnly)
{
    if (isConstrained(type)) return false;
    switch (kindInfo(type).family) {
        case Family::enumerated: return userFunctionsOnly || !isClosed(type, isStrict);
        case Family::characterString: return !hasCheckedIri(type) && (userFunctionsOnly || !hasBuiltInAlphabet(type));
        case Family::structure: return type.kind != VYR_KIND_SET && type.kind != VYR_KIND_SEQUENCE;
        case Family::encodedOid:
        case Family::choice:
        case Family::setOf:
        case Family::sequenceOf:
        case Family::containing:
        case Family::openType: return false;
        default: return true;
    }
}

// Storage decides before the tag does: a segmented string passes whatever its tag. Tags not named
// below answer false.
bool alwaysPasses(const VyrTypeEntry& type)
{
    if (kindInfo(type).isSegmented()) return true;
    if (type.kind == VYR_KIND_REAL_MIXED) return true;
    if (!isCharacterString(type)) return false;
    using enum StringTag;
    switch (stringTag(type)) {
        case objectDescriptor:
        case teletexString:
        case videotexString:
        case utcTime:
        case generalizedTime:
        case graphicString:
        case generalString: return true;
        default: return false;
    }
}

EnumTable knownEnumerators(const VyrControlTable& table, const VyrTypeEntry& type)
{
    EnumTable enumerators = enumTable(table, type);
    std::span<const std::int32_t>& additions = enumerators.extension.values;
    // The reference narrows the local copy and not the table: additions 5, 6, 7 become 5, 6. The
    // test for empty matters because size() - 1 would wrap.
    if (!additions.empty()) additions = additions.first(additions.size() - 1);
    return enumerators;
}

void checkIdentifier(Check& check, const Value& value)
{
    if (value.kind().family == Family::encodedOid) checkEncodedOid(check, value);
    if (hasCheckedIri(value.type)) checkIriText(check, value);
}

void checkBuiltIn(Check& check, const Value& value)
{
    const VyrTypeEntry& type = value.type;
    // An extensible ENUMERATED accepts unknown numbers unless the check is strict.
    if (value.kind().family == Family::enumerated && isClosed(type, check.isStrict())) checkEnumerated(check, value);
    if (!hasBuiltInAlphabet(type)) return;

    // A string that may lie in a file or another marked object is not read for this.
    if (type.flags & VYR_TYPE_OBJECT_HANDLE && !(check.world.block->state & VYR_STATE_STORED_ENCODING)) return;
    // This has to precede the alphabet check, which reports through the same Check. Its false
    // answer becomes a violation in refuse().
    check.begin();
    if (!checkBuiltInAlphabet(check, value)) check.refuse();
}

} // namespace vyr
