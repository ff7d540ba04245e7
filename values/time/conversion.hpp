// What the functions of time.h have in common: a look at their arguments, and how a text gets to the application.
#pragma once

#include <array>
#include <cstring>

#include "core/base/text_out.hpp"
#include "vyr/memory.h"
#include "vyr/messages.h"

namespace vyr {

constexpr bool anyNull(const auto*... pointers) { return (!pointers || ...); }

// Has write put a text into the buffer that *text names, or, when it names none, into a new block of the application's. write
// returns whether there is such a text; nothing is allocated or touched when there is none.
template <class Write>
int deliverText(VyrGlobal& world, char** text, Write&& write)
{
    std::array<char, 128> area;
    TextOut draft{area};
    if (!write(draft)) return VYR_RC_TIME_RANGE;
    const std::size_t size = draft.size() + draft.missing() + 1;
    if (!*text) *text = static_cast<char*>(vyrMalloc(&world, size));
    if (!*text) return VYR_RC_TIME_RANGE;
    if (draft.cut()) {
        TextOut whole{{*text, size}};
        write(whole);
    } else {
        std::memcpy(*text, area.data(), size);
    }
    return VYR_RC_SUCCESS;
}

} // namespace vyr
