#include "xml/text/time_text.hpp"

#include <array>

#include "coder/scratch.hpp"
#include "values/time/iso_time.hpp"
#include "values/time/struct_reader.hpp"

namespace vyr {
namespace {

StructText textOf(XmlWriter& out, const VyrTimeStruct& time, TimeType type)
{
    if (out.world().encRules == VYR_CXER && !time.utc) raise(out.world(), Row::timeNotUtc);
    return {out.world(), time, type, {.isChecked = !out.has(NOCONSTRAIN), .isStrict = false, .keepsSeconds = true}};
}

// Whether a VyrTimeStruct can't hold all of a text's fraction.
bool isRounded(const TimeText& text)
{
    ExactTime time{text};
    unsigned beyondMilliseconds = 0;
    for (std::size_t place = time.places(); place-- > 3;) beyondMilliseconds |= time.digitAt(place);
    return beyondMilliseconds != 0;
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
    if (isPlainTime(text, type)) return out.put(text);
    VyrTimeStruct time{};
    std::string_view rest = text;
    if (!takeTime(rest, type, time) || !rest.empty()) raise(out.world(), Row::timeOutOfRange);

    const TimeText parts{text, type};
    if (!isRounded(parts)) {
        writeTime(out, time, type);
        return;
    }

    ExactTime exact{parts};
    Scratch digits{out.world()};
    std::uint8_t* const fraction = digits.extend(exact.places());
    for (std::size_t place = exact.places(); place-- > 0;)
        fraction[place] = static_cast<std::uint8_t>('0' + exact.digitAt(place));
    while (digits.octets().back() == '0') digits.shorten(digits.size() - 1);
    const StructText whole = textOf(out, exact.whole(), type);
    if (parts.count < 6 && out.world().encRules != VYR_CXER) return out.put(text);

    // The struct holds milliseconds only: a finer fraction goes between its seconds and its zone.
    constexpr std::size_t upToSeconds = 14;
    out.putFew(whole.octets().first(upToSeconds));
    out.put(".");
    out.put({reinterpret_cast<const char*>(fraction), digits.size()});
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
