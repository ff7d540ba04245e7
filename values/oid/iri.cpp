#include "values/oid/iri.hpp"

#include <algorithm>
#include <array>
#include <span>

#include "core/base/octets.hpp"
#include "core/primitives/utf8.hpp"
#include "vyr/world.h"

namespace vyr {
namespace {

constexpr std::size_t longestQuotation = 127;

// Set in VyrGlobal.internalFlags while a decoder only tries whether a value fits: nobody will read the message.
constexpr std::uint32_t tentativeDecode = 0x200000;

constexpr bool isDigit(char character) { return character >= '0' && character <= '9'; }

// ---- The arcs below the roots that have names (X.660) ----

constexpr std::string_view belowItuT[] = {"Recommendation", "Administration", "Network-Operator", "Identified-Organization",
                                          "R-Recommendation"};
constexpr std::string_view belowIso[] = {"Standard", "Registration-Authority", "Member-Body", "Identified-Organization",
                                         "Registration_Authority"}; // as published modules write it

struct Root
{
    std::string_view number;
    std::string_view name;
    std::span<const std::string_view> below; // empty: anything goes
};
constexpr Root roots[] = {{"0", "ITU-T", belowItuT}, {"1", "ISO", belowIso}, {"2", "Joint-ISO-ITU-T", {}}};

bool isSecondArc(std::string_view arc, const Root& root)
{
    if (arc.size() == 1) return isDigit(arc[0]);
    if (arc.size() == 2 && isDigit(arc[1])) return arc[0] >= '1' && arc[0] <= '3';
    return std::ranges::find(root.below, arc) != root.below.end();
}

// Below /ITU-T/Recommendation: a letter or its number.
bool isSeries(std::string_view arc)
{
    if (arc.size() == 1) return (arc[0] >= 'A' && arc[0] <= 'Z') || (arc[0] >= '1' && arc[0] <= '9');
    return arc.size() == 2 && ((arc[0] == '1' && isDigit(arc[1])) || (arc[0] == '2' && arc[1] >= '0' && arc[1] <= '6'));
}

// ---- Arcs in general ----

constexpr bool isArcAscii(char character)
{
    return isDigit(character) || (character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z') ||
           std::string_view{"-._~"}.find(character) != std::string_view::npos;
}

constexpr bool isArcCharacter(std::uint32_t character)
{
    if (character < 0x10000) {
        return (character >= 0xA0 && character <= 0xDFFE) || (character >= 0xF900 && character <= 0xFDCF) ||
               (character >= 0xFDF0 && character <= 0xFFEF);
    }
    // The planes up to 14, but not the last two places of each, nor the tags at the start of the last.
    return character <= 0xEFFFD && (character & 0xFFFF) <= 0xFFFD && (character < 0xE0000 || character >= 0xE1000);
}

// Takes the first character off an arc; false when an arc must not have it.
bool takeArcCharacter(Octets& arc)
{
    // The octets 0xFE and 0xFF never occur in UTF-8; they are taken as the characters with those numbers.
    if (arc[0] < 0x80 ? isArcAscii(static_cast<char>(arc[0])) : arc[0] >= 0xFE) {
        arc = arc.subspan(1);
        return true;
    }
    if (arc[0] < 0x80) return false;
    const auto character = takeUtf8(arc);
    return character && isArcCharacter(*character);
}

// The place of the first character that an arc must not have; the arc's size when all are fine.
std::size_t firstBadCharacter(std::string_view arc)
{
    Octets rest = asOctets(arc);
    while (!rest.empty()) {
        const std::size_t at = arc.size() - rest.size();
        if (!takeArcCharacter(rest)) return at;
    }
    return arc.size();
}

// Goes through a value arc by arc.
class IriReader
{
public:
    explicit IriReader(std::string_view text) : text_{text} {}

    // The arc from the current place on.
    std::string_view arc() const { return text_.substr(at_, text_.find('/', at_) - at_); }
    bool lastArc() const { return at_ + arc().size() == text_.size(); }
    void skipArc() { at_ += arc().size() + 1; }
    void skip(std::size_t count) { at_ += count; }

    IriFault badValue() const { return {Row::badOidIri, text_, std::min(at_, text_.size())}; }
    IriFault badArc(std::size_t at = 0) const { return {Row::badOidIriArc, arc(), at}; }

private:
    std::string_view text_;
    std::size_t at_ = 0;
};

std::optional<IriFault> findArcFault(IriReader reader)
{
    for (;; reader.skipArc()) {
        const std::string_view arc = reader.arc();
        if (arc.empty()) return reader.badValue();
        if (const std::size_t bad = firstBadCharacter(arc); bad != arc.size()) return reader.badArc(bad);
        if (arc.size() > 1 && arc[0] == '0' && std::ranges::all_of(arc, isDigit)) return reader.badArc();
        if (reader.lastArc()) return std::nullopt;
    }
}

} // namespace

std::optional<IriFault> findIriFault(std::string_view text, Iri form)
{
    IriReader reader{text};
    if (form == Iri::relative) return findArcFault(reader);

    if (!text.starts_with('/')) return reader.badValue();
    reader.skip(1);
    const auto root = std::ranges::find_if(
        roots, [arc = reader.arc()](const Root& known) { return arc == known.number || arc == known.name; });
    if (root == std::end(roots)) return findArcFault(reader);
    if (reader.lastArc()) return std::nullopt;

    reader.skipArc();
    if (root->below.empty()) return findArcFault(reader);
    const std::string_view second = reader.arc();
    if (second.empty()) return reader.badValue();
    if (!isSecondArc(second, *root)) return reader.badArc();
    if (reader.lastArc()) return std::nullopt;

    reader.skipArc();
    if (root == roots && (second == "0" || second == belowItuT[0])) {
        if (reader.arc().empty()) return reader.badValue();
        if (!isSeries(reader.arc())) return reader.badArc();
        if (reader.lastArc()) return std::nullopt;
        reader.skipArc();
    }
    return findArcFault(reader);
}

void quote(TextOut& out, const IriFault& fault)
{
    constexpr std::string_view dots = "...";
    constexpr std::size_t most = longestQuotation - dots.size();
    const std::string_view text = fault.quoted;
    if (text.size() <= longestQuotation)
        out << text;
    else if (fault.at < most)
        out << text.substr(0, most) << dots;
    else if (fault.at >= text.size() - most)
        out << dots << text.substr(text.size() - most);
    else
        out << dots << text.substr(fault.at - 60, most - dots.size()) << dots;
}

bool checkIri(VyrGlobal& world, std::string_view text, Iri form)
{
    const std::optional<IriFault> fault = findIriFault(text, form);
    if (!fault) return true;

    std::array<char, longestQuotation + 1> quotation;
    TextOut out{quotation};
    // Calls other than encodes and decodes show no message.
    const bool shown = world.callerIsDecoder <= VYR_CALLER_DECODER && (world.internalFlags & tentativeDecode) == 0;
    if (shown) quote(out, *fault);
    report(world, fault->row, shown ? Detail{quotation.data()} : Detail{});
    return false;
}

} // namespace vyr
