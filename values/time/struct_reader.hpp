// From the text of a GeneralizedTime or UTCTime to its numbers.
//
//     const TimeText text{characters, type};
//     if (const Row fault = faultOf(text, type, false); fault != Row::noMessage) raise(world, fault);
//     store<VyrTimeStruct>(place, toStruct(text));
#pragma once

#include "core/primitives/digits.hpp"
#include "values/time/clock_time.hpp"

namespace vyr {

// Fast path: most times have the form that all rules take, such as 240229103000Z. Then nothing is wrong with them.
inline bool isPlainTime(std::string_view text, TimeType type)
{
    const std::size_t yearDigits = type == TimeType::generalized ? 4 : 2;
    if (text.size() != yearDigits + 11 || text.back() != 'Z') return false;
    const char* const month = text.data() + yearDigits;
    const char* const day = month + 2;
    if (!areEightDigits(text.data()) || !areEightDigits(day)) return false;

    // Day, hour, minute and second are compared at once. A difference below 0 sets the top bit of its 16.
    constexpr std::uint64_t least = 0x0001'0000'0000'0000, most = 0x001F'0017'003B'003B;
    const std::uint64_t fields = digitPairs(day);
    const bool isInRange = (((fields - least) | (most - fields)) & 0x8000'8000'8000'8000) == 0;
    return isInRange && static_cast<unsigned>(10 * (month[0] - '0') + month[1] - '0') - 1 < 12;
}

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
