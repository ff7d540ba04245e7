#include "values/compare/digest.hpp"

#include <bit>

#include "core/call/call.hpp"
#include "core/model/arcs.hpp"
#include "core/model/components.hpp"
#include "core/model/contents.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "core/model/huge_integer.hpp"
#include "core/model/pieces.hpp"
#include "values/compare/compare.hpp"
#include "values/compare/leaves.hpp"
#include "values/real/decimal.hpp"
#include "values/real/special.hpp"
#include "values/time/iso_time.hpp"
#include "vyr/flags.h"

namespace vyr {
namespace {

// The state is updated octet by octet, so the digest does not depend on how a string is split into pieces.
class Digest
{
public:
    explicit Digest(Digests& all) : all_{all}, state_{all.seed ^ 0xCBF29CE484222325} {}

    void add(const Value& value);
    std::uint64_t result() const { return mix(state_); }

private:
    static constexpr std::uint64_t mix(std::uint64_t number)
    {
        number = (number ^ number >> 32) * 0xD6E8FEB86659FD93;
        number = (number ^ number >> 32) * 0xD6E8FEB86659FD93;
        return number ^ number >> 32;
    }

    void octet(std::uint8_t octet) { state_ = std::rotl((state_ ^ octet) * 0x9E3779B97F4A7C15, 29); }
    void octets(const void* data, std::uint64_t count)
    {
        all_.work += count;
        const auto* const first = static_cast<const std::uint8_t*>(data);
        for (std::uint64_t i = 0; i < count; ++i) octet(first[i]);
    }
    void number(std::uint64_t number) { state_ = mix(state_ ^ number); }
    template <class... Number>
    void numbers(Number... all)
    {
        (number(static_cast<std::uint64_t>(all)), ...);
    }

