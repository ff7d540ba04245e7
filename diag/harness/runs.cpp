// vyrTest, and the functions that begin with an encoding.
#include <cstdint>
#include <iterator>
#include <span>

#include "core/base/undo.hpp"
#include "core/messages/keep_message.hpp"
#include "diag/harness/dumps.hpp"
#include "diag/harness/settings.hpp"
#include "diag/harness/step.hpp"
#include "vyrapi.h"

namespace vyr::harness {
namespace {

// The harness takes userVar as the address of an int that counts runs; 0 means there is no
// counter.
int* runCounter(const VyrGlobal& world) { return reinterpret_cast<int*>(world.userVar); }

int countRun(VyrGlobal& world)
{
    int* const counter = runCounter(world);
    return counter ? ++*counter : 0;
}

bool canCompress(VyrGlobal& world)
{
    VyrCompressHook compress = nullptr;
    VyrCompressHook decompress = nullptr;
    return vyrGetCompressDecompressFunctions(&world, &compress, &decompress) == 0 && compress && decompress;
}

void setCompression(bool on)
{
    for (std::uint32_t* flags : {&settings.encodingFlags, &settings.decodingFlags})
        *flags = on ? *flags | COMPRESS : *flags & ~COMPRESS;
}

// Runs the chosen steps in order and passes over those whose rules can't be set. The last nonzero
// code is returned, so a later success doesn't hide a failure.
int runSteps(VyrGlobal& world, int pdu, const void* value, int run)
{
    int result = 0;
    bool hasRun = false;
    const auto runWithFlags = [&](const Step& step) {
        // Set anew for each run, because the steps bring flags of their own and setCompression
        // changes the settings in between.
        vyrSetEncodingFlags(&world, step.encodingFlags | settings.encodingFlags);
        vyrSetDecodingFlags(&world, settings.decodingFlags);
        if (const int code = runStep(world, pdu, value, run)) result = code;
    };
    // A code outside stepTable ends the walk, and maxSteps bounds it when the list is full.
    for (const std::int32_t code : std::span{settings.steps}.first(Settings::maxSteps)) {
        if (code < 0 || code >= std::ssize(stepTable)) break;
        const Step& step = stepTable[code];
        if (vyrSetEncodingRules(&world, step.rules) != 0) continue;
        hasRun = true;
        // With compression on, a step runs twice, first plain and then compressed, unless only
        // compressed runs are wanted.
        if (!settings.has(VYR_TEST_ONLY_COMPRESSED) && (settings.encodingFlags | settings.decodingFlags) & COMPRESS) {
            setCompression(false);
            runWithFlags(step);
            setCompression(true);
        }
        runWithFlags(step);
    }
    if (!hasRun) vyrPrint(&world, "Nothing was tested: none of the chosen encoding rules is linked\n");
    return result;
}

void printInput(VyrGlobal& world, const VyrBuf& encoding, bool isMarked)
{
    // The run is counted later, in vyrTest or after a decoding error, so the number shown is one
    // ahead of the counter.
    const int* const counter = runCounter(world);
    vyrPrint(&world, "\n########## Run %2d of the %s Decoder ##########\n", counter ? *counter + 1 : 1,
             rulesName(world.encRules));
    vyrPrint(&world, "Flags passed: %s.\n\n", FlagsText{world.decFlags}.get());
    vyrPrint(&world, "Encoding:\n");
    // The length limit is there because the precision of %.*s is an int.
    if (isXml(world.encRules) && encoding.value && !isMarked && encoding.length <= INT32_MAX) {
        vyrPrint(&world, "%.*s\n", static_cast<int>(encoding.length), reinterpret_cast<const char*>(encoding.value));
    } else {
        printHex(world, encoding);
    }
}

} // namespace
} // namespace vyr::harness

using namespace vyr;
using namespace vyr::harness;

