#include "values/time/struct_reader.hpp"

#include <algorithm>

#include "core/primitives/digits.hpp"

namespace vyr {
namespace {

constexpr std::uint32_t millisecondsOfDay = 24 * 60 * 60 * 1000;

// Spreads a fraction of the text's last field over the smaller fields. fields: how many the text has, from the year on.
void addFraction(VyrTimeStruct& time, std::string_view fraction, int fields)
{
    constexpr std::uint32_t units[] = {millisecondsOfDay, millisecondsOfDay / 24, 60 * 1000, 1000};
    const std::uint32_t unit = units[fields - 3];
    constexpr std::size_t mostDigits = 9;
    std::string_view digits = fraction.substr(0, mostDigits);
    std::uint64_t divisor = 1;
    for (std::size_t i = 0; i < digits.size(); ++i) divisor *= 10;
    const std::uint64_t rounded = (2 * std::uint64_t{*takeNumber(digits)} * unit + divisor) / (2 * divisor);
    const auto milliseconds = static_cast<std::uint32_t>(std::min<std::uint64_t>(rounded, unit - 1));

    time.millisec = static_cast<std::int16_t>(milliseconds % 1000);
    if (fields < 6) time.second = static_cast<std::int16_t>(milliseconds / 1000 % 60);
    if (fields < 5) time.minute = static_cast<std::int16_t>(milliseconds / 60'000 % 60);
    if (fields < 4) time.hour = static_cast<std::int16_t>(milliseconds / 3'600'000);
}

} // namespace

Row faultOf(const TimeText& text, TimeType type, bool isStrict)
{
    const bool endsInField = text.count < 6 && !text.decimalMark && !text.zone && !leadingDigits(text.rest).empty();
    if (text.count == 0 || endsInField) return Row::misencodedValue;
    if (isStrict && text.count < 6) return Row::timeNotUtc;
    if (text.count < (type == TimeType::generalized ? 3 : 5)) return Row::misencodedValue;
    if (text.decimalMark && text.fraction.empty())
        return isStrict && text.decimalMark == ',' ? Row::timeNotUtc : Row::misencodedValue;
    const bool isShortest = !text.decimalMark || (text.decimalMark == '.' && text.fraction.back() != '0');
    if (isStrict && (!isShortest || text.zone != 'Z')) return Row::timeNotUtc;
    return text.endsWell(type) ? Row::noMessage : Row::misencodedValue;
}

VyrTimeStruct toStruct(const TimeText& text)
{
    VyrTimeStruct time{};
    std::int16_t* const fields[] = {&time.year, &time.month, &time.day, &time.hour, &time.minute, &time.second};
    for (int i = 0; i < text.count; ++i) *fields[i] = static_cast<std::int16_t>(text.fields[i]);
    if (!text.fraction.empty() && text.count >= 3) addFraction(time, text.fraction, text.count);
    time.utc = text.isUniversal();
    time.mindiff = static_cast<std::int16_t>(text.minutesAheadOfUtc());
    return time;
}

ExactTime::ExactTime(TimeText text) : fraction_{text.fraction}, unit_{text.count == 4 ? 3600u : text.count == 5 ? 60u : 1u}
{
    text.fraction = {};
    time_ = toStruct(text);
}

unsigned ExactTime::digitAt(std::size_t place)
{
    if (place < fraction_.size()) carried_ += unit_ * static_cast<unsigned>(fraction_[place] - '0');
    const unsigned digit = carried_ % 10;
    carried_ /= 10;
    return digit;
}

VyrTimeStruct ExactTime::whole() const
{
    VyrTimeStruct time = time_;
    time.minute = static_cast<std::int16_t>(time.minute + carried_ / 60);
    time.second = static_cast<std::int16_t>(time.second + carried_ % 60);
    return time;
}

} // namespace vyr
