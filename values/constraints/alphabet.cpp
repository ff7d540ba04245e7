// Permitted alphabets: FROM ("A".."Z"), and those of the restricted string types themselves (X.680 41).
#include <array>
#include <string_view>

#include "core/table/string_types.hpp"
#include "core/table/wide_alphabet.hpp"
#include "values/constraints/allowed_values.hpp"
#include "values/constraints/characters.hpp"
#include "values/constraints/check.hpp"

namespace vyr {
namespace {

// Up to 256 characters from a base on.
class CharacterSet
{
public:
    constexpr CharacterSet() = default;
    constexpr explicit CharacterSet(std::string_view characters)
    {
        for (const char character : characters) add(static_cast<std::uint8_t>(character));
    }
    // Members are stored as offsets, so base 0x400 with offsets 0x10 and 0x11 holds U+0410 and
    // U+0411.
    CharacterSet(const std::uint8_t* offsets, std::size_t count, std::uint32_t base) : base_{base}
    {
        for (std::size_t i = 0; i < count; ++i) add(offsets[i]);
    }
    // The counter is wider than the bounds, as a std::uint8_t would wrap at last = 255 and the
    // loop would not end.
    constexpr CharacterSet(std::uint8_t first, std::uint8_t last)
    {
        for (unsigned character = first; character <= last; ++character) add(static_cast<std::uint8_t>(character));
    }

    constexpr bool contains(std::uint32_t character) const
    {
        const std::uint32_t offset = character - base_; // wraps below the base, to a number beyond the set
        // The range test must come first, as it guards the index. Offset 65 is bit 1 of word 1.
        return offset < 256 && bits_[offset / 64] >> offset % 64 & 1;
    }

private:
    constexpr void add(std::uint8_t offset) { bits_[offset / 64] |= std::uint64_t{1} << offset % 64; }

    std::array<std::uint64_t, 4> bits_{};
    std::uint32_t base_ = 0;
};

constexpr CharacterSet numeric{" 0123456789"};
constexpr CharacterSet printable{" '()+,-./0123456789:=?ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"};
constexpr CharacterSet ia5{0, 127};
constexpr CharacterSet visible{32, 126};

// Null for a tag without a repertoire here. The four cases must match the tags in
// hasBuiltInAlphabet(), because builtInLatin1() relies on that and uses the pointer untested.
const CharacterSet* builtInAlphabet(const VyrTypeEntry& string)
{
    switch (stringTag(string)) {
        case StringTag::numericString: return &numeric;
        case StringTag::printableString: return &printable;
        case StringTag::ia5String: return &ia5;
        case StringTag::visibleString: return &visible;
        default: return nullptr;
    }
}

// Reads the two node layouts with one-octet offsets; alphabetWide is read elsewhere. The type is
// the one that the constants belong to, which can differ from the type of the value.
CharacterSet alphabetIn(const VyrControlTable& table, const VyrTypeEntry& type, const VyrConstraintNode& node)
{
    if (kindOf(node) == ConstraintKind::alphabetWithBase) {
        const auto alphabet = load<VyrAlphabetWithBase>(addressIn(node));
        return {alphabet.offsets, alphabet.count, alphabet.base};
    }
    // For BMPString and UniversalString the node holds offsets from a base, which is in the value table.
    const bool hasBase = (type.kind == VYR_KIND_BMP_STRING || type.kind == VYR_KIND_UNIVERSAL_STRING) && type.index != 0;
    // An index of 0 means that no base is given, which leaves it at 0 and makes the offsets the
    // characters themselves.
    const auto* const base = hasBase ? reinterpret_cast<const std::uint8_t*>(table.values[type.index + 2]) : nullptr;
    // The node's data is a two-octet count followed by that many offsets.
    return {addressIn(node) + sizeof(std::uint16_t), load<std::uint16_t>(addressIn(node)),
            base ? load<std::uint32_t>(base) : 0};
}

// Stops at the first character outside the alphabet and reports that one.
template <class Contains>
bool allIn(Check& check, const Value& string, const Contains& contains)
{
    Characters characters{string};
    std::optional<std::uint32_t> last;
    bool areAll = true;
    while (areAll) {
        const std::optional<std::uint32_t> character = characters.next();
        if (!character) break;
        last = character;
        areAll = contains(*last);
    }
    // This test must precede the one for an empty string: if the very first character is
    // malformed, last is still empty and the text would pass. Answering with negated makes it fail
    // both with and without EXCEPT.
    if (characters.malformed()) return check.answer(check.negated, Row::badCharacter, std::uint32_t{'?'});
    if (!last) return true; // an empty string is in any alphabet, and has no character to blame behind EXCEPT
    // Here last is the offending character if there was one, else the final one of the string,
    // which is what a negated check has to blame.
    return check.answer(areAll, Row::badCharacter, *last);
}

// Puts the numbers 0 to 255 to the same kind of predicate that the checks below use on a value, so
// the set and the check agree.
template <class Contains>
Latin1Set latin1Of(const Contains& contains)
{
    Latin1Set characters;
    for (std::uint32_t character = 0; character < characters.size(); ++character) characters[character] = contains(character);
    return characters;
}

} // namespace

// Members above U+00FF are lost here: an alphabet with base 0x400 gives an empty set.
Latin1Set permittedLatin1(const VyrControlTable& table, const VyrTypeEntry& constants, const VyrConstraintNode& node)
{
    if (kindOf(node) == ConstraintKind::alphabetWide) {
        const auto* const alphabet = reinterpret_cast<const std::uint32_t*>(addressIn(node));
        return latin1Of([&](std::uint32_t character) { return alphabetContains(alphabet, character); });
    }
    const CharacterSet alphabet = alphabetIn(table, constants, node);
    return latin1Of([&](std::uint32_t character) { return alphabet.contains(character); });
}

Latin1Set builtInLatin1(const VyrTypeEntry& string)
{
    return latin1Of([alphabet = builtInAlphabet(string)](std::uint32_t character) { return alphabet->contains(character); });
}

// The alphabet is laid out by the type of the constants, while the characters are read by the type
// of the value.
bool checkAlphabet(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    if (!hasCharacters(operand.value.type)) return check.notCompared();
    const CharacterSet alphabet = alphabetIn(check.table, operand.constants, node);
    return allIn(check, operand.value, [&](std::uint32_t character) { return alphabet.contains(character); });
}

// The node's data goes to alphabetContains() as it is, so the limit of 256 characters in a
// CharacterSet doesn't apply.
bool checkAlphabetWide(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    if (!hasCharacters(operand.value.type)) return check.notCompared();
    const auto* const alphabet = reinterpret_cast<const std::uint32_t*>(addressIn(node));
    return allIn(check, operand.value, [&](std::uint32_t character) { return alphabetContains(alphabet, character); });
}

// True can also mean that nothing was read, as for a tag without an alphabet or a segmented
// string. A violation is reported through check.answer() as for FROM, which is why checkBuiltIn()
// calls check.begin() beforehand.
bool checkBuiltInAlphabet(Check& check, const Value& string)
{
    const CharacterSet* const alphabet = builtInAlphabet(string.type);
    if (!alphabet || !hasCharacters(string.type)) return true;
    return allIn(check, string, [&](std::uint32_t character) { return alphabet->contains(character); });
}

} // namespace vyr
