// Where a test's case stands, for the trace of its failures: the harness that runs it is somewhere else.
//
//     void add(std::string what, ..., Line line = Line::here());      the line of the call
//     const testing::ScopedTrace trace{one.line.file, one.line.number, one.what};
#pragma once

namespace vyr::test {

struct Line
{
    static Line here(const char* file = __builtin_FILE(), int line = __builtin_LINE()) { return {file, line}; }

    const char* file;
    int number;
};

} // namespace vyr::test
