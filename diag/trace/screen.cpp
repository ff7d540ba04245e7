/*
 * Looks up the window library and shows boxes through it, writing them to standard error when it
 * is missing, has another version or can't show them.
 */
#include "diag/trace/screen.hpp"

#include <cstdio>

#include "platform/libraries.hpp"

namespace vyr::diag {

const WindowLibrary* builtInWindowLibrary;

const WindowLibrary* windowLibrary()
{
    if (builtInWindowLibrary) return builtInWindowLibrary;
    // A failed search is remembered too, so the library is not looked for again.
    static const auto loaded =
        static_cast<const WindowLibrary*>(platform::findSymbol(platform::loadLibrary("vyrwin.dll"), windowLibrarySymbol));
    return loaded && loaded->version == WindowLibrary::currentVersion ? loaded : nullptr;
}

Answer showBox(const Box& box)
{
    const WindowLibrary* const library = windowLibrary();
    const Answer answer = library ? library->showBox(box) : Answer::notShown;
    if (answer == Answer::notShown) std::fprintf(stderr, "%s: %s\n", box.caption, box.text);
    return answer;
}

} // namespace vyr::diag
