// Fast path for an OBJECT IDENTIFIER that is held as arcs: its contents octets (X.690 8.19), which PER and OER send as well.
//
//     if (const ShortIdentifier contents{world, type, value}) return put(contents.octets());
//
// It raises no error. An identifier that is long, has an arc beyond 32 bits or may break a rule gives false, and is left to the
// coder, since each has its own limits and messages.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "core/table/plan.hpp"

namespace vyr {

class ShortIdentifier
{
public:
    static constexpr std::size_t mostArcs = 20;

    ShortIdentifier(const VyrGlobal& world, const TypePlan& type, const std::uint8_t* value);

    explicit operator bool() const { return size_ != 0; }
    std::span<const std::uint8_t> octets() const { return {octets_.data(), size_}; }

private:
    std::array<std::uint8_t, 5 * mostArcs> octets_;
    std::size_t size_;
};

} // namespace vyr
