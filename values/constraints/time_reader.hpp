// Reads TIME values by the property settings of their type (X.680 38.4): SETTINGS "Basic=Date Date=YMD Year=Basic".
//
//     TimeReader reader{check, text, settings};
//     if (!reader.readValue()) ...                  the reason is the pending violation of the check
//
// Unlike the readers in values/time/ it knows which form a value must have, and says what is wrong with one.
#pragma once

#include <cstdint>
#include <string_view>

#include "values/constraints/check.hpp"
#include "vyr/time.h"

namespace vyr {

// Words of the table that comes with the specification. A value has an entry, and each of its parts may have one after it. An
// entry is a word of flags; some have another word.
struct TimeSettings
{
    const std::uint32_t* entry;
    std::uint32_t count; // entries
};

inline constexpr std::uint32_t anyTimeForm = 0x1;
inline constexpr TimeSettings anyTime{&anyTimeForm, 1};

// Less than, equal to or greater than 0, by the parts alone: differences from UTC don't matter.
int orderOfPoints(const VyrTimePoint& a, const VyrTimePoint& b);

class TimeReader
{
public:
    TimeReader(Check& check, std::string_view text, const TimeSettings& settings)
        : check_{check}, text_{text}, rest_{text}, settings_{settings}
    {
    }

    // The whole text. One that is no time in any form, since a part is out of range, ends the call.
    bool readValue();
    bool readDuration(VyrDuration& duration);
    bool atEnd();

    // Whether the settings restrict the kind of the value or any part that was read. EXCEPT excludes only such values.
    bool isFixed() const { return isFixed_; }

    // What was read: the points of an interval, or a point alone as the start.
    VyrTimePoint start{};
    VyrTimePoint end{};
    VyrDuration duration{};
    bool isPoint = false;

private:
    // ---- Parts ----
    bool readAnyForm();
    bool readAnyPoint(VyrTimePoint& point, bool isEnd);
    bool readIntervalPoint(VyrTimePoint& point, std::uint32_t interval, bool isEnd);
    bool readYear(VyrTimePoint& point, std::uint32_t form);
    bool checkYear(std::string_view component, std::uint32_t form, bool isCentury, std::uint32_t number, std::size_t digits);
    bool readDate(VyrTimePoint& point);
    bool readTime(VyrTimePoint& point, bool isEnd);
    bool readZone(VyrTimePoint& point, std::uint32_t form, bool isEnd);
    bool checkMidnight(const VyrTimePoint& point, std::uint32_t form);
    bool readDateTime(VyrTimePoint& point, bool isEnd);
    bool readAmount(VyrDuration& duration, std::uint32_t& number);
    bool readInterval();
    bool readRecurring();

    // ---- Settings ----
    std::uint32_t formOfNext(std::uint32_t kind);
    void skipEntry();

    // ---- Characters ----
    char current() const { return rest_.empty() ? '\0' : rest_.front(); }
    bool isCurrent(std::string_view characters) const { return !rest_.empty() && characters.find(rest_.front()) != rest_.npos; }
    std::size_t readNumber(std::uint32_t& number);
    bool readDigits(std::string_view component, std::uint32_t count, std::uint32_t& number);
    bool readField(std::string_view component, std::uint32_t count, std::uint32_t least, std::uint32_t most,
                   std::uint16_t& field);
    bool take(char character, std::string_view what, std::string_view component);

    // ---- Faults ----
    template <class... Parts>
    bool fail(const Parts&... parts);
    template <class... Parts>
    bool failRange(const Parts&... parts);
    bool failExpected(std::string_view what, std::string_view component);
    bool failYear(std::string_view component, std::string_view state);
    bool failDigits(std::string_view component, std::size_t found, std::uint32_t wanted);

    Check& check_;
    const std::string_view text_;
    std::string_view rest_;
    TimeSettings settings_;
    bool isFixed_ = false;
    bool isTrial_ = false; // whether there is a time in another form; nothing is raised
};

} // namespace vyr
