#include "per/unknown_enumerators.hpp"

namespace vyr::per {
namespace {

// Numbers below this one replace those of known enumerators, the first one's from the top. The last addition's needs none.
std::int64_t endOfReplacements(const TypePlan& type, const Enumerators& known)
{
    const std::int64_t least = type.lengthWidth >= 4 ? INT32_MIN // as the tables hold them
                               : type.isSigned       ? -(std::int64_t{1} << (8 * type.lengthWidth - 1))
                                                     : 0;
    return least + static_cast<std::int64_t>(known.size() - 1);
}

} // namespace

// A replacement may be a known enumerator's number, too, and is then replaced in turn. This ends: no two have the same one.
std::optional<std::int32_t> numberOfUnknown(const TypePlan& type, const Enumerators& known, std::uint64_t index)
{
    const std::int64_t end = endOfReplacements(type, known), last = known.additions.back();
    if (last < end || index > static_cast<std::uint64_t>(last - end)) return std::nullopt;
    auto number = static_cast<std::int32_t>(last - static_cast<std::int64_t>(index));
    while (const auto position = known.find(number))
        number = static_cast<std::int32_t>(end - 1 - static_cast<std::int64_t>(*position));
    return number;
}

std::optional<std::uint64_t> indexOfUnknown(const TypePlan& type, const Enumerators& known, std::int32_t number)
{
    const std::int64_t end = endOfReplacements(type, known);
    while (number < end) number = known.at(static_cast<std::size_t>(end - 1 - number));
    const std::int64_t index = std::int64_t{known.additions.back()} - number;
    if (index < std::ssize(known.additions)) return std::nullopt;
    return static_cast<std::uint64_t>(index);
}

} // namespace vyr::per
