/*
 * Computes the seeded hash by which values can be told apart without comparing them in full.
 * Digests::of starts a Digest, which walks the value recursively: add marks where a value begins
 * and ends, and addByKind picks the method for its family. Each method reduces its value to what
 * counts in a comparison, so that different forms of equal values hash alike. All Digest objects
 * of one Digests share its seed, its count of work, its kept digests and its flags about contained
 * values. Parts that need a digest of their own, such as elements of a SET OF, go back through
 * Digests.
 */
#include "values/compare/digest.hpp"

#include <algorithm>
#include <bit>

#include "core/call/call.hpp"
#include "core/model/arcs.hpp"
#include "core/model/components.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "core/model/huge_integer.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/named_bits.hpp"
#include "values/compare/compare.hpp"
#include "values/compare/keyed_hash.hpp"
#include "values/compare/leaves.hpp"
#include "values/contents.hpp"
#include "values/real/decimal.hpp"
#include "values/real/special.hpp"
#include "values/time/iso_time.hpp"
#include "vyr/flags.h"

namespace vyr {
namespace {

// The running hash of one value. Nested values are either added to the same hash or, through all_,
// hashed apart and added as one number.
class Digest
{
public:
    explicit Digest(Digests& all) : all_{all}, hash_{all.seed} {}

    void add(const Value& value);
    std::uint64_t result() const { return hash_.result(); }

private:
    template <class Number>
    void addNumber(Number number)
    {
        hash_.add(static_cast<std::uint64_t>(number));
    }

    void addByKind(const Value& value);
    void addText(std::string_view text, std::string_view more = {});
    void addString(const Value& string);
    void addBits(const Value& string);
    void addReal(const Value& real);
    void addTime(const VyrTimeStruct& time, TimeType type);
    void addClockText(std::string_view text, TimeType type);
    void addTimeText(std::string_view text);
    void addComponents(const Value& structure);
    void addElements(const Value& list);
    void addSet(const Value& list);
    void addOpenType(const Value& openType);
    void addContaining(const Value& value);

