// Working memory of the checker. It belongs to the world: it is used again from call to call, and a memory fault in a value
// leaves nothing behind.
#pragma once

#include <deque>

#include "core/notes/notes.hpp"
#include "values/constraints/check_plan.hpp"
#include "values/constraints/pattern_matcher.hpp"
#include "values/constraints/relation_scopes.hpp"

namespace vyr {

struct KeptByChecker
{
    std::deque<RelationScopes> scopes; // of the value, of an open type in there, and so on
    PatternMemory pattern;
    std::deque<ForeignPlan> foreignPlans; // of the running calls of vyrConstrain, outermost first; then those of finished ones
    std::size_t foreignPlansInUse = 0;
};

inline KeptByChecker& keptByChecker(VyrGlobal& world)
{
    std::shared_ptr<void>& kept = notesOf(world).ofChecker;
    if (!kept) kept = std::make_shared<KeptByChecker>();
    return *static_cast<KeptByChecker*>(kept.get());
}

} // namespace vyr
