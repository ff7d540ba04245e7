// The time types (X.691 32): from their text to the fields of their setting. time_settings.hpp lists the settings.
#include <algorithm>
#include <charconv>
#include <optional>
#include <string_view>

#include "core/model/pieces.hpp"
#include "per/encode/numbers.hpp"
#include "per/time_settings.hpp"
#include "values/time/iso_parts.hpp"

namespace vyr::per {
namespace {

// ---- The setting of a text, for the mixed encoding ----

bool contains(std::string_view text, char character) { return text.find(character) != text.npos; }
bool hasSign(std::string_view text) { return text.starts_with('+') || text.starts_with('-'); }
bool hasDecimalMark(std::string_view text) { return text.starts_with('.') || text.starts_with(','); }

std::size_t skipDigits(std::string_view& text)
{
    // The view is the caller's own, so counting digits also moves the caller past them.
    const std::size_t count = leadingDigits(text).size();
    text.remove_prefix(count);
    return count;
}

// Four leading digits, a sign at the front or a C speak for a date, but a colon overrules them,
// since no date form has one. So "2024-05" is a date, and "12:30+02" a time, its sign not being at
// the front.
IntervalPart partOf(std::string_view text)
{
    // This test has to come before the one for T, because a duration such as "PT5M" contains a T
    // as well.
    if (text.starts_with('P')) return IntervalPart::duration;
    if (contains(text, 'T')) return IntervalPart::dateTime;
    const bool isDate = hasSign(text) || leadingDigits(text).size() >= 4 || contains(text, 'C');
    return isDate && !contains(text, ':') ? IntervalPart::date : IntervalPart::time;
}

// The setting of the date at the front of a text. A text that fits no form fails later, when it is written.
DateSetting dateSettingOf(std::string_view text)
{
    const bool isSigned = hasSign(text);
    text.remove_prefix(isSigned);
    const std::size_t yearDigits = skipDigits(text);
    if (text.starts_with('C')) return {DateSetting::century, yearDigits > 2 || isSigned};
    // More than four digits or a sign call for the form that takes any year; "1985" alone does
    // not.
    const bool isAnyYear = yearDigits > 4 || isSigned;
    if (!takePrefix(text, "-")) return {DateSetting::year, isAnyYear};
    const bool isWeek = takePrefix(text, "W");
    // Counting digits tells the remaining forms apart: "1985-102" has three and is a yearDay,
    // "1985-04" stops after two and is a yearMonth, and "1985-04-12" goes on with a hyphen and is
    // a date.
    const std::size_t digits = skipDigits(text);
    const bool goesOn = text.starts_with('-');
    if (isWeek) return {goesOn ? DateSetting::yearWeekDay : DateSetting::yearWeek, isAnyYear};
    return {digits == 3 ? DateSetting::yearDay : goesOn ? DateSetting::date : DateSetting::yearMonth, isAnyYear};
}

// The same for a time of day. digits: of its fraction.
TimeSetting timeSettingOf(std::string_view text, std::size_t& digits)
{
    TimeSetting setting{1, TimeSetting::local, false};
    // Hours count as the first field, and each colon adds one up to three. "12:30:15.25Z" gives
    // fields 3, a fraction with digits 2, and utc.
    for (skipDigits(text); setting.fields < 3 && takePrefix(text, ":"); ++setting.fields) skipDigits(text);
    setting.hasFraction = hasDecimalMark(text);
    text.remove_prefix(setting.hasFraction);
    digits = skipDigits(text);
    setting.zone = text.starts_with('Z') ? TimeSetting::utc : hasSign(text) ? TimeSetting::difference : TimeSetting::local;
    return setting;
}

// Reads the text from the front and puts bits as it goes, so a text that fails late has already
// written its earlier fields. One object serves one text: last_ and isMixed_ are not reset.
class TimeWriter
{
public:
    TimeWriter(Encoder& encoder, const VyrTypeEntry& type, Bit bit, std::string_view text)
        : encoder_{encoder}, world_{encoder.world}, type_{type}, bit_{bit}, text_{text}
    {
    }

    Bit run()
    {
        // The type's count serves as the number of its setting here. The work comes back through
        // writeTimeSetting, which calls setting() on this same object.
        linked(type_.count, slot::mixed, slot::tableSize);
        // Each form takes only what it knows from the front, so leftover characters show up here
        // and nowhere earlier.
        require(text_.empty());
        return bit_;
    }

