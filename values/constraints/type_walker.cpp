// A valid value needs no frames, so the walk keeps none, only a trail of the values that it has entered. Frames are made from
// the trail when a part goes to the evaluator, which may have a message to write.
#include "values/constraints/type_walker.hpp"

#include "core/base/saved.hpp"
#include "core/base/undo.hpp"
#include "core/model/facts.hpp"
#include "values/constraints/relation_scopes.hpp"
#include "values/constraints/steps.hpp"

namespace vyr {

// A value whose parts are being walked.
struct Trail
{
    Trail(Trail* outer, const CheckStep* step, const std::uint8_t* base) : outer{outer}, step{step}, base{base} {}

    // Where a walk begins: in the value of the innermost frame, or, without a step, outside the outermost value.
    Trail(Check& check, const CheckStep* step, const std::uint8_t* block) : Trail{nullptr, step, nullptr}
    {
        this->check = &check;
        this->block = block;
        frame = check.world.frames;
        isInTable = check.isInTable;
    }

    Trail* outer;
    const CheckStep* step; // that entered the value, and its base
    const std::uint8_t* base;
    std::uint64_t number; // of the current element; set for lists only

    // Set by giveFrame, at most once.
    Check* check = nullptr;
    const std::uint8_t* block; // that the value lies in
    VyrFrame* frame;
    VyrFrame ownFrame;
    bool isInTable; // see Check
};

namespace {

// ---- From a step to the evaluator ----

// Decoders point an absent component at its DEFAULT.
bool isInTable(const Trail& whole, const CheckStep& part, const std::uint8_t* base)
{
    return whole.isInTable || (part.component && part.component->pointsAtDefault(base));
}

// Names a part in the frame of the value that holds it. Returns the block that the part's place lies in.
const std::uint8_t* descend(const Trail& whole, const CheckStep& part, const std::uint8_t* place)
{
    if (part.component) {
        whole.frame->field = part.component->field;
        whole.frame->number = static_cast<std::int32_t>(part.component->number);
    } else if (whole.step) {
        whole.frame->kind = VYR_FRAME_ELEMENT;
        whole.frame->number = static_cast<std::int32_t>(whole.number);
        const CheckedType& list = *whole.step->type;
        if (kindInfo(*list.entry).links != Links::none) return place - list.dataOffset;
        if (kindInfo(*list.entry).form == Form::pointer) return place - (whole.number - 1) * list.stride;
    }
    return whole.block;
}

// To this value, and to those around it that have none yet.
Check& giveFrame(Trail& trail)
{
    if (trail.check) return *trail.check;
    trail.check = &giveFrame(*trail.outer);
    const VyrTypeEntry& type = *trail.step->type->entry;
    const std::uint8_t* const place = trail.base + trail.step->offset;
    const std::uint8_t* const blockOfPlace = descend(*trail.outer, *trail.step, place);
    trail.block = type.flags & VYR_TYPE_POINTER ? loadPointer(place) : blockOfPlace;
    trail.ownFrame = {trail.outer->frame, nullptr, &type, 0, VYR_FRAME_FIELD};
    trail.frame = &trail.ownFrame;
    trail.isInTable = isInTable(*trail.outer, *trail.step, trail.base);
    return *trail.check;
}

void evaluatePart(const CheckStep& part, const std::uint8_t* base, Trail& whole)
{
    Check& check = giveFrame(whole);
    const Restore frames{check.world.frames, whole.frame};
    const Saved inTable{check.isInTable};
    check.isInTable = isInTable(whole, part, base);
    const std::uint8_t* const place = base + part.offset;
    evaluateValue(check, *part.type, place, descend(whole, part, place));
}

// Gives the relations the value or the DEFAULT of a component that they refer to. Returns whether it is present.
bool noteReferenced(Check& check, const ComponentPlan& component, const std::uint8_t* base)
{
    const bool isPresent = component.isPresent(base) && !component.holdsUnknown;
    if (!check.scopes) return isPresent;
    const VyrFieldEntry& field = *component.field;
    const Value value =
        isPresent ? valueIn(check.world, *component.type->entry, base + component.offset) : defaultOf(check.world, field);
    check.scopes->note(static_cast<std::uint16_t>(&field - check.table.fields), value.at);
    return isPresent;
}

// The routines of steps read through plain pointers, and without frames. The first rules out memory managers with handles; the
// second, coders that trap memory faults, since their message names the value that faulted.
bool mayRunSteps(const Check& check)
{
    const bool namesFaults = check.world.internalFlags & VYR_IF_TRAP_ARMED && check.caller != VYR_CALLER_CHECKER;
    return memory::plainHandles(check.world) && !namesFaults;
}

// For those calls: each part that has a step goes to the evaluator.
void evaluateSteps(const CheckStep* step, const std::uint8_t* base, Trail* trail)
{
    for (; step->run != endOfSteps; ++step) {
        if (!step->type) continue;
        const ComponentPlan* const component = step->component;
        const bool isPresent = !component || (component->isReferenced ? noteReferenced(giveFrame(*trail), *component, base)
                                                                      : component->isPresent(base));
        if (isPresent) evaluatePart(*step, base, *trail);
    }
}

// ---- Parts ----

enum class Parts : std::uint8_t
{
    components,
    alternative,
    arrayInPlace,
    array,
    nodes
};

Parts partsOf(const KindInfo& kind)
{
    if (!kind.isList()) return kind.family == Family::choice ? Parts::alternative : Parts::components;
    return kind.links != Links::none ? Parts::nodes : kind.form == Form::pointer ? Parts::array : Parts::arrayInPlace;
}

// A selector that names no alternative, and a NULL pointer in place of an array, are the coders' to report.
// follow(pointer, size): the address of what a pointer in the value refers to.
template <class Follow>
[[gnu::always_inline]] inline void walkParts(Parts parts, const CheckedType& type, const std::uint8_t* value, Trail& trail,
                                             StepRoutine* run, const Follow& follow)
{
    switch (parts) {
        case Parts::components: return run(type.parts, value, &trail);
        case Parts::alternative:
            if (const std::uint64_t position = loadUnsigned(value, type.lengthWidth) - 1; position < type.entry->count)
                run(type.parts + stepsOfAlternative * position, value, &trail);
            return;
        case Parts::arrayInPlace:
        case Parts::array: {
            const std::uint64_t count = loadUnsigned(value, type.lengthWidth);
            const std::uint8_t* place = value + type.dataOffset;
            if (count == 0 || (parts == Parts::array && !(place = follow(loadPointer(place), count * type.stride)))) return;
            for (trail.number = 1; trail.number <= count; ++trail.number, place += type.stride) run(type.parts, place, &trail);
            return;
        }
        case Parts::nodes:
            trail.number = 1;
            for (const std::uint8_t* node = value; (node = follow(loadPointer(node), type.dataOffset + type.stride));
                 ++trail.number)
                run(type.parts, node + type.dataOffset, &trail);
    }
}

template <Parts parts>
bool hasValidSize(const CheckedType& type, const std::uint8_t* value)
{
    if (parts == Parts::nodes) return !type.limitsSize || testNodeCount(type, value);
    return parts == Parts::components || parts == Parts::alternative || type.allows(loadUnsigned(value, type.lengthWidth));
}

template <Parts parts, bool isPointer>
[[gnu::flatten]] void partsStep(const CheckStep* step, const std::uint8_t* base, Trail* outer)
{
    const std::uint8_t* const value = isPointer ? loadPointer(base + step->offset) : base + step->offset;
    if ((isPointer && !value) || !hasValidSize<parts>(*step->type, value)) [[unlikely]]
        return evaluateStep(step, base, outer);
    {
        Trail trail{outer, step, base}; // must end before the tail call
        walkParts(parts, *step->type, value, trail, runSteps,
                  [](const std::uint8_t* pointer, std::uint64_t) { return pointer; });

        // Reading them back is cheaper than saving three registers.
        outer = trail.outer;
        step = trail.step;
        base = trail.base;
    }
    runSteps(step + 1, base, outer);
}

template <Parts parts>
StepRoutine* partsStepFor(bool isPointer)
{
    return isPointer ? partsStep<parts, true> : partsStep<parts, false>;
}

} // namespace

// ---- Steps ----

void endOfSteps(const CheckStep*, const std::uint8_t*, Trail*) {}

[[gnu::noinline]] void evaluateStep(const CheckStep* step, const std::uint8_t* base, Trail* trail)
{
    evaluatePart(*step, base, *trail);
    runSteps(step + 1, base, trail);
}

void skipUnlessBit(const CheckStep* step, const std::uint8_t* base, Trail* trail)
{
    if (base[step->offset] & step->presenceMask) return runSteps(step + 1, base, trail);
    runSteps(step + 2, base, trail);
}

void skipIfNull(const CheckStep* step, const std::uint8_t* base, Trail* trail)
{
    if (loadPointer(base + step->offset)) return runSteps(step + 1, base, trail);
    runSteps(step + 2, base, trail);
}

void referenceStep(const CheckStep* step, const std::uint8_t* base, Trail* trail)
{
    runSteps(step + (noteReferenced(giveFrame(*trail), *step->component, base) ? 1 : 2), base, trail);
}

StepRoutine* partsStepFor(const TypePlan& type)
{
    switch (partsOf(kindInfo(*type.entry))) {
        case Parts::components: return partsStepFor<Parts::components>(type.isPointer);
        case Parts::alternative: return partsStepFor<Parts::alternative>(type.isPointer);
        case Parts::arrayInPlace: return partsStepFor<Parts::arrayInPlace>(type.isPointer);
        case Parts::array: return partsStepFor<Parts::array>(type.isPointer);
        default: return partsStepFor<Parts::nodes>(type.isPointer);
    }
}

// ---- Entry points ----

void checkValue(Check& check, const CheckedType& type, const std::uint8_t* place, const std::uint8_t* block)
{
    if (!mayRunSteps(check)) return evaluateValue(check, type, place, block);
    Trail start{check, nullptr, block};
    runSteps(type.self.data(), place, &start);
}

void checkParts(Check& check, const CheckedType& type, const Value& value, const std::uint8_t* block)
{
    Trail start{check, type.self.data(), block};
    walkParts(
        partsOf(value.kind()), type, value.at, start, mayRunSteps(check) ? runSteps : evaluateSteps,
        [&](const std::uint8_t* pointer, std::uint64_t size) { return value.mapped(pointer, static_cast<std::size_t>(size)); });
}

} // namespace vyr
