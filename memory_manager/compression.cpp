#include "memory_manager/compression.hpp"

#include <algorithm>
#include <tuple>
#include <utility>

#include "memory_manager/calls.hpp"
#include "memory_manager/failures.hpp"
#include "memory_manager/manager.hpp"
#include "vyr/memory_manager.h"
#include "vyr/world_block.h"

namespace vyr::dmem {
namespace {

// zlib's error codes; the application's hooks use negative codes too.
constexpr int damagedData = -3;

constexpr unsigned moreFollows = 0x80;

// 0: the number does not end within the input or within five octets.
std::size_t readNumber(Octets input, std::uint32_t& number)
{
    number = 0;
    for (std::size_t index = 0; index < std::min<std::size_t>(input.size(), 5); ++index) {
        number = number << 7 | (input[index] & (moreFollows - 1));
        if ((input[index] & moreFollows) == 0) return index + 1;
    }
    return 0;
}

// Writes a number so that it ends before end; the result is where it begins.
unsigned char* writeNumber(unsigned char* end, std::uint32_t number)
{
    *--end = number & (moreFollows - 1);
    while (number >>= 7) *--end = static_cast<unsigned char>(moreFollows | number);
    return end;
}

// A hook may decode something. The decoding length is that of the running decode, which has not read it yet.
int run(VyrGlobal& world, VyrCompressHook hook, std::span<unsigned char> output, std::uint32_t& length, Octets input)
{
    world.block->state &= ~std::uint32_t{VYR_STATE_EXPANSION_FAILED};
    const auto lengths = std::pair{world.decLength, world.reportedLength};
    length = static_cast<std::uint32_t>(output.size());
    std::uintptr_t& information = world.block->compressHooks.information;
    const int code = hook(&world, output.data(), &length, input.data(), static_cast<std::uint32_t>(input.size()),
                          information ? &information : nullptr);
    std::tie(world.decLength, world.reportedLength) = lengths;
    return code == 0 && length > output.size() ? damagedData : code;
}

Converted refuse(VyrGlobal& world, void* block, int code)
{
    managerOf(world).calls.release(block);
    fail(world, Failure::compressionFailed, code);
    return {};
}

// Compressed data may be a little longer than plain data. Applications whose routine needs more room say so by an estimator.
std::uint64_t roomFor(VyrGlobal& world, std::uint32_t plainLength)
{
    const auto estimate = reinterpret_cast<VyrCompressEstimator>(world.block->compressHooks.estimator);
    return estimate ? estimate(&world, plainLength) : std::uint64_t{plainLength} + plainLength / 64 + 64;
}

} // namespace

CompressedHeader readHeader(Octets input)
{
    CompressedHeader header;
    const std::size_t first = readNumber(input, header.plainLength);
    const std::size_t second = first ? readNumber(input.subspan(first), header.length) : 0;
    header.size = second ? first + second : 0;
    return header;
}

Converted compress(VyrGlobal& world, Octets plain)
{
    const VyrCompressHook hook = world.block ? world.block->compressHooks.compress : nullptr;
    if (!hook) {
        fail(world, Failure::compressionNotLinked);
        return {};
    }
    const std::uint64_t room = std::min<std::uint64_t>(roomFor(world, static_cast<std::uint32_t>(plain.size())), UINT32_MAX);
    const auto block = static_cast<unsigned char*>(newCallBlock(world, CompressedHeader::mostOctets + room));
    if (!block) return {};

    unsigned char* const data = block + CompressedHeader::mostOctets;
    std::uint32_t length;
    const int code = run(world, hook, {data, static_cast<std::size_t>(room)}, length, plain);
    if (code) return refuse(world, block, code);
    unsigned char* const start = writeNumber(writeNumber(data, length), static_cast<std::uint32_t>(plain.size()));
    return {block, {start, data + length}};
}

Converted expand(VyrGlobal& world, Octets compressed, std::uint32_t plainLength, std::uint64_t limit)
{
    const VyrCompressHook hook = world.block ? world.block->compressHooks.decompress : nullptr;
    if (!hook) {
        fail(world, Failure::compressionNotLinked);
        return {};
    }
    if (plainLength > limit) {
        fail(world, Failure::spaceFull, static_cast<std::int64_t>(limit));
        return {};
    }

    // The plain length is the sender's claim: a bound, not to be trusted. zlib shrinks data 1032 times at most, so for a larger
    // claim the buffer grows in steps.
    std::uint64_t room =
        std::min<std::uint64_t>(plainLength, std::max<std::uint64_t>(std::uint64_t{1100} * compressed.size(), 1 << 16));
    for (;;) {
        const auto block = static_cast<unsigned char*>(newCallBlock(world, room));
        if (!block) return {};
        std::uint32_t length;
        const int code = run(world, hook, {block, static_cast<std::size_t>(room)}, length, compressed);
        if (code == 0 && length == plainLength) return {block, {block, length}};
        const bool isFinal = room == plainLength || world.block->state & VYR_STATE_EXPANSION_FAILED;
        if (code == 0 || isFinal) return refuse(world, block, code ? code : damagedData);
        managerOf(world).calls.release(block);
        room = std::min<std::uint64_t>(plainLength, room * 8);
    }
}

} // namespace vyr::dmem
