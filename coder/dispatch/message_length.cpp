// The length of an encoding that has not been written yet, or has only partly arrived.
#include <cstdint>
#include <span>

#include "core/base/undo.hpp"
#include "core/world/program_settings.hpp"
#include "vyr/coding.h"

using namespace vyr;

std::uint32_t vyrDetermineEncodingLength(VyrGlobal* world, int pdu, const void* value)
{
    if (!world) return 0;
    const KeepSettings settings{*world};
    const Restore encFlags{world->encFlags, (world->encFlags & ~DEBUGPDU) | DETERMINE_ENC_LENGTH};
    VyrBuf output{};
    return vyrEncode(world, pdu, value, &output) == 0 ? output.length : 0;
}

// X.690 8.1.2 and 8.1.3.
std::uint32_t vyrDetermineMessageLength(VyrGlobal*, const VyrBuf* buffer)
{
    if (!buffer || !buffer->value || buffer->length == 0) return 0;
    const std::span<const unsigned char> octets{buffer->value, buffer->length};

    std::size_t header = 1;
    if ((octets[0] & 0x1F) == 0x1F) {
        do {
            if (header == octets.size()) return 0;
        } while (octets[header++] & 0x80);
    }
    if (header == octets.size()) return 0;
    const std::uint8_t first = octets[header++];
    if (first == 0x80) return 0;
    if (first < 0x80) return static_cast<std::uint32_t>(header + first);

    const std::size_t count = first & 0x7F;
    if (count > 4 || count > octets.size() - header) return 0;
    std::uint64_t contents = 0;
    for (const std::uint8_t octet : octets.subspan(header, count)) contents = contents << 8 | octet;
    const std::uint64_t total = header + count + contents;
    return total <= UINT32_MAX ? static_cast<std::uint32_t>(total) : 0;
}
