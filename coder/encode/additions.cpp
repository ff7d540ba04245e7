#include "coder/encode/additions.hpp"

#include <cstring>

#include "coder/encode/defaults.hpp"
#include "coder/encode/output.hpp"

namespace vyr {
namespace {

// From the first addition on that lacks a mandatory member.
std::span<const ComponentPlan> laterAdditions(const TypePlan& type, const std::uint8_t* value)
{
    const auto isMissing = [value](const ComponentPlan& member) {
        return !mayBeLeftOut(*member.field) && !member.isPresent(value);
    };
    for (std::span<const ComponentPlan> rest = type.components(); !rest.empty();) {
        const auto addition = firstAddition(rest);
        if (addition[0].isAddition && std::ranges::any_of(addition, isMissing)) return rest;
        rest = rest.subspan(addition.size());
    }
    return {};
}

// All additions have a presence bit or a pointer.
void markAbsent(const ComponentPlan& component, std::uint8_t* value)
{
    if (component.presenceMask)
        value[component.presenceOctet] &= static_cast<std::uint8_t>(~component.presenceMask);
    else
        store<void*>(value + component.offset, nullptr);
}

} // namespace

const std::uint8_t* withoutFilledIn(VyrGlobal& world, const TypePlan& type, const std::uint8_t* value)
{
    if (!type.hasDefaults) return value;
    std::uint8_t* copy = nullptr;
    for (const ComponentPlan& component : laterAdditions(type, value)) {
        if (!component.isAddition || !component.hasDefault || !isSupplied(component, value)) continue;
        if (!equalsDefault(world, component, value)) continue;
        if (!copy) copy = static_cast<std::uint8_t*>(std::memcpy(callBlock(world, type.size), value, type.size));
        markAbsent(component, copy);
    }
    return copy ? copy : value;
}

} // namespace vyr
