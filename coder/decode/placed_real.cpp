/*
 * A text within its room is copied as it stands. A longer one is parsed and, if it is a number,
 * written anew straight into the reserved memory.
 */
#include "coder/decode/placed_real.hpp"

#include "coder/decode/placed_string.hpp"
#include "core/base/octets.hpp"
#include "values/real/decimal.hpp"

namespace vyr {
namespace {

[[gnu::noinline]] void placeShortened(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::string_view text)
{
    const DecimalText real{text};
    std::size_t length = text.size(); // of a text that is no number, or is too long in any form
    if (real.fault() == Row::noMessage) {
        // The first form that fits wins, so the order is one of preference, not of length: a later
        // form may be shorter still.
        for (const DecimalForm form : {DecimalForm::positional, DecimalForm::pointFirst, DecimalForm::integral}) {
            length = lengthOf(real.number, form);
            if (length > roomFor(type, place)) continue;
            return placeString(builder, type, place, length, [&](std::uint8_t* data) {
                TextOut out{{reinterpret_cast<char*>(data), length + 1}};
                write(out, real.number, form);
            });
        }
    }
    // Reached when parsing failed or no form fits; the error carries the length of the text as
    // received.
    raise(builder.world, Row::sizeOfString, text.size());
}

} // namespace

void placeRealText(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::string_view text)
{
    if (text.size() > roomFor(type, place)) [[unlikely]]
        return placeShortened(builder, type, place, text);
    placeString(builder, type, place, asOctets(text));
}

} // namespace vyr
