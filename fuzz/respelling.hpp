// XML allows many spellings of one document. None may change what a decoder makes of it.
#pragma once

#include <string>

#include "fuzz/random.hpp"

namespace vyr::fuzz {

enum class XmlFreedom
{
    betweenElements, // all that the XER decoder allows
    everywhere,
    butNoSpace // between tags, where it may be a value
};

// The same document with other prefixes, quotes, empty-element tags, references, CDATA sections, comments, processing
// instructions and white space. The encoder or random_schema.cpp has written it.
std::string respelled(const std::string& document, XmlFreedom freedom, Random& random);

} // namespace vyr::fuzz
