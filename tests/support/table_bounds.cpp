#include "tests/support/table_bounds.hpp"

#include <algorithm>
#include <limits>

#include "core/table/kind.hpp"
#include "tests/support/table_alphabets.hpp"
#include "tests/support/table_builder.hpp"

namespace vyr::test {

namespace {

bool isSized(Asn1 type)
{
    return type == Asn1::bitString || type == Asn1::octetString || type == Asn1::restrictedString || type == Asn1::sequenceOf ||
           type == Asn1::setOf;
}

// Octets that OER gives any number between the bounds; 0: as many as it needs, and their length.
std::uint32_t fixedOctets(const Constraint& constraint)
{
    if (constraint.isExtensible || !constraint.lower || !constraint.upper) return 0;
    const bool isSigned = constraint.lower->negative();
    for (const std::uint32_t width : {1, 2, 4, 8})
        if (constraint.lower->in(width, isSigned) && constraint.upper->in(width, isSigned)) return width;
    return 0;
}

// What the encodings of an INTEGER go by, beside its bounds: the octets that OER writes in the upper half; for a huge one the
// bits of PER's offset in the lower half, where 256 stands for the range of one whole octet.
std::uint32_t numberFormat(const Constraint& constraint, const VyrTypeEntry& entry)
{
    std::uint32_t format = fixedOctets(constraint) << 16;
    if (entry.kind == VYR_KIND_HUGE_INTEGER && constraint.lower && constraint.upper) {
        const Number range = *constraint.upper - *constraint.lower;
        format |= range == Number{255} ? 256 : range.bits();
    }
    return format;
}

// The alphabet decides how many bits PER gives a character.
void describeAlphabet(TableRecords& records, const Type& type, VyrTypeEntry& entry)
{
    const bool isWide = entry.kind == VYR_KIND_BMP_STRING || entry.kind == VYR_KIND_UNIVERSAL_STRING;
    std::u32string alphabet = alphabetOf(type.universalTag);
    if (type.constraint && type.constraint->alphabet && (!alphabet.empty() || (isWide && type.universalTag != 12))) {
        const std::u32string& permitted = *type.constraint->alphabet;
        if (alphabet.empty()) alphabet = permitted;
        std::erase_if(alphabet, [&permitted](char32_t character) { return permitted.find(character) == permitted.npos; });
    }
    if (alphabet.empty()) {
        entry.count = 8 * (isWide ? type.shape->element->size : 1);
        return;
    }
    entry.count = Number{alphabet.size() - 1}.bits();
    entry.index = alphabetTables(records, alphabet, isWide);
}

// The room in place or behind the pointer, in the kind's unit. Texts count their NUL.
void limitSize(const Constraint& constraint, VyrTypeEntry& entry)
{
    const bool heldInPlace = entry.bound >= 0;
    if (!constraint.upper || (heldInPlace && constraint.isExtensible)) return;
    const std::optional<std::uint64_t> upper = constraint.upper->in(4, false);
    if (!upper || *upper >= std::numeric_limits<std::int32_t>::max()) return;
    const bool hasNul = kindInfo(entry).form == vyr::Form::text;
    const auto limit = static_cast<std::int32_t>(*upper + hasNul);
    entry.bound = heldInPlace ? std::min(entry.bound, limit) : limit;
}

// The node that the coders read comes first, marked so that the checker passes over it.
void addBounds(TableRecords& records, const Constraint& constraint, const VyrTypeEntry& entry,
               std::vector<VyrConstraintNode>& list)
{
    const bool mayBeNegative = entry.kind == VYR_KIND_INTEGER || entry.kind == VYR_KIND_HUGE_INTEGER;
    std::optional<Number> lower = constraint.lower;
    if (!lower && constraint.upper && !mayBeNegative) lower = 0;
    if (!lower) return;
    const ConstraintKind kind = constraint.upper ? ConstraintKind::bounds : ConstraintKind::lowerBound;
    list.push_back(
        {static_cast<std::uint8_t>(ConstraintOperator::marker), static_cast<std::uint8_t>(kind), 0,
         constraint.upper ? boundsData(records, entry, lower, constraint.upper) : numberData(records, entry, *lower)});
}

// X.696 27: all others have a length, also with a fixed SIZE.
bool hasKnownMultiplier(const Type& type)
{
    constexpr int tags[] = {18, 19, 22, 26, 28, 30};
    return type.asn1 != Asn1::restrictedString || std::ranges::find(tags, type.universalTag) != std::end(tags);
}

} // namespace

void constrain(TableBuilder& t, const Type& type, VyrTypeEntry& entry)
{
    // UTF-8 characters differ in length, so their number bounds nothing that the coders see.
    const bool isUtf8 = type.asn1 == Asn1::restrictedString && type.universalTag == 12;
    const bool isSizedType = isSized(type.asn1) && !isUtf8;
    if (kindInfo(entry).family == Family::characterString) describeAlphabet(t.records(), type, entry);
    if (type.constraint) {
        const Constraint& constraint = *type.constraint;
        entry.flags |= VYR_TYPE_CONSTRAINED;
        if (constraint.isExtensible) entry.flags |= VYR_TYPE_EXTENSIBLE;
        if (type.asn1 == Asn1::integer) entry.count = numberFormat(constraint, entry);
        if (isSizedType) {
            limitSize(constraint, entry);
            if (constraint.isExtensible) entry.flags |= VYR_TYPE_ROOT_SIZE;
            const bool isFixed = !constraint.isExtensible && constraint.lower && constraint.lower == constraint.upper;
            if (isFixed && !kindInfo(entry).isList() && hasKnownMultiplier(type)) entry.flags |= VYR_TYPE_FIXED_SIZE;
        }
        std::vector<VyrConstraintNode> marker;
        if (type.asn1 == Asn1::integer || isSizedType) addBounds(t.records(), constraint, entry, marker);
        if (!marker.empty()) entry.flags |= VYR_TYPE_PER_BOUNDS;
        entry.constraint = t.constraintList(constraint, entry, marker);
    }
    const bool isCounted = isSized(type.asn1) || type.asn1 == Asn1::objectIdentifier || type.asn1 == Asn1::relativeOid ||
                           type.asn1 == Asn1::any || entry.kind == VYR_KIND_REAL_DECIMAL;
    if (isCounted && entry.bound >= 0) entry.flags |= VYR_TYPE_SIZE_BOUNDED;
}

} // namespace vyr::test
