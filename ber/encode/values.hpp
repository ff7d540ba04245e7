// The encoder's simple values, components, alternatives and elements. See encoder.hpp.
#pragma once

#include <algorithm>
#include <concepts>

#include "ber/encode/encoder.hpp"
#include "ber/encode/ordinary.hpp"
#include "ber/real.hpp"
#include "coder/encode/defaults.hpp"
#include "coder/enumerator_positions.hpp"
#include "core/base/errors.hpp"
#include "core/call/frame.hpp"
#include "core/model/arcs.hpp"
#include "core/model/elements.hpp"
#include "core/primitives/arc_octets.hpp"
#include "core/primitives/integers.hpp"
#include "values/compare/compare.hpp"
#include "values/time/struct_text.hpp"

namespace vyr::ber {

template <Order order>
const std::uint8_t* Encoder<order>::pointed(const VyrTypeEntry& type, const std::uint8_t* place)
{
    const std::uint8_t* const at = valueOf(type, place).follow(0, type.size);
    if (!at) raise(world_, Row::nullInInput);
    return at;
}

template <Order order>
void Encoder<order>::raiseCorruptTable()
{
    raise(world_, Row::corruptTable);
}

template <Order order>
void Encoder<order>::notSupported(const VyrTypeEntry&, const std::uint8_t*)
{
    raise(world_, Row::notImplementedYet);
}

// ---- Simple values ----

template <Order order>
template <std::integral Number>
void Encoder<order>::putInteger(const VyrTypeEntry& type, Number number)
{
    const auto length = static_cast<unsigned>(twosComplementLength(number));
    const std::uint16_t* const tags = tags_ + type.tagIndex;
    const std::uint16_t tag = tags[1];
    if (*tags != 1 || !out_.takesShort(tag, length)) return longInteger(type, number, length);
    std::uint8_t* const place = out_.take(2 + length);
    fillNumber<order>(place + 2, number, length);
    out_.putShortHeader(place, tag, false, length); // the number may have touched its place
}

template <Order order>
template <std::integral Number>
void Encoder<order>::longInteger(const VyrTypeEntry& type, Number number, unsigned length)
{
    longPrimitive(type, length, [number](auto& out, std::uint64_t count) {
        std::array<std::uint8_t, 9> octets{};
        putBigEndian(octets.data(), static_cast<std::uint64_t>(number), static_cast<int>(count));
        out.put(Octets{octets}.first(static_cast<std::size_t>(count)));
    });
}

template <Order order>
template <class Number>
void Encoder<order>::integer(const VyrTypeEntry& type, const std::uint8_t* at)
{
    if constexpr (std::is_signed_v<Number>)
        putInteger(type, loadSigned(at, type.lenWidth));
    else
        putInteger(type, loadUnsigned(at, type.lenWidth));
}

template <Order order>
void Encoder<order>::enumerated(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const bool isSigned = type.kind == VYR_KIND_ENUMERATED;
    if (!holdsPosition(table_, type)) {
        return isSigned ? integer<std::int64_t>(type, at) : integer<std::uint64_t>(type, at);
    }
    const std::int64_t position = isSigned ? loadSigned(at, type.lenWidth) : loadUnsigned(at, type.lenWidth);
    putInteger(type, std::int64_t{enumeratorAt(world_, type, position)});
}

template <Order order>
void Encoder<order>::boolean(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const std::uint8_t contents = *at != 0 ? 0xFF : 0; // X.690 11.1
    primitive(type, 1, [contents](std::uint8_t* place) { *place = contents; });
}

template <Order order>
void Encoder<order>::null(const VyrTypeEntry& type, const std::uint8_t*)
{
    primitive(type, 0, [](std::uint8_t*) {});
}

template <Order order>
void Encoder<order>::real(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const DecimalStyle style = rules_.hasCanonicalTexts ? DecimalStyle::canonical : DecimalStyle::asWritten;
    const RealOctets contents = realEncoder(world_)(valueOf(type, at), style);
    primitive(type, contents.size(), [&](std::uint8_t* place) {
        for (const Octets part : contents.parts()) place = std::copy(part.begin(), part.end(), place);
    });
}

// X.690 8.19. The first two arcs travel as one number. Numbers beyond 32 bits are refused, as decoders do.
template <Order order>
void Encoder<order>::objectIdentifier(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Value value = valueOf(type, at);
    Arcs arcs{value};
    if (arcs.malformed()) raise(world_, Row::nullInInput);
    const std::uint64_t count = type.kind == VYR_KIND_OBJID_LINK ? countArcs(arcs) : value.load<std::uint16_t>();
    if (count < 2) raise(world_, Row::badObjectIdentifier, count);
    const bool isBounded = type.flags & VYR_TYPE_SIZE_BOUNDED && type.bound >= 0;
    const bool hasNoRoom = type.kind == VYR_KIND_OBJID_ARRAY && count > roomInPlace(type);
    if (hasNoRoom || (isBounded && count > static_cast<std::uint64_t>(type.bound))) raise(world_, Row::sizeExceeded, count);

    constexpr std::size_t octetsOfArc = 5;
    constexpr int tooLarge = 3;
    std::array<std::uint8_t, 128> few;
    const std::size_t room = static_cast<std::size_t>(count) * octetsOfArc;
    std::uint8_t* const contents = room <= few.size() ? few.data() : callBlock(world_, room);
    std::uint8_t* end = contents;
    ArcRules rules;
    std::uint64_t first = 0;
    for (int place = 0; const auto arc = arcs.next(); ++place) {
        if (const auto rule = rules.broken(*arc)) raise(world_, Row::badObjectIdentifier, *rule);
        const std::uint64_t number = place == 1 ? 40 * first + *arc : *arc;
        if (std::max(*arc, number) > UINT32_MAX) raise(world_, Row::badObjectIdentifier, tooLarge);
        if (place == 0)
            first = *arc;
        else
            end = std::ranges::copy(ArcOctets{number}.octets(), end).out;
    }
    const auto length = static_cast<std::size_t>(end - contents);
    primitive(type, length, [contents, length](std::uint8_t* at) { fillOctets(at, {contents, length}); });
}

template <Order order>
void Encoder<order>::clockTime(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const TimeType which = type.kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
    const StructText text{world_, load<VyrTimeStruct>(at), which, {rules_.isChecking, rules_.hasCanonicalTexts}};
    octets(type, text.octets());
}

// ---- Components ----

template <Order order>
void Encoder<order>::set(const VyrTypeEntry& type, const std::uint8_t* at)
{
    return rules_.isSorting ? components<false>(type, at) : components<true>(type, at);
}

// An ordinary structure has one tag, and neither additions nor an order of its own. Others are left to components<false>.
template <Order order>
template <bool isOrdinary>
void Encoder<order>::components(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const std::uint16_t* const tagList = tags_ + type.tagIndex;
    if (isOrdinary && (type.flags & VYR_TYPE_EXTENSIBLE || *tagList != 1)) return components<false>(type, at);

    const VyrFieldEntry* unknown = nullptr;
    bool isSorted = false;
    if constexpr (!isOrdinary) {
        if (type.flags & VYR_TYPE_EXTENSIBLE && type.flags & VYR_TYPE_ADDITIONS) checkAdditions(valueOf(type, at));
        unknown = unknownHolder(table_, type);
        // CER wants another order than DER, that of the table.
        isSorted = rules_.isSorting && !rules_.isCer && type.kind == VYR_KIND_SET && !(type.flags & VYR_TYPE_CANONICAL_SET) &&
                   type.count > 1;
    }

    const Tags tags{tagList + 1, isOrdinary ? std::size_t{1} : *tagList};
    const std::size_t start = beginContents(tags);
    if (isSorted) out_.beginParts();
    Frame frames{world_, VYR_FRAME_FIELD};
    const VyrFieldEntry* const fields = table_.fields + type.index;
    std::int32_t number = isForward ? 1 : static_cast<std::int32_t>(type.count);
    for (std::uint32_t left = type.count; left != 0; --left, number += isForward ? 1 : -1) {
        const VyrFieldEntry& field = fields[number - 1];
        if (field.flags & (VYR_FIELD_MAY_BE_ABSENT | VYR_FIELD_DEFAULT)) [[unlikely]]
            if (isLeftOut(type, at, field)) continue;
        const VyrTypeEntry& fieldType = types_[field.type];
        frames.enter(&field, number, fieldType);
        if (!isOrdinary && &field == unknown)
            unknownAdditions(fieldType, at + field.offset, isSorted);
        else
            encode(fieldType, at + field.offset);
        if (isSorted) out_.endPart();
    }
    if (isSorted) out_.endParts(true);
    endContents(tags, start);
}

template <Order order>
bool Encoder<order>::isLeftOut(const VyrTypeEntry& type, const std::uint8_t* at, const VyrFieldEntry& field)
{
    if (isRemoved(field) || !hasCome(valueOf(type, at), field)) return true;
    return rules_.isCanonical && field.flags & VYR_FIELD_DEFAULT && isDefault(world_, field, at + field.offset);
}

// A newer version that has one addition has all before it, except those that may be absent. The members of a group come
// together.
template <Order order>
void Encoder<order>::checkAdditions(const Value& structure)
{
    const VyrFieldEntry* missing = nullptr;
    bool isOneGroup = false; // from the missing field up to here
    const auto fields = fieldsOf(table_, structure.type);
    for (const VyrFieldEntry& field : fields) {
        isOneGroup = isOneGroup && field.flags & VYR_FIELD_GROUP;
        if (!(field.flags & (VYR_FIELD_ADDITION | VYR_FIELD_GROUP)) || isRemoved(field)) continue;
        if (!hasCome(structure, field)) {
            if (missing || field.flags & VYR_FIELD_OPTIONAL) continue;
            missing = &field;
            isOneGroup = (field.flags & VYR_FIELD_GROUP) != 0;
        } else if (missing) {
            world_.frames->field = missing; // for its name
            const auto number = missing - fields.data() + 1;
            raise(world_, isOneGroup ? Row::groupFieldMissing : Row::mandatoryExtensionMissing, number);
        }
    }
}

template <Order order>
void Encoder<order>::choice(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Component chosen = chosenAlternative(valueOf(type, at));
    if (!chosen.hasValue()) raise(world_, Row::badChoiceSelector, chosen.number);
    constructed(type, [&] {
        Frame frames{world_, VYR_FRAME_FIELD};
        frames.enter(chosen.field, chosen.number, *chosen.type);
        if (chosen.state == Component::State::unknown) return unknownAlternative(chosen.value());
        encode(*chosen.type, chosen.place);
    });
}

// ---- Elements ----

// Most arrays have one tag.
template <Order order>
template <Form form>
void Encoder<order>::array(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const auto [elements, count, isOrdinary] = readOrdinary<form>(type, at);
    if (!isOrdinary || tags_[type.tagIndex] != 1) return list(type, at);

    const Tags tags{tags_ + type.tagIndex + 1, 1};
    const std::size_t start = beginContents(tags);
    Frame frames{world_, VYR_FRAME_ELEMENT};
    const VyrTypeEntry& elementType = types_[type.index];
    const auto stride = static_cast<std::ptrdiff_t>(isForward ? type.count : -std::int64_t{type.count});
    const std::uint8_t* element = isForward ? elements : elements - static_cast<std::ptrdiff_t>(count) * stride + stride;
    for (std::uint64_t left = count; left != 0; --left, element += stride) {
        frames.enter(nullptr, static_cast<std::int64_t>(isForward ? count - left + 1 : left), elementType);
        encode(elementType, element);
    }
    endContents(tags, start);
}

template <Order order>
template <Form form>
void Encoder<order>::setOfArray(const VyrTypeEntry& type, const std::uint8_t* at)
{
    return rules_.isSorting ? list(type, at) : array<form>(type, at);
}

template <Order order>
void Encoder<order>::list(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Value list = valueOf(type, at);
    const Elements elements{list, order};
    if (elements.missing()) raise(world_, Row::nullInInput);
    const bool isLinked = list.kind().links != Links::none;
    const bool maySort = rules_.isSorting && list.kind().family == Family::setOf;
    // Linked lists must be walked for their number.
    const bool isCounted = !isLinked || !isForward || maySort || type.flags & VYR_TYPE_SIZE_BOUNDED;
    const std::uint64_t count = !isCounted ? 0 : isLinked ? elements.count() : list.length();
    checkLength(type, count);

    const bool isSorted = maySort && count > 1;
    constructed(type, [&] {
        if (isSorted) out_.beginParts();
        Frame frames{world_, VYR_FRAME_ELEMENT};
        std::int64_t number = isForward ? 1 : static_cast<std::int64_t>(count);
        for (auto element = elements.begin(); element != elements.end(); ++element, number += isForward ? 1 : -1) {
            frames.enter(nullptr, number, elements.elementType());
            encode(elements.elementType(), element.place());
            if (isSorted) out_.endPart();
        }
        if (isSorted) out_.endParts(false);
    });
}

} // namespace vyr::ber
