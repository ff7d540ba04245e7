// The time types (X.691 32): from the fields of their setting to their text. time_settings.hpp lists the settings.
//
// Months, days and the fields of a time of day are not checked against their ranges: that is for the constraint checker.
#include <array>
#include <charconv>
#include <utility>

#include "coder/decode/placed_string.hpp"
#include "core/base/text_out.hpp"
#include "per/decode/numbers.hpp"
#include "per/time_settings.hpp"
#include "values/time/iso_parts.hpp"

namespace vyr::per {
namespace {

class TimeReader
{
public:
    TimeReader(Decoder& decoder, const VyrTypeEntry& type, Bit bit, TextOut& text)
        : decoder_{decoder}, world_{decoder.world}, type_{type}, bit_{bit}, text_{text}
    {
    }

    Bit run()
    {
        linked(type_.count, slot::mixed, slot::tableSize);
        require(!text_.cut());
        return bit_;
    }

    void setting(unsigned number)
    {
        if (number == slot::mixed) return mixed();
        if (number < slot::firstTime) return date(DateSetting::at(number - slot::firstDate));
        if (number < slot::dateTime) {
            const TimeSetting setting = TimeSetting::at(number - slot::firstTime);
            return time(setting, isMixed_ && setting.hasFraction ? announcedDigits() : fractionDigitsOf(world_, type_));
        }
        if (number == slot::dateTime) return part(IntervalPart::dateTime);
        if (number >= slot::firstRecurring) recurrence();
        const IntervalSetting interval = intervalSettings[(number - slot::firstInterval) % intervalSettings.size()];
        part(interval.first);
        if (interval.second == IntervalPart::none) return;
        text_ << '/';
        part(interval.second);
    }

private:
    void linked(unsigned number, unsigned first, unsigned end)
    {
        callLinked(world_, *this, linkedRoutine(world_, world_.block->perTimeDecKinds, number, first, end));
    }

    void require(bool holds) const
    {
        if (!holds) decoder_.fail(bit_, Row::timeOutOfRange);
    }

    // ---- From the encoding ----

    unsigned bits(unsigned count) { return static_cast<unsigned>(decoder_.bits.take(bit_, count)); }
    std::int64_t inRange(std::int64_t least, std::int64_t most)
    {
        return least + static_cast<std::int64_t>(readConstrained(decoder_, bit_, static_cast<std::uint64_t>(most - least)));
    }
    std::int64_t anyNumber() { return static_cast<std::int64_t>(readUnconstrained(decoder_, bit_, true)); }

    // INTEGER (least..most, ...)
    std::int64_t extensible(std::int64_t least, std::int64_t most) { return bits(1) != 0 ? anyNumber() : inRange(least, most); }

    std::int64_t within(std::int64_t number, std::int64_t least, std::int64_t most, Row row) const
    {
        if (number < least || number > most) decoder_.fail(bit_, row, number);
        return number;
    }

    // ---- Into the text ----

    // With zeros in front. Returns whether the number needs no more than these digits.
    bool putPadded(std::int64_t number, std::uint64_t digits)
    {
        std::array<char, 20> room;
        const std::string_view all{room.data(), std::to_chars(room.data(), room.data() + room.size(), number).ptr};
        if (digits > all.size()) text_.fill('0', static_cast<std::size_t>(digits - all.size()));
        text_ << all;
        return all.size() <= digits;
    }

    void field(const TimeField& field)
    {
        text_ << field.prefix;
        require(putPadded(inRange(field.least, field.most), field.digits));
    }

    void fraction(std::int64_t least, std::uint64_t digits)
    {
        const std::int64_t number = extensible(least, largestShortFraction);
        text_ << '.';
        require(number >= 0 && putPadded(number, std::max<std::uint64_t>(digits, 1)));
    }

    // ---- Dates and times of day ----

    void anyYears(unsigned digits, Row outOfRange)
    {
        putYears(text_, static_cast<std::int32_t>(within(anyNumber(), INT32_MIN, INT32_MAX, outOfRange)), digits);
    }

    void year()
    {
        const unsigned index = bits(2);
        const std::int64_t year =
            index < std::size(yearRanges) ? inRange(yearRanges[index].first, yearRanges[index].last) : anyNumber();
        putYears(text_, static_cast<std::int32_t>(within(year, -9999, 9999, Row::yearOutOfRange)), 4);
    }

