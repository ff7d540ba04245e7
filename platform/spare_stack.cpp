#include "platform/spare_stack.hpp"

#include <sys/mman.h>
#include <ucontext.h>

#include <exception>

namespace vyr::platform {
namespace {

// Sanitizers keep their own account of a thread's stack.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool isSanitized = true;
#elif defined(__has_feature)
constexpr bool isSanitized = __has_feature(address_sanitizer) || __has_feature(thread_sanitizer);
#else
constexpr bool isSanitized = false;
#endif

constexpr std::size_t guardSize = 64 * 1024;

struct Job
{
    void (*work)(void*);
    void* argument;
    std::exception_ptr thrown;
};

// makecontext passes only ints.
constinit thread_local Job* starting = nullptr;

// No exception can unwind from one stack into another.
void runJob()
{
    Job& job = *starting;
    try {
        job.work(job.argument);
    } catch (...) {
        job.thrown = std::current_exception();
    }
}

} // namespace

SpareStack::~SpareStack()
{
    if (bottom_) munmap(bottom_, size);
}

bool SpareStack::run(void (*work)(void*), void* argument)
{
    if (isSanitized) return work(argument), true;
    if (!bottom_) {
        void* const mapped = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
        if (mapped == MAP_FAILED) return false;
        bottom_ = mapped;
        mprotect(bottom_, guardSize, PROT_NONE);
    }

    Job job{work, argument, nullptr};
    ucontext_t here, there;
    if (getcontext(&there) != 0) return false;
    there.uc_stack = {.ss_sp = bottom_, .ss_flags = 0, .ss_size = size};
    there.uc_link = &here;
    makecontext(&there, runJob, 0);
    starting = &job;
    const bool hasRun = swapcontext(&here, &there) == 0;
    starting = nullptr;
    if (job.thrown) std::rethrow_exception(job.thrown);
    return hasRun;
}

} // namespace vyr::platform
