// A valid value needs no frames, so the walk keeps none: it enters a value with parts by pushing a Level. Frames are made from
// the levels when a part goes to the evaluator, which may have a message to write.
#include "values/constraints/type_walker.hpp"

#include <algorithm>
#include <array>

#include "core/call/frame.hpp"
#include "core/model/facts.hpp"
#include "values/constraints/quick_tests.hpp"
#include "values/constraints/relation_scopes.hpp"

namespace vyr {
namespace {

enum class Mode : bool
{
    fast,
    evaluateAll // follows no pointer but those between nodes, and enters no part
};

// The fast mode reads through plain pointers, and without frames. The first rules out memory managers with handles; the second,
// coders that trap memory faults, since their message names the value that faulted.
bool allowsFastMode(const Check& check)
{
    const bool namesFaults = check.world.internalFlags & VYR_IF_TRAP_ARMED && check.caller != CheckFor::application;
    return memory::plainHandles(check.world) && !namesFaults;
}

// A value whose parts are being walked.
struct Level
{
    const CheckStep* resume;   // the step after the one that entered it
    const std::uint8_t* outer; // what the offset of that step counts from
    std::uint64_t number;      // of the current element
    std::uint64_t count;       // of an array's elements
};

// Makes the frames from level to innermost, and evaluates the part in there. The frame of level stands already.
[[gnu::noinline]] void evaluatePart(Check& check, const Level* level, const Level* innermost, const CheckStep& part,
                                    const std::uint8_t* partBase, const std::uint8_t* block)
{
    const CheckStep& step = level == innermost ? part : level[1].resume[-1];
    const std::uint8_t* const base = level == innermost ? partBase : level[1].outer;
    const CheckStep& following = (&step)[1];
    VyrFrame* const whole = check.world.frames;
    if (step.component) {
        whole->field = step.component->field;
        whole->number = static_cast<std::int32_t>(step.component->number);
    } else if (following.action != Action::leave) {
        whole->kind = VYR_FRAME_ELEMENT;
        whole->number = static_cast<std::int32_t>(level->number);
        if (following.action == Action::nextNode)
            block = base;
        else if (kindInfo(*following.type->entry).form == Form::pointer)
            block = base - (level->number - 1) * following.type->stride;
    }

    const std::uint8_t* const place = base + step.offset;
    if (level == innermost) return evaluateValue(check, *step.type, place, block);
    const Frame frame{check.world, *step.type->entry};
    evaluatePart(check, level + 1, innermost, part, partBase, step.isPointer ? loadPointer(place) : block);
}

// Tells the relations of the value or DEFAULT of a component that they refer to. Returns whether it is present.
[[gnu::noinline]] bool noteReferenced(Check& check, const ComponentPlan& component, const std::uint8_t* base)
{
    const bool isPresent = component.isPresent(base) && !component.holdsUnknown;
    if (!check.scopes) return isPresent;
    const VyrFieldEntry& field = *component.field;
    const Value value =
        isPresent ? valueIn(check.world, *component.type->entry, base + component.offset) : defaultOf(check.world, field);
    check.scopes->note(static_cast<std::uint16_t>(&field - check.table.fields), value.at);
    return isPresent;
}

// nullptr for a selector that names no alternative, which is the coders' to report.
const CheckStep* chosenSteps(const CheckedType& choice, const std::uint8_t* value)
{
    const std::uint64_t position = loadUnsigned(value, choice.lengthWidth) - 1;
    return position < choice.entry->count ? choice.parts + 2 * position : nullptr;
}

std::size_t nodeSize(const CheckedType& list) { return std::size_t{list.dataOffset} + list.stride; }

// Runs steps up to the end of their list. base: what their offsets count from, a value, an array's first element or a list's
// first node. count: of that array's elements. list: that linked list, for a memory manager with handles.
template <Mode mode>
void runSteps(Check& check, const CheckStep* next, const std::uint8_t* base, const std::uint8_t* block, std::uint64_t count,
              [[maybe_unused]] const Value* list)
{
    // What lies deeper goes to the evaluator, which comes here again for its parts.
    std::array<Level, mode == Mode::fast ? 16 : 1> levels;
    Level* level = levels.data();
    level->number = 1;
    level->count = count;

    const auto enter = [&](const CheckStep* steps, const std::uint8_t* inner) {
        if (level == &levels.back()) return false;
        ++level;
        level->resume = std::exchange(next, steps);
        level->outer = std::exchange(base, inner);
        return true;
    };

    // In the switch, continue means that the step is done with; break, that its part is for the evaluator.
    for (;;) {
        const CheckStep& step = *next++;
        const std::uint8_t* value = base + step.offset;
        if (step.isIndirect) {
            if (step.mayBeAbsent && !(step.presenceMask ? base[step.presenceOctet] & step.presenceMask : !!loadPointer(value)))
                continue;
            if (mode == Mode::fast && step.isPointer && !(value = loadPointer(value))) [[unlikely]] {
                evaluatePart(check, levels.data(), level, step, base, block);
                continue;
            }
        }

        switch (mode == Mode::fast ? step.action : std::min(step.action, Action::evaluate)) {
            case Action::evaluate: break;
            case Action::nothing: continue;
            case Action::reference:
                if (!noteReferenced(check, *step.component, base)) continue;
                break;

            case Action::number8:
                if (step.range.contains(load<std::uint8_t>(value))) [[likely]]
                    continue;
                break;
            case Action::number16:
                if (step.range.contains(load<std::uint16_t>(value))) [[likely]]
                    continue;
                break;
            case Action::number32:
                if (step.range.contains(load<std::uint32_t>(value))) [[likely]]
                    continue;
                break;
            case Action::number64:
                if (step.range.contains(load<std::uint64_t>(value))) [[likely]]
                    continue;
                break;
            case Action::test:
                if (step.type->passes(*step.type, value)) [[likely]]
                    continue;
                break;

            case Action::components:
                if (enter(step.type->parts, value)) continue;
                break;
            case Action::alternative:
                if (const CheckStep* const chosen = chosenSteps(*step.type, value); !chosen || enter(chosen, value)) continue;
                break;
            case Action::arrayInPlace:
            case Action::array: {
                const std::uint64_t size = loadUnsigned(value, step.type->lengthWidth);
                if (!step.type->allows(size)) break;
                const std::uint8_t* const data = value + step.type->dataOffset;
                const std::uint8_t* const first = step.action == Action::array ? loadPointer(data) : data;
                if (size == 0 || !first) continue; // missing elements are the coders' to report
                if (!enter(step.type->parts, first)) break;
                level->number = 1;
                level->count = size;
                continue;
            }
            case Action::nodes:
                if (step.type->limitsSize && !testNodeCount(*step.type, value)) break;
                if (!loadPointer(value)) continue;
                if (!enter(step.type->parts, loadPointer(value))) break;
                level->number = 1;
                continue;

            case Action::nextElement:
            case Action::nextNode:
                if (step.action == Action::nextElement)
                    base = level->number != level->count ? base + step.type->stride : nullptr;
                else
                    base = mode == Mode::fast ? loadPointer(base) : list->mapped(loadPointer(base), nodeSize(*step.type));
                if (base) {
                    ++level->number;
                    next -= 2;
                    continue;
                }
                [[fallthrough]];
            case Action::leave:
                if (level == levels.data()) return;
                next = level->resume;
                base = level->outer;
                --level;
                continue;
            default: __builtin_unreachable();
        }
        evaluatePart(check, levels.data(), level, step, base, block);
    }
}

} // namespace

void checkValue(Check& check, const CheckedType& type, const std::uint8_t* place, const std::uint8_t* block)
{
    if (type.step.action == Action::evaluate || !allowsFastMode(check)) return evaluateValue(check, type, place, block);
    const std::array<CheckStep, 2> steps = {type.step, CheckStep{Action::leave}};
    runSteps<Mode::fast>(check, steps.data(), place, block, 0, nullptr);
}

void checkParts(Check& check, const CheckedType& type, const Value& value, const std::uint8_t* block)
{
    const KindInfo& kind = value.kind();
    const CheckStep* const steps = kind.family == Family::choice ? chosenSteps(type, value.at) : type.parts;
    const std::uint8_t* base = value.at;
    std::uint64_t count = 0;
    if (kind.links != Links::none) {
        base = value.follow(0, nodeSize(type));
    } else if (kind.isList()) {
        count = value.length();
        if (count == 0) return;
        base = kind.form == Form::pointer ? value.follow(type.dataOffset, count * type.stride) : value.at + type.dataOffset;
    }
    if (!steps || !base) return;
    (allowsFastMode(check) ? runSteps<Mode::fast> : runSteps<Mode::evaluateAll>)(check, steps, base, block, count, &value);
}

} // namespace vyr