    Digests& all_;
    KeyedHash hash_;
};

// Seeded marks, which a sender can't imitate, delimit values and tell absent ones from empty ones.
void Digest::add(const Value& value)
{
    ++all_.work;
    addNumber(all_.seed + (value ? 1 : 0));
    if (value) addByKind(value);
    addNumber(all_.seed + 2);
}

void Digest::addByKind(const Value& value)
{
    switch (value.kind().family) {
        case Family::none:
        case Family::classField:
        case Family::null: return;
        case Family::integer:
        // Both values of a comparison have the same type and so the same size, which makes the
        // sign irrelevant here.
        case Family::enumerated: return addNumber(loadUnsigned(value.at, static_cast<int>(value.type.size)));
        // Any octet but 0 is true, so 1 and 0xFF must give the same number.
        case Family::boolean: return addNumber(*value.at != 0);
        case Family::real: return addReal(value);
        case Family::hugeInteger: {
            const Piece piece = onlyPiece(value, Form::pointer);
            const HugeInteger integer{piece.octets(), isSigned(value.type)};
            // Zero adds nothing, whether it is written with octets or without; the marks from add
            // still tell it from an absent value.
            if (integer == HugeInteger{}) return; // no octets are a 0 as well
            return addText(asText(integer.minimal().octets));
        }
        case Family::bitString: return addBits(value);
        case Family::characterString:
            if (isClockText(value.type)) return addClockText(textOf(value), timeType(value.type.subKind));
            return addString(value);
        case Family::octetString:
        case Family::any:
        case Family::encodedOid: return addString(value);
        case Family::timeText: return addTimeText(textOf(value));
        case Family::timeStruct: return addTime(value.load<VyrTimeStruct>(), timeTypeOfStruct(value.type));
        case Family::objectIdentifier:
            for (Arcs arcs{value}; const auto arc = arcs.next();) addNumber(*arc);
            return;
        case Family::structure: return addComponents(value);
        case Family::choice: {
            const Component alternative = chosenAlternative(value);
            // The number is hashed too, so that equal contents under different alternatives give
            // different digests.
            addNumber(alternative.number);
            if (alternative.hasValue()) add(alternative.value());
            return;
        }
        case Family::sequenceOf: return addElements(value);
        case Family::setOf: return addSet(value);
        case Family::openType: return addOpenType(value);
        case Family::containing: return addContaining(value);
    }
}

// ---- Strings ----

void Digest::addText(std::string_view text, std::string_view more)
{
    // Both parts form one string: where the first ends doesn't show in the hash.
    all_.work += text.size() + more.size();
    KeyedHash::String string{hash_};
    string.add(asOctets(text));
    string.add(asOctets(more));
    string.end();
}

// The octets of objects that are not in memory are left out.
[[gnu::noinline]] void Digest::addString(const Value& string)
{
    // One string spans all the pieces, so the way a value is cut into segments doesn't change its
    // digest.
    KeyedHash::String octets{hash_};
    for (const Piece piece : Pieces{string}) {
        const std::uint64_t count = octetsOf(string.kind().unit, piece.units);
        all_.work += count;
        octets.add({piece.data, static_cast<std::size_t>(count)});
    }
    octets.end();
}

// The bits that count in a comparison.
std::uint64_t bitsOf(const Value& string)
{
    // With named bits, zeros at the end carry no meaning and are dropped.
    const bool dropsZeros = hasNamedBits(string.type);
    std::uint64_t all = 0;
    std::uint64_t significant = 0;
    for (const Piece piece : Pieces{string}) {
        const std::uint64_t bits = dropsZeros ? significantBits(piece.data, piece.units) : piece.units;
        // all is the number of bits before this piece. For pieces 0x80 and 0x00 of 8 bits each,
        // the first gives 1 significant bit and the second none, so the result stays 1 and not 16.
        if (bits != 0) significant = all + bits;
        all += piece.units;
    }
    return significant;
}

// Hashes the bits as if they lay in one piece. Whole octets are added directly as long as no bits
// are pending; after a segment that ends within an octet, the rest is gathered bit by bit, so that
// other segments with the same bits give the same digest.
[[gnu::noinline]] void Digest::addBits(const Value& string)
{
    std::uint64_t left = bitsOf(string);
    all_.work += left / 8;
    KeyedHash::String octets{hash_};
    unsigned begun = 1; // the bits that don't fill an octet yet, behind a 1
    for (const Piece piece : Pieces{string}) {
        const std::uint64_t count = std::min(left, piece.units);
        left -= count;
        const std::uint64_t whole = begun == 1 ? count / 8 : 0; // only applications make segments that end within an octet
        octets.add({piece.data, static_cast<std::size_t>(whole)});
        for (std::uint64_t bit = 8 * whole; bit < count; ++bit) {
            begun = begun << 1 | (piece.data[bit / 8] >> (7 - bit % 8) & 1);
            // The leading 1 reaches bit 8 once eight bits have been gathered; the cast below then
            // drops it.
            if (begun < 0x100) continue;
            octets.add(static_cast<std::uint8_t>(begun));
            begun = 1;
        }
    }
    // The rest goes in with its leading 1, which shows how many bits there are: 101 gives 0x0D,
    // while 1010 gives 0x1A. Without a rest this adds a 1.
    octets.add(static_cast<std::uint8_t>(begun));
    octets.end();
}

// ---- Numbers and times ----

[[gnu::noinline]] void Digest::addReal(const Value& real)
{
    const RealValue value = realValue(real);
    if (const VyrRealSpecial special = specialOf(value); special != VYR_REAL_ORDINARY) return addNumber(special);
    if (value.selector != 1) return addNumber(std::bit_cast<std::uint64_t>(value.number));
    const DecimalText text{value.text};
    // Text that isn't a proper decimal number is hashed as it stands.
    if (text.fault() != Row::noMessage) return addText(value.text);
    const Decimal& decimal = text.number;
    addNumber(decimal.isNegative);
    // The digits are joined, so the place of the point doesn't count: 12 and 5 give 125, as do 1
    // and 25.
    addText(decimal.whole, decimal.fraction); // 12.5 is 1.25E1
    addNumber(decimal.exponent);
}

void Digest::addTime(const VyrTimeStruct& time, TimeType type)
{
    for (const std::int16_t one : numbersOf(time, type)) addNumber(one);
}

[[gnu::noinline]] void Digest::addClockText(std::string_view text, TimeType type)
{
    auto time = readClock(text, type);
    // Text that can't be read as a time has no numbers to reduce it to, so its characters are
    // hashed.
    if (!time) return addText(text);
    bool isSignificant = false; // zeros at the end don't count
    // Goes from the last digit of the fraction to the first, so that zeros are skipped until
    // another digit comes: .50 and .5 both add just 5, while .05 adds 5 and then 0.
    for (std::size_t place = time->places(); place-- > 0;) {
        const unsigned digit = time->digitAt(place);
        isSignificant |= digit != 0;
        if (isSignificant) addNumber(digit);
    }
    addTime(time->whole(), type);
}

[[gnu::noinline]] void Digest::addTimeText(std::string_view text)
{
    const std::optional<TimeNumbers> all = numbersOfTime(text);
    if (!all) return addText(text);
    for (const std::int64_t one : *all) addNumber(one);
}

// ---- Structured values ----

[[gnu::noinline]] void Digest::addComponents(const Value& structure)
{
    for (const VyrFieldEntry& field : fieldsOf(structure.table(), structure.type)) {
        if (isRemoved(field)) continue;
        const Value value = valueOrDefault(structure, field);
        if (!(field.flags & VYR_FIELD_DEFAULT))
            add(value);
        else // absent, it takes one bit of a message: a long DEFAULT value is not hashed each time
            addNumber(isPresent(structure, field) ? all_.of(value) : all_.ofRepeated(value));
    }
}

[[gnu::noinline]] void Digest::addElements(const Value& list)
{
    std::uint64_t count = 0;
    for (const Value element : Elements{list}) {
        add(element);
        ++count;
    }
    // The count comes last because it is known only after the walk.
    addNumber(count);
}

// A SET OF with one element is compared without digests.
[[gnu::noinline]] void Digest::addSet(const Value& list)
{
    const Elements elements{list};
    const bool isHashedAgain = elements.count() > 1;
    std::uint64_t sum = 0;
    // A sum doesn't depend on the order of the elements, and repeated elements still count.
    // Overflow wraps and does no harm.
    for (const Value element : elements) sum += isHashedAgain ? all_.ofRepeated(element) : all_.of(element);
    addNumber(sum);
}

[[gnu::noinline]] void Digest::addOpenType(const Value& openType)
{
    const OpenTypeParts parts = openTypeParts(openType);
    // The decoded form goes first, and the encoding is used only if there is none or it is left
    // out. If neither can be used, only the marks from add are hashed.
    if (parts.decoded && !isLeftOut(openType.world, DONT_DO_DECODED)) {
        addNumber(parts.pdu);
        const VyrTypeEntry* const type = findContentsPdu(openType.world, openType.table(), parts.pdu);
        // Without a type for the PDU number the value can't be walked, and the number alone is
        // hashed.
        if (type) add(valueIn(openType.world, *type, openType.mapped(parts.decoded, placeSize(*type))));
    } else if (parts.length != 0 && !isLeftOut(openType.world, DONT_DO_ENCODED)) {
        const HeldData held = heldData(openType, parts.encoding, parts.length);
        if (held.data) addText(asText({held.data, static_cast<std::size_t>(parts.length)}));
    }
}

// Hashes one form only: the decoded one if it is there and counts, otherwise the encoding.
[[gnu::noinline]] void Digest::addContaining(const Value& value)
{
    if (all_.leavesContentsOut) return;
    const VyrControlTable& table = value.table();
    const ContainedParts parts = containedParts(table, value.type);
    const Value encoded = valueIn(value.world, table.types[parts.encoded->type], value.at + parts.encoded->offset);
    const bool countsEncoded = !isLeftOut(value.world, DONT_DO_ENCODED);
    if (parts.decoded && !isLeftOut(value.world, DONT_DO_DECODED)) {
        const VyrTypeEntry& type = table.types[parts.decoded->type];
        const auto* const decoded = value.follow(parts.decoded->offset, placeSize(type));
        // Records which kinds of value have been met. One with both forms is hashed by its decoded
        // form and one with only an encoding by its octets, so equal values could get different
        // digests. Once both kinds have occurred, startOver asks for new digests without contents.
        if (countsEncoded && encoded && totalUnits(encoded) != 0) (decoded ? all_.hasBothForms : all_.hasOnlyEncoding) = true;
        if (decoded) {
            const InContents contents{value.world, parts};
            return add(valueIn(value.world, type, decoded));
        }
    }
    if (countsEncoded) add(encoded);
}

} // namespace

// A kept digest is found by address and type, so the value must not change while this object is in
// use. The type is needed because a structure and its first component can share an address.
std::uint64_t Digests::of(const Value& value)
{
    // What is kept was computed with the contents.
    const Known* const known = leavesContentsOut ? nullptr : known_.find({{value.at}, &value.type, 0});
    if (known) return known->digest;
    Digest digest{*this};
    digest.add(value);
    return digest.result();
}

std::uint64_t Digests::ofRepeated(const Value& value)
{
    constexpr std::uint64_t large = 32; // the others take less time than an entry, and a short message may have very many
    const std::uint64_t before = work;
    const std::uint64_t digest = of(value);
    // A value counts 1 and its octets 1 each: a string of 40 octets makes 41 and is kept, a lone
    // integer makes 1 and is not. A digest found among the kept ones adds no work, so it isn't
    // entered twice.
    if (work - before < large || leavesContentsOut) return digest;
    known_.add({{value.at}, &value.type, digest});
    // Taken back because hashing this value again will cost only a lookup. An enclosing value is
    // thus kept only if the work that remains its own is large.
    work = before;
    return digest;
}

} // namespace vyr