    // The comparisons rely on the order of the slots: dates, times, dateTime, intervals, recurring
    // intervals.
    void setting(unsigned number)
    {
        if (number == slot::mixed) return mixed();
        if (number < slot::firstTime) return date(DateSetting::at(number - slot::firstDate));
        if (number < slot::dateTime) return time(TimeSetting::at(number - slot::firstTime), fractionDigitsOf(world_, type_));
        if (number == slot::dateTime) return part(IntervalPart::dateTime);
        // No return here: a recurring interval is its "R5/" head followed by an ordinary interval.
        // The remainder below finds the same entry for both, which needs firstRecurring to lie a
        // whole number of table lengths after firstInterval.
        if (number >= slot::firstRecurring) recurrence();
        interval(intervalSettings[(number - slot::firstInterval) % intervalSettings.size()]);
    }

private:
    // The sign is kept apart from the hours, because "-00:30" has hours 0 and would lose it
    // otherwise.
    struct Difference
    {
        bool isNegative;
        std::uint32_t hours;
        std::uint32_t minutes;
    };

    void linked(unsigned number, unsigned first, unsigned end)
    {
        callLinked(world_, *this, linkedRoutine(world_, world_.block->perTimeEncKinds, number, first, end));
    }

    // ---- From the text ----

    void require(bool holds) const
    {
        if (!holds) raise(world_, Row::timeOutOfRange);
    }
    void expect(std::string_view separator) { require(takePrefix(text_, separator)); }

    std::uint32_t fixedDigits(unsigned count)
    {
        // The dereference below relies on require not coming back when there is no number.
        const auto number = takeDigits(text_, count);
        require(number.has_value());
        return *number;
    }

    // The count tells a missing number from a zero and lets callers check the length of the text
    // form, leading zeros included.
    struct Digits
    {
        std::int64_t number;
        std::size_t count;
    };
    Digits allDigits()
    {
        const std::string_view digits = leadingDigits(text_);
        std::int64_t number = 0;
        // No digits at all give number 0 and count 0, which is for the caller to judge. Digits
        // that overflow 64 bits raise an error.
        require(digits.empty() || std::from_chars(digits.data(), digits.data() + digits.size(), number).ec == std::errc{});
        text_.remove_prefix(digits.size());
        return {number, digits.size()};
    }
    Digits signedDigits()
    {
        const bool isNegative = text_.starts_with('-');
        text_.remove_prefix(hasSign(text_));
        const Digits digits = allDigits();
        return {isNegative ? -digits.number : digits.number, digits.count};
    }

    // ---- Into the encoding ----

    void bits(std::uint64_t number, unsigned count) { bit_ = encoder_.out.put(bit_, number, count); }
    // The number must already be known to lie in least..most; below least, the unsigned
    // subtraction would wrap.
    void inRange(std::uint64_t number, std::uint64_t least, std::uint64_t most)
    {
        bit_ = writeConstrained(encoder_, bit_, number - least, most - least);
    }
    void anyNumber(std::int64_t number) { bit_ = writeUnconstrained(encoder_, bit_, static_cast<std::uint64_t>(number), true); }

    // INTEGER (least..most, ...)
    void extensible(std::uint64_t number, std::uint64_t least, std::uint64_t most)
    {
        // With 1..3, the number 3 becomes a 0 bit and the offset 2, while 4 becomes a 1 bit and
        // the whole number 4, without an offset.
        const bool isOutside = number < least || number > most;
        bits(isOutside, 1);
        isOutside ? anyNumber(static_cast<std::int64_t>(number)) : inRange(number, least, most);
    }

    void field(const TimeField& field)
    {
        expect(field.prefix);
        const std::uint32_t number = fixedDigits(field.digits);
        // The check has to precede inRange, and it reports the row of this very field rather than
        // the general timeOutOfRange.
        if (number < field.least || number > field.most) raise(world_, field.outOfRange, number);
        inRange(number, field.least, field.most);
    }

    // ---- Dates ----

    void century(bool isAny)
    {
        if (!isAny) {
            field(field::century);
            return expect("C");
        }
        const auto [number, digits] = signedDigits();
        if (digits < 2 || !takePrefix(text_, "C") || !std::in_range<std::int32_t>(number))
            raise(world_, Row::centuryOutOfRange, number);
        anyNumber(number);
    }

