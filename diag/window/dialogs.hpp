// Message boxes and dialogs. Each waits for the user.
#pragma once

#include <span>

#include "diag/window_library.hpp"

namespace vyr::diag::window {

Answer showBox(const Box& box);
Answer askFileName(std::span<char> name);
Answer showAbout();

} // namespace vyr::diag::window
