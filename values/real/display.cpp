/*
 * Renders REAL values as short texts in two separate ways. The print functions use writeValue,
 * which shows a special value by its notation, other texts through shortenDecimal and a double
 * with a binary mantissa. GetDisplayValueOfFloatType uses writeDisplay, which turns a double into
 * decimal text first and declines what is too long instead of shortening it. Both write into fixed
 * buffers sized by the length limits, so a limit and its buffers must change together.
 */
#include "values/real/display.hpp"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>

#include "core/model/facts.hpp"
#include "core/primitives/digits.hpp"
#include "values/real/decimal.hpp"
#include "values/real/special.hpp"
#include "vyr/flags.h"
#include "vyr/memory.h"
#include "vyr/print.h"

namespace vyr {
namespace {

// In a text of blanks alone the search gives npos, which min turns into the whole length.
void takeBlanks(std::string_view& text) { text.remove_prefix(std::min(text.find_first_not_of(' '), text.size())); }

// Takes a sign and the blanks around it off a text: REALs may have them (ISO 6093).
char takeSign(std::string_view& text)
{
    takeBlanks(text);
    const char sign = takeOneOf(text, "+-");
    takeBlanks(text);
    return sign;
}

// Takes what stands in front of one of the marks off a text, and the mark too.
std::string_view takeUntil(std::string_view& text, std::string_view marks)
{
    // Without a mark the front is the whole text and nothing remains, as min stops the skip over
    // the mark at the end.
    const std::string_view front = text.substr(0, text.find_first_of(marks));
    text.remove_prefix(std::min(front.size() + 1, text.size()));
    return front;
}

bool beginsLikeNumber(std::string_view text)
{
    return !text.empty() && std::string_view{"+-0123456789"}.find(text[0]) != std::string_view::npos;
}

} // namespace

// -012.50E1 is split into the whole part 12, the fraction 5 and the exponent 1. The digits join to
// 125, and each digit of the fraction lowers the exponent by one: -125E0.
void shortenDecimal(TextOut& out, std::string_view text, ExponentSign exponentSign)
{
    const bool plain = exponentSign == ExponentSign::e;
    if (!plain && !beginsLikeNumber(text)) {
        const bool fits = text.size() <= shortDecimal;
        out << text.substr(0, fits ? text.size() : shortDecimal - 3) << (fits ? "" : "...");
        return;
    }

    std::string_view exponent = text.substr(0, text.find_last_not_of(' ') + 1);
    std::string_view fraction = takeUntil(exponent, "Ee");
    fraction = fraction.substr(0, fraction.find_last_not_of(' ') + 1);
    std::string_view whole = takeUntil(fraction, ".,");

    const bool isNegative = takeSign(whole) == '-';
    whole.remove_prefix(std::min(whole.find_first_not_of('0'), whole.size()));
    // Thus .5 becomes 05E-1. The loop below leaves one zero in a fraction of zeros: 12.00 becomes
    // 120E-1.
    if (whole.empty()) whole = "0";
    while (fraction.size() > 1 && fraction.ends_with('0')) fraction.remove_suffix(1);

    const char sign = takeSign(exponent);
    const std::size_t signs = sign != 0;
    // An exponent of more than 7 characters, its sign included, keeps the first 4: 1E-12345678
    // ends in E-123... and the digits that are read fit an int.
    const bool isLong = exponent.size() + signs > 7;
    int written = 0;
    std::from_chars(exponent.data(), exponent.data() + (isLong ? 4 - signs : exponent.size()), written);
    if (sign == '-') written = -written;
    std::array<char, 32> tailRoom;
    TextOut tail{tailRoom};
    tail << (plain ? "E" : "*10^") << written - static_cast<std::int64_t>(fraction.size()) << (isLong ? "..." : "");

    // Shortening drops digits from the end of the mantissa, never from the exponent.
    std::array<char, shortDecimal + 1> room;
    TextOut draft{room};
    if (isNegative) draft << '-';
    draft << whole << fraction;
    // The tail is complete before this point because its length limits the mantissa: both together
    // must keep within shortDecimal.
    const std::size_t most = std::min<std::size_t>(plain ? 52 : 68, shortDecimal - tail.size());
    if (draft.size() > most) {
        draft.shorten(most - 3);
        draft << "...";
    }
    out << draft.text() << tail.text();
}

namespace {

// ---- As the value printer shows it ----

// At most 31 bits of the mantissa.
void writeBinary(TextOut& out, double number)
{
    // The number must be finite and not zero, which writeValue ensures; a zero would have no set
    // bit to stop the count of zeros. 12.5 is scaled to 25 * 2^26 with the exponent -27, and
    // without the 26 zero bits it is 25 with the exponent -1.
    int exponent = 0;
    double scaled = std::ldexp(std::frexp(std::fabs(number), &exponent), 31);
    exponent -= 31;
    // The scaled number is below 2^31, but its fraction can still put it above INT32_MAX.
    if (scaled > INT32_MAX) {
        scaled /= 2;
        ++exponent;
    }
    const auto bits = static_cast<std::uint32_t>(scaled);
    const int zeros = std::countr_zero(bits);
    out << "{ mantissa " << (number < 0 ? "-" : "") << (bits >> zeros) << ", base 2, exponent " << exponent + zeros << " }";
}

void writeText(TextOut& out, std::string_view text)
{
    if (!text.data()) {
        out << "NULL";
    } else if (const char* const notation = specialNotation(specialNamed(text))) {
        out << notation;
    } else {
        shortenDecimal(out, text, ExponentSign::e);
    }
}

void writeValue(TextOut& out, const RealValue& real, bool braces)
{
    // 1 selects the text and 0 the number. Nothing is written for another selector.
    if (real.selector == 1) {
        if (braces) out << "{ ";
        writeText(out, real.text);
        if (braces) out << " }";
    } else if (real.selector == 0) {
        if (const char* const notation = specialNotation(specialOf(real.number, real.width))) {
            out << notation;
        } else {
            writeBinary(out, real.number);
        }
    }
}

// ---- As print functions of the application get it ----

// Whether a value may end in front of this.
bool endsValue(std::string_view rest)
{
    return rest.empty() || std::string_view{" ,}\""}.find(rest[0]) != std::string_view::npos || rest.starts_with("--");
}

// Writes to out only if it succeeds. Special values are understood in both spellings and written
// with hyphens; a zero loses its sign.
bool writeDisplay(TextOut& out, std::string_view text, bool braces)
{
    for (const VyrRealSpecial special : {VYR_REAL_PLUS_INFINITY, VYR_REAL_MINUS_INFINITY, VYR_REAL_NOT_A_NUMBER})
        for (const std::string_view name : {specialNotation(special), specialText(special)})
            if (text.starts_with(name) && endsValue(text.substr(name.size()))) {
                out << specialNotation(special);
                return true;
            }

    const DecimalText decimal{text};
    const Decimal& number = decimal.number;
    if (!decimal.hasDigits || !(decimal.hasSpaces || endsValue(decimal.rest))) return false;
    if (number.isZero()) {
        out << '0';
        return true;
    }
    std::array<char, 24> exponentRoom;
    TextOut exponent{exponentRoom};
    // The mantissa is written as an integer: 12.5 has the exponent 1 and 3 digits, so it becomes
    // 125 with the exponent 1 - 3 + 1 = -1.
    exponent << number.exponent - static_cast<std::int64_t>(number.count()) + 1;
    if (number.count() + exponent.size() >= 80) return false;
    out << (braces ? "{mantissa " : "") << (number.isNegative ? "-" : "") << number.whole << number.fraction
        << (braces ? ", base 10, exponent " : "E") << exponent.text() << (braces ? "}" : "");
    return true;
}

bool writeDisplay(TextOut& out, const RealValue& real, bool braces)
{
    if (real.selector == 1) return real.text.data() && writeDisplay(out, real.text, braces);
    if (real.selector != 0) return false;
    if (const char* const name = specialText(specialOf(real.number, real.width))) return writeDisplay(out, name, braces);
    char digits[24];
    // Six decimals make 7 significant digits. 12.5 becomes 1.250000e+01, from which the function
    // for texts makes 125E-1.
    const char* const end = std::to_chars(digits, std::end(digits), real.number, std::chars_format::scientific, 6).ptr;
    return writeDisplay(out, {digits, end}, braces);
}

// Whether there is a value that can be read.
bool isReadable(const VyrGlobal* world, const VyrTypeEntry* type, const void* real)
{
    return world && world->memMgr && type && real && kindInfo(*type).family == Family::real;
}

} // namespace
} // namespace vyr