    void addByKind(const Value& value);
    void addText(std::string_view text) { octets(text.data(), text.size()); }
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
    std::uint64_t state_;
};

// Seeded marks, which a sender can't imitate, delimit values and tell absent ones from empty ones.
void Digest::add(const Value& value)
{
    ++all_.work;
    number(all_.seed + (value ? 1 : 0));
    if (value) addByKind(value);
    number(all_.seed + 2);
}

void Digest::addByKind(const Value& value)
{
    switch (value.kind().family) {
        case Family::none:
        case Family::classField:
        case Family::null: return;
        case Family::integer:
        case Family::enumerated: return octets(value.at, value.type.size);
        case Family::boolean: return octet(*value.at != 0);
        case Family::real: return addReal(value);
        case Family::hugeInteger: {
            const Piece piece = onlyPiece(value, Form::pointer);
            const HugeInteger integer{piece.octets(), isSigned(value.type)};
            if (integer == HugeInteger{}) return; // no octets are a 0 as well
            const HugeInteger minimal = integer.minimal();
            return octets(minimal.octets.data(), minimal.octets.size());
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
            for (Arcs arcs{value}; const auto arc = arcs.next();) number(*arc);
            return;
        case Family::structure: return addComponents(value);
        case Family::choice: {
            const Component alternative = chosenAlternative(value);
            number(static_cast<std::uint64_t>(alternative.number));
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

// The octets of objects that are not in memory are left out.
[[gnu::noinline]] void Digest::addString(const Value& string)
{
    for (const Piece piece : Pieces{string}) octets(piece.data, octetsOf(string.kind().unit, piece.units));
}

// Hashes the positions of the set bits: segments don't matter, nor do trailing zeros where bits have names.
[[gnu::noinline]] void Digest::addBits(const Value& string)
{
    std::uint64_t sum = 0;
    std::uint64_t position = 0;
    for (const Piece piece : Pieces{string}) {
        all_.work += piece.units;
        for (std::uint64_t i = 0; i < piece.units; ++i, ++position)
            if (piece.data[i / 8] << i % 8 & 0x80) sum += mix(all_.seed ^ position);
    }
    const bool hasNamedBits = string.type.index != 0;
    numbers(sum, hasNamedBits ? 0 : position);
}

// ---- Numbers and times ----

[[gnu::noinline]] void Digest::addReal(const Value& real)
{
    const RealValue value = realValue(real);
    if (const VyrRealSpecial special = specialOf(value); special != VYR_REAL_ORDINARY) return numbers(special);
    if (value.selector != 1) return number(std::bit_cast<std::uint64_t>(value.number));
    const DecimalText text{value.text};
    if (text.fault() != Row::noMessage) return addText(value.text);
    const Decimal& decimal = text.number;
    octet(decimal.isNegative);
    addText(decimal.whole);
    addText(decimal.fraction);
    numbers(decimal.exponent);
}

void Digest::addTime(const VyrTimeStruct& time, TimeType type)
{
    for (const std::int16_t one : numbersOf(time, type)) numbers(one);
}

[[gnu::noinline]] void Digest::addClockText(std::string_view text, TimeType type)
{
    auto time = readClock(text, type);
    if (!time) return addText(text);
    bool isSignificant = false; // zeros at the end don't count
    for (std::size_t place = time->places(); place-- > 0;) {
        const unsigned digit = time->digitAt(place);
        isSignificant |= digit != 0;
        if (isSignificant) octet(static_cast<std::uint8_t>(digit));
    }
    addTime(time->whole(), type);
}

[[gnu::noinline]] void Digest::addTimeText(std::string_view text)
{
    const std::optional<TimeNumbers> all = numbersOfTime(text);
    if (!all) return addText(text);
    for (const std::int64_t one : *all) numbers(one);
}

// ---- Structured values ----

[[gnu::noinline]] void Digest::addComponents(const Value& structure)
{
    for (const VyrFieldEntry& field : fieldsOf(structure.table(), structure.type))
        if (!isRemoved(field)) add(valueOrDefault(structure, field));
}

[[gnu::noinline]] void Digest::addElements(const Value& list)
{
    std::uint64_t count = 0;
    for (const Value element : Elements{list}) {
        add(element);
        ++count;
    }
    number(count);
}

// A SET OF with one element is compared without digests.
[[gnu::noinline]] void Digest::addSet(const Value& list)
{
    const Elements elements{list};
    const bool isHashedAgain = elements.count() > 1;
    std::uint64_t sum = 0;
    for (const Value element : elements) sum += isHashedAgain ? all_.ofInner(element) : all_.of(element);
    number(sum);
}

[[gnu::noinline]] void Digest::addOpenType(const Value& openType)
{
    const OpenTypeParts parts = openTypeParts(openType);
    if (parts.decoded && !isLeftOut(openType.world, DONT_DO_DECODED)) {
        number(static_cast<std::uint64_t>(parts.pdu));
        const VyrTypeEntry* const type = findContentsPdu(openType.world, openType.table(), parts.pdu);
        if (type) add(valueIn(openType.world, *type, openType.mapped(parts.decoded, placeSize(*type))));
    } else if (parts.length != 0 && !isLeftOut(openType.world, DONT_DO_ENCODED)) {
        const HeldData held = heldData(openType, parts.encoding, parts.length);
        if (held.data) octets(held.data, parts.length);
    }
}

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
        if (countsEncoded && encoded && totalUnits(encoded) != 0) (decoded ? all_.hasBothForms : all_.hasOnlyEncoding) = true;
        if (decoded) {
            const InContents contents{value.world, parts};
            return add(valueIn(value.world, type, decoded));
        }
    }
    if (countsEncoded) add(encoded);
}

} // namespace

std::uint64_t Digests::of(const Value& value)
{
    const Known* const known = leavesContentsOut ? nullptr : known_.find({value.at, &value.type, 0});
    if (known) return known->digest;
    Digest digest{*this};
    digest.add(value);
    return digest.result();
}

std::uint64_t Digests::ofInner(const Value& element)
{
    constexpr std::uint64_t large = 32; // the others take less time than an entry, and a short message may have very many
    const std::uint64_t before = work;
    const std::uint64_t digest = of(element);
    if (work - before < large || leavesContentsOut) return digest;
    known_.add({element.at, &element.type, digest});
    work = before;
    return digest;
}

} // namespace vyr
