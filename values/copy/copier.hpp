// Copies values: every block that belongs to a value gets a copy of its own.
//
//     Copier copier{world};
//     void* copy = copier.copyAt(type, place, true);    // a new value, to be freed like a decoded one
//
// The octets of a value are copied at one stroke; then a walk finds the pointers among them and has them point to copies. So
// data without pointers cost nothing more, and a value can also get new blocks in place.
//
// New blocks are value blocks: after a failure the memory manager knows what to free.
#pragma once

#include <cstdint>

#include "core/model/held_data.hpp"
#include "core/model/value.hpp"

namespace vyr {

class Copier
{
public:
    // leaveOut: DONT_DO_ENCODED, DONT_DO_DECODED.
    explicit Copier(VyrGlobal& world, std::uint32_t leaveOut = 0) : world_{world}, leaveOut_{leaveOut} {}

    // A new block that holds a copy of the value at a place, or the pointer to it as the place does. root: it is a value of its
    // own, no part of another.
    void* copyAt(const VyrTypeEntry& type, const std::uint8_t* place, bool root);

    // copy holds the octets of place. Has it point to copies of all that place points to. Both may be the same.
    void ownAt(const VyrTypeEntry& type, const std::uint8_t* place, std::uint8_t* copy);

private:
    void* copyValue(const Value& value, bool root);
    void ownParts(const Value& value, std::uint8_t* copy);

    void ownData(const Value& string, std::uint8_t* copy);
    void ownRealText(const Value& real, std::uint8_t* copy);
    void ownComponents(const Value& structure, std::uint8_t* copy);
    void ownAlternative(const Value& choice, std::uint8_t* copy);
    void ownElements(const Value& list, std::uint8_t* copy);
    void ownArray(const Value& list, std::uint8_t* copy);
    void ownList(const Value& list, std::uint8_t* copy);
    void ownArcs(const Value& identifier, std::uint8_t* copy);
    void ownSegments(const Value& string, std::uint8_t* copy);
    void ownOpenType(const Value& openType, std::uint8_t* copy);
    void ownUserWord(const Value& openType, std::uint8_t* copy);
    void ownContents(const Value& containing, std::uint8_t* copy);

    void* copyData(const HeldData& held, const std::uint8_t* pointer, std::uint64_t octets);
    void* copyOctets(const void* octets, std::uint64_t count);
    void* allocate(std::uint64_t octets, bool root = false);

    VyrGlobal& world_;
    std::uint32_t leaveOut_;
};

} // namespace vyr
