// Character strings and times that are held as texts with a NUL at their end.
#include <algorithm>

#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "core/model/facts.hpp"
#include "values/time/iso_time.hpp"

namespace vyr::ber {
namespace {

// What an encoding leaves out of a time; nothing when these are not the contents of one.
std::string_view patternFor(Decoder& decoder, const VyrTypeEntry& type, const StringContents& contents)
{
    // With an empty pattern write copies the contents as they are, which is what all other kinds
    // need.
    if (type.kind != VYR_KIND_TIME) return {};
    const std::string_view pattern = timePattern(type.subKind);
    const auto digits = static_cast<std::uint64_t>(std::ranges::count(pattern, '0'));
    // Each '0' of the pattern stands for one octet of the contents, so the two numbers must agree.
    // A pattern without any '0' is accepted for contents of any length.
    if (digits == 0 || digits == contents.length) return pattern;
    report(decoder.world, Row::timeOutOfRange);
    return {};
}

// Each '0' takes the next octet and other characters are copied from the pattern: 0000-00 with the
// contents 202405 gives 2024-05. Octets left after the pattern follow at the end.
void write(std::uint8_t* place, std::string_view pattern, std::span<const std::uint8_t> contents)
{
    auto next = contents.begin();
    for (const char character : pattern) *place++ = character == '0' ? *next++ : static_cast<std::uint8_t>(character);
    std::copy(next, contents.end(), place);
}

void checkText(Decoder& decoder, const VyrTypeEntry& type, std::span<std::uint8_t> text)
{
    // NULs are looked for even with NOCONSTRAIN, which turns off only the checks below.
    checkNuls(decoder, type, text);
    if (decoder.has(NOCONSTRAIN)) return;
    if (type.kind != VYR_KIND_TIME) return checkCharacters(decoder.world, type, text);
    if (wantsCanonicalTimes(decoder.world))
        checkCanonicalTime(decoder.world, {reinterpret_cast<const char*>(text.data()), text.size()});
}

} // namespace

void readText(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    StringContents contents = readCharacters(decoder, type, header);
    const std::string_view pattern = patternFor(decoder, type, contents);
    const auto added = static_cast<std::uint64_t>(std::ranges::count_if(pattern, [](char one) { return one != '0'; }));
    const std::uint64_t limit = limitFor(decoder, type, place);
    // The limit holds for the finished text, so the added characters are taken off it: 10 with 2
    // added leaves 8 for the contents. The min keeps the unsigned difference from wrapping, so
    // that 5 with 8 added leaves 0.
    limitLength(decoder, type, contents, limit - std::min(limit, added));

    const auto length = static_cast<std::size_t>(contents.length + added);
    placeString(decoder, decoder.plan.of(type), place, length, [&](std::uint8_t* text) {
        write(text, pattern, contents.octets);
        checkText(decoder, type, {text, length});
    });
    // The check of an empty text isn't left to the callback of placeString.
    if (length == 0) checkText(decoder, type, {});
}

} // namespace vyr::ber
