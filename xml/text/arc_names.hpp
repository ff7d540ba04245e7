// The arcs of OBJECT IDENTIFIERs that a text may give by name alone (X.660 annex A): iso.member-body.840
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace vyr {

// The arcs before an arc, as far as its names and range depend on them.
enum class ArcPlace : std::uint8_t
{
    first,
    underItu,            // 0
    underIso,            // 1
    underRecommendation, // 0.0
    other
};

constexpr ArcPlace placeAfter(ArcPlace place, std::uint64_t arc)
{
    if (place == ArcPlace::first && arc < 2) return arc == 0 ? ArcPlace::underItu : ArcPlace::underIso;
    return place == ArcPlace::underItu && arc == 0 ? ArcPlace::underRecommendation : ArcPlace::other;
}

constexpr std::optional<std::uint64_t> arcNamed(ArcPlace place, std::string_view name)
{
    using enum ArcPlace;
    constexpr struct
    {
        ArcPlace place;
        std::string_view name;
        std::uint8_t arc;
    } known[] = {
        {first, "itu-t", 0},
        {first, "ccitt", 0},
        {first, "iso", 1},
        {first, "joint-iso-itu-t", 2},
        {first, "joint-iso-ccitt", 2},
        {underItu, "recommendation", 0},
        {underItu, "question", 1},
        {underItu, "administration", 2},
        {underItu, "network-operator", 3},
        {underItu, "identified-organization", 4},
        {underItu, "data", 9},
        {underIso, "standard", 0},
        {underIso, "registration-authority", 1},
        {underIso, "member-body", 2},
        {underIso, "identified-organization", 3},
    };
    if (place == underRecommendation && name.size() == 1 && name[0] >= 'a' && name[0] <= 'z') return name[0] - 'a' + 1;
    for (const auto& entry : known)
        if (entry.place == place && entry.name == name) return entry.arc;
    return std::nullopt;
}

} // namespace vyr
