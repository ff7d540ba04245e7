/*
 * Turns a value in memory into text by walking it with the library's own iterators. Image
 * recurses: pdu starts a walk, add puts a value in parentheses, contents picks the treatment by
 * family, and components, elements and nested PDUs lead back to add or pdu. On the way it collects
 * the types it meets and sets flags for peculiarities that the text alone doesn't name. imageOf is
 * the way in.
 */
#include "fuzz/value_image.hpp"

#include <algorithm>
#include <cctype>
#include <span>

#include "core/base/undo.hpp"
#include "core/model/components.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "core/table/constraint_nodes.hpp"
#include "core/table/kind_blocks.hpp"
#include "values/real/special.hpp"
#include "vyr/values.h"

namespace vyr::fuzz {
namespace {

class Image : public ValueImage
{
public:
    explicit Image(VyrGlobal& world) : world_{world}, table_{*world.walkTable} {}

    // PDU numbers start at 1, the map at 0. A null address adds nothing, not even parentheses, so
    // open and contained types may pass on a decoded part that they lack.
    void pdu(int number, const void* address)
    {
        if (!address) return;
        add(beginWalk(world_, table_.types[table_.pduMap[number - 1]], address));
        memory::endValueWalk(world_, address);
    }

private:
    void add(const Value& value)
    {
        text += '(';
        if (value) contents(value);
        text += ')';
    }

    // Kinds that are left out show in their encodings.
    void contents(const Value& value)
    {
        types.insert(&value.type);
        hasEncodings |= value.kind().family == Family::any;
        switch (value.kind().family) {
            case Family::integer:
            case Family::enumerated:
            // Taken as the octets lie in memory, so the text of a longer number depends on the
            // byte order of the machine.
            case Family::boolean: return octets(value.at, value.type.size);
            case Family::bitString:
            case Family::octetString:
            case Family::characterString: return string(value);
            case Family::encodedOid: return notePaddedArcs(onlyPiece(value, formOf(value.type)));
            case Family::any:
                for (const Piece piece : Pieces{value}) noteHexDigits(piece.data, piece.units);
                return;
            case Family::real: return noteSpecialNumber(value);
            case Family::structure: return components(value);
            case Family::choice: return alternative(value);
            case Family::setOf:
            case Family::sequenceOf:
                for (const Value element : Elements{value}) add(element);
                return;
            case Family::openType: return openType(value);
            case Family::containing: return containing(value);
            default: return;
        }
    }

    // Where a string is cut into segments is the decoder's own choice.
    void string(const Value& value)
    {
        // Pieces are joined without a mark, and the total of units follows: the octets 01 and 02
        // give 0102/2 whether they lie in one piece or two. For a bit string the total tells apart
        // equal octets of different lengths.
        std::uint64_t units = 0;
        for (const Piece piece : Pieces{value}) {
            octets(piece.data, octetsOf(value.kind().unit, piece.units));
            units += piece.units;
        }
        text.append("/").append(std::to_string(units));
        const bool hasNamedBits = value.kind().family == Family::bitString && value.type.index != 0;
        lacksZeros |= hasNamedBits && !(value.type.flags & VYR_TYPE_EXTENSIBLE) && units < sizeBounds(table_, value.type).lower;
    }

    void components(const Value& structure)
    {
        octets(structure.at, structure.type.lenWidth);
        for (const Component component : Components{structure}) {
            hasEncodings |= component.state == Component::State::unknown && component.hasValue();
            const VyrFieldEntry& field = *component.field;
            // Without a bit for its presence, only the place itself can tell whether such a
            // component is there; hence the two looks at it below.
            const bool hasUnmarkedDefault =
                field.flags & VYR_FIELD_DEFAULT && field.flags & VYR_FIELD_OPTIONAL && field.presenceBit < 0;
            hasEmptyDefaultList |= hasUnmarkedDefault && kindInfo(*component.type).isLinked() && !component.present();
            const std::uintptr_t* const slot = hasUnmarkedDefault ? defaultSlot(table_, field) : nullptr;
            hasSharedDefault |= slot && standsInSlot(*component.type) && load<std::uintptr_t>(component.place) == *slot;
            if (component.hasValue())
                add(component.value());
            else
                absent(component);
        }
    }

