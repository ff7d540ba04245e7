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
