// What the tests of the trace window share.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "tests/support/world.hpp"

namespace vyr::test {

inline std::string contentsOf(const std::string& path)
{
    std::ifstream file{path, std::ios::binary};
    return {std::istreambuf_iterator{file}, {}};
}

// A world that has not begun, and a folder of its own for files, the temporary one among them.
class TracedWorld : public testing::Test
{
protected:
    TracedWorld()
    {
        if (!mkdtemp(folder_.data())) cannot("no folder for the test");
        setenv("TMPDIR", folder_.c_str(), 1);
    }
    ~TracedWorld() override
    {
        vyrWterm(&world_);
        outerFolder_.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", outerFolder_.c_str(), 1);
        std::filesystem::remove_all(folder_);
    }

    int openWindow()
    {
        const int code = vyrWinit(&world_, &table_, nullptr, nullptr);
        return code != 0 ? code : vyrOpenTraceWindow(&world_);
    }
    // The window's own has no name.
    std::string temporaryFile() const { return "/proc/self/fd/" + std::to_string(::fileno(world_.tempTraceFile)); }
    void print(const std::string& text) { vyrPrintWin(&world_, "%s", text.c_str()); }

    const std::string outerFolder_ = getenv("TMPDIR") ? getenv("TMPDIR") : "";
    std::string folder_ = testing::TempDir() + "trace-XXXXXX";
    const VyrControlTable table_{.version = VYR_TABLE_VERSION};
    VyrGlobal world_{};
};

} // namespace vyr::test
