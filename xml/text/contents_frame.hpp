// The frame and the level of nesting of a value that stands in an open type or a CONTAINING string, as part of the same
// document.
//
//     const ContentsFrame contents{world, pdu, type};
#pragma once

#include <optional>

#include "coder/decode/nesting.hpp"
#include "core/call/frame.hpp"

namespace vyr {

class ContentsFrame
{
public:
    ContentsFrame(VyrGlobal& world, int pdu, const VyrTypeEntry& type) : part_{world, VYR_FRAME_PDU}
    {
        part_.enter(nullptr, pdu, type);
        // A type may contain itself with no SEQUENCE or CHOICE in between that would count the depth.
        const Family family = kindInfo(type).family;
        if (family == Family::containing || family == Family::openType) nested_.emplace(world);
    }

private:
    Frame part_;
    std::optional<NestedStructure> nested_;
};

} // namespace vyr
