// The API from before VyrBuf: the same coding, with separate arguments and per-call flags.
#include "core/base/errors.hpp"
#include "core/base/text_out.hpp"
#include "core/base/undo.hpp"
#include "core/world/program_settings.hpp"
#include "vyr/coding.h"
#include "vyr/settings.h"

using namespace vyr;

namespace {

void copyMessage(const VyrGlobal& world, char* message)
{
    if (message && message != world.errMsg) TextOut{{message, sizeof world.errMsg}} << world.errMsg;
}

} // namespace

int encode(VyrGlobal* world, int pdu, const void* value, unsigned char** encoding, std::uint32_t* length, void*,
           std::uint32_t flags, char* message)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    world->errMsg[0] = '\0';
    int code;
    if (!encoding) {
        code = refuse(*world, Letter::encoder, Row::nullArgument);
    } else if (!length) {
        code = refuse(*world, Letter::encoder, Row::outputBufferTooSmall, 0);
    } else {
        VyrBuf output{};
        if (flags & BUFFER_PROVIDED) output = {*length, *encoding};
        const KeepSettings settings{*world};
        const Restore encFlags{world->encFlags, flags};
        code = vyrEncode(world, pdu, value, &output);
        *length = output.length;
        *encoding = output.value;
    }
    copyMessage(*world, message);
    return code;
}

int decode(VyrGlobal* world, int* pdu, unsigned char** encoding, std::uint32_t* length, void** value, std::uint32_t* size,
           void*, std::uint32_t flags, char* message)
{
    if (!world) return VYR_RC_BAD_ARGUMENT;
    world->errMsg[0] = '\0';
    int code;
    if (!encoding || !length || !value) {
        code = refuse(*world, Letter::decoder, Row::nullArgument);
    } else {
        if (size && (flags & BUFFER_PROVIDED)) {
            vyrSetDecodingLength(world, *size);
        } else {
            *value = nullptr;
            if (!size || !(flags & RESTRAIN)) world->decLength = 0;
        }
        VyrBuf input{*length, *encoding};
        const KeepSettings settings{*world};
        const Restore decFlags{world->decFlags, flags};
        code = vyrDecode(world, pdu, &input, value);
        if (size) *size = world->decLength;
        *length = input.length;
        *encoding = input.value;
    }
    copyMessage(*world, message);
    return code;
}
