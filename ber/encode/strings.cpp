// OCTET STRING and the character strings, unless they are held in segments (X.690 8.7, 8.23).
#include "ber/encode/strings.hpp"

#include <array>

#include "core/primitives/utf8.hpp"

namespace vyr::ber::encode {
namespace {

template <Order order>
[[gnu::always_inline]] inline void putOctetString(Encoder<order>& encoder, const Type& type, Octets contents)
{
    encoder.isShort(type, contents.size()) ? encoder.putShort(type, contents) : putLongString(encoder, type, contents);
}

// Starts again from the value for whatever the fast path turned down, and either writes it or
// raises the error that fits.
template <Order order>
[[gnu::noinline]] void writeStringSlowPath(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder.valueOf(type, value), type.form);
    checkLength(encoder, type, data.length);
    // This comes before octets() is asked for, because a marked object doesn't have its data in
    // memory.
    if (data.object != VYR_OBJECT_NONE) return writeSegmentedString(encoder, type, value);

    Octets text = data.octets();
    // "AB" with two spaces behind it becomes "AB", four spaces become one, and an empty string
    // stays empty.
    if (type.form == Form::fixed) {
        // Padding is no part of the string, but one character always stays.
        while (text.size() > 1 && (text.back() == ' ' || text.back() == 0)) text = text.first(text.size() - 1);
    }
    // The check sees the trimmed text. If the call checks nothing, characters that accepts refused
    // are written as they are.
    if (type.family == Family::characterString && encoder.isChecking()) checkCharacters(encoder.world, *type.entry, text);
    putOctetString(encoder, type, text);
}

// The fast path raises no character error itself: when accepts returns false, the slow path
// decides. The test for null data comes first, so accepts isn't handed a null pointer.
template <Form form, bool (*accepts)(Octets), Order order>
void writeString(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const auto [data, length] = plainData<form>(encoder, type, value);
    if (!data || !accepts({data, length})) return writeStringSlowPath(encoder, type, value);
    putOctetString(encoder, type, {data, length});
}

// Characters of two or four octets in the machine's order: BMPString, UniversalString, or a UTF8String that is held like them.
template <class Character, Order order>
void writeWideString(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder.valueOf(type, value), Form::pointer);
    checkLength(encoder, type, data.length);
    if (data.object != VYR_OBJECT_NONE) return writeSegmentedString(encoder, type, value);

    constexpr int width = sizeof(Character);
    const auto characterAt = [&](std::uint64_t index) -> std::uint32_t { return load<Character>(data.data + index * width); };
    const bool isUtf8 = isUtf8String(*type.entry);
    std::uint64_t length = isUtf8 ? 0 : data.units * width;
    // The length must be known before the contents are written, so UTF-8 takes two passes. This
    // one adds up the sizes, 1 + 3 = 4 for U+0041 and U+20AC, and refuses what can't be converted,
    // so convert() needs no checks.
    for (std::uint64_t index = 0; isUtf8 && index < data.units; ++index) {
        const std::uint32_t character = characterAt(index);
        // Each unit is converted alone, so a surrogate is refused even as half of a pair.
        const bool isCharacter = (character < 0xD800 || character > 0xDFFF) && character != 0xFFFE && character != 0xFFFF;
        if (!isCharacter || utf8Size(character) == 0) raise(encoder.world, Row::utf8ConversionFailed, index);
        length += static_cast<unsigned>(utf8Size(character));
    }

    const auto convert = [&](std::uint64_t index, std::uint8_t* place) -> std::size_t {
        const std::uint32_t character = characterAt(index);
        if (isUtf8) return static_cast<std::size_t>(putUtf8(character, place));
        putBigEndian(place, character, width);
        return width;
    };
    if (encoder.isShort(type, length)) {
        // The place for the whole contents is there at once, so both orders fill it from front to
        // back.
        return encoder.putShort(type, static_cast<std::size_t>(length), [&](std::uint8_t* place) {
            for (std::uint64_t index = 0; index < data.units; ++index) place += convert(index, place);
        });
    }
    putString(encoder, type, false, length, [&](auto& out) {
        std::array<std::uint8_t, longestUtf8> octets;
        // Backward, the last character goes first, but the octets within a character keep their
        // order: "AB" as a BMPString is put as 00 42, then 00 41.
        for (std::uint64_t done = 0; done < data.units; ++done)
            out.put(Octets{octets.data(), convert(order == Order::forward ? done : data.units - 1 - done, octets.data())});
    });
}

