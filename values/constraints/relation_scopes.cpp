/*
 * Queues component relations while a value is walked and checks them when the scope they were met
 * in ends. begin and end bracket a value: most types open and close a scope, while element types
 * only push and pop a number inside the scope that is open. note files a component under the
 * number of its element, wait files a relation with the number under which its component will be
 * found, and the private end joins the two. The vectors serve as stacks, so ends must come in the
 * reverse order of their begins.
 */
#include "values/constraints/relation_scopes.hpp"

#include <algorithm>

#include "core/base/undo.hpp"
#include "values/constraints/kept.hpp"

namespace vyr {
namespace {

constexpr bool isElement(const VyrTypeEntry& type) { return (type.flags & VYR_TYPE_ELEMENT_SCOPE) != 0; }
constexpr bool isLevel(const VyrTypeEntry& type) { return isElement(type) && type.flags & VYR_TYPE_SCOPE; }

} // namespace

// The world owns the scopes, so a trapped memory fault leaks nothing. The contents of an open type are checked while the
// enclosing scopes are still open, so each level of nesting has its own.
RelationScopes& RelationScopes::of(Check& check)
{
    if (check.scopes) return *check.scopes;
    std::deque<RelationScopes>& all = keptByChecker(check.world).scopes;
    const auto* const around = static_cast<const RelationScopes*>(check.world.currentScope);
    const std::size_t depth = around ? around->depth_ + 1 : 0;
    // The depth is at most one past the scopes that exist, so adding one is enough. A deque
    // doesn't move its elements when it grows at the end, so the pointers that enclosing checks
    // hold stay valid.
    if (depth >= all.size()) all.emplace_back();
    check.scopes = &all[depth];
    check.scopes->clear(); // a memory fault may have ended the last check
    // Set after clear, which may have replaced the whole object and its depth.
    check.scopes->depth_ = depth;
    check.scopes->paths_.continueFrom({check.around}); // which outlives them, so contents don't keep the way to themselves
    check.world.currentScope = check.scopes;
    return *check.scopes;
}

void RelationScopes::clear()
{
    // The world keeps one of these for each level of open types, so those further in keep less.
    const std::size_t mostKept = std::size_t{1024} >> std::min<std::size_t>(depth_, 6);
    // The limit is 1024 at depth 0, 512 at depth 1 and 16 from depth 6 on. Beyond it the object is
    // replaced by an empty one, because clearing a vector keeps its capacity.
    if (references_.size() > mostKept || waiting_.capacity() > mostKept || paths_.size() > mostKept) *this = {};
    counter_ = 0;
    open_.clear();
    elements_.clear();
    levels_.clear();
    waiting_.clear();
    references_.clear();
    paths_.clear();
}

void RelationScopes::begin(Check& check, const VyrTypeEntry& type)
{
    if (!isElement(type)) {
        RelationScopes& scopes = of(check);
        // The sizes mark where this scope's entries start in the stacks it shares with the scopes
        // around it. The counter only rises until clear, so a component noted in a closed scope is
        // never found for a later one.
        scopes.open_.push_back({++scopes.counter_, scopes.elements_.size(), scopes.levels_.size(), scopes.waiting_.size()});
    } else if (check.scopes && !check.scopes->open_.empty()) {
        RelationScopes& scopes = *check.scopes;
        scopes.elements_.push_back(++scopes.counter_);
        if (isLevel(type)) scopes.levels_.push_back(scopes.counter_);
    }
}

void RelationScopes::end(Check& check, const VyrTypeEntry& type)
{
    // The same condition as in begin, so an element that was given no number pops none.
    if (!check.scopes || check.scopes->open_.empty()) return;
    if (!isElement(type)) return check.scopes->end(check);
    check.scopes->elements_.pop_back();
    if (isLevel(type)) check.scopes->levels_.pop_back();
}

void RelationScopes::end(Check& check)
{
    const Restore frames{check.world.frames};
    const VyrFrame* const outside = check.outside;
    const std::size_t first = open_.back().firstWaiting;
    // Relations before first belong to enclosing scopes and go on waiting. After a failure the
    // remaining ones are dropped unchecked.
    for (std::size_t i = first; i < waiting_.size() && !check.hasFailed(); ++i) {
        const Waiting& waiting = waiting_[i];
        const std::uint32_t found = references_.find(waiting.scope, waiting.field);
        // A component that was never noted and one noted without a value both give nullptr here.
        const void* const referenced = found != References::none ? references_[found].block : nullptr;
        VyrFrame value = paths_.open(waiting.path, waiting.operand.value.type);
        check.world.frames = &value;
        const Restore inTable{check.isInTable, waiting.isInTable};
        check.begin();
        if (!checkRelation(check, waiting.operand, *waiting.relation, referenced)) check.refuse();
    }
    while (waiting_.size() > first) waiting_.pop_back();
    open_.pop_back();
    check.outside = outside;
}

// ---- Components ----

std::uint32_t RelationScopes::elementNumber() const
{
    // Elements below firstElement were opened around this scope, not in it, so they don't count.
    return elements_.size() > open_.back().firstElement ? elements_.back() : open_.back().number;
}

std::uint32_t RelationScopes::scopeOf(const SelectingComponent& component) const
{
    if (component.kind == ConstraintKind::elementReference) return elementNumber();
    if (component.kind != ConstraintKind::outerReference) return open_.back().number;
    const std::size_t levels = levels_.size() - open_.back().firstLevel;
    // With levels 4 and 7 open in this scope, a component at 0 levels is sought under 7 and one at
    // 1 level under 4. From 2 levels on it is sought under the scope itself.
    return component.levels < levels ? levels_[levels_.size() - 1 - component.levels] : open_.back().number;
}

void RelationScopes::note(std::uint16_t field, const void* value)
{
    // Only the address is kept, so the value must stay in place until the scope ends.
    if (!open_.empty()) references_.add(elementNumber(), field, {const_cast<void*>(value), 0});
}

void RelationScopes::wait(const Check& check, const Operand& operand, const VyrConstraintNode& relation)
{
    if (open_.empty()) return;
    const bool refersToOne = operatorOf(check.table.constraints[indexIn(relation)]) == ConstraintOperator::last;
    if (!refersToOne) return;
    const SelectingComponent component = selectingComponent(check.table, relation);
    // The scope's number and the path are taken now: by the time the relation is checked, the
    // elements around it have been closed.
    waiting_.push_back({operand, &relation, scopeOf(component), component.field, check.isInTable, paths_.keep(check.world)});
}

} // namespace vyr
