// Octets in memory that someone else owns, and the same as text.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace vyr {

using Octets = std::span<const std::uint8_t>;

inline Octets asOctets(std::string_view text) { return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}; }
inline std::string_view asText(Octets octets) { return {reinterpret_cast<const char*>(octets.data()), octets.size()}; }

} // namespace vyr
