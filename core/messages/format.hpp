// Writing messages. Code that reports a failure needs errors.hpp only.
//
//     D0024E: Sub-identifier needlessly long; check field 'id' (type: OBJECT IDENTIFIER) of PDU #1 'Certificate'.
//     |  number and text of the row          |  path, from the inside out                                        |
//     D while decoding, else E
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "core/base/errors.hpp"

namespace vyr {

// A buffer for messages has at least this room. What needs more is kept in VyrWorldBlock.extErrMsg.
inline constexpr std::size_t messageRoom = sizeof(VyrGlobal::errMsg);

// Writes the message of a row with its detail, the path to the place in the value and the position in the input. Where the
// buffer ends too early, "..." stands for the rest. Returns the room that the whole message takes. Neither allocates nor calls
// anything that might, for it also runs in the handler of memory faults.
std::size_t formatMessage(std::span<char> buffer, VyrGlobal& world, Row row, const void* detail);

// The same without path and position, for failures outside of calls.
void formatApiMessage(std::span<char> buffer, Letter letter, Row row, const void* detail);

// The rest of reporting a message whose text is already in VyrGlobal.errMsg, as after a trapped fault: prints it, records the
// call's first code, calls the application's hooks.
void announceMessage(VyrGlobal& world, Row row, Detail detail = {});

// Where the last character lies that was read of an input. Lines and columns start at 1; line 0: only the column counts.
struct InputPosition
{
    std::uint32_t line;
    std::uint32_t column;
};

// Asks the scanner at VyrWorldBlock.exerScanner, also in a signal handler. NULL until the E-XER decoder is linked.
extern InputPosition (*scannerPosition)(const void* scanner);

} // namespace vyr
