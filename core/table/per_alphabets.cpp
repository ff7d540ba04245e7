#include "core/table/per_alphabets.hpp"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstdint>
#include <mutex>
#include <span>

#include "core/base/globals.hpp"
#include "core/table/string_types.hpp"

namespace vyr {
namespace {

constexpr std::uint8_t built = 0xFF;
constexpr std::uint8_t notPermitted = 0xFF;
constexpr std::uint32_t isTree = 0x1000;

using Alphabet = std::span<const std::uint8_t>;

bool isWide(const VyrTypeEntry& type) { return type.kind == VYR_KIND_BMP_STRING || type.kind == VYR_KIND_UNIVERSAL_STRING; }

bool hasIndexTable(const VyrTypeEntry& type)
{
    if (type.index == 0) return false;
    if (!isWide(type) && (type.kind < VYR_KIND_CHAR_STRING_PAD || type.kind > VYR_KIND_CHAR_STRING_UNBND)) return false;
    using enum StringTag;
    constexpr StringTag writtenAsOctets[] = {objectDescriptor, teletexString, videotexString, utcTime,
                                             generalizedTime,  graphicString, generalString};
    return std::ranges::find(writtenAsOctets, stringTag(type)) == std::end(writtenAsOctets);
}

auto bitsFor(std::size_t number) { return std::bit_width(number | 1); }

// Where an index would take as many bits as the character itself, PER encodes the character.
void fillNarrow(std::span<std::uint8_t, 128> positions, Alphabet alphabet)
{
    std::ranges::fill(positions, notPermitted);
    if (alphabet.empty()) return;
    const bool asThemselves = bitsFor(alphabet.back()) == bitsFor(alphabet.size() - 1);
    for (std::size_t i = 0; i < alphabet.size(); ++i) {
        const std::uint8_t character = alphabet[i];
        if (character < positions.size()) positions[character] = asThemselves ? character : static_cast<std::uint8_t>(i);
    }
}

void fillWide(std::span<std::uint8_t, 256> positions, Alphabet alphabet)
{
    std::ranges::fill(positions, static_cast<std::uint8_t>(alphabet.size()));
    for (std::size_t i = 0; i < alphabet.size(); ++i) positions[alphabet[i]] = static_cast<std::uint8_t>(i);
}

} // namespace

void buildPerAlphabets(const VyrControlTable& table)
{
    const std::lock_guard guard{libraryLock()};
    for (const VyrTypeEntry& type : std::span{table.types, table.typeCount}) {
        if (!hasIndexTable(type)) continue;
        const std::uintptr_t* const slots = table.values + type.index;
        const std::uint32_t count = slots[0] & 0xFFFF;
        if (count & isTree) continue;

        const Alphabet alphabet{reinterpret_cast<const std::uint8_t*>(slots[1]), count};
        const bool wide = isWide(type);
        std::uint8_t* const positions = reinterpret_cast<std::uint8_t*>(slots[2]) + (wide ? sizeof(std::uint32_t) : 0);
        const std::atomic_ref mark{positions[wide ? 256 : 128]};
        if (mark.load(std::memory_order_acquire) == built) continue;
        if (wide) {
            fillWide(std::span<std::uint8_t, 256>{positions, 256}, alphabet);
        } else {
            fillNarrow(std::span<std::uint8_t, 128>{positions, 128}, alphabet);
        }
        mark.store(built, std::memory_order_release);
    }
}

} // namespace vyr
