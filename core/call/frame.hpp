// The path to the value that is being walked, for error messages. Names are looked up when a message is written.
//
//     const Frame root{world, type};                          the value with which a walk begins
//
//     Frame part{world, VYR_FRAME_FIELD};                     one frame serves all components of the innermost value
//     for (const ComponentPlan& component : type.components()) {
//         part.enter(component);
//         walk(*component.type, value + component.offset);    needs no frame of its own
//     }
//
// Errors between components (a missing one, a bad tag) must name the enclosing type. This guard pops the component's frame:
//
//     const OutsideParts outside{part};
#pragma once

#include <cstdint>

#include "core/base/errors.hpp"
#include "core/table/plan.hpp"
#include "vyr/world.h"

namespace vyr {

class Frame
{
public:
    Frame(VyrGlobal& world, const VyrTypeEntry& type) : world_{world}, frame_{world.frames, nullptr, &type, 0, VYR_FRAME_FIELD}
    {
        world.frames = &frame_;
    }

    // kind: whether the children of the innermost value are components, elements or a contained PDU.
    Frame(VyrGlobal& world, VyrFrameKind kind) : world_{world}, frame_{world.frames, nullptr, nullptr, 0, VYR_FRAME_FIELD}
    {
        frame_.parent->kind = kind;
        name(nullptr, 0);
        world.frames = &frame_;
    }

    ~Frame() { world_.frames = frame_.parent; }
    Frame(const Frame&) = delete;
    Frame& operator=(const Frame&) = delete;

    // Points the frame at a component or element. Numbers run from 1; field is nullptr for elements without a name.
    void enter(const VyrFieldEntry* field, std::int64_t number, const VyrTypeEntry& type)
    {
        name(field, number);
        frame_.type = &type;
    }
    void enter(const ComponentPlan& component) { enter(component.field, component.number, *component.type->entry); }

    // For lists: enter(nullptr, 0, elementType) once, then this for each element. The number wraps, because a stream can carry
    // more than 2^31 elements that are skipped.
    void enterNextElement() { frame_.parent->number = static_cast<std::int32_t>(frame_.parent->number + 1u); }

    // For messages about the enclosing value that name a component.
    void name(const VyrFieldEntry* field, std::int64_t number)
    {
        VyrFrame& whole = *frame_.parent;
        whole.field = field;
        whole.number = static_cast<std::int32_t>(number);
    }

    // For walkers that give each value its own frame: names the component of this frame's value that is walked next.
    void descend(const VyrFieldEntry& field, std::int64_t number)
    {
        frame_.field = &field;
        frame_.number = static_cast<std::int32_t>(number);
    }
    void descendToElement(std::int64_t number)
    {
        frame_.kind = VYR_FRAME_ELEMENT;
        frame_.number = static_cast<std::int32_t>(number);
    }

private:
    friend class OutsideParts;

    VyrGlobal& world_;
    VyrFrame frame_;
};

class OutsideParts
{
public:
    explicit OutsideParts(Frame& part) : world_{part.world_}, before_{world_.frames} { world_.frames = part.frame_.parent; }
    ~OutsideParts() { world_.frames = before_; }
    OutsideParts(const OutsideParts&) = delete;
    OutsideParts& operator=(const OutsideParts&) = delete;

private:
    VyrGlobal& world_;
    VyrFrame* before_;
};

// For a message that names a component of the innermost value, such as one that is missing.
[[noreturn, gnu::cold]] inline void raiseAbout(VyrGlobal& world, Row row, const ComponentPlan& component)
{
    world.frames->field = component.field;
    raise(world, row, component.number);
}

} // namespace vyr
