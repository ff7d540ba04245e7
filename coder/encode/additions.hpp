// Checks the extension additions of a SET or SEQUENCE value (X.680 25.15): one may be present only when the mandatory additions
// before it are, those of its own group included.
//
//     const auto isPresent = [&](const ComponentPlan& one) { return one.isPresent(value); };
//     const MissingAddition missing = findMissingAddition(type, isPresent);
//     if (missing.error != Row::noMessage) raiseAbout(world, missing.error, *missing.component);
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "core/base/errors.hpp"
#include "core/table/fields.hpp"
#include "core/table/plan.hpp"

namespace vyr {

// The first mandatory addition that a value lacks. The value belongs to the version of its type that ends before it.
struct MissingAddition
{
    const ComponentPlan* component; // nullptr: none is missing
    std::uint32_t versionEnd;       // the number of the first component of later versions; without any, the count plus 1
    Row error;                      // noMessage: nothing of later versions is present
};

template <class IsPresent>
MissingAddition findMissingAddition(const TypePlan& type, IsPresent isPresent)
{
    const auto isMissing = [&](const ComponentPlan& member) { return !mayBeLeftOut(*member.field) && !isPresent(member); };
    MissingAddition missing{nullptr, type.componentCount + 1u, Row::noMessage};
    for (std::span<const ComponentPlan> rest = type.components(); !rest.empty();) {
        const auto addition = firstAddition(rest);
        rest = rest.subspan(addition.size());
        if (!addition[0].isAddition) continue;
        const bool isSent = std::ranges::any_of(addition, isPresent);
        if (missing.component) {
            if (isSent) return {missing.component, missing.versionEnd, Row::mandatoryExtensionMissing};
        } else if (const auto member = std::ranges::find_if(addition, isMissing); member != addition.end()) {
            missing = {&*member, addition[0].number, isSent ? Row::groupFieldMissing : Row::noMessage};
            if (isSent) break;
        }
    }
    return missing;
}

// A decoder gives absent components their DEFAULT values, and in a copy of the value they look present. Returns the value, or a
// copy of it for this call, without those that belong to a later version of the type: a mandatory addition before them, or in
// their group, is absent.
const std::uint8_t* withoutFilledIn(VyrGlobal& world, const TypePlan& type, const std::uint8_t* value);

} // namespace vyr
