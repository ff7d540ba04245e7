/*
 * Compares, adds and subtracts integers of any length, finds the bounds of their types in the
 * control table, and writes them in hexadecimal for messages. Sums and differences lie in room
 * that the caller supplies, and constants point at octets that the table refers to, so a
 * HugeInteger must not outlive either. Signed and unsigned operands mix because each is extended
 * with its own sign octet.
 */
#include "core/model/huge_integer.hpp"

#include <cassert>

#include "core/memory/manager.hpp"
#include "core/primitives/digits.hpp"
#include "core/table/constraint_nodes.hpp"

namespace vyr {
namespace {

// The octet that sign-extends a number.
std::uint8_t signOctet(const HugeInteger& number) { return number.isNegative() ? 0xFF : 0; }

// For comparison only: 0 and -1 both end up empty, so the signs must have been compared before.
Octets withoutSignOctets(const HugeInteger& number)
{
    const auto first = std::ranges::find_if(number.octets, [sign = signOctet(number)](auto octet) { return octet != sign; });
    return {first, number.octets.end()};
}

// a + b, or a - b: adds the complement of b and 1.
Octets combine(const HugeInteger& a, const HugeInteger& b, bool subtract, std::span<std::uint8_t> room)
{
    // The two extra octets hold the sign and the carry: unsigned FF + FF gives 00 01 FE.
    const std::size_t size = roomFor(a, b);
    assert(room.size() >= size);
    const std::span<std::uint8_t> result = room.last(size);
    const std::size_t front = size - a.octets.size();
    // b must not lie in this part of room, because a is written there before b is read.
    std::ranges::copy(a.octets, result.begin() + front);
    std::ranges::fill(result.first(front), signOctet(a));

    const std::uint8_t flip = subtract ? 0xFF : 0;
    // For 5 - 3 the last octet is 1 + 05 + FC = 102, which leaves 02 and carries 1. The higher
    // octets become 00, and the final carry is dropped.
    unsigned carry = subtract;
    for (std::size_t place = 1; place <= size; ++place) {
        const std::uint8_t octet = place <= b.octets.size() ? b.octets[b.octets.size() - place] : signOctet(b);
        carry += result[size - place] + (octet ^ flip);
        result[size - place] = static_cast<std::uint8_t>(carry);
        carry >>= 8;
    }
    return result;
}

} // namespace

std::strong_ordering operator<=>(const HugeInteger& a, const HugeInteger& b)
{
    if (a.isNegative() != b.isNegative()) return a.isNegative() ? std::strong_ordering::less : std::strong_ordering::greater;

    const Octets left = withoutSignOctets(a);
    const Octets right = withoutSignOctets(b);
    // Of two negative numbers the longer is the smaller: -257 keeps FE FF, -2 only FE. At equal
    // length the plain order of octets holds for both signs.
    if (left.size() != right.size())
        return (left.size() < right.size()) != a.isNegative() ? std::strong_ordering::less : std::strong_ordering::greater;
    return std::lexicographical_compare_three_way(left.begin(), left.end(), right.begin(), right.end());
}

HugeInteger add(const HugeInteger& a, const HugeInteger& b, std::span<std::uint8_t> room)
{
    return HugeInteger{combine(a, b, false, room), a.isSigned || b.isSigned}.minimal();
}

HugeInteger distance(const HugeInteger& number, const HugeInteger& lower, std::span<std::uint8_t> room)
{
    // Unsigned, so that 127 - (-128) fits one octet, FF.
    return HugeInteger{combine(number, lower, true, room), false}.minimal();
}

std::optional<HugeInteger> hugeConstant(const VyrTypeEntry& type, const void* place)
{
    if (!place) return std::nullopt;
    const auto* const number = static_cast<const std::uint8_t*>(place);
    const std::uint8_t* const octets = loadPointer(number + type.dataOffset);
    // A number whose pointer is NULL has no octets and counts as 0.
    const std::uint64_t length = octets ? loadUnsigned(number, type.lenWidth) : 0;
    return HugeInteger{{octets, static_cast<std::size_t>(length)}, isSigned(type)};
}

HugeBounds hugeBounds(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const VyrConstraintNode* const node = boundsNode(table, type);
    if (!node) return {};
    switch (kindOf(*node)) {
        case ConstraintKind::bounds: {
            // Here the address leads to two pointers, lower bound first, and a NULL leaves that
            // side open. For lowerBound it leads to the number itself.
            const std::uint8_t* const pointers = addressIn(*node);
            return {hugeConstant(type, loadPointer(pointers)), hugeConstant(type, loadPointer(pointers + sizeof(void*)))};
        }
        case ConstraintKind::lowerBound: return {hugeConstant(type, addressIn(*node)), std::nullopt};
        default: return {};
    }
}

char* putHexText(char* out, const HugeInteger& number)
{
    *out++ = '0';
    *out++ = 'x';
    // hexTextSize always counts this digit, along with "0x" and the NUL.
    if (!number.isSigned && !number.octets.empty() && number.octets[0] >= 0x80) *out++ = '0';
    out = putHex(out, number.octets);
    *out = '\0';
    return out;
}

const char* hexText(VyrGlobal& world, const HugeInteger& number)
{
    void* const handle = memory::allocHandle(world, hexTextSize(number));
    char* const text = static_cast<char*>(memory::lockHandle(world, handle));
    putHexText(text, number);
    return text;
}

} // namespace vyr
