/*
 * Compares two values of any type. sameValue asks for the same abstract value, sameObject is
 * stricter for some kinds, and isDefault tests a value against its field's DEFAULT. Each
 * dispatches on the family: leaves go to their own comparisons, while structures, choices and
 * lists are walked and their parts compared in turn. sameValue walks them by a prepared plan if
 * both sides share a type entry of the world's table, and otherwise by the table entries. Flags,
 * digests and the user's compare function are taken from the world of the first value, but each
 * side's memory is reached through its own world.
 */
#include <cstring>
#include <functional>

#include "core/call/call.hpp"
#include "core/model/components.hpp"
#include "core/model/elements.hpp"
#include "core/table/plan.hpp"
#include "values/compare/compare.hpp"
#include "values/compare/leaves.hpp"
#include "values/compare/set_of.hpp"
#include "values/contents.hpp"
#include "values/time/iso_time.hpp"
#include "vyr/compare_copy.h"
#include "vyr/flags.h"

namespace vyr {
namespace {

using Compare = bool (*)(const Value&, const Value&);

// Takes the size from a, so both sides must have the same type size. Padding within the value
// counts too.
bool sameOctets(const Value& a, const Value& b) { return std::memcmp(a.at, b.at, a.type.size) == 0; }
// Signed numbers may be loaded as unsigned ones, since equal width and equal octets are all that
// equality needs. Both sides must have this size.
bool sameNumber(const std::uint8_t* a, const std::uint8_t* b, std::uint32_t size)
{
    if (size == 4) return load<std::uint32_t>(a) == load<std::uint32_t>(b);
    return size < 2 ? *a == *b : loadUnsigned(a, static_cast<int>(size)) == loadUnsigned(b, static_cast<int>(size));
}

// Any octet but 0 is TRUE, so 1 and 255 are equal.
bool sameBoolean(const std::uint8_t* a, const std::uint8_t* b) { return (*a != 0) == (*b != 0); }

// The callback gets iterators instead of values, so that the planned walk can take just the place
// of an element.
template <class SameElement>
bool sameInOrder(const Value& a, const Value& b, SameElement same)
{
    const Elements x{a};
    const Elements y{b};
    if (x.missing() || y.missing()) return false;
    auto element = x.begin();
    auto other = y.begin();
    for (; element != x.end() && other != y.end(); ++element, ++other)
        if (!same(element, other)) return false;
    // Both must end together: 1, 2 doesn't equal 1, 2, 3.
    return element == x.end() && other == y.end();
}

// ---- By the plan ----

// Walks components, alternatives and elements, and compares numbers inline. Everything else goes back to sameValue.
class PlannedComparison
{
public:
    PlannedComparison(VyrGlobal& worldA, VyrGlobal& worldB) : worldA_{worldA}, worldB_{worldB} {}

    // nullptr when the two are held in different forms, or belong to another table than the world's.
    static const TypePlan* planFor(const Value& a, const Value& b)
    {
        const VyrControlTable& table = a.table();
        const Plan* const plan = &a.type == &b.type ? findPlan(a.world, table) : nullptr;
        // std::less and std::less_equal give a defined order even for pointers into different
        // arrays, which the built-in operators don't. The entry may well belong to another table.
        const bool isInTable = std::less_equal{}(table.types, &a.type) && std::less{}(&a.type, table.types + table.typeCount);
        return plan && isInTable ? &plan->of(a.type) : nullptr;
    }

    // One plan serves both sides, because planFor demands the same type entry for them.
    [[gnu::always_inline]] bool same(const TypePlan& type, const std::uint8_t* a, const std::uint8_t* b) const
    {
        if (type.family == Family::integer || type.family == Family::enumerated) return sameNumber(a, b, type.size);
        if (type.family == Family::structure) return sameComponents(type, a, b);
        if (type.family == Family::choice) return sameAlternative(type, a, b);
        if (type.family == Family::boolean) return sameBoolean(a, b);
        return sameOther(type, a, b);
    }

private:
    [[gnu::always_inline]] bool samePlace(const TypePlan& type, const std::uint8_t* a, const std::uint8_t* b) const
    {
        if (!type.isPointer) return same(type, a, b);
        // The place holds a pointer, which each side follows in its own world. Two null pointers
        // are equal; a null one and a value are not.
        a = valueAt(worldA_, *type.entry, a).follow(0, type.size);
        b = valueAt(worldB_, *type.entry, b).follow(0, type.size);
        return a && b ? same(type, a, b) : a == b;
    }

