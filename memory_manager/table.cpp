// The table through which the library calls this memory manager.
#include "memory_manager/manager.hpp"
#include "memory_manager/objects.hpp"

using namespace vyr::dmem;

extern "C" {
// A const object at namespace scope has internal linkage in C++. This earlier extern declaration
// gives the table external linkage and an unmangled C name.
extern VYR_API const VyrMemMgrTable memMgrTbl;
}

namespace {
// Fills the reserved entries, so that a call through one of them returns without effect instead of
// jumping to a null pointer.
void notUsed() {}
} // namespace

// The designators must keep the order in which VyrMemMgrTable declares its members. The sort
// entries depend on their call order: sortFinish notes the end of the last part, sortOrder needs
// all the bounds, and sortResume drops them. freeDeferred and freeBuf share releaseBlock, which
// recognizes call blocks, blocks of a value being built and marked objects before it turns to the
// plain release routine.
const VyrMemMgrTable memMgrTbl = {
    .init = init,
    .openDecoderInput = openDecoderInput,
    .closeDecoderInput = closeDecoderInput,
    .nextInputBlock = nextInputBlock,
    .beginDecodeMemory = beginDecodeMemory,
    .takeSegment = takeSegment,
    .addSegment = addSegment,
    .completeSegment = completeSegment,
    .memoryUsed = memoryUsed,
    .allocDecoded = allocDecoded,
    .beginCall = beginCall,
    .pushListNode = pushListNode,
    .popListNode = popListNode,
    .endCall = endCall,
    .allocHandle = allocHandle,
    .lockHandle = lockHandle,
    .releaseHandle = releaseHandle,
    .freeDeferred = releaseBlock,
    .freePDU = freePDU,
    .freePartial = freePartial,
    .beginValueWalk = beginValueWalk,
    .readHandlePart = readHandlePart,
    .endValueWalk = endValueWalk,
    .beginOutput = beginOutput,
    .flushOutputBlock = flushOutputBlock,
    .copyObjectContents = copyObjectContents,
    .finishOutput = finishOutput,
    .discardOutput = discardOutput,
    .sortBegin = sortBegin,
    .sortNext = sortNext,
    .sortFinish = sortFinish,
    .sortOrder = sortOrder,
    .sortResume = sortResume,
    .freeBuf = releaseBlock,
    .readObjectOctet = readObjectOctet,
    .markObj = markObj,
    .unmarkObj = unmarkObj,
    .getObj = getObj,
    .testObj = testObj,
    .freeObjectStack = freeObjectStack,
    .term = term,
    .setTimeout = setTimeout,
    .getBuffer = getBuffer,
    .setBuffer = setBuffer,
    .openDecoderInputFile = openDecoderInputFile,
    .closeDecoderInputFile = closeDecoderInputFile,
    .openEncoderOutputFile = openEncoderOutputFile,
    .closeEncoderOutputFile = closeEncoderOutputFile,
    .setMinFileSize = setMinFileSize,
    .getMinFileSize = getMinFileSize,
    .setUserRoutines = setUserRoutines,
    .getUserRoutines = getUserRoutines,
    .reserved = {notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed, notUsed},
    .chainKind = 0,
};
