// INTEGER and REAL values in XML.
//
//     writeInteger(out, number);                               -12
//     out.putWord(IntegerText{number}.text(), endTag);         the same, on a line of its own when it does not fit
//     writeReal(out, realValue(value), RealForm::normal);      1.25E1, <PLUS-INFINITY/>
//
// A value that cannot be written ends the call.
#pragma once

#include <charconv>
#include <concepts>
#include <cstdint>
#include <string_view>
#include <utility>

#include "core/model/facts.hpp"
#include "core/model/huge_integer.hpp"
#include "xml/text/writer.hpp"

namespace vyr {

class IntegerText
{
public:
    static constexpr std::size_t longest = 20;

    template <std::integral Number>
    explicit IntegerText(Number number)
        : size_{static_cast<std::size_t>(std::to_chars(digits_, digits_ + longest, number).ptr - digits_)}
    {
    }
    std::string_view text() const { return {digits_, size_}; }

private:
    char digits_[longest];
    std::size_t size_;
};

void writeUnsigned(XmlWriter& out, std::uint64_t number);

template <std::integral Number>
void writeInteger(XmlWriter& out, Number number)
{
    auto magnitude = static_cast<std::uint64_t>(number);
    if (std::cmp_less(number, 0)) {
        out.put('-');
        magnitude = 0 - magnitude;
    }
    writeUnsigned(out, magnitude);
}

// value: of VYR_KIND_HUGE_INTEGER. Returns the number without its redundant leading octets.
HugeInteger writeHugeInteger(XmlWriter& out, const Value& value);

enum class RealForm : std::uint8_t
{
    normal,    // 1.25E1, <PLUS-INFINITY/>. A decimal text such as 12.50 stays as it is
    canonical, // CXER: every decimal text is rewritten in that form
    modified,  // MODIFIED-ENCODINGS: 12.5, INF, NaN
    decimal    // DECIMAL: 12.5, no special values. An exponent only for a double with more digits than a decoder reads
};

// A double, or a float (width 4), with the fewest digits from 15 (7) on that read back as the same number.
void writeBinaryReal(XmlWriter& out, double number, int width, RealForm form);

// A decimal text, or the name of a special value: PLUS_INFINITY.
void writeDecimalReal(XmlWriter& out, std::string_view text, RealForm form);

// Whichever of the two the value holds.
void writeReal(XmlWriter& out, const RealValue& real, RealForm form);

} // namespace vyr
