#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

#include "core/base/octets.hpp"
#include "core/base/text_out.hpp"
#include "core/model/held_data.hpp"
#include "core/primitives/digits.hpp"
#include "vyr/debug.h"
#include "vyr/print.h"

using namespace vyr;

namespace {

// Octets in hexadecimal, a blank after every few.
class Digits
{
public:
    Digits(Octets octets, std::size_t group)
    {
        for (std::size_t i = 0; i < octets.size(); ++i) {
            if (i != 0 && i % group == 0) text_ << ' ';
            char digits[2];
            text_ << std::string_view{digits, putHex(digits, octets.subspan(i, 1))};
        }
    }
    const char* get() const { return room_.data(); }

private:
    std::array<char, 80> room_;
    TextOut text_{room_};
};

//     01020304 05060708 ...
void dumpPlain(VyrGlobal& world, Octets octets)
{
    constexpr std::size_t row = 32;
    for (; !octets.empty(); octets = octets.subspan(std::min(row, octets.size()))) {
        const Octets now = octets.first(std::min(row, octets.size()));
        vyrPrint(&world, "%s%s\n", Digits{now, 4}.get(), now.size() % 4 == 0 && now.size() != row ? " " : "");
    }
}

//     #   000000:   0102 0304 0506 0708 090A 0B0C 0D0E 0F10    ................
void dumpWithOffsets(VyrGlobal& world, Octets octets)
{
    constexpr std::size_t row = 16;
    for (std::size_t offset = 0; offset < octets.size(); offset += row) {
        const Octets now = octets.subspan(offset, std::min(row, octets.size() - offset));
        char characters[row + 1]{};
        std::ranges::transform(now, characters, [](std::uint8_t octet) {
            return octet >= 0x20 && octet <= 0x7E ? static_cast<char>(octet) : '.';
        });
        vyrPrint(&world, "#   %06x:   %-43s%s\n", static_cast<unsigned>(offset), Digits{now, 2}.get(), characters);
    }
}

void dump(VyrGlobal& world, const std::uint8_t* octets, std::uint32_t length)
{
    if (!octets) return;
    const bool hasOffsets = world.block && world.block->debugFlags & VYR_DEBUG_OFFSETS;
    hasOffsets ? dumpWithOffsets(world, {octets, length}) : dumpPlain(world, {octets, length});
}

void dumpChain(VyrGlobal& world, const ObjectChain* chain, std::uint32_t length)
{
    if (chain && !chain->next) return dump(world, chain->data, chain->length);
    for (int number = 1; chain && length != 0; chain = chain->next, ++number) {
        const std::uint32_t count = std::min(chain->length, length);
        vyrPrint(&world, "Chain block #%d:  %ld bytes:\n", number, static_cast<long>(count));
        dump(world, chain->data, count);
        length -= count;
    }
}

} // namespace

void vyrPrintHex(VyrGlobal* world, const unsigned char* octets, std::uint32_t length)
{
    if (!world || !octets) return;
    if (!world->memMgr) return dump(*world, octets, length);
    const auto [kind, what] = markedObject(*world, octets);
    switch (kind) {
        case VYR_OBJECT_NONE: return dump(*world, octets, length);
        case VYR_MEMORY: return dump(*world, static_cast<const std::uint8_t*>(what), length);
        case VYR_OBJECT_CHAIN: return dumpChain(*world, static_cast<const ObjectChain*>(what), length);
        default: return;
    }
}
