// XML that a value holds as text, on its way into a document.
//
//     if (isElement(world, text, Receiver::keepsIt)) putElement(out, text);
//
// The text may come from a stranger, or from a decoder of other rules. XER's own decoder doesn't know all of XML: for it a tag
// ends at the first "/" or ">", be that in quotes. So an element goes out only when this decoder, too, reads it as one.
#pragma once

#include <string_view>

#include "xml/xer/decode/whole_elements.hpp"
#include "xml/xer/encode/encoder.hpp"

namespace vyr::xer::encode {

using decode::Receiver;

bool isElement(VyrGlobal& world, std::string_view text, Receiver receiver);

// The same for any receiver, but raises the error. Returns the element's name.
std::string_view requireElement(VyrGlobal& world, std::string_view text);

// What stands between the tags of a document's root element. Raises an error when it can't stand under another name.
std::string_view rootContent(VyrGlobal& world, std::string_view document);

// Stored text without the declarations that have no place or use in it: an XML declaration, and the prefixes of an element that
// a decoder of E-XER has kept with all namespaces in force. room: for the text if it has to be copied.
std::string_view withoutDeclarations(VyrGlobal& world, std::string_view stored, Scratch& room);

// Under CXER in canonical form, which XML with comments does not have.
void putElement(Encoder& out, std::string_view text);
void putContent(Encoder& out, std::string_view content);

} // namespace vyr::xer::encode
