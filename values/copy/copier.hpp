// Copies values: every block that belongs to a value gets a copy of its own.
//
//     Copier copier{world};
//     void* copy = copier.copyAt(type, place, true);    // a new value, to be freed like a decoded one
//
// A value is copied with one memcpy; then a walk by the plan visits the parts that own blocks, and points them at copies. So
// data without pointers cost nothing more, and a value can also get new blocks in place.
//
// New blocks are allocated as a decoder's are, so the memory manager frees them after a failure.
#pragma once

#include <cstdint>

#include "core/model/held_data.hpp"
#include "core/model/value.hpp"
#include "core/table/plan.hpp"

namespace vyr {

// Types are entries of the world's control table.
class Copier
{
public:
    // leaveOut: DONT_DO_ENCODED, DONT_DO_DECODED.
    explicit Copier(VyrGlobal& world, std::uint32_t leaveOut = 0) : world_{world}, plan_{planOf(world)}, leaveOut_{leaveOut} {}

    // A new block with a copy of the value at place; for a type that is held through a pointer, with the pointer to the copy.
    // root: the block is a PDU, not a part of another value.
    void* copyAt(const VyrTypeEntry& type, const std::uint8_t* place, bool root);

    // copy holds the same octets as place, and may be place itself. Points it at copies of all that place points to.
    void ownAt(const VyrTypeEntry& type, const std::uint8_t* place, std::uint8_t* copy);

private:
    void own(const TypePlan& type, const std::uint8_t* place, std::uint8_t* copy);
    void ownTarget(const TypePlan& type, const std::uint8_t* place, std::uint8_t* copy);
    void* copyValue(const TypePlan& type, const std::uint8_t* at, bool root);
    void ownParts(const TypePlan& type, const std::uint8_t* at, std::uint8_t* copy);

    void ownComponents(const TypePlan& type, const std::uint8_t* structure, std::uint8_t* copy);
    void ownAlternative(const TypePlan& type, const std::uint8_t* choice, std::uint8_t* copy);
    void ownElements(const TypePlan& element, const Value& list, std::uint8_t* copy);
    void ownArray(const TypePlan& element, const Value& list, std::uint8_t* copy);
    void ownList(const TypePlan& element, const Value& list, std::uint8_t* copy);

    void ownData(const Value& string, std::uint8_t* copy);
    void ownRealText(const Value& real, std::uint8_t* copy);
    void ownArcs(const Value& identifier, std::uint8_t* copy);
    void ownSegments(const Value& string, std::uint8_t* copy);
    void ownOpenType(const Value& openType, std::uint8_t* copy);
    void ownUserWord(const Value& openType, std::uint8_t* copy);
    void ownContents(const Value& containing, std::uint8_t* copy);

    void* copyData(const HeldData& held, const std::uint8_t* pointer, std::uint64_t octets);
    void* copyOctets(const void* octets, std::uint64_t count);
    void* allocate(std::uint64_t octets, bool root = false);
    void* allocateZeroed(std::uint64_t octets);

    VyrGlobal& world_;
    const Plan& plan_;
    std::uint32_t leaveOut_;
};

} // namespace vyr
