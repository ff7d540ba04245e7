/*
 * Walks a decoded value by its type, either to write down as text what the types know of it or to
 * collect the octets that it keeps encoded. Both walks start in walkPdu, which passes the whole
 * value to a callback and ends the walk afterwards, so the callback has to take out what it needs.
 * The collected spans are views, not copies. forge overwrites such a span with plausible elements
 * but keeps its length, so no length stored beside it has to change.
 */
#include "fuzz/kept_parts.hpp"

#include <algorithm>

#include "core/base/undo.hpp"
#include "core/model/components.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "core/table/kind_blocks.hpp"
#include "core/table/tag_lookup.hpp"
#include "core/table/types.hpp"

namespace vyr::fuzz {
namespace {

// PDU numbers count from 1, so PDU 1 is found at pduMap[0]; nothing here checks the range.
template <class Use>
void walkPdu(VyrGlobal& world, int pdu, const void* value, Use use)
{
    // Has to come before the next line, which finds the type through walkTable. The former table
    // is back when the function returns.
    const Restore table{world.walkTable, world.controlTable};
    use(beginWalk(world, world.walkTable->types[world.walkTable->pduMap[pdu - 1]], value));
    memory::endValueWalk(world, value);
}

// Each value stands in its own parentheses, so nesting shows. A structure with a two-octet integer
// holding 5 and 0, then an absent component, gives "((5 0 )-)". Null values and kinds without a
// case, such as strings, give "()": that they are there counts, not what they hold.
std::string knownIn(const Value& value)
{
    std::string text = "(";
    switch (value ? value.kind().family : Family::none) {
        case Family::integer:
        case Family::boolean:
            // These are the octets in memory, so texts compare well only if the integers have the
            // same size. The space keeps 1, 12 apart from 11, 2.
            for (std::uint32_t i = 0; i < value.type.size; ++i) text += std::to_string(value.at[i]) + " ";
            break;
        case Family::structure: {
            const VyrFieldEntry* const holder =
                keepsUnknown(value.table(), value.type) ? unknownHolder(value.table(), value.type) : nullptr;
            for (const Component component : Components{value}) {
                if (component.field == holder || component.field->flags & VYR_FIELD_DEFAULT) continue;
                // The dash holds the place of an absent component; without it, the first of two
                // equal types couldn't be told from the second.
                text += component.present() ? knownIn(component.value()) : "-";
            }
            break;
        }
        case Family::choice:
            // The number tells alternatives of the same type apart: the second one with a
            // one-octet integer 5 gives "(2(5 ))".
            if (const Component chosen = chosenAlternative(value); chosen.present())
                text += std::to_string(chosen.number) + knownIn(chosen.value());
            break;
        case Family::setOf:
        case Family::sequenceOf: {
            std::vector<std::string> elements;
            for (const Value element : Elements{value}) elements.push_back(knownIn(element));
            if (value.kind().family == Family::setOf) std::ranges::sort(elements); // as canonical rules do
            for (const std::string& element : elements) text += element;
            break;
        }
        default: break;
    }
    return text + ")";
}

// isKept is true below a component in state unknown, and stays so all the way down. Only there
// does an octet string count as an encoding; elsewhere it is plain data.
void addEncodings(const Value& value, bool isKept, std::vector<std::span<std::uint8_t>>& encodings)
{
    if (!value) return;
    const auto add = [&](const std::uint8_t* data, std::uint64_t length) {
        // The cast lets a caller write through the span. An empty span may be added too; forge
        // leaves it as it is.
        if (data) encodings.push_back({const_cast<std::uint8_t*>(data), static_cast<std::size_t>(length)});
    };
    const auto addIn = [&](const Component& component) {
        if (component.hasValue())
            addEncodings(component.value(), isKept || component.state == Component::State::unknown, encodings);
    };
    switch (value.kind().family) {
        case Family::octetString:
            // A string may lie in several pieces, and each becomes a span of its own.
            for (const Piece piece : Pieces{value})
                if (isKept) add(piece.data, piece.units);
            return;
        case Family::openType: {
            const OpenTypeParts parts = openTypeParts(value);
            if (parts.encoding) add(value.mapped(parts.encoding, parts.length), parts.length);
            return;
        }
        case Family::structure:
            for (const Component component : Components{value}) addIn(component);
            return;
        case Family::choice: return addIn(chosenAlternative(value));
        case Family::setOf:
        case Family::sequenceOf:
            for (const Value element : Elements{value}) addEncodings(element, isKept, encodings);
            return;
        default: return;
    }
}

} // namespace

std::string knownParts(VyrGlobal& world, int pdu, const void* value)
{
    std::string text;
    walkPdu(world, pdu, value, [&](const Value& whole) { text = knownIn(whole); });
    return text;
}

std::vector<std::span<std::uint8_t>> keptEncodings(VyrGlobal& world, int pdu, const void* value)
{
    std::vector<std::span<std::uint8_t>> encodings;
    walkPdu(world, pdu, value, [&](const Value& whole) { addEncodings(whole, false, encodings); });
    return encodings;
}

// Makes one XML element of the whole span, or fills it with tag, length and contents until fewer
// than two octets are left.
void forge(std::span<std::uint8_t> encoding, const VyrGlobal& world, Random& random)
{
    const VyrControlTable& table = *world.controlTable;
    const auto anyType = [&]() -> const VyrTypeEntry& { return table.types[random.below(table.typeCount)]; };
    if (random.chance(40)) { // as XML
        const VyrTypeEntry& type = anyType();
        const Family family = kindInfo(type).family;
        const bool hasFields = (family == Family::structure || family == Family::choice) && type.count != 0;
        const char* const given = hasFields ? fieldName(table, random.among(fieldsOf(table, type))) : nullptr;
        const std::string name = given ? given : "x", start = "<" + name + ">", end = "</" + name + ">";
        // A name of two letters needs 9 octets for its tags, so 12 octets leave three digits
        // between them. What is too short stays unchanged.
        if (encoding.size() < start.size() + end.size()) return;
        std::ranges::fill(encoding, '1');
        std::ranges::copy(start, encoding.begin());
        std::ranges::copy(end, encoding.end() - static_cast<std::ptrdiff_t>(end.size()));
        return;
    }
    while (encoding.size() >= 2) {
        const auto tags = tagsOf(table, anyType());
        const std::uint16_t tag = tags.empty() || random.chance(10) ? std::uint16_t{0} : tags[0];
        // 127 is the longest length that fits in one octet. 200 octets can become elements of 127
        // and 69 octets, each with two more in front.
        const std::size_t most = std::min<std::size_t>(encoding.size() - 2, 127);
        const std::size_t length = random.chance(70) ? most : random.below(static_cast<std::uint32_t>(most + 1));
        // The class moves from the top two bits of the tag to those of the octet. The number stops
        // at 30, as 31 would announce further tag octets.
        encoding[0] = static_cast<std::uint8_t>((tag >> 8 & 0xC0) | std::min(tagNumber(tag), 30u));
        encoding[1] = static_cast<std::uint8_t>(length);
        encoding = encoding.subspan(2 + length);
    }
}

} // namespace vyr::fuzz
