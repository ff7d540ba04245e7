// OBJECT IDENTIFIER and RELATIVE-OID values as XML text: 1.2.840.113549.
#pragma once

#include "core/model/value.hpp"
#include "xml/text/writer.hpp"

namespace vyr {

// value: in any form, arcs or contents octets. One that is empty, malformed or longer than its type allows ends the call.
void writeObjectIdentifier(XmlWriter& out, const Value& value);

} // namespace vyr
