// Shared by the functions of time.h: argument checks, and handing a text to the application.
#pragma once

#include <array>
#include <cstring>

#include "core/base/text_out.hpp"
#include "vyr/memory.h"
#include "vyr/messages.h"

namespace vyr {

constexpr bool anyNull(const auto*... pointers) { return (!pointers || ...); }

// Runs write and puts its text into the buffer *text or, when that is NULL, into a new block that the application owns. write
// returns whether it has a text; if not, nothing is allocated or changed.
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
