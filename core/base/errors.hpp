// How code inside a call reports a failure.
//
//     raise(world, Row::badChoiceSelector, selector);      formats the message, ends the call
//     report(world, Row::fieldRepeated, number);           may return: a BER decode that prints its messages continues
//     unwind(code);                                        ends the call without a message of its own
//
// A failure travels as CallFailure. Only runCall and attempt (call.hpp) catch it; code in between releases its resources in
// destructors. The error routine of the running call decides what a message looks like, so the copier and the comparators,
// whose routine formats none, share all this code.
#pragma once

#include <concepts>
#include <cstdint>
#include <cstring>

#include "vyr/messages.h"

namespace vyr {

struct CallFailure
{
    int code;
};

// The rows of vyrErrMsgs by name.
enum class Row : int
{
#define ROW(name, code, detail, flags, text) name,
#include "core/base/message_rows.inc"
#undef ROW
};

// The argument of a message: a number, a character, a tag or a text. A row reads either eight octets or a text.
class Detail
{
public:
    Detail() = default;
    template <std::integral Number>
    Detail(Number number) : kind_{Kind::octets}, octets_{static_cast<std::uint64_t>(static_cast<std::int64_t>(number))}
    {
    }
    Detail(std::uint64_t number) : kind_{Kind::octets}, octets_{number} {}
    Detail(double number) : kind_{Kind::octets} { std::memcpy(&octets_, &number, sizeof number); }
    Detail(const char* text) : kind_{Kind::text}, text_{text} {}

    // Tags as the control table holds them; expected is 0 when no particular tag was expected.
    static Detail tag(std::uint16_t found, std::uint16_t expected = 0)
    {
        const std::uint16_t both[4] = {found, expected, 0, 0};
        Detail detail{std::uint64_t{0}};
        std::memcpy(&detail.octets_, both, sizeof both);
        return detail;
    }

    const void* address() const
    {
        return kind_ == Kind::none ? nullptr : kind_ == Kind::text ? static_cast<const void*>(text_) : &octets_;
    }

private:
    enum class Kind : std::uint8_t
    {
        none,
        octets,
        text
    };
    Kind kind_ = Kind::none;
    std::uint64_t octets_ = 0;
    const char* text_ = nullptr;
};

[[noreturn]] void raise(VyrGlobal& world, Row row, Detail detail = {});
void report(VyrGlobal& world, Row row, Detail detail = {});
[[noreturn]] void unwind(int code);

// Whose failure a message tells: the first character of its number, as in D0035E.
enum class Letter : char
{
    encoder = 'E',
    decoder = 'D'
};

// For functions that fail before any call runs: formats the message and returns the row's code.
inline int refuse(VyrGlobal& world, Letter letter, Row row, Detail detail = {})
{
    return vyr_apiError(&world, world.errMsg, static_cast<int>(row), static_cast<int>(letter), detail.address());
}

// The return code of a row, and whether it always ends the call.
inline int codeOf(Row row) { return static_cast<int>(vyrErrMsgs[static_cast<int>(row)].code); }
inline bool isSevere(Row row) { return (vyrErrMsgs[static_cast<int>(row)].flags & VYR_MSG_SEVERE) != 0; }

// An error routine for calls that return only a code: ends the call and formats no message.
int failSilently(VyrGlobal* world, int row, const void* detail);

// For destructors: runs an action that might raise, and discards its failure and message.
template <class Action>
void quietly(VyrGlobal& world, Action&& action) noexcept
{
    const VyrErrorRoutine routine = world.errorRoutine;
    world.errorRoutine = failSilently;
    try {
        action();
    } catch (const CallFailure&) {
    }
    world.errorRoutine = routine;
}

} // namespace vyr
