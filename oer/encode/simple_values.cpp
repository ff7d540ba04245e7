// BOOLEAN, NULL, and the times that are held as numbers.
#include "oer/encode/encoder.hpp"
#include "values/time/struct_text.hpp"

namespace vyr::oer {

void writeBoolean(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    if (encoder.trace) [[unlikely]]
        encoder.trace->leaf(type, 1, *value ? "TRUE" : "FALSE");
    // Any octet but 0 counts as true and is sent as 0xFF, whatever value it has in memory.
    encoder.out.put(*value ? std::uint8_t{0xFF} : std::uint8_t{0});
}

// A NULL has no contents, so nothing is put out and its value is never looked at.
void writeNull(Encoder& encoder, const Type& type, const std::uint8_t*)
{
    if (encoder.trace) encoder.trace->leaf(type, 0, "NULL");
}

void writeClockTime(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    // The struct is turned into text before anything is written. NOCONSTRAIN switches the check of
    // its fields off.
    const StructText text{encoder.world,
                          load<VyrTimeStruct>(value),
                          timeTypeOf(type),
                          {.isChecked = !encoder.has(NOCONSTRAIN), .isStrict = false}};
    encoder.putWithLength(text.octets());
    if (encoder.trace) encoder.trace->leaf(type, 8 * text.octets().size(), asText(text.octets()));
}

// Stands in for a write function and raises before it puts out anything.
void writeNotSupported(Encoder& encoder, const Type& type, const std::uint8_t*)
{
    raise(encoder.world, Row::notImplementedYet, type.entry->kind);
}

} // namespace vyr::oer
