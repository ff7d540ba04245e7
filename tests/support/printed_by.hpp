// What an action prints on a world.
//
//     EXPECT_EQ(printedBy(world, [&] { world.encode(VYR_BER, value); }), "...");
#pragma once

#include <string>
#include <vector>

#include "core/print/print.hpp"

namespace vyr::test {

template <class Action>
std::string printedBy(VyrGlobal& world, Action&& action)
{
    std::vector<char> room(10000);
    TextOut text{room};
    const PrintInto target{world, text};
    action();
    return std::string{text.text()};
}

} // namespace vyr::test