template <bool (*accepts)(Octets)>
Routine routineForForm(Form form)
{
    switch (form) {
        case Form::varying: return {writeString<Form::varying, accepts>, writeString<Form::varying, accepts>};
        case Form::pointer: return {writeString<Form::pointer, accepts>, writeString<Form::pointer, accepts>};
        case Form::text: return {writeString<Form::text, accepts>, writeString<Form::text, accepts>};
        // Other forms, such as fixed with its padding, need the steps of the slow path, which
        // makes its own character check without accepts.
        default: return {writeStringSlowPath, writeStringSlowPath};
    }
}

} // namespace

Routine stringRoutine(const Type& type)
{
    // The unit is tested first, so a UTF8String held in wide characters never reaches the routines
    // that expect octets.
    if (type.unit == Unit::character2) return {writeWideString<std::uint16_t>, writeWideString<std::uint16_t>};
    if (type.unit == Unit::character4) return {writeWideString<std::uint32_t>, writeWideString<std::uint32_t>};
    if (type.family != Family::characterString || !hasCheckedCharacters(*type.entry))
        return routineForForm<anyOctets>(type.form);
    // No fast path here, so each of these strings gets to checkCharacters when the call checks.
    if (holdsIri(*type.entry)) return {writeStringSlowPath, writeStringSlowPath};
    if (!holdsClockTime(*type.entry)) return routineForForm<isUtf8Text>(type.form);
    return timeType(type.entry->subKind) == TimeType::utc ? routineForForm<isPlainTime<TimeType::utc>>(type.form)
                                                          : routineForForm<isPlainTime<TimeType::generalized>>(type.form);
}

void checkBound(const Context& context, const VyrTypeEntry& type, std::uint64_t length)
{
    // A negative bound means none. Where the NUL counts, a text of 10 characters breaks a bound of
    // 10, as it needs 11.
    if (type.bound >= 0 && length + countsNul(type) > static_cast<std::uint64_t>(type.bound)) {
        constexpr unsigned isStrict = VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE;
        // Both strict flags must be set and the extensible one clear.
        const bool isForbidden =
            context.isChecking() && (type.flags & (isStrict | VYR_TYPE_EXTENSIBLE)) == isStrict && !isClockText(type);
        const bool hasRoom = !kindInfo(type).isSegmented() && (formOf(type) == Form::varying || countsNul(type));
        // Such a string lies in storage of fixed size, so a length beyond it is an error even if
        // the call checks nothing. A string behind a pointer may exceed its bound unless
        // isForbidden holds.
        const bool isInPlace = hasRoom && !(type.flags & VYR_TYPE_POINTER);
        if (isForbidden || isInPlace) raise(context.world, Row::sizeExceeded, length);
    }
    // No encoding holds more units, not even bits. Up to here, converting units to octets can't overflow.
    constexpr std::uint64_t mostUnits = std::uint64_t{8} * UINT32_MAX;
    if (length > mostUnits) raise(context.world, Row::lengthTooLong, length);
}

// The room left carries over between calls, so the octets may come in pieces of any size; 2500 of
// them make segments of 1000, 1000 and 500. In all, a caller must not put more than the
// constructor was told, since no room is left after that.
void CerSegments::put(Octets octets)
{
    while (!octets.empty()) {
        if (room_ == 0) {
            // For bits, the octet that counts the unused ones takes one of the 1000, which leaves
            // 999 for data.
            room_ = std::min(left_, most - isBits_);
            left_ -= room_;
            encoder_.putHeader(isBits_ ? bitStringTag : octetStringTag, false, room_ + isBits_);
            // left_ is already reduced, so 0 marks the last segment, the only one that can have
            // unused bits. A string of 15995 bits fills 2000 octets, cut into 999, 999 and 2, and
            // the last segment begins with 5.
            if (isBits_) encoder_.out.put(static_cast<std::uint8_t>(left_ == 0 ? unusedBits_ : 0));
        }
        const std::size_t count = std::min(static_cast<std::size_t>(room_), octets.size());
        encoder_.out.put(octets.first(count));
        room_ -= count;
        octets = octets.subspan(count);
    }
}

} // namespace vyr::ber::encode
