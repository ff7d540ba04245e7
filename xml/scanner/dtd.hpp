// The document type declaration (XML 1.0 2.8). Of its internal subset the general entities are kept; the rest is read over.
#pragma once

#include <string_view>

#include "xml/scanner/reference.hpp"

namespace vyr::xml {

// Behind "<!D". The result is the name that it gives the root element. It and the entities lie in the arena.
std::string_view readDoctype(Reader& reader, Entities& entities, Arena& lasting, TextBuffer& buffer);

} // namespace vyr::xml