    // The place holds zeros or the DEFAULT value, which may point into the control table.
    void absent(const Component& component)
    {
        const std::span place{component.place, std::min<std::size_t>(placeSize(*component.type), 32)};
        const bool isZero = std::ranges::all_of(place, [](std::uint8_t octet) { return octet == 0; });
        text += '-';
        if (isZero || hasNoBlocks(*component.type) || !defaultSlot(table_, *component.field))
            return octets(place.data(), place.size());
        // A DEFAULT value with blocks may hold addresses, so it is written as a value. An Image of
        // its own keeps its flags and types out of those of the value being described.
        Image defaultValue{world_};
        defaultValue.add(component.value());
        text += defaultValue.text;
    }

    void alternative(const Value& choice)
    {
        const Component chosen = chosenAlternative(choice);
        text += std::to_string(chosen.number);
        hasEncodings |= chosen.state == Component::State::unknown;
        hasSkippedAlternative |= chosen.number == 0 && choice.type.flags & VYR_TYPE_EXTENSIBLE;
        if (chosen.hasValue()) add(chosen.value());
    }

    void openType(const Value& value)
    {
        // For PDU 3 the text is 3: and then the stored octets, the decoded value in parentheses,
        // or both, as in 3:0101FF(FF).
        const OpenTypeParts parts = openTypeParts(value);
        text.append(std::to_string(parts.pdu)).append(":");
        if (parts.encoding) octets(value.mapped(parts.encoding, parts.length), parts.length);
        if (parts.encoding) noteHexDigits(value.mapped(parts.encoding, parts.length), parts.length);
        pdu(parts.pdu, parts.decoded);
        hasEncodings |= parts.encoding || !parts.decoded; // an empty one has neither
        hasBothForms |= parts.encoding && parts.decoded;
        hasNoForm |= !parts.encoding && !parts.decoded;
    }

    void containing(const Value& value)
    {
        const ContainedParts parts = containedParts(table_, value.type);
        // The encoded part is shown as a string of its own, the decoded one as a PDU after it.
        // parts.decoded may be null, so it is tested before its offset is used.
        const Value string = valueIn(world_, table_.types[parts.encoded->type], value.at + parts.encoded->offset);
        add(string);
        const bool isDecoded = parts.decoded && value.load<const void*>(parts.decoded->offset);
        hasEncodings |= !isDecoded;
        hasNoForm |= !isDecoded && string.length() == 0;
        if (parts.decoded) pdu(parts.pdu, value.load<const void*>(parts.decoded->offset));
    }

    void noteSpecialNumber(const Value& value)
    {
        const RealValue real = realValue(value);
        const bool isMixedNumber = value.type.kind == VYR_KIND_REAL_MIXED && real.selector == 0;
        hasSpecialAsNumber |= isMixedNumber && specialOf(real.number, real.width) != VYR_REAL_ORDINARY;
    }

    void notePaddedArcs(const Piece& contents)
    {
        // An arc begins at the first octet or behind one below 0x80, which ends the arc before. So
        // 2A 80 01 has a padded arc, while 2A 81 80 01 has none.
        for (std::size_t i = 0; i < contents.units; ++i)
            hasPaddedArc |= contents.data[i] == 0x80 && (i == 0 || contents.data[i - 1] < 0x80);
    }

    void noteHexDigits(const std::uint8_t* at, std::uint64_t count)
    {
        // all_of holds for no octets at all, hence the test of the count. The octets 30 41 count
        // as hexadecimal, being the characters 0 and A.
        hasHexAsEncoding |= count != 0 && std::all_of(at, at + count, [](std::uint8_t octet) { return std::isxdigit(octet); });
    }

    void octets(const std::uint8_t* at, std::uint64_t count)
    {
        constexpr char digits[] = "0123456789ABCDEF";
        for (; count != 0; --count, ++at) text.append({digits[*at >> 4], digits[*at & 15]});
    }

    VyrGlobal& world_;
    const VyrControlTable& table_;
};

} // namespace

ValueImage imageOf(VyrGlobal& world, int pdu, const void* value)
{
    // Has to come before the Image, whose constructor binds the table that walkTable points to at
    // that moment.
    const Restore table{world.walkTable, world.controlTable};
    Image image{world};
    image.pdu(pdu, value);
    return image;
}

} // namespace vyr::fuzz
