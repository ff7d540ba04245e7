// The restrictions of CXER (X.693 clause 9) that a document or a stored encoding may violate.
//
//     raise(world, Row::xmlNotCanonical, reasonText(Canonical::whitespace));
#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>

namespace vyr::xer {

enum class Canonical : std::uint8_t
{
    prolog,
    whitespace,
    upperCaseHex,
    escape,
    emptyElement,
    realZero,
    realIntegerPart,
    realFraction,
    realTrailingZeros,
    realExponent,
    realPlusSign,
    trailingZeroBits,
    defaultValue,
    numberForm,
    timeZone,
    timeSeconds,
    midnight,
    timeDecimalPoint,
    timeTrailingZeros,
    timeFraction,
    containedXml,
    openTypeHex
};

inline const char* reasonText(Canonical broken)
{
    static constexpr const char* texts[] = {
        "XML prolog not allowed",
        "whitespace not allowed",
        "uppercase hexadecimal digits should have been used",
        "invalid escape sequence",
        "empty-element tag expected",
        "REAL zero must consist of the single digit 0",
        "integer part of REAL must consist of a single non-zero digit",
        "REAL value must contain fractional part",
        "REAL value may not contain trailing zeroes in fractional part",
        "REAL value must contain uppercase E followed by exponent",
        "REAL value may not contain plus sign(s)",
        "no trailing zeroes allowed for this BIT STRING type",
        "default value encoding should have been present",
        "number form of OBJECT IDENTIFIER should have been used",
        "time type value must end with Z",
        "seconds should have been present",
        "invalid representation for midnight",
        "decimal point should have been used to separate fractional portions of seconds",
        "seconds fraction should not contain trailing zeroes",
        "seconds fraction should be of definite length",
        "XML encoding for contained type should have been used",
        "OpenTypes in HEX are not allowed",
    };
    static_assert(std::size(texts) == static_cast<std::size_t>(Canonical::openTypeHex) + 1);
    return texts[static_cast<std::size_t>(broken)];
}

} // namespace vyr::xer
