#include "xml/text/time_text.hpp"

#include <array>

#include "coder/scratch.hpp"
#include "values/time/iso_time.hpp"

namespace vyr {
namespace {

StructText textOf(XmlWriter& out, const VyrTimeStruct& time, TimeType type)
{
    if (out.world().encRules == VYR_CXER && !time.utc) raise(out.world(), Row::timeNotUtc);
    return {out.world(), time, type, {.isChecked = !out.has(NOCONSTRAIN), .isStrict = false, .keepsSeconds = true}};
}

} // namespace

StructText writeTime(XmlWriter& out, const VyrTimeStruct& time, TimeType type)
{
    const StructText text = textOf(out, time, type);
    out.putFew(text.octets());
    return text;
}

void writeTimeText(XmlWriter& out, std::string_view text, TimeType type)
{
    VyrTimeStruct time{};
    std::string_view rest = text;
    if (!takeTime(rest, type, time) || !rest.empty()) raise(out.world(), Row::timeOutOfRange);

    const TimeText parts{text, type};
    const std::string_view fraction = parts.fraction.substr(0, parts.fraction.find_last_not_of('0') + 1);
    if (parts.count < 6 || fraction.size() <= 3) {
        writeTime(out, time, type);
        return;
    }

    // The struct holds milliseconds only: a finer fraction goes between its seconds and its zone.
    constexpr std::size_t upToSeconds = 14;
    time.millisec = 0;
    const StructText whole = textOf(out, time, type);
    out.putBetween(text.substr(0, upToSeconds), ".", fraction);
    out.putFew(whole.octets().subspan(upToSeconds));
}

void writeCanonicalIsoTime(XmlWriter& out, std::string_view text)
{
    constexpr std::size_t mostGrowth = 64;
    std::array<char, 192> small;
    std::span<char> room{small};
    Scratch large{out.world()};
    if (const std::size_t size = text.size() + mostGrowth; size > room.size())
        room = {reinterpret_cast<char*>(large.extend(size)), size};
    TextOut canonical{room};
    if (!writeCanonicalTime(out.world(), text, canonical)) raise(out.world(), Row::timeOutOfRange);
    out.put(canonical.text());
}

} // namespace vyr
