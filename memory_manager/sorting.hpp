// Sorts the components of a SET or the elements of a SET OF (the "parts" of a "collection") for DER and CER.
//
// The parts lie side by side in the output. Only their end positions are recorded; they are reordered when the collection ends.
// Parts may contain collections of their own.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "memory_manager/growing.hpp"
#include "vyr/memory_manager.h"

namespace vyr::dmem {

class Sorting
{
public:
    bool running() const { return !collections_.empty(); }
    void clear();

    // length: octets of the whole output so far. False when there is no memory; the collection or part is then not noted.
    bool begin(std::uint64_t length);
    bool endPart(std::uint64_t length);
    void end();

    // Puts the parts of the innermost collection in order. output: all octets so far. backward: written from the end to the
    // front. ignoredBits: of the first octet; with any, the parts are the components of a SET.
    bool order(std::span<unsigned char> output, bool backward, unsigned ignoredBits);

private:
    struct Part
    {
        std::uint64_t start; // the first octets or the tag, as a number: decides most comparisons
        const unsigned char* octets;
        std::size_t size;
    };
    static bool precedes(const Part& a, const Part& b);

    Growing<std::uint64_t> bounds_; // of parts: the length of the output at the beginning of a collection, then after each part
    Growing<std::size_t> collections_; // where the bounds of each begin
    Growing<Part> parts_;
    Growing<unsigned char> sorted_;
};

unsigned char* sortBegin(VyrGlobal* world, void** handle, std::uint32_t used, std::uint32_t* size);
unsigned char* sortNext(VyrGlobal* world, void** handle, std::uint32_t used, std::uint32_t* size);
void* sortFinish(VyrGlobal* world, void* handle, std::uint32_t used);
void sortOrder(VyrGlobal* world, void* collection, int mask);
unsigned char* sortResume(VyrGlobal* world, void** handle, void* collection, std::uint32_t* size);

} // namespace vyr::dmem
