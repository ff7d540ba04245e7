// Values as tests see them printed.
//
//     EXPECT_EQ(printed(world, 1, &value), "5");       // of "value Name ::= 5" what stands behind the heading
#pragma once

#include <string>

#include "tests/support/world.hpp"

namespace vyr::test {

// The whole text, or the code of a failure.
inline std::string wholeText(VyrGlobal& world, int pdu, const void* value)
{
    VyrBuf text{};
    if (const int code = vyrPrintPDUToBuffer(&world, pdu, value, &text)) return "code " + std::to_string(code);
    const std::string result = reinterpret_cast<const char*>(text.value);
    EXPECT_EQ(result.size() + 1, text.length);
    vyrFreeMemory(&world, text.value);
    return result;
}

inline std::string printed(VyrGlobal& world, int pdu, const void* value)
{
    const std::string text = wholeText(world, pdu, value);
    const std::size_t heading = text.find("::= ");
    if (!text.starts_with("value ") || heading == std::string::npos || !text.ends_with('\n'))
        return "not as it should: " + text;
    return text.substr(heading + 4, text.size() - heading - 5);
}

} // namespace vyr::test
