/*
 * Turns the table's plan into the checker's: a routine for each type, and step lists for the parts
 * that need a visit. A first pass over the types records which part lies in which whole and marks
 * what has something to check by itself; WorkGraph then spreads the marks outwards. Routines are
 * chosen from the finished marks, and step lists come last because a step copies its type's
 * routine. ForeignPlan does the same planning for another table, on a world object of its own.
 */
#include "values/constraints/check_plan.hpp"

#include <algorithm>
#include <vector>

#include "core/call/call.hpp"
#include "values/constraints/allowed_values.hpp"
#include "values/constraints/built_in.hpp"
#include "values/constraints/quick_tests.hpp"
#include "values/constraints/steps.hpp"

namespace vyr {
namespace {

// Spreads "needs a visit" from parts to what holds them. Each edge is followed once, so recursive types take linear time.
class WorkGraph
{
public:
    explicit WorkGraph(std::size_t nodes) : hasWork_(nodes), firstEdge_(nodes, none) {}

    // The edges of one part form a chain through edges_, newest first. If link(5, 2) and link(5,
    // 3) are the first two calls, firstEdge_[5] is 1; edge 1 names whole 3 and leads to edge 0,
    // which names whole 2 and ends the chain.
    void link(std::size_t part, std::size_t whole)
    {
        edges_.push_back({whole, firstEdge_[part]});
        firstEdge_[part] = edges_.size() - 1;
    }
    void mark(std::size_t node)
    {
        // A node is queued only when its mark is new, so it enters pending_ at most once and a
        // cycle of recursive types comes to an end.
        if (!hasWork_[node]) pending_.push_back(node);
        hasWork_[node] = true;
    }
    void spread()
    {
        // Marks may be set before the links they travel along, but all links must be in place by
        // now: a node taken from pending_ is not looked at again.
        while (!pending_.empty()) {
            const std::size_t node = pending_.back();
            pending_.pop_back();
            for (std::size_t edge = firstEdge_[node]; edge != none; edge = edges_[edge].next) mark(edges_[edge].whole);
        }
    }
    bool hasWork(std::size_t node) const { return hasWork_[node]; }

private:
    static constexpr std::size_t none = SIZE_MAX;
    struct Edge
    {
        std::size_t whole;
        std::size_t next;
    };

    std::vector<bool> hasWork_;
    std::vector<std::size_t> firstEdge_;
    std::vector<Edge> edges_;
    std::vector<std::size_t> pending_;
};

bool acceptsAnything(const CheckedType&, const std::uint8_t*) { return true; }

bool isLeftAlone(const TypePlan& type) { return nothingToCheck(*type.entry, true, false); }
bool refusesNull(const TypePlan& type) { return type.isPointer && !isLeftAlone(type); }

bool hasComponents(const TypePlan& type)
{
    const unsigned kind = type.entry->kind;
    return type.componentCount != 0 && (kind == VYR_KIND_SET || kind == VYR_KIND_SEQUENCE || kind == VYR_KIND_CHOICE);
}

bool hasValue(const ComponentPlan& component) { return !component.isRemoved && !component.holdsUnknown; }
bool isReferenced(const ComponentPlan& component) { return component.isReferenced && !component.isRemoved; }

// Where a NULL pointer means "absent", it is no fault.
bool refusesNull(const ComponentPlan& component)
{
    // With a presence bit the pointer has no say about absence, so NULL is still refused. Without
    // one, NULL is how an optional component is left out.
    return hasValue(component) && refusesNull(*component.type) && !(component.mayBeAbsent && component.presenceMask == 0);
}

class CheckPlanner
{
public:
    explicit CheckPlanner(PlanMaker& maker)
        : maker_{maker},
          plan_{maker.plan},
          types_{maker.forTypes<CheckedType>()},
          firstUser_(plan_.components.size()),
          needsEvaluator_(plan_.types.size()),
          graph_{plan_.types.size() + plan_.components.size()},
          quickTests_{maker}
    {
    }

