// Comments and processing instructions, which may stand in the prolog, in the DTD and in content.
#pragma once

#include <string_view>

#include "xml/scanner/reader.hpp"

namespace vyr::xml {

// After "<!-". buffer: for the text that a listener gets.
void readComment(Reader& reader, TextBuffer& buffer);

// After "<?" and the target.
void readProcessingInstruction(Reader& reader, std::string_view target, TextBuffer& buffer);

} // namespace vyr::xml
