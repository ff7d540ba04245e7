// Strings and arrays as they mostly are: data in memory, as many as their type allows.
#pragma once

#include <cstdint>

#include "core/base/access.hpp"
#include "core/table/kind.hpp"

namespace vyr::ber {

struct Ordinary
{
    const std::uint8_t* data = nullptr;
    std::uint64_t units = 0;
    bool isOrdinary = false; // otherwise a closer look is needed
};

// Pointers are taken as addresses, which they are with a memory manager of plain handles only.
template <Form form>
Ordinary readOrdinary(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const std::uint64_t units = loadUnsigned(at, type.lenWidth);
    const std::uint8_t* const place = at + type.dataOffset;
    if (units > static_cast<std::uint32_t>(type.bound)) return {}; // a negative one is no bound
    if constexpr (form == Form::varying) return {place, units, true};
    if (type.flags & VYR_TYPE_OBJECT_HANDLE || !loadPointer(place)) return {};
    return {loadPointer(place), units, true};
}

} // namespace vyr::ber
