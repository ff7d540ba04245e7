// XML that a value keeps as text: ANY-ELEMENT (X.693 19), ANY-ATTRIBUTES (18), unknown extensions, and open types.
//
// The texts are valid until the next one is read.
#pragma once

#include <string_view>

#include "xml/exer/decode/decoder.hpp"

namespace vyr::exer::decode {

// The element whose start tag was read last, with namespace declarations of the elements around it, so that it can stand alone.
// The caller closes the element.
//
// An unknown one takes those that its text uses. A document may have thousands, and many unknown elements.
std::string_view elementText(Decoder& decoder, xml::Tag& tag);
// The encoding of an open type has all that are in force, as ANY-ELEMENT does.
std::string_view openTypeText(Decoder& decoder, xml::Tag& tag);

// As AnyAttributeFormat: urn:example name="value"
std::string_view attributeText(Decoder& decoder, const xml::Attribute& attribute);

} // namespace vyr::exer::decode
