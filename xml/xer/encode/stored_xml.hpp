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

// What stands between the tags of a document's root element, without namespaces. Raises an error when it can't stand under
// another name. room: for the text if it has to be copied, here and below.
std::string_view rootContent(VyrGlobal& world, std::string_view document, Scratch& room);

// A decoder of E-XER keeps an element with the namespaces that were in force. Both functions also remove an XML declaration.
//
// What a receiver keeps as XML needs its namespaces again when it goes on by E-XER. But the prefixes that it doesn't use would
// hinder a receiver who knows its type.
std::string_view withoutUnusedPrefixes(VyrGlobal& world, std::string_view stored, Scratch& room);
// All else is read or skipped as XER, which has neither prefixes nor attributes.
std::string_view withoutNamespaces(std::string_view stored, Scratch& room);

// Under CXER in canonical form, which XML with comments does not have.
void putElement(Encoder& out, std::string_view text);
void putContent(Encoder& out, std::string_view content);

} // namespace vyr::xer::encode
