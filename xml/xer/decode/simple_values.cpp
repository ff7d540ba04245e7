// NULL, BOOLEAN, ENUMERATED, and the times that are held as numbers.
#include <algorithm>
#include <optional>

#include "coder/enumerator_positions.hpp"
#include "core/primitives/integers.hpp"
#include "values/time/clock_time.hpp"
#include "xml/text/writer.hpp"
#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {
namespace {

// The name of the empty element that stands for a value.
std::string_view readIdentifier(Decoder& decoder, const Type& type)
{
    Reader& input = decoder.input;
    // At this token only the start of a tag has been seen. readTag reads the rest, which sets the
    // name and shows whether the element is empty.
    if (input.token == Token::opening) input.readTag();
    if (input.token != Token::empty) decoder.refuseValue(type);
    // The name belongs to the reader, so callers must be done with it before they move on to the
    // next token.
    return input.name;
}

// X.693 9.10, 9.11
std::optional<Canonical> brokenRule(const TimeText& time)
{
    constexpr std::size_t hour = 3;
    // The first broken rule is the one reported: a time that lacks both the Z and the seconds
    // fails for its zone.
    if (time.zone != 'Z') return Canonical::timeZone;
    // The fields run from the year to the second, so a count of 5 means that the text stopped at
    // the minutes.
    if (time.count < 6) return Canonical::timeSeconds;
    if (time.fields[hour] == 24) return Canonical::midnight;
    if (!time.decimalMark) return std::nullopt;
    if (time.decimalMark != '.') return Canonical::timeDecimalPoint;
    // This test must come before the next line, which reads the last digit. A fraction of 5
    // passes, 50 fails for its trailing zero, and a bare point fails here.
    if (time.fraction.empty()) return Canonical::timeFraction;
    return time.fraction.back() == '0' ? std::optional{Canonical::timeTrailingZeros} : std::nullopt;
}

} // namespace

void readNull(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    if (decoder.input.token == Token::start) {
        decoder.input.refuseIfCanonical(Canonical::emptyElement);
        decoder.input.look();
    }
    if (decoder.trace) decoder.trace->leaf(type, 0, "NULL");
    // NULL has no content to write, so the Target is made only for what its construction does.
    const Target target{decoder, type, place};
}

void readBoolean(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    // The result is kept for the last line: the reader steps on to an end tag only if the value
    // has one. Otherwise the empty element was the whole value.
    const bool hasEndTag = decoder.enterContent();
    const std::string_view identifier = readIdentifier(decoder, type);
    const bool isTrue = identifier == "true";
    if (!isTrue && identifier != "false") decoder.input.fail(Row::xmlBooleanExpected);
    if (decoder.trace) [[unlikely]]
        decoder.trace->leaf(type, identifier.size() + 3, isTrue ? "TRUE" : "FALSE");
    *Target{decoder, type, place}.at() = isTrue;
    if (hasEndTag) decoder.input.look();
}

void readEnumerated(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    const bool hasEndTag = decoder.enterContent();
    const std::string_view identifier = readIdentifier(decoder, type);
    const auto found = std::ranges::find(type.enumerators, identifier, &Enumerator::identifier);
    // An unlisted name takes the type's unknownEnumerator if there is one, and is an error if that
    // pointer is null.
    const std::int32_t* const known = found != type.enumerators.end() ? &found->number : type.unknownEnumerator;
    if (!known) decoder.input.failWithName(Row::xmlNamedValueUnknown, identifier);

    // For an unsigned type the 32 bits are reread as unsigned before they are widened, so a stored
    // -1 becomes 4294967295.
    std::int64_t number = type.isSigned ? std::int64_t{*known} : std::int64_t{static_cast<std::uint32_t>(*known)};
    if (decoder.trace) [[unlikely]]
        decoder.trace->leaf(type, identifier.size() + 3, decoder.trace->text.number(number));
    // The trace above has shown the number; the value gets the index instead. Among 4 enumerators
    // the second is stored as 1, and an unknown one as 4.
    if (type.holdsPosition) number = found - type.enumerators.begin();
    const Target target{decoder, type, place};
    if (type.isSigned)
        storeSigned(decoder.world, target.at(), type.lengthWidth, number);
    else
        storeUnsigned(decoder.world, target.at(), type.lengthWidth, static_cast<std::uint64_t>(number));
    if (hasEndTag) decoder.input.look();
}

std::string_view readWord(Decoder& decoder, const Type& type, std::size_t longest)
{
    Reader& input = decoder.input;
    Scratch& word = decoder.text;
    word.clear();
    for (; input.token == Token::text && !isXmlSpace(input.character); input.look(Gap::inWord)) {
        *word.extend(1) = input.character;
        // An ampersand is taken like any other octet, so references are not expanded in a word.
        const Octets run = input.takeRun([](std::uint8_t octet) { return octet > ' ' && octet != '<'; });
        // The word already holds the first octet of this piece. With a limit of 63, a run of 62
        // after it still fits and one of 63 is refused.
        if (word.size() + run.size() > longest) decoder.refuseValue(type);
        word.append(run);
    }
    return asText(word.octets());
}

void readClockTime(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    constexpr std::size_t longest = 63;
    Reader& input = decoder.input;
    if (input.token != Token::start) decoder.refuseValue(type);
    input.look();
    const std::string_view text = readWord(decoder, type, longest);
    if (decoder.trace) decoder.trace->leaf(type, text.size(), decoder.trace->text.quoted(text));

    const TimeType timeType = timeTypeOfStruct(*type.entry);
    VyrTimeStruct time{};
    // The time must use up the whole text; anything left over refuses the value.
    if (std::string_view rest = text; !takeTime(rest, timeType, time) || !rest.empty()) decoder.refuseValue(type);
    if (input.isCanonical) checkCanonicalForm(decoder, {text, timeType});
    // NOCONSTRAIN waives only this check of the field values. The syntax and the CXER form are
    // checked regardless.
    if (const auto wrong = findFieldFault(fieldsOf(time)); wrong && !decoder.has(NOCONSTRAIN))
        input.fail(wrong->row, wrong->value);
    store<VyrTimeStruct>(Target{decoder, type, place}.at(), time);
    input.finishWord();
}

void checkCanonicalForm(Decoder& decoder, const TimeText& time)
{
    if (const auto broken = brokenRule(time)) decoder.input.fail(*broken);
}

void readNotSupported(Decoder& decoder, const Type&, std::uint8_t*) { decoder.input.fail(Row::notImplementedYet); }

} // namespace vyr::xer::decode