    const CheckedType* run()
    {
        for (const TypePlan& type : plan_.types) {
            if (hasComponents(type)) linkComponents(type);
            if (type.element) linkElement(type);
            planOwnConstraints(type);
        }
        graph_.spread();
        for (const TypePlan& type : plan_.types) chooseRoutine(type);
        // Same order as in the first pass, so the first user of a shared run has its steps before
        // another type asks for them.
        for (const TypePlan& type : plan_.types) {
            if (hasComponents(type)) types_[type.index].parts = componentSteps(type);
            if (type.element && needsVisit(*type.element)) types_[type.index].parts = types_[type.element->index].self.data();
        }
        return types_.data();
    }

private:
    // The graph has a node for the values of each type, apart from the pointer to them, and one for each run of components,
    // which several types may share.
    std::size_t runOf(const TypePlan& type) const { return plan_.indexOf(*type.firstComponent); }
    // Runs are numbered after the types: with 10 types, the run that starts at component 4 is node
    // 14.
    std::size_t nodeOfRun(const TypePlan& type) const { return plan_.types.size() + runOf(type); }

    bool needsVisit(const TypePlan& type) const { return graph_.hasWork(type.index) || refusesNull(type); }
    bool needsVisit(const ComponentPlan& component) const
    {
        return refusesNull(component) || (hasValue(component) && graph_.hasWork(component.type->index));
    }

    void linkComponents(const TypePlan& type)
    {
        const std::size_t run = nodeOfRun(type);
        graph_.link(run, type.index);
        if (firstUser_[runOf(type)]) return;
        firstUser_[runOf(type)] = &type;
        for (const ComponentPlan& component : type.components()) {
            if (hasValue(component)) graph_.link(component.type->index, run);
            // These need a step even when every value of the component's type is valid: one has to
            // refuse NULL, the other has a value that a component relation refers to.
            if (refusesNull(component) || isReferenced(component)) graph_.mark(run);
        }
    }

    void linkElement(const TypePlan& list)
    {
        graph_.link(list.element->index, list.index);
        if (refusesNull(*list.element)) graph_.mark(list.index);
    }

    // Every value needs the evaluator: there is more to check than its number, length and characters.
    bool alwaysNeedsEvaluator(const TypePlan& type) const
    {
        const VyrTypeEntry& entry = *type.entry;
        if (type.family == Family::openType || type.family == Family::containing || hasCheckedIri(entry)) return true;
        if (type.family == Family::encodedOid && isConstrained(entry)) return true;
        return (entry.flags & (VYR_TYPE_SCOPE | VYR_TYPE_ELEMENT_SCOPE)) != 0;
    }

    void planOwnConstraints(const TypePlan& type)
    {
        const VyrTypeEntry& entry = *type.entry;
        CheckedType& checked = types_[type.index];
        checked = {.self = {CheckStep{.type = &checked}, CheckStep{endOfSteps}},
                   .entry = &entry,
                   .stride = type.stride,
                   .dataOffset = type.dataOffset,
                   .lengthWidth = entry.lenWidth};
        if (isLeftAlone(type)) return;

        // Without a result the list may hold a user function, which is called even for types that always pass otherwise.
        std::optional<AllowedValues> allowed = alwaysNeedsEvaluator(type) ? std::nullopt : allowedValues(maker_.table, entry);
        if (allowed && alwaysPasses(entry)) return;
        needsEvaluator_[type.index] = !allowed || !quickTests_.plan(checked, type, *allowed);
        // *allowed is read only once needsEvaluator_ is known to be false, which implies a result.
        // A type whose quick test would accept every value isn't marked here, but its parts may
        // still mark it.
        if (needsEvaluator_[type.index] || !QuickTests::acceptsAll(type, *allowed)) graph_.mark(type.index);
    }

