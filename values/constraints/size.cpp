// SIZE: how long a string may be, and how many elements a list may have.
#include "core/model/elements.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/utf8.hpp"
#include "values/compare/leaves.hpp"
#include "values/constraints/built_in.hpp"

namespace vyr {
namespace {

// Reads lead octets only. Continuation octets are validated where the characters are decoded.
std::uint64_t countCharacters(VyrGlobal& world, Octets text)
{
    // In pure ASCII each character is one octet, so the loop can be spared.
    if (isAscii(text)) return text.size();
    std::uint64_t count = 0;
    for (std::size_t at = 0; at < text.size(); ++count) {
        const int length = utf8Length(text[at]);
        if (length == 0) raise(world, Row::badUtf8);
        // The octets C3 A9 count as one character: C3 announces two octets and A9 is stepped over.
        // If the text ends inside its last character, at passes the end, the loop stops and that
        // character is still counted.
        at += static_cast<std::size_t>(length);
    }
    return count;
}

std::uint64_t lengthOf(const Value& string)
{
    const Form form = formOf(string.type);
    const bool isUtf8 = isHeldInUtf8(string.type);
    // The stored length is already in the units of SIZE here. UTF-8 has to be counted by
    // character, and the text form has its length found by onlyPiece.
    if (!isUtf8 && form != Form::text) return string.length();
    const Piece piece = onlyPiece(string, form);
    if (piece.missing()) raise(string.world, Row::nullInInput);
    // An empty string may come without data, and then there are no octets to count.
    if (!isUtf8 || !piece.data) return piece.length;
    return countCharacters(string.world, piece.octets());
}

// In the units that SIZE counts.
std::uint64_t sizeOf(const Value& value)
{
    const KindInfo& kind = value.kind();
    // A list without links stores its count. Linked elements have to be counted.
    if (kind.isList()) return kind.links == Links::none ? value.length() : Elements{value}.count();
    return lengthOf(value);
}

// Checks one size against lists of constraint nodes. The size is found once and handed in, so
// nested lists and included types don't measure the value again. It refers to the check and the
// operand, which must outlive it.
class SizeLists
{
public:
    SizeLists(Check& check, const Operand& operand, std::uint64_t size)
        : check_{check},
          operand_{operand},
          size_{size},
          row_{operand.value.kind().isList() ? Row::sizeOfList : Row::sizeOfString}
    {
    }

    bool meets(std::size_t list) const
    {
        Combination combination{check_};
        for (const VyrConstraintNode& node : ConstraintNodes{check_.table, skipMarkers(check_.table, list)}) {
            // An empty node has no answer of its own, but its operator still has to reach the
            // combination.
            if (kindOf(node) == ConstraintKind::none)
                combination.skip(operatorOf(node));
            else if (!combination.add(operatorOf(node), meets(node)))
                return false;
        }
        return true;
    }

private:
    bool meets(const VyrConstraintNode& node) const
    {
        switch (kindOf(node)) {
            case ConstraintKind::nested: return meets(indexIn(node));
            // A single size is a range whose bounds are the same, so only one number is read.
            case ConstraintKind::singleValue: return answer(isWithin(bound(node, 0), bound(node, 0)));
            case ConstraintKind::range: return answer(isWithin(bound(node, 0), bound(node, 1)));
            case ConstraintKind::includedType: return meetsType(check_.table.types[indexIn(node)]);
            default: return true;
        }
    }

    bool answer(bool belongs) const { return check_.answer(belongs, row_, size_); }

    std::uint64_t bound(const VyrConstraintNode& node, int number) const
    {
        const int width = operand_.constants.lenWidth;
        // The bounds lie side by side in the width of the constants' length: with a width of 2,
        // the lower is at octet 0 and the upper at octet 2.
        return loadUnsigned(addressIn(node) + number * width, width);
    }

    bool isWithin(std::uint64_t lower, std::uint64_t upper) const
    {
        // Trailing zero bits mean nothing in a string with named bits, so a short one counts as if
        // it were filled up. Under SIZE (8), 3 bits pass and 9 don't.
        return size_ <= upper && (size_ >= lower || hasNamedBits(operand_.value.type));
    }

    // SIZE (Small): the size as a value of that type.
    bool meetsType(const VyrTypeEntry& type) const
    {
        if (type.kind == VYR_KIND_HUGE_INTEGER) return check_.notCompared();
        const int bits = 8 * type.lenWidth - (type.kind == VYR_KIND_INTEGER ? 1 : 0);
        // The size must fit the type before it is stored, or its upper bits would be lost. A
        // signed type of one octet has 7 bits: 127 fits, and 128 >> 7 is 1, so it is refused.
        // Shifting by 64 is undefined, hence the first test.
        if (bits < 64 && size_ >> bits != 0) return answer(false);
        if (!isConstrained(type)) return true;
        std::uint64_t number = 0;
        storeInteger(&number, type.lenWidth, size_);
        // The value points at the local number, which lives until meetsList has returned.
        const Value size = valueAt(check_.world, type, &number);
        return answer(meetsList(check_, {size, type, true, size.at, size.at}, type.constraint));
    }

    Check& check_;
    const Operand& operand_;
    std::uint64_t size_;
    Row row_;
};

} // namespace

bool checkSize(Check& check, const Operand& operand, const VyrConstraintNode& node)
{
    const VyrConstraintNode& first = check.table.constraints[skipMarkers(check.table, indexIn(node))];
    const bool isExtensible = kindOf(first) == ConstraintKind::extensible;
    // An extensible SIZE lets other lengths through unless the check is strict. Inside an included
    // type its root still applies.
    if (isExtensible && !operand.included && !check.isStrict()) return check.notCompared();
    // Tested before sizeOf, which reads the value and may raise an error.
    if (kindInfo(operand.constants).isSegmented() || !hasCheckedSize(operand.value.type)) return check.notCompared();

    const SizeLists lists{check, operand, sizeOf(operand.value)};
    if (!isExtensible) return lists.meets(indexIn(node));
    // A second index of 0 stands for no additions. An included type brings its root only.
    const bool hasAdditions = secondIndexIn(first) != 0 && !operand.included;
    return lists.meets(indexIn(first)) || (hasAdditions && lists.meets(secondIndexIn(first)));
}

} // namespace vyr
