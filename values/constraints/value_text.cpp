// How messages show the value that breaks a constraint.
#include "core/model/arcs.hpp"
#include "values/constraints/check.hpp"

namespace vyr {

Detail shownText(Check& check, std::string_view text)
{
    constexpr std::size_t most = 20;
    TextOut out = check.newText();
    out << text.substr(0, most) << (text.size() > most ? "..." : "");
    return out.text().data();
}

Detail shownNumber(Check& check, const HugeInteger& number)
{
    constexpr std::size_t most = 10;
    constexpr std::size_t shownOfMore = 8;
    const HugeInteger minimal = number.minimal();
    const bool isCut = minimal.octets.size() > most;
    const HugeInteger shown{isCut ? minimal.octets.first(shownOfMore) : minimal.octets, minimal.isSigned};
    char digits[2 * most + 4];
    TextOut out = check.newText();
    out << std::string_view{digits, putHexText(digits, shown)} << (isCut ? "..." : "");
    return out.text().data();
}

Detail shownArcs(Check& check, const Value& identifier)
{
    if (check.caller == CheckFor::application) return {}; // no message will be written
    constexpr std::size_t longest = 123;
    constexpr std::size_t longestArc = 21;
    TextOut out = check.newText();
    Arcs arcs{identifier};
    auto arc = arcs.next();
    for (; arc && out.size() + longestArc < longest; arc = arcs.next()) {
        if (out.size() != 0) out << '.';
        out << *arc;
    }
    if (arc) out << " ...";
    if (arcs.malformed()) out << '?';
    return out.text().data();
}

} // namespace vyr
