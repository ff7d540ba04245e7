#include "streams/compression/zlib.hpp"

#include <atomic>

#include "core/base/access.hpp"
#include "core/base/undo.hpp"
#include "core/memory/manager.hpp"
#include "platform/libraries.hpp"
#include "vyr/messages.h"

namespace vyr {
namespace {

// zlib's record and codes, declared here so that nobody needs its headers to build vyr. zlib itself checks the size of the
// record and the first digit of the version.
struct ZStream
{
    const unsigned char* input;
    unsigned inputLeft;
    unsigned long inputTaken;
    unsigned char* output;
    unsigned outputLeft;
    unsigned long outputMade;
    const char* message;
    void* state;
    void* (*allocate)(void* world, unsigned items, unsigned size);
    void (*release)(void* world, void* block);
    void* world;
    int dataType;
    unsigned long checksum;
    unsigned long reserved;
};

constexpr char version[] = "1.2.5";
constexpr int allAtOnce = 4;   // Z_FINISH
constexpr int streamEnded = 1; // Z_STREAM_END
constexpr int roomTooSmall = -5;
constexpr int defaultLevel = -1;

using Step = int (*)(ZStream*, int);
using End = int (*)(ZStream*);
using CompressStart = int (*)(ZStream*, int level, const char* version, int size);
using ExpandStart = int (*)(ZStream*, const char* version, int size);

// zlib's state is working memory of the call, which ends with it: after a memory fault nobody asks zlib to free it. The handle
// stands in front of each block.
constexpr std::size_t headerSize = 16;

void* allocate(void* world, unsigned items, unsigned size)
{
    const std::uint64_t octets = std::uint64_t{items} * size;
    if (!world || octets == 0 || octets > SIZE_MAX - headerSize) return nullptr;
    VyrGlobal& of = *static_cast<VyrGlobal*>(world);
    const Restore errorRoutine{of.errorRoutine, nullptr}; // zlib takes NULL, not an exception
    void* const handle = memory::allocHandle(of, static_cast<std::size_t>(octets) + headerSize);
    if (!handle) return nullptr;
    auto* const header = static_cast<std::uint8_t*>(memory::lockHandle(of, handle));
    store<void*>(header, handle);
    return header + headerSize;
}

void release(void* world, void* block)
{
    memory::freeHandle(*static_cast<VyrGlobal*>(world), load<void*>(static_cast<std::uint8_t*>(block) - headerSize));
}

ZStream streamFor(VyrGlobal* world, unsigned char* output, std::uint32_t room, const unsigned char* input, std::uint32_t length)
{
    return {.input = input,
            .inputLeft = length,
            .output = output,
            .outputLeft = room,
            .allocate = allocate,
            .release = release,
            .world = world};
}

template <class Function>
Function find(const char* name)
{
    return reinterpret_cast<Function>(platform::findSymbol(loadZlib(), name));
}

// Runs the whole conversion in one step.
int finish(ZStream& stream, Step step, End end, std::uint32_t& outputLength)
{
    const int result = step(&stream, allAtOnce);
    const int ended = end(&stream);
    if (result != streamEnded) return result == 0 ? roomTooSmall : result;
    outputLength = static_cast<std::uint32_t>(stream.outputMade);
    return ended;
}

} // namespace

void* (*loadZlib)() = [] {
    static std::atomic<void*> library;
    if (!library) library = platform::loadLibrary("zlib1.dll");
    return library.load();
};

int zlibCompress(VyrGlobal* world, unsigned char* output, std::uint32_t* outputLength, const unsigned char* input,
                 std::uint32_t inputLength, std::uintptr_t* level)
{
    if (!world || !input || !output || !outputLength) return VYR_RC_BAD_ARGUMENT;
    const auto start = find<CompressStart>("deflateInit_");
    const auto step = find<Step>("deflate");
    const auto end = find<End>("deflateEnd");
    if (!start || !step || !end) return VYR_RC_NO_ZLIB;

    ZStream stream = streamFor(world, output, *outputLength, input, inputLength);
    const int code = start(&stream, level ? static_cast<int>(*level) : defaultLevel, version, sizeof stream);
    return code ? code : finish(stream, step, end, *outputLength);
}

int zlibExpand(VyrGlobal* world, unsigned char* output, std::uint32_t* outputLength, const unsigned char* input,
               std::uint32_t inputLength, std::uintptr_t*)
{
    if (!world || !input || !output || !outputLength) return VYR_RC_BAD_ARGUMENT;
    const auto start = find<ExpandStart>("inflateInit_");
    const auto step = find<Step>("inflate");
    const auto end = find<End>("inflateEnd");

    int code = VYR_RC_NO_ZLIB;
    const std::uint64_t room = *outputLength;
    if (start && step && end) {
        ZStream stream = streamFor(world, output, *outputLength, input, inputLength);
        code = start(&stream, version, sizeof stream);
        if (code == 0) code = finish(stream, step, end, *outputLength);
    }

    // Else the memory manager would go on with more room, up to the length that the sender claims.
    constexpr std::uint64_t mostExpansion = 1032;
    if (code != 0 && room >= mostExpansion * inputLength && world->block) world->block->state |= VYR_STATE_EXPANSION_FAILED;
    return code;
}

} // namespace vyr
