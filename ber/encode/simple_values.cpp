// BOOLEAN, NULL, REAL and the time types.
#include <algorithm>
#include <array>
#include <string_view>

#include "ber/encode/strings.hpp"
#include "ber/real.hpp"
#include "values/time/iso_time.hpp"
#include "values/time/struct_text.hpp"

namespace vyr::ber::encode {
namespace {

template <Order order>
void writeBoolean(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    static constexpr std::uint8_t contents[] = {0x00, 0xFF}; // X.690 11.1
    // Any octet but zero means TRUE and becomes 0xFF, so a stored 1 is written as 0xFF.
    encoder.putPrimitive(type, {&contents[*value != 0], 1});
}

template <Order order>
void writeNull(Encoder<order>& encoder, const Type& type, const std::uint8_t*)
{
    encoder.putPrimitive(type, {});
}

template <Order order>
void writeReal(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const DecimalStyle style = encoder.hasCanonicalForms() ? DecimalStyle::canonical : DecimalStyle::asWritten;
    const RealOctets contents = realEncoder(encoder.world)(encoder.valueOf(type, value), style);
    // Joins the parts without a gap. It writes exactly contents.size() octets, the size that both
    // paths below announce.
    const auto fill = [&](std::uint8_t* place) {
        for (const Octets part : contents.parts()) place = std::copy(part.begin(), part.end(), place);
    };
    if (encoder.isShort(type, contents.size())) return encoder.putShort(type, contents.size(), fill);
    encoder.putPrimitive(type, contents.size(), [&] { encoder.out.putFilled(contents.size(), fill); });
}

template <Order order>
void writeClockTime(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    // Any kind but UTCTime is treated as GeneralizedTime.
    const TimeType which = type.entry->kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
    const StructText text{
        encoder.world, load<VyrTimeStruct>(value), which, {encoder.isChecking(), encoder.hasCanonicalForms()}};
    encoder.putPrimitive(type, text.octets());
}

// Needs a point or comma and at least one digit after it, all of them zeros: ".000" passes, while
// ".", ".5" and "Z" don't.
bool isZeroFraction(std::string_view text)
{
    return text.size() > 1 && (text[0] == '.' || text[0] == ',') && text.find_first_not_of('0', 1) == text.npos;
}

// X.690 8.26. The result lies in the value, in room or in a block of the call.
std::string_view timeContents(const Context& context, const Type& type, const std::uint8_t* value, std::span<char> room)
{
    VyrGlobal& world = context.world;
    const Piece data = dataOf(context.valueOf(type, value), Form::text);
    // The bound applies to the text as the value holds it, before the canonical form changes its
    // length.
    checkLength(context, type, data.length);
    std::string_view text = asText(data.octets());

    if (context.hasCanonicalForms()) {
        const std::size_t size = text.size() + 32; // the canonical form may be the longer one
        // With the caller's 256 characters, texts of up to 224 fit in room; longer ones get a
        // block of the call, which the result may still refer to after the return.
        TextOut canonical{size <= room.size() ? room : std::span{reinterpret_cast<char*>(callBlock(world, size)), size}};
        if (!writeCanonicalTime(world, text, canonical)) raise(world, Row::timeOutOfRange);
        text = canonical.text();
    }

    const std::string_view pattern = timePattern(type.entry->subKind);
    // Without this, the loop could read past the end of a short text.
    if (text.size() < pattern.size()) raise(world, Row::timeOutOfRange);
    std::size_t digits = 0;
    // A 0 in the pattern keeps the character at its place, and anything else must match and is
    // dropped: under 00:00:00, "12:30:05" becomes "123005". The canonical text may itself lie in
    // room, but digits never gets ahead of i, so no character is overwritten before it is read.
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == '0')
            room[digits++] = text[i];
        else if (pattern[i] != text[i])
            raise(world, Row::timeOutOfRange);
    }
    // A TIME is written as it is, a DURATION without its P.
    const std::string_view rest = text.substr(pattern.size());
    // A pattern without a 0 has only been compared as a prefix, so nothing was copied to room and
    // the rest is returned where it lies.
    if (digits == 0) return rest;
    // The others have no place for a zone or a fraction, but one of zeros says nothing.
    if (!rest.empty() && !(pattern.ends_with(":00") && isZeroFraction(rest))) raise(world, Row::timeOutOfRange);
    return {room.data(), digits};
}

template <Order order>
void writeTimeText(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    // The contents may point into this array, so it has to live until they are put out.
    std::array<char, 256> room;
    const std::string_view contents = timeContents(encoder, type, value, room);
    encoder.putPrimitive(type, asOctets(contents));
}

} // namespace

Routine simpleValueRoutine(const Type& type)
{
    switch (type.family) {
        case Family::boolean: return {writeBoolean, writeBoolean};
        case Family::null: return {writeNull, writeNull};
        case Family::real: return {writeReal, writeReal};
        case Family::timeStruct: return {writeClockTime, writeClockTime};
        // Every family without a case above ends up here, so a new one that isn't a time text
        // needs its own case.
        default: return {writeTimeText, writeTimeText};
    }
}

} // namespace vyr::ber::encode