int vyrTest(VyrGlobal* world, int pdu, const void* value)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    // A run counts even when it is then skipped, so selectedRun 3 picks the third call. Without a
    // counter run is 0, and no selected run matches.
    const int run = countRun(*world);
    vyrParseEnvironment();
    if (settings.selectedRun != 0 && settings.selectedRun != run) return 0;

    if (settings.stepCount == 0) settings.addDefaultSteps();
    if (!canCompress(*world)) {
        settings.testFlags &= ~std::uint32_t{VYR_TEST_ONLY_COMPRESSED};
        setCompression(false);
    }
    // Set before Restore saves the limit, so the chop count outlasts this call, unlike the 0 of a
    // brief run.
    if (settings.has(VYR_TEST_CHOP)) world->traceLimit = static_cast<std::uint32_t>(settings.chopCount);

    const Restore traceLimit{world->traceLimit, settings.has(VYR_TEST_BRIEF) ? 0 : world->traceLimit};
    // runSteps changes the rules and both sets of flags for its steps; these objects bring back
    // the caller's on return.
    const Restore rules{world->encRules};
    const Restore encodingFlags{world->encFlags};
    const Restore decodingFlags{world->decFlags};
    return runSteps(*world, pdu, value, run);
}

int vyrTestEncoding(VyrGlobal* world, int pdu, VyrBuf* encoding)
{
    if (!world || !encoding) return VYR_RC_BAD_ARGUMENT;
    vyrSetEncodingFlags(world, world->encFlags | VYR_TRAP_ACCESS_VIOLATIONS);
    vyrSetDecodingFlags(world, world->decFlags | VYR_TRAP_ACCESS_VIOLATIONS);
    const bool knowsRules = world->encRules <= VYR_OER && world->encRules != VYR_ECN;
    // Rules that can't be set count as success and leave the encoding as it was, which is what
    // stops vyrTestConcatenatedEncodings.
    if (vyrSetEncodingRules(world, knowsRules ? world->encRules : std::uint32_t{VYR_BER}) != 0) return 0;

    const bool isMarked = vyrTestObj(world, encoding->value) != VYR_OBJECT_NONE;
    printInput(*world, *encoding, isMarked);

    VyrBuf input = *encoding; // under VYR_PRESET_UPDATE_INPUT the decoder advances it too
    void* value = nullptr;
    if (const int code = vyrDecode(world, &pdu, &input, &value)) {
        const char* const text = vyrGetErrMsg(world);
        const KeepMessage message{*world};
        vyrPrint(world, "\nDecoder error code: %d\n%s", code, message.safe(text));
        // vyrTest isn't reached on this path, so the failed decoding is counted here.
        countRun(*world);
        return code;
    }
    const std::uint32_t read = vyrGetBytesReadByDecoder(world);
    // Moves the caller's buffer past the PDU just read: with a length of 100 and 40 octets read,
    // 60 remain, starting 40 further on. vyrTestConcatenatedEncodings depends on this.
    if (!isMarked && read <= encoding->length) *encoding = {encoding->length - read, encoding->value + read};

    vyrPrint(world, "\n\tCall vyrTest() to check a decoded PDU... \n");
    const int code = vyrTest(world, pdu, value);
    if (code != 0) vyrPrint(world, "Testing failed with return code = %d\n", code);
    vyrFreePDU(world, pdu, value);
    return code;
}

// Returns how many encodings gave a nonzero code, not the codes. With a null array each of them
// fails, since vyrTestEncoding refuses a null encoding.
int vyrTestMultipleEncodings(VyrGlobal* world, int pdu, VyrBuf* encodings, int count)
{
    int failures = 0;
    for (int i = 0; i < count; ++i) failures += vyrTestEncoding(world, pdu, encodings ? &encodings[i] : nullptr) != 0;
    return failures;
}

// Each successful call of vyrTestEncoding leaves the rest in the buffer. The loop ends at the
// first failure, or when the length stays the same and it would run forever.
void vyrTestConcatenatedEncodings(VyrGlobal* world, int pdu, VyrBuf* encodings)
{
    while (encodings && encodings->length > 0) {
        const std::uint32_t before = encodings->length;
        if (vyrTestEncoding(world, pdu, encodings) != 0 || encodings->length == before) return;
    }
}
