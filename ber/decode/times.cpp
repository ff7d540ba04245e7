// UTCTime and GeneralizedTime that are held as numbers (X.680 46 and 47, X.690 11.7 and 11.8), and the TIME types, which are
// held as texts (X.690 8.26).
#include <algorithm>

#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "values/time/iso_time.hpp"
#include "values/time/struct_reader.hpp"

namespace vyr::ber::decode {
namespace {

// The separators that the encoding of a TIME type leaves out; none when the contents don't fit the pattern.
std::string_view patternFor(Decoder& decoder, const Type& type, const StringContents& contents)
{
    const std::string_view pattern = timePattern(type.entry->subKind);
    const auto digits = static_cast<std::uint64_t>(std::ranges::count(pattern, '0'));
    // Only the '0' places are filled from the input, so their number must equal the length of the
    // contents. If report returns after a mismatch, the empty pattern makes the contents go out
    // without separators.
    if (digits == 0 || digits == contents.length) return pattern;
    report(decoder.world, Row::timeOutOfRange);
    return {};
}

void writeWithSeparators(std::uint8_t* text, std::string_view pattern, Octets contents)
{
    auto next = contents.begin();
    // The pattern 00:00 makes 12:30 of the contents 1230. With an empty pattern the loop does
    // nothing and the copy below writes all.
    for (const char character : pattern) *text++ = character == '0' ? *next++ : static_cast<std::uint8_t>(character);
    std::copy(next, contents.end(), text);
}

} // namespace

void readTimeText(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    StringContents contents = readCharacters(decoder, type, header);
    const std::string_view pattern = patternFor(decoder, type, contents);
    const auto added = static_cast<std::uint64_t>(std::ranges::count_if(pattern, [](char one) { return one != '0'; }));
    const std::uint64_t limit = limitFor(decoder, type, place);
    // The limit counts separators too, so the contents get what these leave of it, and 0 rather
    // than a wrapped number when the separators alone exceed it.
    contents = limited(decoder, type, contents, limit - std::min(limit, added));

    const auto check = [&](std::span<std::uint8_t> text) {
        checkNuls(decoder, type, text);
        // The canonical form is checked on the text with its separators, and not at all with
        // NOCONSTRAIN. The check for NULs above has no such condition.
        if (!decoder.has(NOCONSTRAIN) && wantsCanonicalTimes(decoder.world)) checkCanonicalTime(decoder.world, asText(text));
    };
    // Taken from contents as limited returned them, so it has to come after that call.
    const auto length = static_cast<std::size_t>(contents.length + added);
    placeString(decoder, type, place, length, [&](std::uint8_t* text) {
        writeWithSeparators(text, pattern, contents.octets);
        check({text, length});
    });
    if (length == 0) check({});
}

// Parses the text, stores the result and only then looks for faults, so the value is in place even
// when one is reported. Each check returns after its report: at most one fault is told for a
// value.
void readClockTime(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const TimeType which = type.entry->kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
    const StringContents contents = readOctets(decoder, header);
    const TimeText text{asText(contents.octets), which};
    const VyrTimeStruct time = toStruct(text);
    {
        // The block ends the life of target before the checks begin.
        const Target target{decoder, type, place};
        store<VyrTimeStruct>(target.at(), time);
    }

    const bool isStrict = strictTimes(world.encRules);
    // The compatibility flag only turns strictness off. faultOf is called in any case and can
    // still find a fault.
    const Row fault = faultOf(text, which, isStrict && !(world.compatFlags & VYR_COMPAT_ANY_TIME_FORM));
    if (fault != Row::noMessage) return report(world, fault);
    // Applies under strict rules only, and has a compatibility flag of its own, apart from the one
    // for the form.
    if (isStrict && !time.utc && !(world.compatFlags & VYR_COMPAT_ANY_TIME_ZONE)) return report(world, Row::timeNotUtc);
    // NOCONSTRAIN skips just the ranges of the fields. The form and the time zone have been
    // checked by now.
    if (decoder.has(NOCONSTRAIN)) return;
    if (const auto wrong = findFieldFault(fieldsOf(time))) report(world, wrong->row, wrong->value);
}

} // namespace vyr::ber::decode
