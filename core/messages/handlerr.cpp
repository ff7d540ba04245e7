// The messages for failures that code outside the library reports by their kind.
#include <array>

#include "core/base/access.hpp"
#include "core/base/errors.hpp"
#include "vyr/flags.h"
#include "vyr/world.h"

namespace vyr {
namespace {

using enum Row;

// The kinds that need handling of their own, numbered as positions in rowsByKind. fileOrSocket
// lies one past its twelve entries, so handlerr must branch on it before it consults the table.
enum Kind : unsigned
{
    endOfFile = 7,
    fileNotOpened = 8,
    compression = 10,
    fileOrSocket = 12
};

constexpr std::array rowsByKind = {endOfInput,         outputBufferTooSmall, zeroBytesRequested,  blockTooLarge,
                                   outOfMemory,        unknownMemoryObject,  memoryManagerFailed, endOfInputFile,
                                   inputFileNotOpened, compressionNotLinked, compressionFailed,   misencodedValue};

constexpr std::uint32_t writeTimeout = 21, readTimeout = 22;

// Indexed by the failure number that comes with kind fileOrSocket, so the order of the rows
// matters. memoryManagerFailed fills the numbers that have no message of their own.
constexpr std::array rowsByFailure = {
    memoryManagerFailed, inputFileNotOpened,   inputFileNotClosed,     outputFileNotOpened, outputFileNotClosed,
    fileWriteFailed,     fileReadFailed,       temporaryFileNotOpened, memoryManagerFailed, memoryManagerFailed,
    unknownMarkedObject, deferredPartInBuffer, deferredValueIncorrect, endOfInputFile,      socketWriteFailed,
    socketReadFailed,    socketDllNotLoaded,   socketFunctionMissing,  badSocket,           memoryManagerFailed,
    memoryManagerFailed, socketWriteTimeout,   socketReadTimeout};
static_assert(rowsByFailure[readTimeout] == socketReadTimeout);

// Outside of calls there is nothing to end.
void tell(VyrGlobal& world, Row row, Detail detail)
{
    (world.errorRoutine ? world.errorRoutine : vyrDenError)(&world, static_cast<int>(row), detail.address());
}

void tellFailure(VyrGlobal& world, std::uint32_t failure)
{
    // Older versions had one message for all, and no numbers of their own for time-outs.
    if (world.compatFlags & VYR_COMPAT_ONE_FILE_MESSAGE)
        return tell(world, memoryManagerFailed, failure == writeTimeout ? 14 : failure == readTimeout ? 15 : failure);
    // A number past the table, such as 23, gets the general message too. Only that message carries
    // the number, as the other rows are chosen by it already.
    const Row row = failure < rowsByFailure.size() ? rowsByFailure[failure] : memoryManagerFailed;
    tell(world, row, row == memoryManagerFailed ? Detail{failure} : Detail{});
}

} // namespace
} // namespace vyr

void handlerr(VyrGlobal* world, int kind, const void* detail)
{
    using namespace vyr;
    if (!world) return;
    // A negative kind wraps to a large index, -1 to 4294967295, so it fails the size test below
    // and ends as memoryManagerFailed.
    const auto index = static_cast<unsigned>(kind);
    // For these two kinds detail is text. They must leave before the load below, which would take
    // the first four characters for a number.
    if (index == endOfFile || index == fileNotOpened) return tell(*world, rowsByKind[index], static_cast<const char*>(detail));
    const std::uint32_t number = detail ? load<std::uint32_t>(detail) : 0;
    if (index == fileOrSocket) return tellFailure(*world, number);
    // A compression code goes on as signed, so 0xFFFFFFFB becomes -5.
    tell(*world, index < rowsByKind.size() ? rowsByKind[index] : memoryManagerFailed,
         index == compression ? Detail{static_cast<std::int32_t>(number)} : Detail{number});
}
