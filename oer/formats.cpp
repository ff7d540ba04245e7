/*
 * Holds checks that both coders need. A text for a REAL is first compared with the names of the
 * special values, then checked character by character as a decimal number. The type inside a
 * CONTAINING is found by its PDU number in the world's table.
 */
#include "oer/formats.hpp"

#include <utility>

#include "core/call/call.hpp"
#include "values/real/special.hpp"

namespace vyr::oer {

VyrRealSpecial specialInText(std::string_view text)
{
    for (const VyrRealSpecial special : {VYR_REAL_NOT_A_NUMBER, VYR_REAL_PLUS_INFINITY, VYR_REAL_MINUS_INFINITY})
        if (text == specialNotation(special) || text == specialText(special)) return special;
    return VYR_REAL_ORDINARY;
}

void vyrCheckRealText(VyrGlobal& world, std::string_view text)
{
    const auto isExponentLetter = [](char one) { return one == 'E' || one == 'e'; };
    bool hasDigit = false;
    bool hasPoint = false;
    bool hasExponent = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char one = text[i];
        const bool isLast = i + 1 == text.size();
        const bool isDigit = one >= '0' && one <= '9';
        bool isAllowed = isDigit || (one == ' ' && i == 0);
        hasDigit |= isDigit;
        if (one == '.') {
            // Refuses a second point and a point after the exponent letter.
            isAllowed = !std::exchange(hasPoint, true) && !hasExponent;
        } else if (one == '+' || one == '-') {
            // A sign may open the text or follow the exponent letter, as in 1.5E-3, but never end
            // it.
            isAllowed = !isLast && (i == 0 || isExponentLetter(text[i - 1]));
        } else if (isExponentLetter(one)) {
            isAllowed = !std::exchange(hasExponent, true) && !isLast && hasDigit;
        }
        if (!isAllowed) raise(world, Row::misencodedValue);
    }
    // An empty text passes, as it is the form of zero.
    if (!hasDigit && !text.empty()) raise(world, Row::misencodedValue);
}

const Type& containedType(VyrGlobal& world, const Type* types, const ContainedParts& parts)
{
    const VyrTypeEntry* const entry = findContentsPdu(world, *world.walkTable, parts.pdu);
    if (!entry) raise(world, Row::badPduNumber, parts.pdu);
    return typeOf(world, types, *entry);
}

} // namespace vyr::oer
