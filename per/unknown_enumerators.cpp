#include "per/unknown_enumerators.hpp"

#include <utility>

namespace vyr::per {
namespace {

// The numbers that indexes are held as. Those below least are replacements: least - 1 for the first known enumerator's number,
// least - 2 for the second one's, and so on. The last addition's needs none.
struct Numbers
{
    std::int64_t least;
    std::int64_t greatest;
};

Numbers numbersOf(const TypePlan& type, const Enumerators& known)
{
    const auto replacements = static_cast<std::int64_t>(known.size() - 1);
    // Tables hold 32 bits, and those have enough numbers below the last addition's.
    if (type.lengthWidth >= 4) return {INT32_MIN + replacements, known.additions.back()};
    const std::int64_t count = 1 << 8 * type.lengthWidth, least = type.isSigned ? -count / 2 : 0;
    return {least + replacements, least + count - 1};
}

} // namespace

// A replacement may be a known enumerator's number, too, and is then replaced in turn. This ends: no two have the same one.
std::optional<std::int32_t> numberOfUnknown(const TypePlan& type, const Enumerators& known, std::uint64_t index)
{
    const auto [least, greatest] = numbersOf(type, known);
    const std::int64_t last = known.additions.back();
    // A table gives the last addition the greatest number. Otherwise it may lie among the replacements.
    if (last < least || std::cmp_greater(index, greatest - least)) return std::nullopt;
    std::int64_t number = last - static_cast<std::int64_t>(index);
    if (number < least) number += greatest + 1 - least;
    while (const auto position = known.find(static_cast<std::int32_t>(number)))
        number = least - 1 - static_cast<std::int64_t>(*position);
    return static_cast<std::int32_t>(number);
}

std::optional<std::uint64_t> indexOfUnknown(const TypePlan& type, const Enumerators& known, std::int32_t number)
{
    const auto [least, greatest] = numbersOf(type, known);
    while (number < least) number = known.at(static_cast<std::size_t>(least - 1 - number));
    std::int64_t index = std::int64_t{known.additions.back()} - number;
    if (index < 0) index += greatest + 1 - least;
    if (number > greatest || index < std::ssize(known.additions)) return std::nullopt;
    return static_cast<std::uint64_t>(index);
}

} // namespace vyr::per
