/*
 * Turns the constraints of one type into a set of numbers and a set of characters, so that a value
 * can be tested against these two alone. allowedValues() drives the work: Reduction walks the
 * constraint nodes, then the domain of the field, the listed enumerators and the built-in alphabet
 * narrow what it found. Numbers of signed types stay biased by signBias throughout. The sets may
 * turn out too small but must not turn out too large, which is why subsets are combined by union
 * and intersection alone. An empty optional ends the descent and leaves the type to the evaluator.
 */
#include "values/constraints/allowed_values.hpp"

#include <algorithm>

#include "values/compare/leaves.hpp"
#include "values/constraints/built_in.hpp"
#include "values/constraints/characters.hpp"

namespace vyr {

// ---- Sets of numbers ----

void NumberSet::add(Interval interval)
{
    // An empty interval is normal input: intersect() and the two conversions below produce one,
    // such as {1, 0}, when nothing is left.
    if (interval.lower > interval.upper) return;
    // True when at least one number lies free between the two, so 1..3 and 4..6 merge into 1..6
    // while 1..3 and 5..6 stay apart. The comparison comes first to keep the subtraction from
    // wrapping; a.upper + 1 would wrap at UINT64_MAX.
    const auto liesBefore = [](const Interval& a, const Interval& b) { return a.upper < b.lower && b.lower - a.upper > 1; };
    NumberSet result;
    const auto append = [&result](const Interval& next) {
        // Intervals arrive in ascending order, so a full set loses the highest ones.
        if (result.count_ < result.intervals_.size()) result.intervals_[result.count_++] = next;
    };
    std::size_t i = 0;
    for (; i < count_ && liesBefore(intervals_[i], interval); ++i) append(intervals_[i]);
    // Whatever overlaps or touches the new interval is absorbed in it. Adding 5..9 to 1..3 and
    // 10..12 copies 1..3, then grows to 5..12 because 10 directly follows 9.
    for (; i < count_ && !liesBefore(interval, intervals_[i]); ++i)
        interval = {std::min(interval.lower, intervals_[i].lower), std::max(interval.upper, intervals_[i].upper)};
    append(interval);
    for (; i < count_; ++i) append(intervals_[i]);
    *this = result;
}

void NumberSet::unite(const NumberSet& other)
{
    for (const Interval& interval : other.intervals()) add(interval);
}

// Pairs that don't overlap give lower > upper, which add() ignores: 1..3 with 5..9 gives {5, 3}.
// The result is built aside because both loops still read the old intervals.
void NumberSet::intersect(const NumberSet& other)
{
    NumberSet result;
    for (const Interval& a : intervals())
        for (const Interval& b : other.intervals()) result.add({std::max(a.lower, b.lower), std::min(a.upper, b.upper)});
    *this = result;
}

namespace {

using Allowed = std::optional<AllowedValues>;

bool isNumber(const VyrTypeEntry& type)
{
    return kindInfo(type).family == Family::integer || kindInfo(type).family == Family::enumerated;
}

// Signed bounds, as numbers of a type that may be unsigned.
NumberSet::Interval signedInterval(const VyrTypeEntry& type, std::int64_t lower, std::int64_t upper)
{
    const auto bits = [](std::int64_t number) { return static_cast<std::uint64_t>(number); };
    // The flip puts -1 at 2^63 - 1 and 0 at 2^63, so they compare correctly as unsigned numbers.
    if (kindInfo(type).isSigned) return {bits(lower) ^ signBias, bits(upper) ^ signBias};
    // An unsigned type holds no negative number: -5..10 becomes 0..10, and -5..-1 becomes the
    // empty {1, 0}.
    return upper < 0 ? NumberSet::Interval{1, 0} : NumberSet::Interval{bits(std::max<std::int64_t>(lower, 0)), bits(upper)};
}

// And the other way round.
NumberSet::Interval unsignedInterval(const VyrTypeEntry& type, std::uint64_t lower, std::uint64_t upper)
{
    if (!kindInfo(type).isSigned) return {lower, upper};
    // A signed type ends at 2^63 - 1, so a greater upper bound is cut there, and a lower bound
    // beyond it leaves nothing.
    return lower >= signBias ? NumberSet::Interval{1, 0}
                             : NumberSet::Interval{lower ^ signBias, std::min(upper, signBias - 1) ^ signBias};
}

// ---- Operators ----

void intersect(AllowedValues& all, const AllowedValues& next)
{
    all.numbers.intersect(next.numbers);
    // No set of characters means no demand on them, so the other side's set is taken as it is. The
    // numbers need no such case, since they start out as the full range.
    if (next.characters) all.characters = all.characters ? *all.characters & *next.characters : *next.characters;
}

// FROM ("ab") | FROM ("cd") does not allow "ac": of two alternatives with different alphabets only the first is kept.
void unite(AllowedValues& all, const AllowedValues& next)
{
    // Equal also covers two sides without characters, as in 1..10 | 20. SIZE (1..4) | FROM ("a")
    // goes on instead and keeps 1..4 with all 256 characters.
    if (all.characters == next.characters) return all.numbers.unite(next.numbers);
    if (!all.characters) all.characters = Latin1Set{}.set(); // the evaluator reads them for the second
}

// ---- Lists of nodes ----

class Reduction
{
public:
    // The type stays the one being reduced through the whole descent, while Context::constants
    // changes to that of an included type. An object is good for one reduction, as its limits are
    // not reset.
    Reduction(const VyrControlTable& table, const VyrTypeEntry& type) : table_{table}, type_{type} {}

