// Runs a fuzz target without a fuzzing engine:
//
//     vyr_fuzz_coders FILE or FOLDER ...      the inputs in there, as the tests do
//     vyr_fuzz_coders --seconds 600 [SEED]    random ones; the one that fails is left in the file "failed-input"
//     vyr_fuzz_coders --count 1000 [SEED]     the same, but as many on any machine
//     vyr_fuzz_coders --write FOLDER COUNT    writes random ones, to begin a folder with
//
// Before these, --rules PER,UPER sets VYR_FUZZ_RULES.
#include <unistd.h>

#include <charconv>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

#include "fuzz/target.hpp"

namespace {

using Octets = std::vector<std::uint8_t>;

const Octets* running = nullptr;

void keepInput(int signal)
{
    if (std::FILE* const file = running ? std::fopen("failed-input", "wb") : nullptr) {
        std::fwrite(running->data(), 1, running->size(), file);
        std::fclose(file);
    }
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void run(const Octets& input)
{
    constexpr unsigned hangSeconds = 300;
    alarm(hangSeconds);
    running = &input;
    LLVMFuzzerTestOneInput(input.data(), input.size());
    running = nullptr;
}

int runFiles(const std::filesystem::path& path)
{
    if (!std::filesystem::is_directory(path)) {
        std::ifstream file{path, std::ios::binary};
        if (!file) return 0;
        run({std::istreambuf_iterator<char>{file}, {}});
        return 1;
    }
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator{path}) count += runFiles(entry.path());
    return count;
}

unsigned long number(const char* text)
{
    unsigned long result = 0;
    std::from_chars(text, text + std::strlen(text), result);
    return result;
}

} // namespace

// Sanitizers end the program by the signal too, so that the input is kept.
extern "C" [[gnu::visibility("default")]] const char* __asan_default_options() { return "abort_on_error=1"; }
extern "C" [[gnu::visibility("default")]] const char* __ubsan_default_options()
{
    return "abort_on_error=1:print_stacktrace=1";
}

int main(int argc, char** argv)
{
    if (argc > 2 && argv[1] == std::string_view{"--rules"}) {
        setenv("VYR_FUZZ_RULES", argv[2], 1);
        argc -= 2;
        argv += 2;
    }
    if (argc < 2) return 2;
    std::signal(SIGABRT, keepInput);
    std::signal(SIGALRM, keepInput);
    struct sigaction onFault;
    if (sigaction(SIGSEGV, nullptr, &onFault) == 0 && onFault.sa_handler == SIG_DFL)
        std::signal(SIGSEGV, keepInput); // no sanitizer has it
    long count = 0;
    vyr::fuzz::Random random{static_cast<std::uint32_t>(argc > 3 ? number(argv[3]) : 1)};
    if (argv[1] == std::string_view{"--seconds"} && argc > 2) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds{number(argv[2])};
        for (; std::chrono::steady_clock::now() < end; ++count) run(vyr::fuzz::randomInput(random));
    } else if (argv[1] == std::string_view{"--count"} && argc > 2) {
        for (const long end = static_cast<long>(number(argv[2])); count < end; ++count) run(vyr::fuzz::randomInput(random));
    } else if (argv[1] == std::string_view{"--write"} && argc > 3) {
        for (const long end = static_cast<long>(number(argv[3])); count < end; ++count) {
            const Octets input = vyr::fuzz::randomInput(random);
            std::ofstream file{std::filesystem::path{argv[2]} / std::to_string(count), std::ios::binary};
            file.write(reinterpret_cast<const char*>(input.data()), static_cast<std::streamsize>(input.size()));
        }
    } else {
        for (int i = 1; i < argc; ++i) count += runFiles(argv[i]);
    }
    std::printf("%ld inputs\n", count);
    return count == 0;
}
