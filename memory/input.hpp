// Decoder input: octets in memory, which are one block, files, which come block by block, and what a hook expanded.
//
// A decoder may close its input in the middle, decode a contained value from another one, and open the first again where it
// left off. Files, and what hooks made, are therefore kept until the call ends.
#pragma once

#include <cstdint>
#include <memory>

#include "memory/file_source.hpp"
#include "memory/growing.hpp"
#include "vyr/memory_manager.h"

namespace vyr::dmem {

struct Input
{
    const void* opened = nullptr; // what it was opened with
    const void* handle = nullptr; // what the decoder knows it by
    bool suspended = false;       // closed, but kept

    const unsigned char* block = nullptr; // the current one
    std::uint32_t size = 0;

    FileSource* file = nullptr;
    bool ownsFile = false; // a marked file; the decoder input file stays open

    // What a hook made of the input, in a call block; and what follows the octets that it read, when they lie in memory.
    void* madeBlock = nullptr;
    const unsigned char* made = nullptr;
    std::uint32_t madeSize = 0;
    const unsigned char* rest = nullptr;
    std::uint32_t restSize = 0;
};

class Inputs
{
public:
    ~Inputs() { clear(); }

    // The open input of a handle; nullptr when there is none, as for octets that a decoder set aside itself.
    Input* find(const void* handle);
    Input* findSuspended(const void* opened, bool made);
    Input* add(const Input& input) { return inputs_.push(input) ? &inputs_.back() : nullptr; }
    // Whether an open input holds what a hook made.
    bool anyMade();
    void drop(Input& input);
    void clear();

    FileSource decoderFile; // see vyrOpenDecoderInputFile

private:
    Growing<Input> inputs_;
};

// Makes the input's next block current. At the end: size 0.
void advance(VyrGlobal& world, Input& input);

unsigned char* openDecoderInput(VyrGlobal* world, void** handle, std::uint32_t* length);
std::int32_t closeDecoderInput(VyrGlobal* world, void** handle, std::uint32_t position);
unsigned char* nextInputBlock(VyrGlobal* world, void** handle, std::uint32_t* size);

// segments.cpp
unsigned char* takeSegment(VyrGlobal* world, void** handle, void** object, std::uint32_t* position, std::uint32_t* count);
unsigned char* addSegment(VyrGlobal* world, void** handle, void** object, std::uint32_t* position, std::uint32_t* count,
                          void** state);
int completeSegment(VyrGlobal* world, void** object);

} // namespace vyr::dmem
