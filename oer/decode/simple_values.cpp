// BOOLEAN, NULL, and the times that are held as numbers.
#include "oer/decode/decoder.hpp"
#include "values/time/struct_reader.hpp"

namespace vyr::oer {

// Reads values that need little more than a check and a store: a truth value, NULL, and times kept
// as a structure of numbers. A time passes through three stages: its length, its text, and the
// ranges of its fields.
void readBoolean(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    // Any octet other than 0 is taken as TRUE.
    const bool isTrue = decoder.input.octet() != 0;
    if (decoder.trace) [[unlikely]]
        decoder.trace->leaf(type, 1, isTrue ? "TRUE" : "FALSE");
    *Target{decoder, type, place}.at() = isTrue;
}

void readNull(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    if (decoder.trace) decoder.trace->leaf(type, 0, "NULL");
    // NULL has no octets to store, but the target is still set up for its place.
    const Target target{decoder, type, place};
}

void readClockTime(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    constexpr std::uint32_t longest = 32;
    VyrGlobal& world = decoder.world;
    const std::uint32_t length = decoder.length();
    if (length < 2) raise(world, Row::inconsistentLengths);
    // Both limits are checked before the contents are taken, so 33 characters are refused by the
    // length alone.
    if (length > longest) raise(world, Row::misencodedValue);
    const std::string_view characters = asText(decoder.contents(length));
    const TimeText text{characters, timeTypeOf(type)};
    // toStruct relies on text of the right form, so this check is not waived; NOCONSTRAIN waives
    // only the field ranges below.
    if (faultOf(text, timeTypeOf(type), false) != Row::noMessage) raise(world, Row::misencodedValue);
    if (decoder.trace) decoder.trace->leaf(type, 8 * length, characters);

    const VyrTimeStruct time = toStruct(text);
    if (const auto wrong = findFieldFault(fieldsOf(time)); wrong && !decoder.has(NOCONSTRAIN))
        raise(world, wrong->row, wrong->value);
    store<VyrTimeStruct>(Target{decoder, type, place}.at(), time);
}

void readNotSupported(Decoder& decoder, const Type& type, std::uint8_t*)
{
    raise(decoder.world, Row::notImplementedYet, type.entry->kind);
}

} // namespace vyr::oer