    void chooseRoutine(const TypePlan& type)
    {
        CheckedType& checked = types_[type.index];
        StepRoutine*& run = checked.self.front().run;
        checked.hasWork = needsVisit(type);
        const bool walksParts =
            hasComponents(type) ? graph_.hasWork(nodeOfRun(type)) : type.element && needsVisit(*type.element);
        // The graph's marks leave out the pointer to the value. A type with nothing to check
        // behind its pointer still gets a routine, since NULL may have to be refused.
        if (!graph_.hasWork(type.index))
            run = refusesNull(type) ? testStep<acceptsAnything, true> : testStep<acceptsAnything, false>;
        else if (needsEvaluator_[type.index])
            run = evaluateStep;
        else if (walksParts)
            run = partsStepFor(type);
        else
            return; // the quick test stands
        // The quick test's branch has returned above, so passes stays set only where that test by
        // itself can accept a value.
        checked.passes = nullptr;
    }

    // Appends the steps of one component to scratch_.
    void addSteps(const ComponentPlan& component)
    {
        if (isReferenced(component))
            scratch_.push_back({.run = referenceStep, .component = &component});
        else if (!needsVisit(component))
            return;
        else if (component.mayBeAbsent && component.presenceMask != 0)
            scratch_.push_back(
                {.run = skipUnlessBit, .offset = component.presenceOctet, .presenceMask = component.presenceMask});
        else if (component.mayBeAbsent)
            scratch_.push_back({.run = skipIfNull, .offset = component.offset});

        // A value step follows the reference step even when the value needs no check; the last
        // type of the table then takes the place of the component's own.
        const CheckedType& nothing = types_.back(); // of no kind
        const CheckedType& type = needsVisit(component) ? types_[component.type->index] : nothing;
        scratch_.push_back({type.self.front().run, &type, &component, component.offset});
    }

    const CheckStep* componentSteps(const TypePlan& type)
    {
        if (!graph_.hasWork(nodeOfRun(type))) return nullptr;
        if (const TypePlan* const first = firstUser_[runOf(type)]; first != &type) return types_[first->index].parts;

        scratch_.clear();
        for (const ComponentPlan& component : type.components()) {
            addSteps(component);
            // Each alternative gets exactly three places, filled up with ends, so its steps can be
            // found by its number. Numbers count from 1: after alternative 2 the list has 6 steps,
            // and alternative 3 starts at index 6. addSteps() adds at most two steps, so an end
            // always remains.
            if (type.family == Family::choice) scratch_.resize(stepsOfAlternative * component.number, {endOfSteps});
        }
        scratch_.push_back({endOfSteps});
        const std::span<CheckStep> steps = maker_.array<CheckStep>(scratch_.size());
        std::ranges::copy(scratch_, steps.begin());
        return steps.data();
    }

    PlanMaker& maker_;
    const Plan& plan_;
    std::span<CheckedType> types_;
    std::vector<const TypePlan*> firstUser_; // by a run's first component
    std::vector<bool> needsEvaluator_;       // by type
    std::vector<CheckStep> scratch_;
    WorkGraph graph_;
    QuickTests quickTests_;
};

} // namespace

const CheckedType* makeCheckPlan(PlanMaker& maker) { return CheckPlanner{maker}.run(); }

ForeignPlan::ForeignPlan(const VyrGlobal& world, const VyrControlTable& table)
{
    standIn_.libAlloc = world.libAlloc;
    standIn_.libFree = world.libFree;
    standIn_.block = &block_;
    standIn_.controlTable = &table;
    // Whatever row is raised while planning ends as out of memory, the one failure that make()
    // reports.
    standIn_.errorRoutine = [](VyrGlobal*, int, const void*) -> int { unwind(VYR_RC_OUT_OF_MEMORY); };
}

const CheckedType* ForeignPlan::make()
{
    const CheckedType* types = nullptr;
    // When the error routine unwinds, attempt() stops it and types is still null. A finished plan
    // belongs to standIn_ and lasts only as long as this object.
    attempt([&] { types = checkPlanOf(standIn_); });
    return types;
}

} // namespace vyr