    Allowed ofType() { return ofList(type_.constraint, {type_, false, false}); }

private:
    struct Context
    {
        const VyrTypeEntry& constants; // as in Operand
        bool included;
        bool inSize; // the nodes hold sizes
    };

    // Only lists with one operator throughout: all unions, or all intersections.
    Allowed ofList(std::size_t list, const Context& context)
    {
        const std::size_t first = skipMarkers(table_, list);
        // The first node's operator stands for the list. Later nodes must repeat it or carry last,
        // so a list that mixes intersection and union is given up, as are operators ordered after
        // unionWith.
        const ConstraintOperator op = operatorOf(table_.constraints[first]);
        if (op > ConstraintOperator::unionWith || depth_ == deepest) return std::nullopt;
        if (op == ConstraintOperator::last && kindOf(table_.constraints[first]) == ConstraintKind::none) return AllowedValues{};

        // The early returns below leave depth_ raised. That does no harm, because an empty
        // optional ends the whole reduction.
        ++depth_;
        Allowed all;
        for (const VyrConstraintNode& node : ConstraintNodes{table_, first}) {
            if (nodesLeft_ == 0 || (operatorOf(node) != op && operatorOf(node) != ConstraintOperator::last))
                return std::nullopt;
            // Not given back when the list is done, so a list reached twice is paid for twice.
            --nodesLeft_;
            const Allowed next = context.inSize ? ofSizeNode(node, context) : ofNode(node, context);
            if (!next) return std::nullopt;
            if (!all)
                all = next;
            else
                op == ConstraintOperator::unionWith ? unite(*all, *next) : intersect(*all, *next);
        }
        --depth_;
        return all;
    }

    // The root, and the additions where a strict check accepts them. Other checks accept more.
    Allowed ofExtensible(const VyrConstraintNode& node, const Context& context)
    {
        Allowed all = ofList(indexIn(node), context);
        // Additions of an included type don't count. Otherwise those in a SIZE do, and elsewhere
        // the type must be marked extensible: INTEGER (1..10 | 20, ..., 30) then gains 30.
        // Additions that can't be reduced give up the root as well.
        const bool countsAdditions = !context.included && (context.inSize || type_.flags & VYR_TYPE_EXTENSIBLE);
        if (!all || secondIndexIn(node) == 0 || !countsAdditions) return all;
        const Allowed additions = ofList(secondIndexIn(node), context);
        if (!additions) return std::nullopt;
        unite(*all, *additions);
        return all;
    }

    Allowed ofNode(const VyrConstraintNode& node, const Context& context)
    {
        switch (kindOf(node)) {
            case ConstraintKind::bounds:
            case ConstraintKind::lowerBound: return AllowedValues{}; // for the coders only
            case ConstraintKind::nested: return ofList(indexIn(node), context);
            case ConstraintKind::extensible: return ofExtensible(node, context);
            case ConstraintKind::includedType: {
                // The included list is read with the width and sign of its own type but still
                // applied to type_, so one-octet bounds can limit a four-octet INTEGER.
                const VyrTypeEntry& included = table_.types[indexIn(node)];
                return isConstrained(included) ? ofList(included.constraint, {included, true, false}) : AllowedValues{};
            }
            case ConstraintKind::singleValue: return ofNumbers(node, context.constants, 0);
            case ConstraintKind::range:
                return kindInfo(type_).family == Family::integer ? ofNumbers(node, context.constants, 1) : std::nullopt;
            case ConstraintKind::size: return ofSize(node, {context.constants, context.included, true});
            case ConstraintKind::alphabet:
            case ConstraintKind::alphabetWithBase:
            case ConstraintKind::alphabetWide:
                if (!hasCharacters(type_)) return AllowedValues{};
                return AllowedValues{.characters = permittedLatin1(table_, context.constants, node)};
            default: return std::nullopt;
        }
    }

    // last: the position of the upper bound in the node's data.
    Allowed ofNumbers(const VyrConstraintNode& node, const VyrTypeEntry& constants, int last) const
    {
        // This also catches single values of strings and other types that are no numbers.
        if (!isNumber(type_) || kindInfo(constants).family != kindInfo(type_).family) return std::nullopt;
        const int width = constants.lenWidth;
        const std::uint8_t* const lower = addressIn(node);
        // For a single value last is 0, which makes both bounds the same octets. In a range of
        // four-octet constants the upper bound starts at octet 4.
        const std::uint8_t* const upper = lower + last * width;
        const NumberSet::Interval interval =
            kindInfo(constants).isSigned ? signedInterval(type_, loadSigned(lower, width), loadSigned(upper, width))
                                         : unsignedInterval(type_, loadUnsigned(lower, width), loadUnsigned(upper, width));
        return AllowedValues{{interval.lower, interval.upper}};
    }

