#include "core/print/print.hpp"

#include <cstdio>
#include <string_view>
#include <tuple>

#include "core/base/call_report.hpp"
#include "core/print/argument_words.hpp"
#include "core/print/formatted_text.hpp"

namespace vyr {

TraceWindow traceWindow;

namespace {

int printToStream(std::FILE* stream, const char* format, std::va_list arguments)
{
    const FormattedText text{format, arguments};
    if (text.length() < 0) return text.length();
    const std::size_t length = static_cast<std::size_t>(text.length());
    const bool written = std::fwrite(text.get(), 1, length, stream) == length;
    std::fflush(stream);
    return written ? text.length() : -1;
}

int printToMemory(TextOut& target, const char* format, std::va_list arguments)
{
    const FormattedText text{format, arguments};
    if (text.length() > 0) target << std::string_view{text.get(), static_cast<std::size_t>(text.length())};
    return text.length();
}

// Calls a print routine with ten words after the format.
template <class Target>
int printByRoutine(int (*routine)(Target*, const char*, ...), Target* target, const char* format, std::va_list arguments)
{
    const auto call = [&](const char* shown, const ArgumentWords& words) {
        return std::apply([&](auto... word) { return routine(target, shown, word...); }, words);
    };
    ArgumentWords words{};
    if (readArgumentWords(words, format, arguments)) return call(format, words);
    const FormattedText text{format, arguments};
    return text.length() < 0 ? text.length() : call("%s", {reinterpret_cast<std::uintptr_t>(text.get())});
}

} // namespace

int printText(VyrGlobal& world, const char* format, std::va_list arguments)
{
    if (world.printBufScratch) return printToMemory(*static_cast<TextOut*>(world.printBufScratch), format, arguments);
    if (world.traceWindow && world.tempTraceFile && traceWindow.print) return traceWindow.print(world, format, arguments);
    if (!world.printStream) return 0;
    if (world.controlTable) {
        const KeepReport report{world};
        if (world.block && world.block->userVprint) {
            return reinterpret_cast<VyrUserVprint>(world.block->userVprint)(&world, format, arguments);
        }
        if (world.userPrint) return printByRoutine(world.userPrint, &world, format, arguments);
    }
    const bool replaced = world.printFunc && world.printFunc != world.defaultPrintFunc;
    return replaced ? printByRoutine(world.printFunc, world.printStream, format, arguments)
                    : printToStream(world.printStream, format, arguments);
}

} // namespace vyr

using namespace vyr;

int vyrPrint(VyrGlobal* world, const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    const int result = world ? printText(*world, format, arguments) : printToStream(stdout, format, arguments);
    va_end(arguments);
    return result;
}

VyrGlobal* vyrSetUserPrint(VyrGlobal* world, FILE* stream, VyrUserPrint print)
{
    if (!world) return nullptr;
    if (stream) world->printStream = stream;
    world->userPrint = print;
    return world;
}

void vyrGetUserPrint(VyrGlobal* world, FILE** stream, VyrUserPrint* print)
{
    if (!world) return;
    if (stream) *stream = world->printStream;
    if (print) *print = world->userPrint;
}

VyrGlobal* vyrSetUserVprint(VyrGlobal* world, FILE* stream, VyrUserVprint print)
{
    if (!world || !world->block) return nullptr;
    if (stream) world->printStream = stream;
    world->block->userVprint = reinterpret_cast<VyrRoutine>(print);
    return world;
}

void vyrGetUserVprint(VyrGlobal* world, FILE** stream, VyrUserVprint* print)
{
    if (!world) return;
    if (stream) *stream = world->printStream;
    if (print && world->block) *print = reinterpret_cast<VyrUserVprint>(world->block->userVprint);
}

VyrWorldBlock* vyrInitUserFunctions(VyrGlobal* world, const VyrRoutine* table)
{
    if (!world || !world->block) return nullptr;
    world->block->userFunctions = table;
    return world->block;
}

VyrWorldBlock* vyrInitPrintFunctions(VyrGlobal* world, const VyrRoutine* table) { return vyrInitUserFunctions(world, table); }
