// How messages show the value that breaks a constraint.
#include <algorithm>
#include <array>

#include "core/model/arcs.hpp"
#include "core/model/pieces.hpp"
#include "values/constraints/check.hpp"

namespace vyr {

Detail shownText(Check& check, std::string_view text)
{
    constexpr std::size_t most = 20;
    TextOut out = check.newText();
    out << text.substr(0, most) << (text.size() > most ? "..." : "");
    return out.text().data();
}

// The length is judged on the minimal form, so redundant octets cause no cut. A number of 10
// octets is shown whole, one of 11 by its first 8 and "...".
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

namespace {

constexpr std::size_t longestText = 123;
constexpr std::size_t longestArc = 21; // a point and 64 bits

// X.690 8.19. Arcs may be wider than any integer type: a UUID under 2.25 has 128 bits. Those above 160 show as "?".
void putEncodedArcs(TextOut& out, Octets contents, bool isRelative)
{
    // 23 octets of 7 bits make 161 bits, a number of at most 49 decimal digits, hence the size of
    // the array below.
    constexpr std::size_t mostOctets = 23;
    for (bool isFirst = true; !contents.empty(); isFirst = false) {
        if (out.size() + longestArc >= longestText) {
            out << " ...";
            return;
        }
        while (!contents.empty() && contents.front() == 0x80) contents = contents.subspan(1);
        const auto last = std::ranges::find_if(contents, [](std::uint8_t octet) { return octet < 0x80; });
        // If no octet ends the arc, this counts one too many, but the next test returns before
        // size is used.
        const auto size = static_cast<std::size_t>(last - contents.begin()) + 1;
        if (last == contents.end() || size > mostOctets) {
            out << (isFirst ? "?" : ".?");
            return;
        }

        std::array<int, 49> digits{}; // decimal, the least significant first
        const auto multiplyAndAdd = [&](int factor, int carry) {
            for (int& digit : digits) {
                const int sum = digit * factor + carry;
                // The carry is negative while the first arc is taken off, so the digit is brought
                // into 0..9 and the borrow handed on. For 105 less 80: 5-80 = -75 gives digit 5
                // and carry -8, 0-8 gives 2 and -1, 1-1 gives 0, which leaves 25.
                digit = (sum % 10 + 10) % 10;
                carry = (sum - digit) / 10;
            }
        };
        for (const std::uint8_t octet : contents.first(size)) multiplyAndAdd(128, octet & 0x7F);
        if (isFirst && !isRelative) {
            // The first number packs two arcs as 40 * first + second: 42 gives 1 and leaves 2. A
            // front octet with its top bit set yields 3 before the min, and 2 is right for it, as
            // the number is then at least 128.
            const int first = std::min(contents.front() / 40, 2);
            multiplyAndAdd(1, -40 * first);
            out << first;
        }
        if (out.size() != 0) out << '.';
        std::size_t count = digits.size();
        while (count > 1 && digits[count - 1] == 0) --count;
        while (count != 0) out << digits[--count];
        contents = contents.subspan(size);
    }
}

} // namespace

Detail shownArcs(Check& check, const Value& identifier)
{
    if (check.caller == VYR_CALLER_CHECKER) return {}; // no message will be written
    TextOut out = check.newText();
    if (identifier.kind().family == Family::encodedOid) {
        const Piece contents = onlyPiece(identifier, formOf(identifier.type));
        const bool isRelative = identifier.type.kind == VYR_KIND_RELATIVE_OID_ENCODED;
        putEncodedArcs(out, contents.octets(), isRelative);
        return out.text().data();
    }
    Arcs arcs{identifier};
    auto arc = arcs.next();
    for (; arc && out.size() + longestArc < longestText; arc = arcs.next()) {
        if (out.size() != 0) out << '.';
        out << *arc;
    }
    // An arc left over here means that the loop stopped for lack of room, not of arcs.
    if (arc) out << " ...";
    if (arcs.malformed()) out << '?';
    return out.text().data();
}

} // namespace vyr
