/*
 * Converts data block by block when the input or the output isn't plain memory. convertStream
 * prepares the world and runs convert under runCall; convert takes blocks from BlockInput and
 * sends each character through FormReader and FormWriter to BlockOutput. world.octetCount counts
 * the characters read, and the messages of both kinds of failure take their position from it.
 * Failures leave by unwind, and the second lambda then ends output and input.
 */
#include "streams/convert/stream.hpp"

#include "core/base/undo.hpp"
#include "core/call/call.hpp"
#include "core/memory/manager.hpp"
#include "core/world/program_settings.hpp"
#include "streams/block_io.hpp"
#include "streams/convert/faults.hpp"

namespace vyr {
namespace {

[[noreturn]] void fail(VyrGlobal& world, ConversionFault fault) { unwind(reportConversion(world, fault, world.octetCount)); }

// Opens an input or reads its next block. A manager may report the end of the input as a failure.
template <class Step>
BlockInput::Block read(VyrGlobal& world, BlockInput& input, Step&& step)
{
    // open and next leave their block in input, so it is fetched from there once the step has
    // succeeded.
    const int code = attempt(step);
    if (code == 0) return input.block();
    if (code != VYR_RC_INPUT_TOO_SHORT && code != VYR_RC_BEYOND_INPUT_FILE) unwind(code);
    // failConversion has already written a message for the end of the input. It is wiped, as the
    // empty block returned here simply ends the loop.
    world.errMsg[0] = '\0';
    return {};
}

void convert(VyrGlobal& world, const DataPlace& from, const DataPlace& to, BlockInput& input, BlockOutput& output)
{
    BlockInput::Block block = read(world, input, [&] { input.open(); });

    // The room for the result, where there is a limit.
    const std::uint64_t most = FormWriter::sizeOf(FormReader::mostOctets(from.buffer.length, from.form), to.form);
    const bool isGiven = to.buffer.value && to.buffer.length != 0;
    const bool isMemory = to.kind == VYR_OBJECT_NONE;
    // most is an upper bound: 300 hexadecimal characters are at most 150 octets, or 200 characters
    // of base64, so a block size of 199 is refused before any output begins. A block size of 0
    // sets no limit.
    if (isMemory && !isGiven && world.blockSize != 0 && most > world.blockSize) fail(world, ConversionFault::blockSizeTooSmall);
    std::uint64_t room = isMemory && isGiven ? to.buffer.length : UINT64_MAX;
    output.begin();

    FormReader reader{from.form};
    FormWriter writer{to.form};
    const auto put = [&](std::uint8_t character) {
        // Tests the room before it is reduced: with room for 2, the third character fails here and
        // never reaches the caller's buffer.
        if (room-- == 0) fail(world, ConversionFault::bufferTooSmall);
        output.put(character);
    };
    const auto take = [&](int octet) {
        if (octet == FormReader::invalid) fail(world, ConversionFault::invalidInput);
        if (octet != FormReader::nothing) writer.put(static_cast<std::uint8_t>(octet), put);
    };
    for (; !block.empty(); block = read(world, input, [&] { input.next(); })) {
        for (const std::uint8_t character : block) {
            // Counted before the character is judged, so the position in a message includes it.
            ++world.octetCount;
            take(reader.take(character));
        }
    }
    // Once, after the last block: a group may be split between blocks. "4" at the end of one and
    // "1" at the start of the next still give 0x41.
    take(reader.finish());
    writer.finish(put);
}

} // namespace

int convertStream(VyrGlobal& world, const DataPlace& from, const DataPlace& to)
{
    // This call traps no memory faults, so it is never registered and the registry named here does not matter.
    static constexpr CallKind kind{Registry::compression, Direction::service, Trap::onRequest, failConversion};
    const KeepSettings settings{world};
    // Without the caller's flags, above all COMPRESS, under which opening an input would convert
    // it.
    const Restore encFlags{world.encFlags, 0};
    const Restore decFlags{world.decFlags, 0};
    const Restore position{world.octetCount, 0};
    BlockInput input{world, from.buffer};
    BlockOutput output{world, to.buffer, to.kind != VYR_OBJECT_NONE};
    return runCall(
        world, kind, TRAPPING,
        [&](Call&) {
            memory::beginCall(world);
            convert(world, from, to, input, output);
            // Closed while the output is still open, so that discard can end the output if this
            // fails.
            input.close();
            output.finish();
            memory::endCall(world);
        },
        [&](Call&) {
            output.discard();
            input.close();
            memory::endCall(world);
        });
}

} // namespace vyr
