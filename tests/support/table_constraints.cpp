/*
 * Builds the value, size and character constraints of the test tables. Numbers are big-endian
 * two's complement octets of varying length, which are turned into bounds laid out for the type at
 * hand. A Constraint carries a chain of nodes, each with a function that yields its table data,
 * and beside it the bounds and alphabet known so far; combining two constraints updates both. The
 * functions get the builder and the type entry only when they are called, so one constraint can
 * serve types of different widths.
 */
#include "tests/support/table_constraints.hpp"

#include <algorithm>
#include <bit>
#include <iterator>

#include "tests/support/table_alphabets.hpp"
#include "tests/support/table_builder.hpp"

namespace vyr::test {

// ---- Numbers ----

void Number::shorten()
{
    // A first octet is needless if it only repeats the sign of the next: 00 7F shrinks to 7F, but
    // 00 80 stays, as 80 alone would be negative. At least one octet remains. Comparison relies on
    // this shortest form, because it goes by length first.
    const auto needless = [this] {
        return octets_.size() > 1 && ((octets_[0] == 0x00 && octets_[1] < 0x80) || (octets_[0] == 0xFF && octets_[1] >= 0x80));
    };
    while (needless()) octets_.erase(octets_.begin());
}

// Gives the number as 64 bits, or nothing if it doesn't fit width octets, where width is at most
// 8. An unsigned number may drop its sign octet, so 200, held as 00 C8, fits one octet. Negative
// numbers start from all ones, which extends the sign: FE becomes 0xFFFFFFFFFFFFFFFE.
std::optional<std::uint64_t> Number::in(std::size_t width, bool isSigned) const
{
    const bool signOctet = !isSigned && octets_.size() > 1 && octets_.front() == 0;
    if ((!isSigned && negative()) || octets_.size() - signOctet > width) return std::nullopt;
    std::uint64_t number = negative() ? ~std::uint64_t{0} : 0;
    for (const std::uint8_t octet : octets_) number = number << 8 | octet;
    return number;
}

// With equal signs the longer number is the greater one if positive and the lesser one if
// negative. At equal length and sign, comparing unsigned octets from the front gives the right
// order for two's complement: FE, which is -2, comes before FF, which is -1.
std::strong_ordering operator<=>(const Number& a, const Number& b)
{
    if (a.negative() != b.negative()) return a.negative() ? std::strong_ordering::less : std::strong_ordering::greater;
    if (a.octets_.size() != b.octets_.size())
        return a.negative() ? b.octets_.size() <=> a.octets_.size() : a.octets_.size() <=> b.octets_.size();
    return a.octets_ <=> b.octets_;
}

Number operator-(const Number& a, const Number& b)
{
    // One octet more than the longer one has holds any difference.
    std::vector<std::uint8_t> difference(std::max(a.octets_.size(), b.octets_.size()) + 1);
    // Reads both numbers as if they had the length of the result, filling the front with the sign.
    const auto octet = [&difference](const Number& number, std::size_t place) -> int {
        const std::size_t missing = difference.size() - number.octets_.size();
        return place < missing ? (number.negative() ? 0xFF : 0x00) : number.octets_[place - missing];
    };
    int borrow = 0;
    // Goes from the last octet to the first, as the borrow moves towards the front. For 5 - 7 the
    // last place gives -2, stored as FE with a borrow, and the place before it gives FF: FF FE is
    // -2.
    for (std::size_t place = difference.size(); place-- > 0;) {
        const int result = octet(a, place) - octet(b, place) - borrow;
        difference[place] = static_cast<std::uint8_t>(result);
        borrow = result < 0;
    }
    return Number{std::move(difference)};
}

// Counts the significant bits of a number that is not negative: 300 is 01 2C and has 8 + 1 = 9,
// and 0 has none.
unsigned Number::bits() const
{
    const bool signOctet = octets_.size() > 1 && octets_.front() == 0;
    const std::size_t size = octets_.size() - signOctet;
    return static_cast<unsigned>(8 * (size - 1) + std::bit_width(octets_[signOctet]));
}

// ---- Bounds in memory ----

namespace {

// Builds the image of a counted value: the length at the start and the address of the octets at
// dataOffset. The octets go into the records first because their address is part of the image.
// Padding between the two stays zero.
std::uintptr_t hugeInteger(TableRecords& records, const VyrTypeEntry& type, const Number& number)
{
    const std::vector<std::uint8_t>& octets = number.octets();
    std::vector<std::uint8_t> value(type.size);
    const std::uintptr_t address = records.address(octets.data(), octets.size());
    storeInteger(value.data(), type.lenWidth, octets.size());
    std::memcpy(&value[type.dataOffset], &address, sizeof address);
    return records.address(value.data(), value.size());
}

void append(std::vector<std::uint8_t>& data, const VyrTypeEntry& type, const Number& number)
{
    const std::optional<std::uint64_t> bits = number.in(type.lenWidth, type.kind == VYR_KIND_INTEGER);
    if (!bits) cannot("a bound does not fit its type");
    // Least significant octet first, as a little-endian machine reads it: 300 in two octets is 2C
    // 01.
    for (int shift = 0; shift < 8 * type.lenWidth; shift += 8) data.push_back(static_cast<std::uint8_t>(*bits >> shift));
}

Number least(const VyrTypeEntry& type)
{
    return type.kind == VYR_KIND_INTEGER ? Number{std::int64_t{-1} << (8 * type.lenWidth - 1)} : Number{0};
}

Number greatest(const VyrTypeEntry& type)
{
    // Needs a width from 1 to 8. One octet gives 255, and halving it gives 127 for the signed
    // kind.
    const std::uint64_t all = ~std::uint64_t{0} >> (64 - 8 * type.lenWidth);
    return Number{type.kind == VYR_KIND_INTEGER ? all >> 1 : all};
}

} // namespace

std::uintptr_t numberData(TableRecords& records, const VyrTypeEntry& type, const Number& number)
{
    if (type.kind == VYR_KIND_HUGE_INTEGER) return hugeInteger(records, type, number);
    std::vector<std::uint8_t> data;
    append(data, type, number);
    return records.address(data.data(), data.size());
}

// A pair of plain integers can't leave one out, so a missing bound becomes the extreme of the
// type: from 0 upwards in an unsigned octet is 00 FF. Huge integers have no extreme and are given
// by address, where 0 says that there is no bound.
std::uintptr_t boundsData(TableRecords& records, const VyrTypeEntry& type, const std::optional<Number>& lower,
                          const std::optional<Number>& upper)
{
    if (type.kind == VYR_KIND_HUGE_INTEGER) {
        const std::uintptr_t bounds[] = {lower ? hugeInteger(records, type, *lower) : 0,
                                         upper ? hugeInteger(records, type, *upper) : 0};
        return records.address(bounds, 2);
    }
    std::vector<std::uint8_t> data;
    append(data, type, lower ? *lower : least(type));
    append(data, type, upper ? *upper : greatest(type));
    return records.address(data.data(), data.size());
}

// ---- Combining ----

Constraint::Constraint(ConstraintKind kind, Data data) : nodes{{kind, std::move(data)}} {}
Constraint::Constraint(const Constraint&) = default;
Constraint& Constraint::operator=(const Constraint&) = default;
Constraint::~Constraint() = default;

namespace {

// Keeps a bound of two only when both have one.
template <class Choose>
std::optional<Number> both(const std::optional<Number>& a, const std::optional<Number>& b, Choose choose)
{
    return a && b ? std::optional{choose(*a, *b)} : std::nullopt;
}

// Keeps what there is.
template <class Choose>
std::optional<Number> either(const std::optional<Number>& a, const std::optional<Number>& b, Choose choose)
{
    return a && b ? std::optional{choose(*a, *b)} : a ? a : b;
}

const auto lesser = [](const Number& a, const Number& b) { return std::min(a, b); };
const auto greater = [](const Number& a, const Number& b) { return std::max(a, b); };

// One node for several, so that operators can't mix.
Constraint grouped(const Constraint& constraint)
{
    // A single node has no operator inside and can stand as it is. A group keeps the bounds and
    // alphabet of the constraint it wraps, as it starts from a copy.
    if (constraint.nodes.size() == 1) return constraint;
    Constraint group = constraint;
    group.nodes = {{ConstraintKind::nested,
                    [constraint](TableBuilder& t, const VyrTypeEntry& type) { return t.constraintList(constraint, type); }}};
    return group;
}

} // namespace

// Appends other as one node; a node's op links it to the one behind it. a | b | c stays flat,
// while (a | b) & c first wraps a | b. Exclusion doesn't chain, so a second one wraps the first.
// Bounds and alphabet remain those of the left side, which suits except(), as taking values away
// can't widen them.
Constraint Constraint::joined(ConstraintOperator op, const Constraint& other) const
{
    // A chain of one operator needs no groups.
    const bool chain = op != ConstraintOperator::except &&
                       std::all_of(nodes.begin(), nodes.end() - 1, [op](const Node& node) { return node.op == op; });
    Constraint result = chain ? *this : grouped(*this);
    result.nodes.back().op = op;
    result.nodes.push_back(grouped(other).nodes.front());
    result.isExtensible = isExtensible || other.isExtensible;
    return result;
}

// Only limits that both sides have survive: 0..10 | 5..20 gives 0..20. A side without an alphabet
// admits any character, so the result then has none either.
Constraint Constraint::operator|(const Constraint& other) const
{
    Constraint result = joined(ConstraintOperator::unionWith, other);
    result.lower = both(lower, other.lower, lesser);
    result.upper = both(upper, other.upper, greater);
    result.alphabet.reset();
    if (alphabet && other.alphabet) {
        std::u32string all;
        std::set_union(alphabet->begin(), alphabet->end(), other.alphabet->begin(), other.alphabet->end(),
                       std::back_inserter(all));
        result.alphabet = all;
    }
    return result;
}

// A limit on either side holds for the result: 0..10 & 5..20 gives 5..10. Merging alphabets needs
// both sorted, which from() sees to.
Constraint Constraint::operator&(const Constraint& other) const
{
    Constraint result = joined(ConstraintOperator::intersection, other);
    result.lower = either(lower, other.lower, greater);
    result.upper = either(upper, other.upper, lesser);
    if (!alphabet) {
        result.alphabet = other.alphabet;
    } else if (other.alphabet) {
        std::u32string common;
        std::set_intersection(alphabet->begin(), alphabet->end(), other.alphabet->begin(), other.alphabet->end(),
                              std::back_inserter(common));
        result.alphabet = common;
    }
    return result;
}

Constraint Constraint::except(const Constraint& other) const { return joined(ConstraintOperator::except, other); }

namespace {

Constraint withMark(const Constraint& root, const Constraint* additions)
{
    Constraint result = root;
    result.isExtensible = true;
    // Copied, because the function below runs later, when the constraint behind the pointer may be
    // gone.
    const std::optional<Constraint> more = additions ? std::optional{*additions} : std::nullopt;
    result.nodes = {{ConstraintKind::extensible, [root, more](TableBuilder& t, const VyrTypeEntry& type) {
                         const std::uintptr_t first = t.constraintList(root, type);
                         const std::uintptr_t second = more ? t.constraintList(*more, type) : 0;
                         // Two list numbers share one word, so each must fit 16 bits: root 3 and
                         // additions 5 give 0x50003. An upper half of 0 means a mark with no
                         // additions.
                         return second << 16 | first;
                     }}};
    return result;
}

} // namespace

Constraint Constraint::extensible() const { return withMark(*this, nullptr); }
Constraint Constraint::extensible(const Constraint& additions) const { return withMark(*this, &additions); }

// ---- The kinds ----

Constraint range(std::optional<Number> lower, std::optional<Number> upper)
{
    // The function takes its copies of the bounds here, so the moves below must stay behind it.
    Constraint constraint{ConstraintKind::range, [lower, upper](TableBuilder& t, const VyrTypeEntry& type) {
                              return boundsData(t.records(), type, lower, upper);
                          }};
    constraint.lower = std::move(lower);
    constraint.upper = std::move(upper);
    return constraint;
}

Constraint value(const Number& number)
{
    Constraint constraint{ConstraintKind::singleValue, [number](TableBuilder& t, const VyrTypeEntry& type) {
                              return numberData(t.records(), type, number);
                          }};
    constraint.lower = constraint.upper = number;
    return constraint;
}

Constraint sizeIs(const Constraint& sizes)
{
    // Keeps the bounds of sizes, which from here on limit a length and not a value.
    Constraint constraint = sizes;
    constraint.nodes = {{ConstraintKind::size, [sizes](TableBuilder& t, const VyrTypeEntry& type) {
                             return std::uintptr_t{t.constraintList(sizes, type)};
                         }}};
    return constraint;
}

Constraint from(std::string_view characters) { return from(std::u32string{characters.begin(), characters.end()}); }

namespace {

// The characters' distances from a base.
std::vector<std::uint8_t> offsets(const std::u32string& characters, char32_t base)
{
    std::vector<std::uint8_t> octets;
    // A distance must fit one octet. With base 0 this means that the characters themselves are at
    // most 0xFF.
    for (const char32_t character : characters) octets.push_back(static_cast<std::uint8_t>(character - base));
    return octets;
}

// {16-bit count, characters}. Those of BMPString and UniversalString count from the first one, as in the type's own tables.
std::uintptr_t alphabetData(TableBuilder& t, const VyrTypeEntry& type, const std::u32string& characters)
{
    const bool isWide = type.kind == VYR_KIND_BMP_STRING || type.kind == VYR_KIND_UNIVERSAL_STRING;
    // For "AB" a BMPString gets 02 00 00 01 and an IA5String 02 00 41 42. The count needs its
    // second octet when all 256 distances are present.
    std::vector<std::uint8_t> data = offsets(characters, isWide ? characters.front() : 0);
    data.insert(data.begin(),
                {static_cast<std::uint8_t>(characters.size()), static_cast<std::uint8_t>(characters.size() >> 8)});
    return t.records().address(data.data(), data.size());
}

} // namespace

Constraint from(std::u32string characters)
{
    // Sorting makes front() and back() the least and greatest character and lets alphabets be
    // merged later. There must be at least one character.
    std::sort(characters.begin(), characters.end());
    characters.erase(std::unique(characters.begin(), characters.end()), characters.end());
    // Decides whether distances from the first character fit an octet: U+0041 to U+0140 do, with
    // 0xFF, but U+0141 calls for the wide form.
    const bool acrossPlanes = characters.back() - characters.front() > 0xFF;
    Constraint constraint{acrossPlanes ? ConstraintKind::alphabetWide : ConstraintKind::alphabet,
                          [characters, acrossPlanes](TableBuilder& t, const VyrTypeEntry& type) {
                              return acrossPlanes ? alphabetTree(t.records(), characters) : alphabetData(t, type, characters);
                          }};
    constraint.alphabet = std::move(characters);
    return constraint;
}

Constraint withData(ConstraintKind kind, const void* data, std::size_t size)
{
    const auto* const octets = static_cast<const std::uint8_t*>(data);
    // The octets are copied at once, so the caller's buffer may go. They reach the table as given,
    // whatever the type, and set no bounds.
    return {kind, [copy = std::vector(octets, octets + size)](TableBuilder& t, const VyrTypeEntry&) {
                return t.records().address(copy.data(), copy.size());
            }};
}

Constraint userConstraint(UserConstraint routine)
{
    // The data word is the address of the routine itself, not of a record that holds it.
    return {ConstraintKind::userFunction,
            [routine](TableBuilder&, const VyrTypeEntry&) { return reinterpret_cast<std::uintptr_t>(routine); }};
}

} // namespace vyr::test
