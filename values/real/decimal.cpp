/*
 * Reads decimal texts of REAL values, checks them, turns them into doubles, writes them in several
 * forms and compares them. DecimalText splits a text into views of its digits, so the text must
 * outlive it, and normalize() then brings them into a unique form. In that form the exponent is
 * the power of ten of the first digit, which lets writing and comparing work on the digits
 * directly, whatever their number. fault() should be asked before number is relied on, as parsing
 * itself reports nothing.
 */
#include "values/real/decimal.hpp"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <compare>
#include <limits>
#include <utility>

#include "core/primitives/digits.hpp"
#include "values/real/special.hpp"

namespace vyr {
namespace {

std::size_t zerosInFront(std::string_view digits) { return std::min(digits.find_first_not_of('0'), digits.size()); }

// For a text of zeros only, find_last_not_of() gives npos, and npos + 1 wraps to 0, which leaves
// an empty view.
void dropZerosAtEnd(std::string_view& digits) { digits = digits.substr(0, digits.find_last_not_of('0') + 1); }

bool takeSpaces(std::string_view& text)
{
    const std::size_t spaces = std::min(text.find_first_not_of(' '), text.size());
    text.remove_prefix(spaces);
    return spaces != 0;
}

// Removes zeros at both ends and moves the exponent to the first digit left. 12.50 becomes the
// digits 125 with exponent 1, and 0.0050 the digit 5 with exponent -3.
void normalize(Decimal& number)
{
    number.whole.remove_prefix(zerosInFront(number.whole));
    dropZerosAtEnd(number.fraction);
    // The length is taken before zeros at the end are dropped below: 1200 keeps exponent 3 with
    // the digits 12.
    number.exponent += static_cast<std::int64_t>(number.whole.size()) - 1;
    if (number.whole.empty()) {
        const std::size_t zeros = zerosInFront(number.fraction);
        number.fraction.remove_prefix(zeros);
        number.exponent -= static_cast<std::int64_t>(zeros);
    }
    // Zeros at the end of the whole part may go only if no fraction follows; those in 100.5 are
    // inner digits.
    if (number.fraction.empty()) dropZerosAtEnd(number.whole);
    if (number.isZero()) number.exponent = 0;
}

} // namespace

DecimalText::DecimalText(std::string_view text)
{
    // Spaces in front are allowed in all forms and not recorded, unlike those found later.
    takeSpaces(text);
    if (const char sign = takeOneOf(text, "+-")) {
        number.isNegative = sign == '-';
        hasSpaces = takeSpaces(text);
    }
    number.whole = takeAllDigits(text);
    hasPoint = takeOneOf(text, ".,") != 0;
    if (hasPoint) number.fraction = takeAllDigits(text);
    // This must precede normalize(), which leaves no digits of a zero. Afterwards "0" could not be
    // told from a text without digits.
    hasDigits = !number.isZero();

    hasSpaces |= takeSpaces(text);
    hasExponent = takeOneOf(text, "Ee") != 0;
    if (hasExponent) {
        hasSpaces |= takeSpaces(text);
        const char sign = takeOneOf(text, "+-");
        hasSpaces |= takeSpaces(text);
        const std::string_view digits = takeAllDigits(text);
        hasExponentDigits = !digits.empty();
        constexpr std::int64_t tooLong = 1'000'000'000'000;
        // Stopping at a fixed bound keeps long exponents from overflowing, and the bound is still
        // far outside of 32 bits, so fault() reports them.
        for (const char digit : digits) writtenExponent = std::min(writtenExponent * 10 + digit - '0', tooLong);
        if (sign == '-') writtenExponent = -writtenExponent;
        hasSpaces |= takeSpaces(text);
    }
    rest = text;
    number.exponent = writtenExponent;
    normalize(number);
}

Row DecimalText::fault() const
{
    if (hasExponent && !hasExponentDigits) return rest.empty() ? Row::exponentDigitsExpected : Row::badDecimalReal;
    // Both exponents are checked, as normalizing can push one out of range: 10E2147483647 has
    // 2147483648 for its first digit.
    if (!std::in_range<std::int32_t>(writtenExponent) || !std::in_range<std::int32_t>(number.exponent))
        return Row::exponentTooLong;
    if (!rest.empty()) return Row::badDecimalReal;
    if (!hasDigits) return hasExponent ? Row::mantissaDigitsExpected : Row::badDecimalReal;
    return Row::noMessage;
}

int DecimalText::form() const
{
    if (!hasDigits || hasSpaces || !rest.empty() || hasExponent != hasExponentDigits) return 0;
    // 12 gives 1, 1.5 gives 2 and 15E-1 gives 3, with or without a point before the exponent. 0
    // means none of the forms.
    return hasExponent ? 3 : hasPoint ? 2 : 1;
}

double toDouble(const Decimal& decimal)
{
    const double sign = decimal.isNegative ? -1 : 1;
    using Double = std::numeric_limits<double>;
    // Below 10 ^ -360 a number is far smaller than the least double. Multiplying by the sign keeps
    // a negative zero.
    if (decimal.isZero() || decimal.exponent < Double::min_exponent10 - Double::digits) return sign * 0.0;
    if (decimal.exponent > Double::max_exponent10) return sign * Double::infinity();

    // No double, and no number halfway between two, has more digits. Further digits matter only by being non-zero.
    constexpr std::size_t enough = 768;
    std::array<char, enough + 16> text;
    TextOut out{text};
    out << decimal.whole.substr(0, enough) << decimal.fraction.substr(0, enough - std::min(enough, decimal.whole.size()));
    // The last digit of a normalized number is not zero, so dropped digits are worth something. A
    // single 1 stands for them and tips a number that seems to lie halfway.
    if (decimal.count() > enough) out << '1';
    const auto digits = static_cast<std::int64_t>(out.size());
    // The digits were written without a point, so the exponent is moved to the last one: 12.5
    // becomes 125E-1.
    out << 'E' << decimal.exponent - digits + 1;

    // The result for a number out of range: infinity for a large one, 0 for a small one.
    double number = decimal.exponent > 0 ? Double::infinity() : 0;
    std::from_chars(text.data(), text.data() + out.size(), number); // leaves it alone when it is out of range
    return sign * number;
}

// ---- Writing ----

namespace {

void writeDigits(TextOut& out, const Decimal& decimal, std::size_t from, std::size_t to)
{
    for (std::size_t i = from; i < to; ++i) out << decimal.digit(i);
}

void writePositional(TextOut& out, const Decimal& decimal, std::string_view beforePoint)
{
    const std::size_t count = decimal.count();
    if (decimal.exponent < 0) {
        out << beforePoint << '.';
        // The exponent counts the place of the first digit, so -3 needs two zeros: 0.005.
        out.fill('0', static_cast<std::size_t>(-decimal.exponent - 1));
        return writeDigits(out, decimal, 0, count);
    }
    const auto places = static_cast<std::size_t>(decimal.exponent + 1);
    writeDigits(out, decimal, 0, std::min(places, count));
    // 12 with exponent 3 has four places and gets two zeros, 1200; 12.5 has two and goes on behind
    // the point.
    if (count <= places) {
        out.fill('0', places - count);
    } else {
        out << '.';
        writeDigits(out, decimal, places, count);
    }
}

} // namespace

void write(TextOut& out, const Decimal& decimal, DecimalForm form)
{
    if (decimal.isNegative) out << '-';
    // A zero has no digits, so it must not reach the branches that use digit(0).
    if (decimal.isZero()) {
        out << '0';
    } else if (form == DecimalForm::positional || form == DecimalForm::pointFirst) {
        writePositional(out, decimal, form == DecimalForm::positional ? "0" : "");
    } else if (form == DecimalForm::integral) {
        writeDigits(out, decimal, 0, decimal.count());
        // 12.5 is written as 125E-1 here, and as 1.25E1 in the last form, where a single digit
        // gets a zero behind the point: 5.0E0.
        out << 'E' << decimal.exponent - static_cast<std::int64_t>(decimal.count()) + 1;
    } else {
        out << decimal.digit(0) << '.';
        if (decimal.count() == 1) out << '0';
        writeDigits(out, decimal, 1, decimal.count());
        out << 'E' << decimal.exponent;
    }
}

std::size_t lengthOf(const Decimal& decimal, DecimalForm form)
{
    char none[1];
    TextOut out{none};
    write(out, decimal, form);
    return out.missing();
}

void write(TextOut& out, double number)
{
    char text[32];
    const char* end = text;
    for (const int precision : {6, 15, 16, 17}) { // a decimal of up to 15 digits survives the way through a double
        end = std::to_chars(text, std::end(text), number, std::chars_format::general, precision).ptr;
        double read = 0;
        std::from_chars(text, end, read);
        // The first precision that reads back as the same number wins, so 0.1 stays short. 17
        // digits suffice for every double; not-a-number never equals itself and runs through all
        // four.
        if (read == number) break;
    }
    out << std::string_view{text, end};
}

// ---- Comparing ----

namespace {

std::strong_ordering compareMagnitudes(const Decimal& a, const Decimal& b)
{
    if (a.isZero() || b.isZero()) return b.isZero() <=> a.isZero();
    // First digits are not zero, so a greater exponent decides alone.
    if (a.exponent != b.exponent) return a.exponent <=> b.exponent;
    const std::size_t both = std::min(a.count(), b.count());
    for (std::size_t i = 0; i < both; ++i)
        if (a.digit(i) != b.digit(i)) return a.digit(i) <=> b.digit(i);
    // When one number begins with all digits of the other, the longer is greater, as its last
    // digit is not zero: 1.25 is above 1.2.
    return a.count() <=> b.count();
}

std::strong_ordering compare(const Decimal& a, const Decimal& b)
{
    if (a.isNegative != b.isNegative) return b.isNegative <=> a.isNegative;
    // Among negative numbers the greater magnitude is the lesser number, hence the swap.
    return a.isNegative ? compareMagnitudes(b, a) : compareMagnitudes(a, b);
}

struct Comparable
{
    explicit Comparable(std::string_view text) : decimal{text}
    {
        switch (specialNamed(text)) {
            case VYR_REAL_MINUS_INFINITY: rank = -1; break;
            case VYR_REAL_PLUS_INFINITY: rank = 1; break;
            case VYR_REAL_NOT_A_NUMBER: rank = 2; break;
            default: isReal = decimal.fault() == Row::noMessage;
        }
    }

    DecimalText decimal;
    // Minus infinity, numbers, plus infinity and not-a-number are ordered as -1, 0, 1 and 2.
    int rank = 0; // among special values and numbers
    bool isReal = true;
};

} // namespace

RealOrder compareReals(std::string_view a, std::string_view b)
{
    if (!a.data() || !b.data()) return a.data() == b.data() ? RealOrder::equal : RealOrder::unknown;
    // Equal texts are equal even if they are no valid REAL; beyond this point an invalid one makes
    // the order unknown.
    if (a == b) return RealOrder::equal;

    const Comparable left{a}, right{b};
    if (!left.isReal || !right.isReal) return RealOrder::unknown;
    const bool areNumbers = left.rank == 0 && right.rank == 0;
    const auto order = areNumbers ? compare(left.decimal.number, right.decimal.number) : left.rank <=> right.rank;
    return order < 0 ? RealOrder::less : order > 0 ? RealOrder::greater : RealOrder::equal;
}

} // namespace vyr