    [[gnu::noinline]] bool sameComponents(const TypePlan& type, const std::uint8_t* a, const std::uint8_t* b) const
    {
        for (const ComponentPlan& component : type.components()) {
            if (component.isRemoved) continue;
            if (component.mayBeAbsent) {
                const bool isInA = component.isPresent(a);
                const bool isInB = component.isPresent(b);
                // Present on one side only: the other side stands for its DEFAULT. With DEFAULT 5,
                // an absent component equals 5 but not 6. Without a DEFAULT, the absent side is a
                // null value and the two differ.
                if (isInA != isInB && !sameOrDefault(type, *component.field, a, b)) return false;
                // Either both are absent, or the line above has found them equal. Going on would
                // read a component that isn't there.
                if (!isInA || !isInB) continue;
            }
            if (!samePlace(*component.type, a + component.offset, b + component.offset)) return false;
        }
        return true;
    }

    [[gnu::noinline]] bool sameOrDefault(const TypePlan& type, const VyrFieldEntry& field, const std::uint8_t* a,
                                         const std::uint8_t* b) const
    {
        // Goes to sameValue and not back to the plan, since a DEFAULT value is not a component at
        // the planned offset.
        return sameValue(valueOrDefault({worldA_, *type.entry, a}, field), valueOrDefault({worldB_, *type.entry, b}, field));
    }

    [[gnu::noinline]] bool sameAlternative(const TypePlan& type, const std::uint8_t* a, const std::uint8_t* b) const
    {
        const std::uint64_t selector = loadUnsigned(a, type.lengthWidth);
        if (selector != loadUnsigned(b, type.lengthWidth)) return false;
        // Selector 0 wraps round to the largest number, so this one test catches both "nothing
        // chosen" and numbers that are too high. With 3 alternatives, 0 and 4 both end here. There
        // is no value to compare, and equal selectors are enough.
        if (selector - 1 >= type.componentCount) return true;
        const ComponentPlan& alternative = type.firstComponent[selector - 1];
        // A removed alternative has no value to compare, so the selector decides.
        return alternative.isRemoved || samePlace(*alternative.type, a + alternative.offset, b + alternative.offset);
    }

    [[gnu::noinline]] bool sameOther(const TypePlan& type, const std::uint8_t* a, const std::uint8_t* b) const
    {
        const Value valueA{worldA_, *type.entry, a};
        const Value valueB{worldB_, *type.entry, b};
        // A SEQUENCE OF must be walked here: sameValue would pass it to sameParts, which would
        // find the same plan and come back without end.
        if (type.family != Family::sequenceOf) return sameValue(valueA, valueB);
        return sameInOrder(valueA, valueB, [&](const Elements::Iterator& x, const Elements::Iterator& y) {
            return samePlace(*type.element, x.place(), y.place());
        });
    }

