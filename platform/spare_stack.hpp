// A second stack, for work that the thread's own may be too small for. It takes address space when it is first used, and memory
// only as far as it is written.
#pragma once

#include <cstddef>

namespace vyr::platform {

class SpareStack
{
public:
    static constexpr std::size_t size = sizeof(void*) * 1024 * 1024;

    SpareStack() = default;
    ~SpareStack();
    SpareStack(const SpareStack&) = delete;
    SpareStack& operator=(const SpareStack&) = delete;

    // Calls work(argument) on this stack, and passes on what it throws. False: there is no memory for the stack.
    bool run(void (*work)(void*), void* argument);

private:
    void* bottom_ = nullptr;
};

} // namespace vyr::platform