    void year(bool isAny)
    {
        const auto [number, digits] = signedDigits();
        // Four digits are the least in either form, so year 33 has to be written "0033"; a fifth
        // digit needs isAny.
        if (digits < 4 || (digits > 4 && !isAny) || !std::in_range<std::int32_t>(number))
            raise(world_, Row::yearOutOfRange, number);
        if (isAny) return anyNumber(number);
        const auto holds = [number = number](YearRange range) { return number >= range.first && number <= range.last; };
        const YearRange* const range = std::ranges::find_if(yearRanges, holds);
        // The 2 bits hold the index of the range, and the index just past the last one announces a
        // year outside them all. That leaves room for at most three ranges.
        bits(static_cast<std::uint64_t>(range - yearRanges), 2);
        if (range == std::end(yearRanges)) return anyNumber(number);
        inRange(static_cast<std::uint64_t>(number - range->first), 0, static_cast<std::uint64_t>(range->last - range->first));
    }

    void date(DateSetting setting)
    {
        setting.form == DateSetting::century ? century(setting.isAnyYear) : year(setting.isAnyYear);
        // Forms with fewer fields after the year leave null entries in their row.
        for (const TimeField* const next : field::afterYear[setting.form])
            if (next) field(*next);
    }

    // ---- Times of day ----

    void time(TimeSetting setting, std::size_t fractionDigits)
    {
        for (const TimeField& next : std::span{field::clock, setting.fields}) field(next);
        if (setting.hasFraction) {
            require(takePrefix(text_, ".") || takePrefix(text_, ","));
            const auto [fraction, digits] = allDigits();
            // The number alone loses leading zeros: ".05" gives 5 with two digits. The count must
            // therefore match the one that the type fixes or that mixedTime has written before.
            require(digits == fractionDigits);
            extensible(static_cast<std::uint64_t>(fraction), 0, largestShortFraction);
        }
        if (setting.zone == TimeSetting::utc) expect("Z");
        if (setting.zone == TimeSetting::difference) difference();
    }

    // A difference in the text is remembered in last_; without one, the remembered one is written
    // again. "-03:30" becomes a 1 bit for minutes, a 1 bit for the sign, 3 in 0..15 and 30 as
    // offset 29 in 1..59.
    void difference()
    {
        if (hasSign(text_)) {
            const bool isNegative = text_.starts_with('-');
            text_.remove_prefix(1);
            const std::uint32_t hours = fixedDigits(2);
            last_ = {isNegative, hours, takePrefix(text_, ":") ? fixedDigits(2) : 0};
        }
        require(last_.has_value());
        const auto [isNegative, hours, minutes] = *last_;
        if (hours > 15) raise(world_, Row::hourOutOfRange, isNegative ? -std::int64_t{hours} : hours);
        if (minutes > 59) raise(world_, Row::minuteOutOfRange, minutes);
        // Zero minutes are left out, so "+02:00" and "+02" get the same bits.
        bits(minutes != 0, 1);
        bits(isNegative, 1);
        inRange(hours, 0, 15);
        if (minutes != 0) inRange(minutes, 1, 59);
    }

    // ---- Durations and intervals ----

    void duration()
    {
        VyrDuration parsed;
        require(take(text_, parsed));
        const VyrDuration value = withoutZeros(parsed);
        // The order must match both the flags, which run downwards from VYR_DURATION_YEARS, and
        // durationFields, as one index serves all three.
        const std::uint32_t numbers[] = {value.years, value.months,  value.weeks,  value.days,
                                         value.hours, value.minutes, value.seconds};
        bits(value.flags >> 24, 8);
        for (std::size_t i = 0; i < std::size(numbers); ++i) {
            if (!(value.flags & VYR_DURATION_YEARS >> i)) continue;
            require(numbers[i] <= INT32_MAX); // what decoders take
            extensible(numbers[i], 0, durationFields[i].most);
        }
        if (!(value.flags & VYR_DURATION_FRACTION)) return;
        require(value.fractionDigits <= maxFractionDigits);
        // The count of digits goes ahead of the fraction: two digits become a 0 bit and offset 1.
        extensible(value.fractionDigits, 1, 3);
        extensible(value.fraction, 1, largestShortFraction);
    }

    void recurrence()
    {
        expect("R");
        // Refuses "R0/" as well as leading zeros. "R/" passes and is written as a single 0 bit
        // without a number.
        require(!text_.starts_with('0'));
        const auto [number, digits] = allDigits();
        expect("/");
        bits(digits != 0, 1);
        if (digits != 0) anyNumber(number);
    }