    VyrGlobal& worldA_;
    VyrGlobal& worldB_;
};

// ---- By the table: for values in different forms, for foreign tables, and for sameObject ----

[[gnu::noinline]] bool sameComponents(const Value& a, const Value& b, Compare same)
{
    // The fields of a's type are used for both sides.
    for (const VyrFieldEntry& field : fieldsOf(a.table(), a.type)) {
        if (isRemoved(field) || (!isPresent(a, field) && !isPresent(b, field))) continue;
        // A component that is absent on one side is replaced by its DEFAULT, or by a null value
        // that equals no present one. The comparator passed in decides how strictly the parts are
        // compared.
        if (!same(valueOrDefault(a, field), valueOrDefault(b, field))) return false;
    }
    return true;
}

[[gnu::noinline]] bool sameAlternative(const Value& a, const Value& b, Compare same)
{
    const Component x = chosenAlternative(a);
    const Component y = chosenAlternative(b);
    // Without a value in the chosen alternative, the same number is enough.
    return x.number == y.number && (!x.hasValue() || same(x.value(), y.value()));
}

[[gnu::noinline]] bool sameParts(const Value& a, const Value& b)
{
    if (const TypePlan* const type = PlannedComparison::planFor(a, b))
        return PlannedComparison{a.world, b.world}.same(*type, a.at, b.at);
    if (a.kind().family == Family::structure) return sameComponents(a, b, sameValue);
    if (a.kind().family == Family::choice) return sameAlternative(a, b, sameValue);
    // Only a SEQUENCE OF is left, as sameValue sends just three families here.
    return sameInOrder(a, b, [](const Elements::Iterator& x, const Elements::Iterator& y) { return sameValue(*x, *y); });
}

// ---- Encodings and what they hold ----

Piece encodingOf(const Value& openType, const OpenTypeParts& parts)
{
    // An open type without octets gives an empty piece whatever its pointer is, so two such
    // encodings are equal.
    if (parts.length == 0) return {};
    const HeldData held = heldData(openType, parts.encoding, parts.length);
    // An object that is not in memory has no units but keeps its length, which samePiece compares
    // before it looks for the octets.
    return {held.data, held.data ? parts.length : 0, parts.length, parts.encoding, held.object};
}

bool sameContents(const Value& a, const OpenTypeParts& x, const Value& b, const OpenTypeParts& y)
{
    if (!isLeftOut(a.world, DONT_DO_DECODED) && (x.decoded || y.decoded)) {
        // Once either side has a decoded value, the encodings no longer count: both must be
        // decoded and name the same PDU. Number 0 names none, so it never matches.
        if (!x.decoded || !y.decoded || x.pdu != y.pdu || x.pdu == 0) return false;
        const VyrTypeEntry* const type = findContentsPdu(a.world, a.table(), x.pdu);
        // A PDU number that the table doesn't know raises an error; it is not taken as a
        // difference.
        if (!type) raise(a.world, Row::openTypeCopyFailed);
        const std::size_t size = placeSize(*type);
        return sameValue(valueIn(a.world, *type, a.mapped(x.decoded, size)),
                         valueIn(b.world, *type, b.mapped(y.decoded, size)));
    }
    // Reached when neither side is decoded or decoded values are left out. If encodings are left
    // out as well, nothing remains that could differ.
    return isLeftOut(a.world, DONT_DO_ENCODED) || samePiece(a, encodingOf(a, x), b, encodingOf(b, y));
}

[[gnu::noinline]] bool sameOpenType(const Value& a, const Value& b)
{
    if (!sameContents(a, openTypeParts(a), b, openTypeParts(b))) return false;
    // The user's function runs only after the contents were found equal. A result other than 0
    // raises an error instead of returning false.
    if (const auto compare = reinterpret_cast<VyrUserFieldCompare>(a.world.userFieldCompare)) {
        const Restore digests{a.world.elementDigests, nullptr}; // its own comparisons may be of values that come and go
        if (compare(&a.world, a.at, b.at) != 0) raise(a.world, Row::userFieldFunctionFailed);
    }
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
        // Two decoded values settle the matter, and the encodings are not looked at.
        if (x && y) {
            // Both worlds are set to these contents for as long as the comparison below runs, and
            // each needs its own guard.
            const InContents contentsOfA{a.world, parts};
            const InContents contentsOfB{b.world, parts};
            return sameValue(valueIn(a.world, type, x), valueIn(b.world, type, y));
        }
        const auto hasEncoding = [&](const Value& value) {
            const Value encoded = encodedIn(value);
            // An empty encoding counts as none.
            return encoded && totalUnits(encoded) != 0;
        };
        const bool bothEncoded = isComparing(a.world) && !leaveEncoded && hasEncoding(a) && hasEncoding(b);
        // With a decoded value on one side only, the two differ, unless this is a comparison in
        // which both also have an encoding that may be used. Then the encodings decide below.
        if ((x || y) && !bothEncoded) return false;
    }
    return leaveEncoded || sameValue(encodedIn(a), encodedIn(b));
}

} // namespace

// ---- DEFAULT values ----

Value valueOrDefault(const Value& structure, const VyrFieldEntry& field)
{
    // The result is a null value if the component is absent and has no DEFAULT, so callers must
    // expect one.
    if (!isPresent(structure, field)) return defaultOf(structure.world, field);
    return valueIn(structure.world, structure.table().types[field.type], structure.at + field.offset);
}