    void date(DateSetting setting)
    {
        if (setting.form == DateSetting::century) {
            setting.isAnyYear ? anyYears(2, Row::centuryOutOfRange) : field(field::century);
            text_ << 'C';
            return;
        }
        setting.isAnyYear ? anyYears(4, Row::yearOutOfRange) : year();
        for (const TimeField* const next : field::afterYear[setting.form])
            if (next) field(*next);
    }

    void time(TimeSetting setting, std::uint64_t fractionDigits)
    {
        for (const TimeField& next : std::span{field::clock, setting.fields}) field(next);
        if (setting.hasFraction) fraction(0, fractionDigits);
        if (setting.zone == TimeSetting::utc) text_ << 'Z';
        if (setting.zone != TimeSetting::difference) return;
        const bool hasMinutes = bits(1) != 0;
        field({bits(1) != 0 ? "-" : "+", 2, 0, 15, Row::hourOutOfRange});
        if (hasMinutes) field({":", 2, 1, 59, Row::minuteOutOfRange});
    }

    // ---- Durations and intervals ----

    // A fraction stands between the last number and its designator.
    void duration()
    {
        constexpr unsigned firstOfTime = 4, ofTime = 0x0E, ofFraction = 0x01;
        const unsigned present = bits(8);
        text_ << 'P';
        std::string_view designator;
        for (unsigned i = 0; i < std::size(durationFields); ++i) {
            if (i == firstOfTime && present & ofTime) text_ << std::exchange(designator, {}) << 'T';
            if (!(present & 0x80 >> i)) continue;
            text_ << std::exchange(designator, {&durationFields[i].designator, 1});
            text_ << within(extensible(0, durationFields[i].most), 0, INT32_MAX, Row::integerTooLong);
        }
        if (present & ofFraction)
            fraction(1, static_cast<std::uint64_t>(within(extensible(1, 3), 0, maxFractionDigits, Row::integerTooLong)));
        text_ << designator;
    }

    void recurrence()
    {
        const std::int64_t count = bits(1) != 0 ? within(anyNumber(), 0, INT64_MAX, Row::rangeSigned) : 0;
        text_ << 'R';
        if (count != 0) text_ << count;
        text_ << '/';
    }

    void part(IntervalPart kind)
    {
        if (kind == IntervalPart::duration) return duration();
        if (kind != IntervalPart::time) isMixed_ ? mixedDate() : linked(dateSlotOf(type_), slot::firstDate, slot::firstTime);
        if (kind == IntervalPart::dateTime) text_ << 'T';
        if (kind != IntervalPart::date) isMixed_ ? mixedTime() : linked(timeSlotOf(type_), slot::firstTime, slot::dateTime);
    }

    // ---- The mixed encoding ----

    unsigned index(unsigned width, unsigned count)
    {
        const unsigned index = bits(width);
        require(index < count);
        return index;
    }

    std::uint64_t announcedDigits()
    {
        const std::uint64_t more = readSemiConstrained(decoder_, bit_);
        require(more < maxFractionDigits);
        return 1 + more;
    }

    void mixedDate() { date(DateSetting::at(index(4, slot::firstTime - slot::firstDate))); }

    void mixedTime()
    {
        const std::uint64_t digits = bits(1) != 0 ? announcedDigits() : 0;
        time(TimeSetting::at(index(5, slot::dateTime - slot::firstTime)), digits);
    }

    void mixed()
    {
        isMixed_ = true;
        setting(1 + index(6, slot::end - 1));
    }

    Decoder& decoder_;
    VyrGlobal& world_;
    const VyrTypeEntry& type_;
    Bit bit_;
    TextOut& text_;
    bool isMixed_ = false;
};

} // namespace

Bit readTime(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    std::array<char, 257> room;
    TextOut out{room};
    const Bit end = TimeReader{decoder, *type.entry, bit, out}.run();
    const std::string_view text = out.text();
    placeString(decoder.builder, type, place, asOctets(text));
    if (decoder.trace) decoder.trace->value(type, {end - bit, false}, decoder.trace->text.quoted(text));
    return end;
}

void readTimeSetting(VyrGlobal* world, unsigned slot)
{
    if (TimeReader* const reader = linkedWork<TimeReader>(world)) reader->setting(slot);
}

} // namespace vyr::per
