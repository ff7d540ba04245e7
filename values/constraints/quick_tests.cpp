/*
 * Tests values against the sizes, numbers and characters that their type allows, with one small
 * routine chosen per type ahead of time. plan stores the allowed ranges in the CheckedType, then
 * picks the routine by the type's family, characters and form, and stores the character range or
 * table which that routine will read. The chosen routine is kept both as a bare test and as a
 * step. When a value is tested, only the CheckedType and the value are read, so what plan stored
 * has to stay alive and unchanged. Ranges and tables are therefore taken from the PlanMaker, and
 * types with equal character sets can share a table.
 */
#include "values/constraints/quick_tests.hpp"

#include <algorithm>
#include <array>
#include <cstring>

#include "core/table/types.hpp"
#include "values/constraints/steps.hpp"

namespace vyr {

// A test by itself, and compiled into a step.
struct QuickTestRoutines
{
    QuickTest* passes;
    StepRoutine* inPlace;
    StepRoutine* behindPointer;
};

namespace {

// ---- Characters ----

constexpr std::uint64_t eachOctet = 0x0101010101010101;

using CharacterTest = bool(const CheckedType& type, const std::uint8_t* text, std::size_t length);

// Stands in where only the length matters, so that testTerminated needs no second version.
bool anyCharacters(const CheckedType&, const std::uint8_t*, std::size_t) { return true; }

// Eight characters at a time. With both ends of the range below 0x80, neither difference borrows or sets an octet's top bit
// as long as all are inside; the least significant octet that is outside sets it in one of them.
[[gnu::always_inline]] inline bool allInRange(const CheckedType& type, const std::uint8_t* text, std::size_t length)
{
    // For '0' to '9', 0x35 gives 0x05 and 0x04, with no top bit. 0x3A gives 0x39 - 0x3A = 0xFF in
    // the second difference, and 0x2F gives 0xFF in the first. A borrow only disturbs more
    // significant octets, after an octet outside has already decided the result.
    const auto topBits = [&type](std::uint64_t word) {
        return (word - type.lowestCharacters) | (type.highestCharacters - word);
    };
    if (length < 4) {
        if (length == 0) return true;
        // The three picks cover every short length: octets 0, 0, 0 for one, 0, 1, 1 for two and 0,
        // 1, 2 for three. The upper five octets of the word are 0 and may look outside the range,
        // so the mask leaves them out.
        const std::uint32_t three = (std::uint32_t{text[0]} << 8 | text[length / 2]) << 8 | text[length - 1];
        return (topBits(three) & 0x808080) == 0;
    }
    constexpr std::uint64_t mask = 0x80 * eachOctet;
    // Two loads of four octets cover lengths 4 to 8 by overlapping: length 5 reads octets 0 to 3
    // and 1 to 4.
    if (length <= 8)
        return (topBits(std::uint64_t{load<std::uint32_t>(text)} << 32 | load<std::uint32_t>(text + length - 4)) & mask) == 0;
    // The final load ends exactly at the end of the text and may overlap the one before, so there
    // is no remainder to handle and nothing beyond the text is read. Length 20 loads at 0, 8 and
    // 12.
    const std::uint8_t* const last = text + length - 8;
    for (; text < last; text += 8)
        if (topBits(load<std::uint64_t>(text)) & mask) return false;
    return (topBits(load<std::uint64_t>(last)) & mask) == 0;
}

// The entries are combined with a bitwise &, which works because tableOf writes nothing but 0 and
// 1. Short texts and the last four octets are covered by overlapping reads, as in allInRange.
[[gnu::always_inline]] inline bool allInTable(const CheckedType& type, const std::uint8_t* text, std::size_t length)
{
    const std::uint8_t* const isValid = type.isValidCharacter;
    const auto areValid = [isValid](const std::uint8_t* four) {
        return (isValid[four[0]] & isValid[four[1]] & isValid[four[2]] & isValid[four[3]]) != 0;
    };
    if (length < 4) return length == 0 || (isValid[text[0]] & isValid[text[length / 2]] & isValid[text[length - 1]]) != 0;
    const std::uint8_t* const last = text + length - 4;
    for (; text < last; text += 4)
        if (!areValid(text)) return false;
    return areValid(last);
}

template <class Character>
bool allWideInTable(const CheckedType& type, const std::uint8_t* text, std::size_t length)
{
    for (std::size_t i = 0; i < length; ++i) {
        const auto character = load<Character>(text + i * sizeof(Character));
        // The comparison has to come first: the table is indexed by Latin-1 characters, and a
        // wider one would read beyond it.
        if (character > 0xFF || !type.isValidCharacter[character]) return false;
    }
    return true;
}

// ---- Values ----

// An INTEGER or ENUMERATED, or the length or count at the start of a string or an array.
template <class Unsigned>
bool testNumber(const CheckedType& type, const std::uint8_t* value)
{
    return type.allows(load<Unsigned>(value));
}

// width: of the length; 0 for that of the type.
template <Form form, int width, CharacterTest* areValid>
bool testCounted(const CheckedType& type, const std::uint8_t* value)
{
    const std::uint64_t length = loadUnsigned(value, width != 0 ? width : type.lengthWidth);
    // The length is settled before any character is read. The second condition matters where
    // size_t is narrower than 64 bits, since the cast below would cut the length off.
    if (!type.allows(length) || length > SIZE_MAX) return false;
    const std::uint8_t* const text = form == Form::pointer ? loadPointer(value + type.dataOffset) : value + type.dataOffset;
    // Without data, only an empty string can pass, and only if the ranges allow length 0.
    if (form == Form::pointer && !text) return length == 0;
    return areValid(type, text, static_cast<std::size_t>(length));
}

template <CharacterTest* areValid>
bool testPadded(const CheckedType& type, const std::uint8_t* value)
{
    // Trailing blanks count as padding and are not tested, even if the type has no blank among its
    // characters. With a bound of 4, "AB  " tests just "AB"; a value of blanks alone is tested as
    // empty and passes. A negative bound is taken as 0.
    auto length = static_cast<std::size_t>(std::max(type.entry->bound, 0));
    while (length != 0 && value[length - 1] == ' ') --length;
    return areValid(type, value, length);
}

template <CharacterTest* areValid>
bool testTerminated(const CheckedType& type, const std::uint8_t* value)
{
    const auto* const text = reinterpret_cast<const char*>(value);
    const std::uint64_t room = roomInPlace(*type.entry);
    // Where the room is known, the scan stops there, so a text that fills it without a NUL has the
    // length of the room. Otherwise the text must end in a NUL.
    const std::size_t length = room == UINT64_MAX || room == 0 ? std::strlen(text) : strnlen(text, room);
    return type.allows(std::uint64_t{length}) && areValid(type, value, length);
}

// A text of any length in one pass: the table takes the NUL for an invalid character.
bool testUnbounded(const CheckedType& type, const std::uint8_t* text)
{
    const std::uint8_t* const isValid = type.isValidCharacter;
    for (std::size_t start = 0;; start += 4) {
#pragma GCC unroll 4
        // Octets are looked up one after the other, so the loop returns at the NUL before reading
        // past it. For "AB", the lookup fails at index 2, the octet is 0, and 2 is tested as the
        // length.
        for (std::size_t i = 0; i < 4; ++i)
            if (!isValid[text[start + i]]) return text[start + i] == 0 && type.allows(std::uint64_t{start + i});
    }
}

// X.690 8.19.2: the last octet ends an arc.
template <Form form>
bool testEncodedOid(const CheckedType& type, const std::uint8_t* value)
{
    const std::uint64_t length = loadUnsigned(value, type.lengthWidth);
    // Both conditions protect the access to contents[length - 1]: length 0 would wrap around, and
    // a length beyond the room would read outside the value.
    if (length == 0 || (form == Form::varying && length > roomInPlace(*type.entry))) return false;
    const std::uint8_t* const contents = form == Form::pointer ? loadPointer(value + type.dataOffset) : value + type.dataOffset;
    // A set top bit means that the arc continues. 2A 03 passes, 2A 86 is cut off in the middle of
    // an arc.
    return contents && contents[length - 1] < 0x80;
}

// ---- The choice ----

// Of the widths 1, 2, 4 and 8, as loadUnsigned tells them apart.
std::size_t widthIndex(const TypePlan& type)
{
    return type.lengthWidth < 2 ? 0 : type.lengthWidth < 4 ? 1 : type.lengthWidth < 8 ? 2 : 3;
}

template <QuickTest* test>
constexpr QuickTestRoutines routinesOf = {test, testStep<test, false>, testStep<test, true>};

// widthIndex is the index here, so the order has to stay 1, 2, 4, 8 octets.
constexpr std::array numberTests = {routinesOf<testNumber<std::uint8_t>>, routinesOf<testNumber<std::uint16_t>>,
                                    routinesOf<testNumber<std::uint32_t>>, routinesOf<testNumber<std::uint64_t>>};

// A length of four octets gets a version with the width fixed at compile time; other widths are
// read from the type on each test.
template <Form form, CharacterTest* areValid>
QuickTestRoutines countedTest(const TypePlan& type)
{
    return type.lengthWidth == 4 ? routinesOf<testCounted<form, 4, areValid>> : routinesOf<testCounted<form, 0, areValid>>;
}

template <CharacterTest* areValid>
QuickTestRoutines stringTest(const TypePlan& type)
{
    switch (type.form) {
        case Form::fixed: return routinesOf<testPadded<areValid>>;
        case Form::text: return routinesOf<testTerminated<areValid>>;
        case Form::varying: return countedTest<Form::varying, areValid>(type);
        default: return countedTest<Form::pointer, areValid>(type);
    }
}

// Notes the characters in the type if they are one range within ASCII.
bool planAsciiRange(CheckedType& checked, const Latin1Set& characters)
{
    // Finds the first run of characters below 0x80 and compares its size with that of the whole
    // set, so a second run or a character above ASCII makes it fail. 'A' to 'Z' gives 65 and 91,
    // and 26 equals the count. Digits and capitals together give a run of 10 against 36. An empty
    // set fails as well.
    std::size_t lowest = 0;
    while (lowest < 0x80 && !characters[lowest]) ++lowest;
    std::size_t end = lowest;
    while (end < 0x80 && characters[end]) ++end;
    if (end == lowest || end - lowest != characters.count()) return false;
    // The multiplication copies the bound into all eight octets, as allInRange needs it: 0x41
    // becomes 0x4141414141414141.
    checked.lowestCharacters = lowest * eachOctet;
    checked.highestCharacters = (end - 1) * eachOctet;
    return true;
}

} // namespace

// There must be at least one interval, since front reads it; plan returns early without one. An
// encoded OID never counts as accepting all, because its test also looks at the encoding.
bool QuickTests::acceptsAll(const TypePlan& type, const AllowedValues& allowed)
{
    return type.family != Family::encodedOid && !allowed.characters &&
           allowed.numbers.intervals().front() == domainOf(*type.entry);
}

bool QuickTests::plan(CheckedType& checked, const TypePlan& type, const AllowedValues& allowed)
{
    const bool readsData = allowed.characters || type.family == Family::encodedOid;
    // Returns before anything is written to checked. It also keeps planRanges from an empty set,
    // for which size() - 1 would wrap around.
    if (allowed.numbers.intervals().empty() || (readsData && type.entry->flags & VYR_TYPE_OBJECT_HANDLE)) return false;
    planRanges(checked, allowed.numbers);

    const QuickTestRoutines test = chooseTest(checked, type, allowed);
    checked.passes = test.passes;
    checked.self.front().run = type.isPointer ? test.behindPointer : test.inPlace;
    checked.limitsSize = !acceptsAll(type, allowed);
    return true;
}

// The order of the cases matters. An encoded OID has its own test whatever else is allowed, and a
// character test also covers the length. What remains needs just a number: found by scanning for a
// terminated text, by testNodeCount for a linked type, and by a plain load otherwise.
QuickTestRoutines QuickTests::chooseTest(CheckedType& checked, const TypePlan& type, const AllowedValues& allowed)
{
    if (type.family == Family::encodedOid)
        return type.form == Form::pointer ? routinesOf<testEncodedOid<Form::pointer>>
                                          : routinesOf<testEncodedOid<Form::varying>>;
    if (allowed.characters) return planCharacters(checked, type, *allowed.characters);
    if (type.form == Form::text) return routinesOf<testTerminated<anyCharacters>>;
    return type.links != Links::none ? routinesOf<testNodeCount> : numberTests[widthIndex(type)];
}

QuickTestRoutines QuickTests::planCharacters(CheckedType& checked, const TypePlan& type, Latin1Set characters)
{
    if (type.form == Form::text && roomInPlace(*type.entry) == UINT64_MAX) {
        // The set is this function's own copy. Taking NUL out of it is what makes testUnbounded
        // stop at the end of the text.
        checked.isValidCharacter = tableOf(characters.reset(0));
        return routinesOf<testUnbounded>;
    }
    // The range is tried first because it tests eight octets at a time and needs no table.
    if (type.unit == Unit::octet && planAsciiRange(checked, characters)) return stringTest<allInRange>(type);
    checked.isValidCharacter = tableOf(characters);
    if (type.unit == Unit::character2) return countedTest<Form::pointer, allWideInTable<char16_t>>(type);
    if (type.unit == Unit::character4) return countedTest<Form::pointer, allWideInTable<char32_t>>(type);
    return stringTest<allInTable>(type);
}

void QuickTests::planRanges(CheckedType& checked, const NumberSet& numbers)
{
    const std::span<const NumberSet::Interval> intervals = numbers.intervals();
    const auto spanOf = [](const NumberSet::Interval& interval) { return interval.upper - interval.lower; };
    // Of equally wide intervals this is the first. The loop below recognizes it by its address, so
    // exactly one interval is left out of the array and the size allocated fits.
    const NumberSet::Interval& widest = *std::ranges::max_element(intervals, {}, spanOf);
    const std::uint64_t bias = kindInfo(*checked.entry).isSigned ? signBias : 0;

    NumberRange* next = maker_.array<NumberRange>(intervals.size() - 1).data();
    checked.otherRanges = next;
    // Each range is stored as its lower end and its span, not its upper end. For an unsigned kind,
    // 1..3, 10..20 and 30 give {10, 10} as the widest and {1, 2} and {30, 0} as the others. The
    // bias changes the lower end alone; the span is taken from the interval as it was.
    for (const NumberSet::Interval& interval : intervals)
        (&interval == &widest ? checked.widestRange : *next++) = {interval.lower ^ bias, spanOf(interval)};
    checked.otherRangesEnd = next;
}

const std::uint8_t* QuickTests::tableOf(const Latin1Set& characters)
{
    for (const auto& [known, table] : tables_)
        if (known == characters) return table;

    const std::span<std::uint8_t> table = maker_.array<std::uint8_t>(characters.size());
    for (std::size_t character = 0; character < table.size(); ++character) table[character] = characters[character];
    constexpr std::size_t mostShared = 32; // bounds the search above
    // Once 32 sets are known, a new set still gets a correct table, but later types no longer find
    // it. The vector holds pointers only, so its growth doesn't move a table.
    if (tables_.size() < mostShared) tables_.emplace_back(characters, table.data());
    return table.data();
}

} // namespace vyr
