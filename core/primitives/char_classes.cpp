#include <string_view>

#include "vyr/values.h"

namespace {

constexpr std::uint16_t classesOf(int character)
{
    const auto within = [character](int first, int last) { return first <= character && character <= last; };
    const auto among = [character](std::string_view set) { return set.find(static_cast<char>(character)) != set.npos; };

    const bool digit = within('0', '9');
    const bool upper = within('A', 'Z');
    const bool lower = within('a', 'z');
    const bool graphic = within('!', '~');
    const struct
    {
        bool belongs;
        VyrCharClass to;
    } classes[] = {
        {true, VYR_CHAR_ASCII},
        {within(0x00, 0x1F) || character == 0x7F, VYR_CHAR_CONTROL},
        {digit, VYR_CHAR_DIGIT},
        {lower, VYR_CHAR_LOWER},
        {upper, VYR_CHAR_UPPER},
        {graphic, VYR_CHAR_GRAPHIC},
        {graphic || character == ' ', VYR_CHAR_PRINTABLE},
        {graphic && !digit && !upper && !lower, VYR_CHAR_PUNCTUATION},
        {among("\t\n\v\f\r "), VYR_CHAR_SPACE},
        {among("\t "), VYR_CHAR_BLANK},
        {digit || within('A', 'F') || within('a', 'f'), VYR_CHAR_HEX_DIGIT},
        {digit || upper || lower || among("!#$%&'()*+,-./:;=?@_~"), VYR_CHAR_URI},
    };
    int flags = 0;
    for (const auto& one : classes) flags |= one.belongs ? one.to : 0;
    return static_cast<std::uint16_t>(flags);
}

} // namespace

#define FOUR(first) classesOf(first), classesOf(first + 1), classesOf(first + 2), classesOf(first + 3)
#define SIXTEEN(first) FOUR(first), FOUR(first + 4), FOUR(first + 8), FOUR(first + 12)

constinit const std::uint16_t _vyrCharFlags[256] = {
    SIXTEEN(0x00), SIXTEEN(0x10), SIXTEEN(0x20), SIXTEEN(0x30), SIXTEEN(0x40), SIXTEEN(0x50), SIXTEEN(0x60), SIXTEEN(0x70),
    // Octets above 127 belong to no class.
};
