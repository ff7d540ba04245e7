#include "values/time/struct_text.hpp"

#include <cstdlib>

#include "core/primitives/digits.hpp"
#include "vyr/flags.h"
#include "vyr/world.h"

namespace vyr {
namespace {

void check(VyrGlobal& world, const VyrTimeStruct& time, TimeType type)
{
    if (const auto fault = findFieldFault(fieldsOf(time))) raise(world, fault->row, fault->value);
    const int most = type == TimeType::generalized ? 999 : 0;
    if (time.millisec < 0 || time.millisec > most) raise(world, Row::millisecondOutOfRange, time.millisec);
    constexpr int minutesOfDay = 24 * 60;
    if (!time.utc && std::abs(int{time.mindiff}) >= minutesOfDay) raise(world, Row::timeOutOfRange);
}

} // namespace

StructText::StructText(VyrGlobal& world, const VyrTimeStruct& time, TimeType type, Rules rules)
{
    const bool isGeneralized = type == TimeType::generalized;
    if (rules.isChecked) check(world, time, type);

    if (isGeneralized)
        put(world, time.year, 4);
    else
        put(world, (time.year % 100 + 100) % 100, 2);
    for (const int field : {time.month, time.day, time.hour, time.minute, time.second}) put(world, field, 2);
    if (isGeneralized && time.millisec != 0) putFraction(world, time.millisec);

    const std::uint32_t shortens = isGeneralized ? VYR_COMPAT_SHORT_GENERALIZED_TIME : VYR_COMPAT_SHORT_UTC_TIME;
    const bool isShort = !rules.keepsSeconds && (world.compatFlags & shortens) != 0;
    if (isShort && text_[size_ - 1] == '0' && text_[size_ - 2] == '0') size_ -= 2;
    putZone(world, time, type, rules.isStrict);
}

void StructText::put(VyrGlobal& world, int field, int digits)
{
    putTimeField(world, &text_[size_], static_cast<std::uint16_t>(field), digits);
    size_ += static_cast<std::size_t>(digits);
}

void StructText::putFraction(VyrGlobal& world, int milliseconds)
{
    text_[size_++] = '.';
    put(world, milliseconds, 3);
    while (text_[size_ - 1] == '0') --size_;
}

void StructText::putZone(VyrGlobal& world, const VyrTimeStruct& time, TimeType type, bool isStrict)
{
    const bool isGeneralized = type == TimeType::generalized;
    if (time.utc || (time.mindiff == 0 && !isGeneralized)) {
        text_[size_++] = 'Z';
        return;
    }
    if (isStrict && (isGeneralized || !(world.compatFlags & VYR_COMPAT_ANY_TIME_ZONE))) raise(world, Row::timeNotUtc);
    if (time.mindiff == 0) return;
    text_[size_++] = time.mindiff < 0 ? '-' : '+';
    const int minutes = std::abs(int{time.mindiff});
    put(world, minutes / 60, 2);
    put(world, minutes % 60, 2);
}

} // namespace vyr
