// Output to the user: through the window library when there is one, else to standard error.
#pragma once

#include "diag/window_library.hpp"

namespace vyr::diag {

// Not NULL: used in place of vyrwin. For tests.
extern const WindowLibrary* builtInWindowLibrary;

// Loads the library at the first call and never unloads it. NULL when it is missing.
const WindowLibrary* windowLibrary();

// A box that can't be shown is written to standard error.
Answer showBox(const Box& box);
inline void showError(const char* text) { showBox({"Error", text, Icon::stop}); }

} // namespace vyr::diag
