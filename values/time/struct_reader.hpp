// From the text of a GeneralizedTime or UTCTime in a binary encoding to its numbers.
//
//     const TimeText text{characters, type};
//     if (const Row fault = faultOf(text, type, false); fault != Row::noMessage) raise(world, fault);
//     store<VyrTimeStruct>(place, toStruct(text));
#pragma once

#include "values/time/clock_time.hpp"

namespace vyr {

// What is wrong with the form of a text; field ranges are not checked. isStrict: as DER and CER want it.
Row faultOf(const TimeText& text, TimeType type, bool isStrict);

// A fraction is spread over the fields after the last one.
VyrTimeStruct toStruct(const TimeText& text);

} // namespace vyr
