// UTCTime and GeneralizedTime that are held as numbers (X.680 46 and 47, X.690 11.7 and 11.8).
#include <algorithm>

#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "core/primitives/digits.hpp"
#include "values/time/clock_time.hpp"

namespace vyr::ber {
namespace {

// In VyrGlobal.compatFlags.
constexpr std::uint32_t anyForm = 0x8000; // DER and CER allow all forms of a time,
constexpr std::uint32_t anyZone = 0x20;   // but for this still only universal time

constexpr std::uint32_t millisecondsOfDay = 24 * 60 * 60 * 1000;

// A fraction of the last field, spread over those behind it. fields: of the text, from the year on.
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

// What is wrong with the form of a text. Rows that are told first come first.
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
    time.utc = text.zone == 'Z' || text.zone == 'z';
    time.mindiff = static_cast<std::int16_t>(text.minutesAheadOfUtc());
    return time;
}

} // namespace

void readClockTime(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const TimeType which = type.kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
    const StringContents contents = readOctets(decoder, header);
    const TimeText text{{reinterpret_cast<const char*>(contents.octets.data()), contents.octets.size()}, which};
    const VyrTimeStruct time = toStruct(text);
    {
        const Target target{decoder, type, place};
        store<VyrTimeStruct>(target.at(), time);
    }

    const bool isStrict = strictTimes(world.encRules);
    const Row fault = faultOf(text, which, isStrict && !(world.compatFlags & anyForm));
    if (fault != Row::noMessage) return report(world, fault);
    if (isStrict && !time.utc && !(world.compatFlags & anyZone)) return report(world, Row::timeNotUtc);
    if (decoder.has(NOCONSTRAIN)) return;
    if (const auto wrong = findFieldFault(fieldsOf(time))) report(world, wrong->row, wrong->value);
}

} // namespace vyr::ber