using namespace vyr;

// The text needs room for 84 characters: 79 of the value, 4 for braces and blanks, and the
// terminator.
void vyr_print_real_buffered(VyrGlobal* world, char* text, const VyrTypeEntry* type, const void* real, int braces)
{
    if (!text) return;
    // This comes before the check because vyrPrintReal prints the buffer even if no value was
    // written.
    TextOut out{{text, shortDecimal + sizeof "{  }"}};
    if (isReadable(world, type, real)) writeValue(out, realValue(valueAt(*world, *type, real)), braces != 0);
}

void vyrPrintReal(VyrGlobal* world, const VyrTypeEntry* type, const void* real)
{
    char text[shortDecimal + sizeof "{  }"];
    vyr_print_real_buffered(world, text, type, real, 0);
    vyrPrint(world, "%s", text);
}

// The caller owns the result. It is null if the value can't be read or shown, or if there is no
// memory.
char* GetDisplayValueOfFloatType(VyrGlobal* world, const VyrTypeEntry* type, const void* real)
{
    if (!isReadable(world, type, real)) return nullptr;
    // The longest text has braces: 10 characters up to the mantissa, a sign, 79 for digits and
    // exponent, 20 between them and the closing brace. With the terminator that makes 112.
    std::array<char, 112> room;
    TextOut out{room};
    const bool braces = (world->compatFlags & VYR_COMPAT_BRACED_REALS) != 0;
    if (!writeDisplay(out, realValue(valueAt(*world, *type, real)), braces) || out.cut()) return nullptr;
    auto* const text = static_cast<char*>(vyrMalloc(world, room.size()));
    if (text) std::memcpy(text, room.data(), out.size() + 1);
    return text;
}

// The text needs 318 characters for the longest number: a sign, 309 digits, the point, 6 decimals
// and the terminator.
void sprintfDouble(char* text, const double* number)
{
    if (!text || !number) return;
    *std::to_chars(text, text + 317, load<double>(number), std::chars_format::fixed, 6).ptr = '\0';
}
