// XML allows many spellings of one document. None may change what a decoder makes of it.
#pragma once

#include <string>

#include "fuzz/random.hpp"

namespace vyr::fuzz {

// The same document with other prefixes, quotes, empty-element tags, references, CDATA sections, comments, processing
// instructions and white space. The encoder or random_schema.cpp has written it. hasMixedContent: white space between tags may
// be a value.
std::string respelled(const std::string& document, bool hasMixedContent, Random& random);

} // namespace vyr::fuzz