namespace {

// A DEFAULT value has few elements, which are matched one by one. Digests would take all that the other elements hold, at each
// level of a type that has such a component within itself.
bool sameFewInAnyOrder(const Value& a, const Value& b)
{
    const Elements x{a};
    const Elements y{b};
    const std::uint64_t count = y.count();
    // The limit also keeps the bits below within an unsigned.
    if (count > 8) return sameInAnyOrder(a, b);
    unsigned matched = 0; // a bit for each element of y
    for (const Value element : x) {
        auto other = y.begin();
        unsigned bit = 1;
        for (; other != y.end(); ++other, bit <<= 1)
            if (!(matched & bit) && sameValue(element, *other)) break;
        if (other == y.end()) return false;
        matched |= bit;
    }
    // All bits must be set, or y has elements left over. For 3 elements that is 7, for none it is
    // 0.
    return matched == (1u << count) - 1 && !x.missing() && !y.missing();
}

// As sameObject, but a REAL is compared by its value: decoders give NOT-A-NUMBER other octets than C tables do.
bool sameAsDefault(const Value& a, const Value& b)
{
    if (!a || !b) return a.at == b.at;
    switch (a.kind().family) {
        case Family::real: return sameReal(a, b);
        // Passes itself on, so that a REAL deep within a structure is still compared by its value.
        case Family::structure: return sameComponents(a, b, sameAsDefault);
        case Family::setOf: return sameFewInAnyOrder(a, b);
        // A choice with nothing chosen is not the DEFAULT, whatever the other side holds.
        case Family::choice: return chosenAlternative(a).field && sameAlternative(a, b, sameAsDefault);
        default: return sameObject(a, b);
    }
}

} // namespace

bool isDefault(VyrGlobal& world, const VyrFieldEntry& field, const void* place)
{
    const Value value = defaultOf(world, field);
    // Without a DEFAULT nothing can equal it, so the answer is false.
    return value && sameAsDefault(valueIn(world, value.type, place), value);
}

// ---- The two comparators ----

namespace {

// Kinds that no control table has. The unused ones compare octet by octet, but 82 stands for no value at all: meeting it is an
// internal error.
[[gnu::noinline]] bool sameOfNoKind(const Value& a, const Value& b)
{
    constexpr std::uint32_t afterAllInUse = VYR_KIND_TIME + 1;
    // Kinds in use that belong to no family have nothing to compare here.
    if (a.type.kind < afterAllInUse) return true;
    if (a.type.kind < VYR_KIND_COUNT && a.type.kind != 82) return sameOctets(a, b);
    // Numbers from VYR_KIND_COUNT on end here as well as 82. The error is reported and the two
    // count as different.
    report(a.world, Row::impossible, 2002);
    return false;
}

} // namespace

bool sameValue(const Value& a, const Value& b)
{
    // Must come first, since the cases below read through these pointers. Two absent values are
    // equal; an absent and a present one are not.
    if (!a || !b) return a.at == b.at;
    switch (a.kind().family) {
        case Family::none:
        case Family::classField:
        case Family::null: return true;
        case Family::integer:
        case Family::enumerated: return sameNumber(a.at, b.at, a.type.size);
        case Family::boolean: return sameBoolean(a.at, b.at);
        case Family::real: return sameReal(a, b);
        case Family::hugeInteger: return sameHugeInteger(a, b);
        case Family::characterString:
            // Must be tested before the string comparison, which would tell apart two texts that
            // stand for the same time.
            if (isClockText(a.type)) return sameTime(textOf(a), textOf(b), timeType(a.type.subKind));
            return sameString(a, b);
        case Family::bitString:
        case Family::octetString:
        case Family::any:
        case Family::encodedOid: return sameString(a, b);
        case Family::timeText: return sameTime(textOf(a), textOf(b));
        case Family::timeStruct: return sameTime(a.load<VyrTimeStruct>(), b.load<VyrTimeStruct>(), timeTypeOfStruct(a.type));
        case Family::objectIdentifier: return sameArcs(a, b);
        case Family::structure:
        case Family::choice:
        case Family::sequenceOf: return sameParts(a, b);
        case Family::setOf: return sameInAnyOrder(a, b);
        case Family::openType: return sameOpenType(a, b);
        case Family::containing: return sameContaining(a, b);
    }
    // The switch has no default, so a family without a case would end here and count as unequal.
    return false;
}

bool sameObject(const Value& a, const Value& b)
{
    if (!a || !b) return a.at == b.at;
    switch (a.kind().family) {
        case Family::integer:
        case Family::enumerated: return sameNumber(a.at, b.at, a.type.size);
        case Family::structure: return sameComponents(a, b, sameObject);
        // Unlike in sameValue, two choices with nothing chosen are not equal here.
        case Family::choice: return chosenAlternative(a).field && sameAlternative(a, b, sameObject);
        // A plain REAL must match octet by octet, so two NOT-A-NUMBERs with different octets
        // differ. Other kinds of REAL are compared by value.
        case Family::real: return a.type.kind == VYR_KIND_REAL ? sameOctets(a, b) : sameReal(a, b);
        case Family::none: return sameOfNoKind(a, b);
        // Lists end here too, so their elements are compared with sameValue and not with this
        // stricter comparison.
        default: return sameValue(a, b);
    }
}

} // namespace vyr
