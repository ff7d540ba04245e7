#include "per/alphabets.hpp"

#include <algorithm>
#include <bit>

#include "core/table/coder_plan.hpp"
#include "per/format.hpp"
#include "per/string_types.hpp"
#include "vyr/alphabets.h"
#include "vyr/flags.h"

namespace vyr::per {
namespace {

// core/table/per_alphabets.hpp shows these slots of the value table.
struct AlphabetSlots
{
    AlphabetSlots(const VyrControlTable& table, const TypePlan& type) : slots{table.values + type.entry->index} {}

    bool isTree() const { return (slots[0] & 0x1000) != 0; }
    const std::uint32_t* tree() const { return reinterpret_cast<const std::uint32_t*>(slots[1]); }
    Octets characters() const
    {
        return {reinterpret_cast<const std::uint8_t*>(slots[1]), static_cast<std::size_t>(slots[0] & 0xFFF)};
    }
    const std::uint8_t* positions() const { return reinterpret_cast<const std::uint8_t*>(slots[2]); }

    const std::uintptr_t* slots;
};

unsigned characterBits(const TypePlan& type, bool isAligned, unsigned most)
{
    const unsigned bits = std::min<std::uint32_t>(type.entry->count, most);
    return isAligned && bits != 0 ? std::bit_ceil(bits) : bits;
}

bool fits(std::uint64_t character, unsigned bits) { return character >> bits == 0; }

bool isSentAsOctets(const TypePlan& type)
{
    using enum StringTag;
    constexpr StringTag tags[] = {objectDescriptor, utf8String,    teletexString, videotexString,
                                  graphicString,    generalString, oidIri,        relativeOidIri};
    return std::ranges::find(tags, stringTag(*type.entry)) != std::end(tags);
}

constexpr Alphabet emptyAlphabet(unsigned bits)
{
    Alphabet alphabet{.bits = static_cast<std::uint8_t>(bits),
                      .perWord = static_cast<std::uint8_t>(wordBits / std::max(bits, 1u))};
    alphabet.codeOf.fill(Alphabet::none);
    alphabet.characterOf.fill(Alphabet::none);
    return alphabet;
}

constexpr void findRange(Alphabet& alphabet)
{
    unsigned lowest = 0;
    while (lowest < 128 && alphabet.codeOf[lowest] == Alphabet::none) ++lowest;
    unsigned end = lowest;
    while (end < 128 && alphabet.codeOf[end] == end) ++end;
    const auto isUnused = [](std::uint8_t code) { return code == Alphabet::none; };
    alphabet.isRange = alphabet.bits >= 7 && std::all_of(alphabet.codeOf.begin() + end, alphabet.codeOf.end(), isUnused);

    alphabet.isOwnCode = alphabet.bits >= 7;
    for (unsigned character = 0; character < 128; ++character)
        alphabet.isOwnCode &= isUnused(alphabet.codeOf[character]) || alphabet.codeOf[character] == character;
    if (!alphabet.isRange) return;

    constexpr std::uint64_t inEachOctet = 0x0101010101010101;
    alphabet.toLowest = (128 - lowest) * inEachOctet;
    alphabet.toOutside = (128 - end) * inEachOctet;
}

constexpr Alphabet sevenBits = [] {
    Alphabet alphabet = emptyAlphabet(7);
    for (std::uint8_t character = 0; character < 128; ++character)
        alphabet.codeOf[character] = alphabet.characterOf[character] = character;
    findRange(alphabet);
    return alphabet;
}();

} // namespace

const Alphabet* planAlphabet(PlanMaker& maker, const TypePlan& type, bool isAligned)
{
    if (isTimeText(type)) return isAligned ? nullptr : &sevenBits;
    if (type.entry->index == 0 || isSentAsOctets(type)) return nullptr;

    Alphabet& alphabet = maker.array<Alphabet>(1)[0] = emptyAlphabet(characterBits(type, isAligned, 8));
    const Octets characters = AlphabetSlots{maker.table, type}.characters();
    for (std::size_t position = 0; position < characters.size(); ++position) {
        const std::uint8_t character = characters[position];
        const std::size_t code = fits(characters.back(), alphabet.bits) ? character : position;
        if (character > 127 || code > 127 || !fits(code, alphabet.bits)) continue;
        alphabet.codeOf[character] = static_cast<std::uint8_t>(code);
        alphabet.characterOf[code] = character;
    }
    // The reader's word holds eight codes of 8 bits only when they begin on an octet boundary.
    if (isAligned || alphabet.bits != 8) findRange(alphabet);
    return &alphabet;
}

WideAlphabet::WideAlphabet(const VyrGlobal& world, const TypePlan& type, bool isAligned, bool isIgnored)
    : bits_{type.unit == Unit::character2 ? 16u : 32u}
{
    if (isIgnored || type.entry->index == 0) return;
    bits_ = characterBits(type, isAligned, 32);
    const AlphabetSlots slots{*world.walkTable, type};
    if (slots.isTree()) {
        tree_ = slots.tree();
        std::uint32_t greatest = 0;
        vyrMaxChar(&greatest, tree_);
        isByPosition_ = !fits(greatest, bits_);
        return;
    }
    row_ = slots.characters();
    base_ = load<std::uint32_t>(slots.positions());
    positions_ = slots.positions() + sizeof base_;
    shift_ = world.compatFlags & VYR_COMPAT_CODES_WITHOUT_BASE ? base_ : 0;
    isByPosition_ =
        row_.empty() || world.compatFlags & VYR_COMPAT_INDEXES_AND_BOUNDED_TIMES || !fits(base_ - shift_ + row_.back(), bits_);
}

std::optional<std::uint32_t> WideAlphabet::positionOf(std::uint32_t character) const
{
    if (tree_) {
        const std::uint32_t position = vyrIndexByChar(tree_, character);
        return position != VYR_NO_POSITION ? std::optional{position} : std::nullopt;
    }
    if (!positions_) return character;
    if (character - base_ > 0xFF || positions_[character - base_] >= row_.size()) return std::nullopt;
    return positions_[character - base_];
}

std::optional<std::uint32_t> WideAlphabet::codeOf(std::uint32_t character) const
{
    const auto position = positionOf(character);
    return !position || isByPosition_ ? position : character - shift_;
}

std::optional<std::uint32_t> WideAlphabet::characterOf(std::uint32_t code) const
{
    if (!isByPosition_) return positionOf(code + shift_) ? std::optional{code + shift_} : std::nullopt;
    if (!tree_) return code < row_.size() ? std::optional{base_ + row_[code]} : std::nullopt;
    const std::uint32_t character = vyrCharByIndex(tree_, code);
    return character != VYR_NO_CHARACTER || positionOf(character) == code ? std::optional{character} : std::nullopt;
}

} // namespace vyr::per