    Allowed ofSize(const VyrConstraintNode& node, const Context& context)
    {
        // Where the size goes unchecked, the constraint leaves the full range instead of giving
        // up.
        if (!hasCheckedSize(type_) || kindInfo(context.constants).isSegmented()) return AllowedValues{};
        // An extensible node is handled here, at the head of the SIZE, because ofSizeNode() gives
        // up on it.
        const VyrConstraintNode& first = table_.constraints[skipMarkers(table_, indexIn(node))];
        return kindOf(first) == ConstraintKind::extensible ? ofExtensible(first, context) : ofList(indexIn(node), context);
    }

    Allowed ofSizeNode(const VyrConstraintNode& node, const Context& context)
    {
        const ConstraintKind kind = kindOf(node);
        if (kind == ConstraintKind::nested) return ofList(indexIn(node), context);
        if (kind != ConstraintKind::singleValue && kind != ConstraintKind::range) return std::nullopt;
        const int width = context.constants.lenWidth;
        // Trailing zero bits mean nothing in a BIT STRING with named bits, so a value may be
        // shorter than the lower bound: SIZE (4..8) becomes 0..8.
        const std::uint64_t lower = hasNamedBits(type_) ? 0 : loadUnsigned(addressIn(node), width);
        return AllowedValues{{lower, loadUnsigned(addressIn(node) + (kind == ConstraintKind::range ? width : 0), width)}};
    }

    // Lists are shared, so without limits the work for one type could grow exponentially with the table.
    static constexpr int deepest = 8;
    int nodesLeft_ = 256;
    int depth_ = 0;

    const VyrControlTable& table_;
    const VyrTypeEntry& type_;
};

NumberSet enumeratorsOf(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const auto [root, additions] = knownEnumerators(table, type);
    NumberSet numbers;
    if (table.flags & VYR_TABLE_ENUM_INDEXES) {
        // Numbers are positions here: three root values and two additions give 0..4. With none the
        // upper bound is -1, which yields an empty interval for signed and unsigned types alike.
        numbers.add(signedInterval(type, 0, static_cast<std::int64_t>(root.values.size() + additions.values.size()) - 1));
        return numbers;
    }
    // Neighbours merge in add(), so 0, 1 and 2 take up one interval, and it is gaps that use up
    // the capacity.
    for (const std::span<const std::int32_t> values : {root.values, additions.values})
        for (const std::int32_t value : values) numbers.add(signedInterval(type, value, value));
    return numbers;
}

} // namespace

NumberSet::Interval domainOf(const VyrTypeEntry& type)
{
    const KindInfo& kind = kindInfo(type);
    const bool hasField = isNumber(type) || (hasCheckedSize(type) && kind.links == Links::none && kind.form != Form::text);
    const int width = type.lenWidth;
    // The full range leaves the later intersection without effect.
    if (!hasField || width >= 8) return {0, UINT64_MAX};
    // Widths between the usual ones round down, 3 octets to 16 bits, which keeps the set within
    // the field.
    const std::uint64_t greatest = width < 2 ? UINT8_MAX : width < 4 ? UINT16_MAX : UINT32_MAX;
    // For one octet greatest / 2 is 127, which gives signBias - 128 to signBias + 127, the biased
    // form of -128..127.
    return kind.isSigned ? NumberSet::Interval{signBias - greatest / 2 - 1, signBias + greatest / 2}
                         : NumberSet::Interval{0, greatest};
}

std::optional<AllowedValues> allowedValues(const VyrControlTable& table, const VyrTypeEntry& type)
{
    if (isConstrained(type) && !table.constraints) return std::nullopt;
    const KindInfo& kind = kindInfo(type);
    if (kind.family == Family::enumerated && type.index == 0) return std::nullopt; // the table doesn't list its enumerators
    Allowed allowed = isConstrained(type) ? Reduction{table, type}.ofType() : AllowedValues{};
    if (!allowed) return std::nullopt;

    const NumberSet::Interval domain = domainOf(type);
    // INTEGER (0..1000) in one unsigned octet ends up as 0..255 here.
    allowed->numbers.intersect({domain.lower, domain.upper});
    if (kind.family == Family::enumerated) allowed->numbers.intersect(enumeratorsOf(table, type));
    // Sets the characters even where no FROM did, so those of an unconstrained PrintableString are
    // tested too.
    if (hasBuiltInAlphabet(type)) intersect(*allowed, {.characters = builtInLatin1(type)});

    // In ASCII, and only there, an octet of UTF-8 is a character.
    if (isHeldInUtf8(type) && isConstrained(type)) intersect(*allowed, {.characters = Latin1Set{}.set() >> 128});
    // Where elements or characters are to be read, a number above roomInPlace() must not count as
    // allowed.
    if (kind.form == Form::varying && (kind.isList() || allowed->characters))
        allowed->numbers.intersect({0, roomInPlace(type)});
    return allowed;
}

} // namespace vyr
