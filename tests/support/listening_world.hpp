// A world, not set up, that keeps the messages reported on it: for code that only needs a place to complain.
#pragma once

#include <cstdint>
#include <vector>

#include "core/base/access.hpp"
#include "core/base/errors.hpp"

namespace vyr::test {

struct Message
{
    Row row;
    std::int64_t detail;
    friend bool operator==(const Message&, const Message&) = default;
};

struct ListeningWorld : VyrGlobal
{
    ListeningWorld() : VyrGlobal{} { errorRoutine = hear; }

    std::vector<Message> heard;

private:
    static int hear(VyrGlobal* world, int row, const void* detail)
    {
        static_cast<ListeningWorld*>(world)->heard.push_back({static_cast<Row>(row), detail ? load<std::int64_t>(detail) : 0});
        return 0;
    }
};

} // namespace vyr::test
