// Where a walk through a value stands, for the messages of what goes wrong there. Each value that is worked on has a frame,
// which tells its component or element in hand; names are looked up when a message is written.
//
//     Frame frame{world, type};
//     for (const Component component : Components{value}) {
//         frame.enter(*component.field, component.number);
//         walk(component.value());                            // begins with a frame of its own
//     }
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr {

class Frame
{
public:
    Frame(VyrGlobal& world, const VyrTypeEntry& type) : world_{world}, frame_{world.frames, nullptr, &type, 0, VYR_FRAME_FIELD}
    {
        world.frames = &frame_;
    }
    ~Frame() { world_.frames = frame_.parent; }
    Frame(const Frame&) = delete;
    Frame& operator=(const Frame&) = delete;

    // A component or alternative, by its number from 1 on.
    void enter(const VyrFieldEntry& field, std::int64_t number)
    {
        frame_.field = &field;
        frame_.number = static_cast<std::int32_t>(number);
    }

    // An element of a SET OF or SEQUENCE OF.
    void enterElement(std::int64_t number)
    {
        frame_.kind = VYR_FRAME_ELEMENT;
        frame_.number = static_cast<std::int32_t>(number);
    }

private:
    VyrGlobal& world_;
    VyrFrame frame_;
};

// The frames of all parts of a value, made once: for walkers that have little to do for each part. The value's own frame is the
// innermost when they are made.
//
//     PartFrames frames{world, VYR_FRAME_FIELD};
//     for (...) {
//         frames.enter(field, number, fieldType);
//         walk(...);                                          // needs no frame of its own
//     }
class PartFrames
{
public:
    PartFrames(VyrGlobal& world, VyrFrameKind kind) : world_{world}, part_{world.frames, nullptr, nullptr, 0, VYR_FRAME_FIELD}
    {
        if (kind != VYR_FRAME_FIELD) part_.parent->field = nullptr;
        part_.parent->kind = kind;
        world.frames = &part_;
    }
    ~PartFrames() { world_.frames = part_.parent; }
    PartFrames(const PartFrames&) = delete;
    PartFrames& operator=(const PartFrames&) = delete;

    void enter(const VyrFieldEntry& field, std::int64_t number, const VyrTypeEntry& type)
    {
        part_.parent->field = &field;
        enterElement(number, type);
    }
    void enterElement(std::int64_t number, const VyrTypeEntry& type)
    {
        part_.parent->number = static_cast<std::int32_t>(number);
        part_.type = &type;
    }

private:
    VyrGlobal& world_;
    VyrFrame part_;
};

} // namespace vyr
