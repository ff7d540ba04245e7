#include <cstdint>

#include "vyr/messages.h"

namespace {

constexpr std::uint32_t none = VYR_DETAIL_NONE;
constexpr std::uint32_t nameOrNumber = VYR_DETAIL_NAME_OR_NUMBER;
constexpr std::uint32_t tag = VYR_DETAIL_TAG;
constexpr std::uint32_t signedNumber = VYR_DETAIL_SIGNED;
constexpr std::uint32_t unsignedNumber = VYR_DETAIL_UNSIGNED;
constexpr std::uint32_t real = VYR_DETAIL_REAL;
constexpr std::uint32_t text = VYR_DETAIL_TEXT;
constexpr std::uint32_t character = VYR_DETAIL_CHARACTER;

constexpr std::uint32_t mild = 0;
constexpr std::uint32_t severe = VYR_MSG_SEVERE;
constexpr std::uint32_t noPath = VYR_MSG_NO_PATH;

} // namespace

const VyrMessageRow vyrErrMsgs[308] = {
#define ROW(name, code, detail, flags, text) {text, code, (detail) | (flags)},
#include "core/base/message_rows.inc"
#undef ROW
};
