// Decoder input: octets in memory, which are one block, files, which come block by block, and what a hook expanded.
//
// A decoder may close its input in the middle, decode a contained value from another one, and open the first again where it
// left off. Files and the output of hooks are therefore kept until the call ends.
#pragma once

#include <cstdint>

#include "memory_manager/compression.hpp"
#include "memory_manager/file_source.hpp"
#include "memory_manager/growing.hpp"
#include "vyr/memory_manager.h"

namespace vyr::dmem {

// The source of an input that is not plain memory: a file, or the output of a hook.
struct Source
{
    ~Source();

    const void* opened; // what the input was opened with
    bool suspended = false;

    FileSource* file = nullptr;
    bool ownsFile = false; // a marked file; the decoder input file stays open

    Converted made{}; // a hook's output for the whole input
    Octets rest{};    // in memory, after what the hook read
};

struct Input
{
    const void* handle;                   // the decoder's handle for it
    const unsigned char* block = nullptr; // the current one
    std::uint32_t size = 0;
    Source* source = nullptr; // nullptr: memory
};

class Inputs
{
public:
    ~Inputs() { clear(); }

    bool empty() const { return inputs_.empty(); }

    // The open input of a handle; nullptr when there is none, as for octets that a decoder set aside itself.
    Input* find(const void* handle);
    // A closed input that can be resumed.
    Input* findSuspended(const void* opened, bool made);
    // Whether any open input is the output of a hook.
    bool anyMade();

    Input* add(const Input& input) { return inputs_.push(input) ? &inputs_.back() : nullptr; }
    void drop(Input& input);

    // Fast paths, for octets in memory. The first fails rather than allocate; the second finds the newest input only.
    bool addPlain(const unsigned char* octets, std::uint32_t size) { return inputs_.pushWithin({octets, octets, size}); }
    const Input* takePlain(const void* handle)
    {
        if (inputs_.empty() || inputs_.back().handle != handle || inputs_.back().source) return nullptr;
        inputs_.pop();
        return inputs_.end();
    }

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
