// From the text of a GeneralizedTime or UTCTime to its numbers.
//
//     const TimeText text{characters, type};
//     if (const Row fault = faultOf(text, type, false); fault != Row::noMessage) raise(world, fault);
//     store<VyrTimeStruct>(place, toStruct(text));
#pragma once

#include "values/time/clock_time.hpp"

namespace vyr {

// Fast path: most times have the form that all rules take, such as 240229103000Z. Then nothing is wrong with them.
bool isPlainTime(std::string_view text, TimeType type);

// What is wrong with the form of a text; field ranges are not checked. isStrict: as DER and CER want it.
Row faultOf(const TimeText& text, TimeType type, bool isStrict);

// A fraction is spread over the fields after the last one, and rounded to milliseconds.
VyrTimeStruct toStruct(const TimeText& text);

// The same without rounding, for texts that takeTime accepts. The digits of the fraction of the second come out from the last
// place to the first, as a multiplication yields them:
//
//     ExactTime time{{"2024022910.5001Z", TimeType::generalized}};
//     for (std::size_t place = time.places(); place-- > 0;) time.digitAt(place);      0 0 6 3
//     time.whole();                                                                   10:30:00, now that all were taken
class ExactTime
{
public:
    explicit ExactTime(TimeText text);

    std::size_t places() const { return fraction_.size(); } // all further digits are 0
    unsigned digitAt(std::size_t place);
    VyrTimeStruct whole() const;

private:
    VyrTimeStruct time_;
    std::string_view fraction_;
    std::uint32_t unit_; // seconds in the field that the fraction is of
    std::uint32_t carried_ = 0;
};

} // namespace vyr