    void interval(IntervalSetting setting)
    {
        part(setting.first);
        if (setting.second == IntervalPart::none) return;
        expect("/");
        part(setting.second);
    }

    void part(IntervalPart kind)
    {
        if (kind == IntervalPart::duration) return duration();
        // A dateTime passes through all three of these steps, a date only through the first and a
        // time only through the last.
        if (kind != IntervalPart::time) isMixed_ ? mixedDate(4) : linked(dateSlotOf(type_), slot::firstDate, slot::firstTime);
        if (kind == IntervalPart::dateTime) expect("T");
        if (kind != IntervalPart::date) isMixed_ ? mixedTime(true) : linked(timeSlotOf(type_), slot::firstTime, slot::dateTime);
    }

    // ---- The mixed encoding ----

    void mixedDate(unsigned indexBits)
    {
        // Only the front of the remaining text is looked at, so a following "T" or "/" does no
        // harm.
        const DateSetting setting = dateSettingOf(text_);
        bits(setting.index(), indexBits);
        date(setting);
    }

    void mixedTime(bool isPart)
    {
        std::size_t digits = 0;
        TimeSetting setting = timeSettingOf(text_, digits);
        // In "12:30+01:00/13:30" the end looks local but takes over the difference of the start.
        // This must happen before the index is written, so that the index and the fields agree.
        if (last_ && setting.zone == TimeSetting::local) setting.zone = TimeSetting::difference;
        // A part puts its fraction bit here and its index only after the count of digits; a time
        // on its own puts the index first, in 6 bits.
        isPart ? bits(setting.hasFraction, 1) : bits(slot::firstTime - 1 + setting.index(), 6);
        if (setting.hasFraction) {
            // A mark without digits is refused here, before digits - 1 could wrap. One digit is
            // written as 0.
            require(digits >= 1 && digits <= maxFractionDigits);
            bit_ = writeSemiConstrained(encoder_, bit_, digits - 1);
        }
        if (isPart) bits(setting.index(), 5);
        time(setting, digits);
    }

    void mixed()
    {
        // Set before anything is written, so that part() describes each date and time in the
        // encoding instead of taking the type's slots.
        isMixed_ = true;
        const bool recurs = text_.starts_with('R');
        // Without a slash, npos + 1 would wrap to 0 and the R would be taken as part of the
        // interval.
        require(!recurs || contains(text_, '/'));
        const std::string_view rest = recurs ? text_.substr(text_.find('/') + 1) : text_;
        const std::size_t slash = rest.find('/');
        // This only classifies; text_ stays whole for the writing. "R5/2020-01-01/P1D" gives date
        // and duration.
        const IntervalSetting parts{partOf(rest.substr(0, slash)),
                                    slash == rest.npos ? IntervalPart::none : partOf(rest.substr(slash + 1))};
        const bool isPoint = !recurs && parts.second == IntervalPart::none && parts.first != IntervalPart::duration;
        if (isPoint && parts.first == IntervalPart::date) return mixedDate(6);
        if (isPoint && parts.first == IntervalPart::time) return mixedTime(false);

        const auto index = static_cast<unsigned>(std::ranges::find(intervalSettings, parts) - intervalSettings.begin());
        // A pair that intervalSettings does not list, such as two durations, has no number. A lone
        // dateTime is not looked up there.
        require(isPoint || index < intervalSettings.size());
        const unsigned number = isPoint ? slot::dateTime : (recurs ? slot::firstRecurring : slot::firstInterval) + index;
        bits(number - 1, 6);
        setting(number);
    }

    Encoder& encoder_;
    VyrGlobal& world_;
    const VyrTypeEntry& type_;
    Bit bit_;
    std::string_view text_;          // what is left of it
    std::optional<Difference> last_; // the end of an interval may leave out the difference of its start
    bool isMixed_ = false;
};

} // namespace

Bit writeTime(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const Piece piece = onlyPiece(encoder.valueOf(type, value), Form::text);
    const std::string_view text = asText(piece.octets());
    const Bit end = TimeWriter{encoder, *type.entry, bit, text}.run();
    if (encoder.trace) encoder.trace->value(type, {end - bit, false}, encoder.trace->text.quoted(text));
    return end;
}

void writeTimeSetting(VyrGlobal* world, unsigned slot)
{
    // Without a writer at work in this world, the call does nothing.
    if (TimeWriter* const writer = linkedWork<TimeWriter>(world)) writer->setting(slot);
}

} // namespace vyr::per
