/*
 * Prints values into memory by directing the printer to a TextOut while vyrPrintPDU runs. With
 * room supplied by the caller one pass is enough. Otherwise a first pass only measures, memory of
 * that size is obtained, and a second pass fills it.
 */
#include <array>
#include <cstdint>
#include <limits>

#include "core/print/print.hpp"
#include "vyr/memory.h"
#include "vyr/messages.h"
#include "vyr/print_value.h"

using namespace vyr;

namespace {

int printInto(VyrGlobal& world, int pdu, const void* value, TextOut& text)
{
    const PrintInto target{world, text};
    return vyrPrintPDU(&world, pdu, value);
}

int printInto(VyrGlobal& world, int pdu, const void* value, const VyrBuf& buffer)
{
    TextOut text{{reinterpret_cast<char*>(buffer.value), buffer.length}};
    const int code = printInto(world, pdu, value, text);
    // A text that was cut outweighs the printer's own result.
    return text.cut() ? VYR_RC_BUFFER_TOO_SMALL : code;
}

} // namespace

int vyrPrintPDUToBuffer(VyrGlobal* world, int pdu, const void* value, VyrBuf* buffer)
{
    if (!world || !value || !buffer || pdu < 1) return VYR_RC_BAD_ARGUMENT;
    if (buffer->value && buffer->length != 0) return printInto(*world, pdu, value, *buffer);

    std::array<char, 1> none;
    TextOut measure{none};
    if (const int code = printInto(*world, pdu, value, measure)) return code;
    // none has room for the closing zero alone, so the whole text counts as missing; the 1 is for
    // that zero.
    const std::size_t length = measure.missing() + 1;
    if (length > std::numeric_limits<std::uint32_t>::max()) return VYR_RC_OUT_OF_MEMORY;
    VyrBuf text{static_cast<std::uint32_t>(length), nullptr};
    // A null value with length 1 asks for the length alone; vyrDeterminePDUBufferLength relies on
    // it.
    if (buffer->length != 1) {
        text.value = static_cast<unsigned char*>(vyrGetMemory(world, text.length));
        if (!text.value) return VYR_RC_OUT_OF_MEMORY;
    }
    *buffer = text;
    return text.value ? printInto(*world, pdu, value, text) : 0;
}

std::uint32_t vyrDeterminePDUBufferLength(VyrGlobal* world, int pdu, const void* value)
{
    VyrBuf length{1, nullptr};
    return vyrPrintPDUToBuffer(world, pdu, value, &length) == 0 ? length.length : 0;
}
