/*
 * Compares values that have parts with the constants of single value constraints. matchParts
 * chooses how to walk the pair: by components, by chosen alternative or by elements. Each pair of
 * parts then goes to matchLeaf or back to matchParts, so the recursion follows the nesting of the
 * value. Parts merges the results of components and elements, and the walk stops at the first
 * difference.
 */
#include <cstring>

#include "core/call/call.hpp"
#include "core/model/components.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "values/compare/compare.hpp"
#include "values/constraints/check.hpp"
#include "values/constraints/single_value.hpp"

namespace vyr {
namespace {

Match matchPart(const Value& value, const Value& constant)
{
    // Two absent parts are the same, and an absent one differs from a present one. Nothing may
    // read the kind of a part before this test.
    if (!value || !constant) return matchIf(!value && !constant);
    return value.kind().hasParts() ? matchParts(value, constant) : matchLeaf(value, constant);
}

// Combines the matches of parts: different if one differs, else notCompared if one is.
class Parts
{
public:
    bool add(Match match)
    {
        // Same and ignored leave the result alone, so same, notCompared, ignored gives
        // notCompared. A later difference replaces it, since one differing part settles the whole.
        if (match == Match::different || match == Match::notCompared) all_ = match;
        return match != Match::different;
    }
    Match all() const { return all_; }

private:
    Match all_ = Match::same;
};

// Open types are compared by their decoded values.
Match matchOpenType(const Value& value, const Value& constant)
{
    const OpenTypeParts a = openTypeParts(value);
    const OpenTypeParts b = openTypeParts(constant);
    // If either side has no decoded value, the comparison is left out and the part counts as the
    // same.
    if (!a.decoded || !b.decoded) return Match::same;
    if (a.pdu != b.pdu) return Match::different;
    // The PDU numbers are equal by now, so one type serves both contents.
    const VyrTypeEntry* const type = findContentsPdu(value.world, value.table(), a.pdu);
    if (!type) raise(value.world, Row::badOpenTypePdu, a.pdu);
    const auto contents = [type](const Value& openType, const std::uint8_t* decoded) {
        return valueIn(openType.world, *type, openType.mapped(decoded, placeSize(*type)));
    };
    return matchIf(sameObject(contents(value, a.decoded), contents(constant, b.decoded)));
}

Match matchComponent(const Value& value, const Value& constant)
{
    if (!value || !constant) return matchPart(value, constant);
    // As a component, a SET OF is passed over and the other components decide. Given to
    // matchParts, it would make the whole value notCompared.
    if (value.kind().family == Family::setOf) return Match::same;
    return value.type.kind == VYR_KIND_OPEN_TYPE ? matchOpenType(value, constant) : matchPart(value, constant);
}

Match matchComponents(const Value& value, const Value& constant)
{
    const auto fields = fieldsOf(value.table(), value.type);
    const auto others = fieldsOf(value.table(), constant.type);
    // Fields are paired by their position, so each field of the value needs a partner. With 3
    // fields against 4, the first three are compared.
    if (fields.size() > others.size()) return Match::notCompared;
    Parts parts;
    for (std::size_t i = 0; i < fields.size(); ++i) {
        // A component absent on both sides is skipped. If only one side lacks it, its DEFAULT
        // stands in: with DEFAULT 5, leaving it out matches a constant that says 5.
        if (isRemoved(fields[i]) || (!isPresent(value, fields[i]) && !isPresent(constant, others[i]))) continue;
        if (!parts.add(matchComponent(valueOrDefault(value, fields[i]), valueOrDefault(constant, others[i])))) break;
    }
    return parts.all();
}

Match matchAlternatives(const Value& value, const Value& constant)
{
    const Component chosen = chosenAlternative(value);
    // Without a chosen alternative there is nothing to compare.
    if (!chosen.field) return Match::same;
    const Component other = chosenAlternative(constant);
    if (chosen.number != other.number || !other.field) return Match::different;
    return chosen.present() ? matchComponent(chosen.value(), other.value()) : Match::same;
}

// Both are packed arrays of numbers of one kind and width, so memcmp can compare them.
bool areAlike(const VyrTypeEntry& list, const VyrTypeEntry& element, const VyrTypeEntry& otherList, const VyrTypeEntry& other)
{
    const Family family = kindInfo(element).family;
    const bool isNumber = family == Family::integer || family == Family::enumerated;
    // The list's count is the distance between its elements here. Equal to lenWidth, it leaves no
    // padding, whose octets could differ between equal lists. Pointers are excluded because memcmp
    // would compare addresses.
    return isNumber && element.kind == other.kind && element.lenWidth == other.lenWidth && list.count == element.lenWidth &&
           otherList.count == element.lenWidth && !((element.flags | other.flags) & VYR_TYPE_POINTER);
}

Match matchElements(const Value& value, const Value& constant)
{
    const Elements a{value};
    const Elements b{constant};
    // Comes before the test for missing lists, so a list of such elements raises no error.
    if (alwaysPasses(a.elementType())) return Match::ignored;
    if (a.missing() || b.missing()) raise(value.world, Row::nullInInput);
    auto element = a.begin();
    auto other = b.begin();
    if (value.kind().links == Links::none) {
        const std::uint64_t count = a.count();
        // Arrays know their length, so unequal ones are told apart without reading an element.
        // Linked lists show it only at the end of the walk.
        if (value.length() != constant.length() || count != b.count()) return Match::different;
        if (count != 0 && areAlike(value.type, a.elementType(), constant.type, b.elementType()))
            return matchIf(std::memcmp(element.place(), other.place(), count * value.type.count) == 0);
    }
    Parts parts;
    for (; element != a.end() && other != b.end(); ++element, ++other)
        if (!parts.add(matchPart(*element, *other))) return Match::different;
    // Both must run out together: after two equal pairs, a list of 3 still differs from a list of
    // 2.
    return element == a.end() && other == b.end() ? parts.all() : Match::different;
}

} // namespace

Match matchParts(const Value& value, const Value& constant)
{
    if (value.type.kind == VYR_KIND_CHOICE) return matchAlternatives(value, constant);
    // Values of different kinds, such as an array and a linked list, have no common walk.
    if (value.type.kind != constant.type.kind || value.kind().family == Family::setOf) return Match::notCompared;
    return value.kind().isList() ? matchElements(value, constant) : matchComponents(value, constant);
}

} // namespace vyr
