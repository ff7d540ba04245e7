// The frames of the parts of a SET, SEQUENCE, CHOICE or list, made once for all of them.
//
//     PartFrame part{world, VYR_FRAME_FIELD};
//     for (...) {
//         part.enter(&field, number, fieldType);
//         decoder.value(...);
//     }
//
// What is wrong between the parts is a matter of the whole, so whoever may report it stands outside meanwhile:
//
//     const OutsideParts outside{part};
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
        whole_.kind = kind;
        name(nullptr, 0);
        world.frames = &part_;
    }
    ~PartFrame() { world_.frames = &whole_; }
    PartFrame(const PartFrame&) = delete;
    PartFrame& operator=(const PartFrame&) = delete;

    // field: nullptr for elements. number: from 1 on.
    void enter(const VyrFieldEntry* field, std::uint32_t number, const VyrTypeEntry& type)
    {
        name(field, number);
        part_.type = &type;
    }

    // The part behind the last one.
    void enterNext(const VyrFieldEntry& field, const VyrTypeEntry& type)
    {
        whole_.field = &field;
        ++whole_.number;
        part_.type = &type;
    }
    void enterNextElement() { ++whole_.number; }

    // For messages about the whole that name a part.
    void name(const VyrFieldEntry* field, std::uint32_t number)
    {
        whole_.field = field;
        whole_.number = static_cast<std::int32_t>(number);
    }

private:
    friend class OutsideParts;

    VyrGlobal& world_;
    VyrFrame& whole_;
    VyrFrame part_;
};

class OutsideParts
{
public:
    explicit OutsideParts(PartFrame& part) : world_{part.world_}, before_{world_.frames} { world_.frames = &part.whole_; }
    ~OutsideParts() { world_.frames = before_; }
    OutsideParts(const OutsideParts&) = delete;
    OutsideParts& operator=(const OutsideParts&) = delete;

private:
    VyrGlobal& world_;
    VyrFrame* before_;
};

} // namespace vyr::ber
