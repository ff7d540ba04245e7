// REAL values as decimal texts, in the forms of ISO 6093: 12, 12.5 and 1.25E1. A comma may stand for the point.
//
//     const DecimalText text{"-12.50"};
//     if (text.fault() == Row::noMessage) write(out, text.number, DecimalForm::exponent);   // -1.25E1
//
// A Decimal points into the text that it was read from.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "core/base/errors.hpp"
#include "core/base/text_out.hpp"

namespace vyr {

// A number by its significant digits, without zeros at either end. The first digit has the weight 10 ^ exponent: 12.5 has the
// exponent 1.
struct Decimal
{
    bool isNegative = false;
    std::string_view whole{""};    // the digits before the decimal point
    std::string_view fraction{""}; // and those after it
    std::int64_t exponent = 0;

    bool isZero() const { return count() == 0; }
    std::size_t count() const { return whole.size() + fraction.size(); }
    char digit(std::size_t i) const { return i < whole.size() ? whole[i] : fraction[i - whole.size()]; }
};

// The nearest double; an infinity for what is too large.
double toDouble(const Decimal& decimal);

// ---- Reading ----

// Splits a text into its parts, without validating it.
struct DecimalText
{
    explicit DecimalText(std::string_view text);

    // The row that coders report for a text that is not a number.
    Row fault() const;

    // Whether the text has the form NR1, NR2 or NR3, and which: 1 to 3, or 0.
    int form() const;

    Decimal number;
    bool hasDigits = false; // before the exponent
    bool hasPoint = false;
    bool hasExponent = false;
    bool hasExponentDigits = false;
    bool hasSpaces = false;           // other than leading ones: allowed in values, not in ISO 6093
    std::int64_t writtenExponent = 0; // saturates far beyond 32 bits
    std::string_view rest;            // trailing text that is not part of the number
};

// ---- Writing ----

enum class DecimalForm : std::uint8_t
{
    exponent,   // 1.25E1, 5.0E-2, 0: as XER wants it
    positional, // 12.5, 0.05, 0
    pointFirst, // 12.5, .05, 0
    integral    // 125E-1, 5E-2, 0
};
void write(TextOut& out, const Decimal& decimal, DecimalForm form);

// Characters that write needs, for the caller's buffer.
std::size_t lengthOf(const Decimal& decimal, DecimalForm form);

// Writes a double with as many digits as it takes to read it back, six at least: 258, 0.1, 1e+100.
void write(TextOut& out, double number);

// ---- Comparing ----

// The numbers are the comparators' results.
enum class RealOrder : int
{
    equal = 0,
    less = 2,
    greater = 3,
    unknown = 4 // one of the texts is missing or is no REAL
};

// Compares texts of REAL values, special ones too: MINUS_INFINITY < numbers < PLUS_INFINITY < NOT_A_NUMBER, and -0 < 0. A
// missing text is one without data().
RealOrder compareReals(std::string_view a, std::string_view b);

} // namespace vyr
