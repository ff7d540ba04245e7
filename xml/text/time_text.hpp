// Times as XML text: the characters of their value notation. A value that cannot be written ends the call.
//
// Fields are checked against their ranges unless the call has NOCONSTRAIN. Under CXER a GeneralizedTime or UTCTime must be in
// UTC.
#pragma once

#include <string_view>

#include "values/time/struct_text.hpp"
#include "xml/text/writer.hpp"

namespace vyr {

// Returns what it wrote: 20240305140709.12Z.
StructText writeTime(XmlWriter& out, const VyrTimeStruct& time, TimeType type);

// A GeneralizedTime or UTCTime that is held as text, in the same form: with minutes and seconds, without zeros at the end. The
// fraction of an hour or a minute that is finer than milliseconds stays as it is, but CXER rounds it.
void writeTimeText(XmlWriter& out, std::string_view text, TimeType type);

// TIME, DATE, DURATION and the other ISO 8601 types in their CXER form.
void writeCanonicalIsoTime(XmlWriter& out, std::string_view text);

} // namespace vyr
