// One component, alternative or item among the child elements, at its first start tag.
//
//     if (!readPart(frame, type, place)) return false;    a candidate of an attempt, or a part of one, may not fit
//     passPart(frame, type);                              on to the next item, and over the embedded text
#pragma once

#include "coder/decode/relations.hpp"
#include "xml/exer/decode/collected_list.hpp"
#include "xml/exer/decode/decoder.hpp"
#include "xml/exer/decode/glance.hpp"

namespace vyr::exer::decode {

// mayRefuse: see ValueFrame::fits.
[[nodiscard]] inline bool readPart(const ValueFrame& whole, const Type& type, std::uint8_t* place, bool mayRefuse)
{
    if (type.hasElement) return whole.decoder.elementFits(type, place, mayRefuse);
    return ValueFrame{
        .decoder = whole.decoder, .type = type, .place = place, .tag = whole.tag, .embedded = whole.embedded, .around = &whole}
        .fits(mayRefuse);
}

[[nodiscard]] inline bool readPart(const ValueFrame& whole, const Type& type, std::uint8_t* place)
{
    if (whole.isCandidate && isNoValue(whole.decoder, type, place)) [[unlikely]]
        return false;
    return readPart(whole, type, place, whole.isCandidate);
}

// For the work of an Attempt, which repeats it outside of any attempt for a caller's area. There an error is raised.
[[nodiscard]] inline bool tryPart(const ValueFrame& whole, const Type& type, std::uint8_t* place)
{
    return readPart(whole, type, place, whole.decoder.openAttempts != 0);
}

// An UNTAGGED constructed value's elements are children of the same element, so it has already read the texts after them.
inline void passPart(const ValueFrame& whole, const Type& type)
{
    if (type.hasElement) whole.decoder.scanner.nextMarkup();
    if (whole.embedded && (type.hasElement || !type.isConstructed)) whole.embedded->addText();
}

// Tells the components of the values around an UNTAGGED one apart, behind which other elements may follow.
inline std::uint64_t placeIn(const ValueFrame* around)
{
    std::uint64_t place = 0;
    for (; around; around = around->around) place = place * 65537 + around->part + 1;
    return place;
}

// Skips the pending element and those behind it that are unknown, and answers the question of a value about what follows. Then
// the scanner stands where it stood. The other elements of the run get the same answer, or a long one would take quadratic
// time.
template <class IsUnknown, class Question>
bool looksBehindUnknown(const ValueFrame& asker, IsUnknown isUnknown, Question question)
{
    Decoder& decoder = asker.decoder;
    UnknownRun& last = decoder.lastUnknownRun;
    const std::optional<std::uint64_t> begin = decoder.scanner.documentOffset();
    const std::uint64_t place = placeIn(asker.around);
    const bool isSameAsker = last.asker == asker.type.plan && last.place == place;
    if (begin && isSameAsker && *begin >= last.begin && *begin < last.end) return last.answer;

    xml::Bookmark here{decoder.scanner};
    const Restore elementsRead{decoder.elementsRead};
    do {
        decoder.skipElement();
        decoder.skipText();
    } while (decoder.scanner.isStartTag() && isUnknown(decoder.scanner.tag().name));
    const bool answer = decoder.scanner.isStartTag() && question(decoder.scanner.tag().name);
    last = {asker.type.plan, place, begin.value_or(0), begin ? decoder.scanner.documentOffset().value_or(0) : 0, answer};
    here.rewind();
    return answer;
}

// Hides the scanner's pending item, for an UNTAGGED value that has no elements in the document.
class EmptyContent
{
public:
    explicit EmptyContent(xml::Scanner& scanner)
    {
        if (scanner.isNothing()) return; // the scanner has few levels for texts, and UNTAGGED values nest deeper
        text_.emplace(scanner, xml::Text{"", scanner.position()}, xml::Syntax::characters);
        scanner.clear();
    }

private:
    std::optional<xml::PushedText> text_;
};

} // namespace vyr::exer::decode
