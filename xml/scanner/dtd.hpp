// The document type declaration (XML 1.0 2.8). Of its internal subset the general entities are kept; the rest is skipped.
#pragma once

#include <string_view>

#include "xml/scanner/reference.hpp"

namespace vyr::xml {

// Call after "<!D". Returns the declared name of the root element. The name and the entities are allocated in the arena.
std::string_view readDoctype(Reader& reader, Entities& entities, Arena& lasting, TextBuffer& buffer);

} // namespace vyr::xml
