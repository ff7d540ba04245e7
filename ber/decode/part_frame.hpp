// The frames of the parts of a SET, SEQUENCE, CHOICE or list, made once for all of them.
//
//     PartFrame part{world, VYR_FRAME_FIELD};
//     while (...) {
//         part.enter(&field, number, fieldType);
//         decoder.value(...);
//     }
//     part.leave();
//
// What is wrong between the parts is a matter of the whole, so whoever reports it leaves first. A failure leaves the frames as
// they are, for the message: runCall puts them back.
#pragma once

#include <cstdint>

#include "vyr/world.h"

namespace vyr::ber {

class PartFrame
{
public:
    PartFrame(VyrGlobal& world, VyrFrameKind kind)
        : world_{world}, whole_{*world.frames}, part_{&whole_, nullptr, nullptr, 0, VYR_FRAME_FIELD}
    {
        name(nullptr, 0);
        whole_.kind = kind;
    }
    PartFrame(const PartFrame&) = delete;
    PartFrame& operator=(const PartFrame&) = delete;

    // field: nullptr for elements. number: from 1 on.
    void enter(const VyrFieldEntry* field, std::uint32_t number, const VyrTypeEntry& type)
    {
        name(field, number);
        part_.type = &type;
        world_.frames = &part_;
    }
    void leave() { world_.frames = &whole_; }

    // For messages about the whole that name a part.
    void name(const VyrFieldEntry* field, std::uint32_t number)
    {
        whole_.field = field;
        whole_.number = static_cast<std::int32_t>(number);
    }

private:
    VyrGlobal& world_;
    VyrFrame& whole_;
    VyrFrame part_;
};

} // namespace vyr::ber
