#include "coder/trace/debug.hpp"

#include "core/base/undo.hpp"
#include "core/messages/keep_message.hpp"
#include "core/model/held_data.hpp"
#include "vyr/debug.h"
#include "vyr/flags.h"
#include "vyr/memory.h"
#include "vyr/messages.h"
#include "vyr/print.h"

namespace vyr {
namespace {

// Begins a section of the debug output, after an empty line if one of the sections in `before` (debug flags) is enabled.
void printTitle(VyrGlobal& world, std::uint32_t before, const char* title)
{
    vyrPrint(&world, "%s%s:\n\n", world.block->debugFlags & before ? "\n" : "", title);
}

bool isSet(const VyrGlobal& world, VyrDebugFlags flag) { return (world.block->debugFlags & flag) != 0; }

bool isXml(const VyrGlobal& world)
{
    return world.encRules == VYR_XER || world.encRules == VYR_CXER || world.encRules == VYR_EXER;
}

void printHex(VyrGlobal& world, const VyrBuf& encoding)
{
    const auto print = reinterpret_cast<HexRoutine>(world.block->printHexRoutine);
    if (!print) return;
    constexpr const char* rule = "#   ======    =======================================    ================\n";
    const bool hasOffsets = isSet(world, VYR_DEBUG_OFFSETS);
    if (hasOffsets)
        vyrPrint(&world, "%s%s", "#   Offset    Stream of Octets Written in Hexadecimal    Character Format\n", rule);
    print(&world, encoding.value, encoding.length);
    if (hasOffsets) vyrPrint(&world, "%s", rule);
}

// Prints nothing for an encoding that is not in memory: in a marked file, or in the one that stands in for the buffer.
void printEncoding(VyrGlobal& world, std::uint32_t before, const char* title, VyrBuf encoding, bool isInOpenFile,
                   bool isCompressed)
{
    const MarkedObject object = markedObject(world, encoding.value);
    if (object.kind == VYR_MEMORY)
        encoding.value = static_cast<unsigned char*>(object.what);
    else if (object.kind != VYR_OBJECT_NONE || isInOpenFile)
        return;

    printTitle(world, before, title);
    if (!isXml(world) || isCompressed) return printHex(world, encoding);
    if (const auto print = reinterpret_cast<XmlRoutine>(world.block->printXmlRoutine)) {
        print(&world, encoding.value, encoding.length, 0);
        vyrPrint(&world, "\n");
    }
}

void printValue(VyrGlobal& world, std::uint32_t before, const char* title, int pdu, const void* value)
{
    const auto print = reinterpret_cast<ValueRoutine>(world.block->printValueRoutine);
    if (!print) return;
    printTitle(world, before, title);
    print(&world, pdu, value);
}

// Asked to open another file, without a name, the memory manager tells whether one is open. It returns a code only while there
// is no errorRoutine.
bool isBusy(VyrGlobal& world, int (*open)(VyrGlobal*, const char*), int busy)
{
    const Restore errorRoutine{world.errorRoutine, nullptr};
    return open(&world, nullptr) == busy;
}
bool hasOutputFile(VyrGlobal& world) { return isBusy(world, vyrOpenEncoderOutputFile, VYR_RC_OUTPUT_FILE_BUSY); }
bool hasInputFile(VyrGlobal& world) { return isBusy(world, vyrOpenDecoderInputFile, VYR_RC_INPUT_FILE_BUSY); }

void printMessage(VyrGlobal& world, std::uint32_t before, const char* title)
{
    const char* const text = vyrGetErrMsg(&world);
    if (!isSet(world, VYR_DEBUG_MESSAGES) || *text == '\0') return;
    const KeepMessage message{world};
    printTitle(world, before, title);
    vyrPrint(&world, "%s", message.safe(text));
}

// The E-XER coders have no trace.
void beginTrace(VyrGlobal& world, std::uint32_t before, const char* title, std::uint32_t& worldFlags, std::uint32_t& callFlags)
{
    if (world.encRules == VYR_EXER) return;
    worldFlags |= DEBUGPDU;
    callFlags |= DEBUGPDU;
    printTitle(world, before, title);
}

} // namespace

void printEncoderInput(VyrGlobal& world, int pdu, const void* value, std::uint32_t& flags)
{
    if (world.encFlags & DETERMINE_ENC_LENGTH) return;
    if (isSet(world, VYR_DEBUG_ENCODED_VALUE)) printValue(world, 0, "The input to the encoder", pdu, value);
    if (isSet(world, VYR_DEBUG_ENCODER_TRACE))
        beginTrace(world, VYR_DEBUG_ENCODED_VALUE, "The encoder trace messages", world.encFlags, flags);
}

void printEncoderOutput(VyrGlobal& world, int code, const VyrBuf& encoding)
{
    if (world.encFlags & DETERMINE_ENC_LENGTH) return;
    constexpr std::uint32_t before = VYR_DEBUG_ENCODED_VALUE | VYR_DEBUG_ENCODER_TRACE;
    if (code != 0)
        printMessage(world, before, "The encoder error message");
    else if (isSet(world, VYR_DEBUG_ENCODER_OUTPUT))
        printEncoding(world, before, "The encoder output", encoding, hasOutputFile(world), world.encFlags & COMPRESS);
}

void printDecoderInput(VyrGlobal& world, const VyrBuf& encoding, std::uint32_t& flags)
{
    if (isSet(world, VYR_DEBUG_DECODER_INPUT))
        printEncoding(world, 0, "The input to the decoder", encoding, hasInputFile(world), world.decFlags & COMPRESS);
    if (isSet(world, VYR_DEBUG_DECODER_TRACE))
        beginTrace(world, VYR_DEBUG_DECODER_INPUT, "The decoder trace messages", world.decFlags, flags);
}

void printDecoderOutput(VyrGlobal& world, int code, int pdu, const void* value)
{
    constexpr std::uint32_t before = VYR_DEBUG_DECODER_INPUT | VYR_DEBUG_DECODER_TRACE;
    if (code != 0)
        printMessage(world, before, "The decoder error message");
    else if (isSet(world, VYR_DEBUG_DECODED_VALUE))
        printValue(world, before, "The decoder output", pdu, value);
}

} // namespace vyr
