// Which routines write a type.
#include "per/encode/encoder.hpp"
#include "per/encode/numbers.hpp"

namespace vyr::per {
namespace {

Bit notSupported(Encoder& encoder, const Type& type, Bit, const std::uint8_t*) { raise(encoder.world, rowOfUnsupported(type)); }

[[gnu::noinline]] Bit writeMapped(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* place)
{
    const bool isMissing = !loadPointer(place);
    if (type.family == Family::null) return writeNull(encoder, type, bit, nullptr);
    if (isMissing && type.family == Family::any) return writeLength(encoder, bit, 0);
    if (isMissing && type.entry->kind == VYR_KIND_REAL_DECIMAL) raise(encoder.world, Row::badDecimalReal);
    return type.writeValue(encoder, type, bit, encoder.valueIn(type, place));
}

Bit writePointed(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* place)
{
    const std::uint8_t* const value = loadPointer(place);
    if (!value || !memory::plainHandles(encoder.world)) [[unlikely]]
        return writeMapped(encoder, type, bit, place);
    return type.writeValue(encoder, type, bit, value);
}

Writers writersOf(const Type& type)
{
    switch (isServed(type) ? type.family : Family::none) {
        case Family::integer: return integerWriters(type);
        case Family::hugeInteger: return {writeHugeInteger};
        case Family::enumerated: return enumeratedWriters(type);
        case Family::boolean: return booleanWriters();
        case Family::null: return {writeNull};
        case Family::real: return {writeReal};
        case Family::bitString:
        case Family::octetString:
        case Family::characterString:
        case Family::any:
        case Family::encodedOid: return stringWriters(type);
        case Family::objectIdentifier: return arcsWriters(type);
        case Family::timeStruct: return {writeClockTime};
        case Family::timeText: return {writeTime};
        case Family::structure: return sequenceWriters(type);
        case Family::choice: return choiceWriters(type);
        case Family::setOf:
        case Family::sequenceOf: return listWriters(type);
        case Family::openType: return {writeOpenType};
        case Family::containing: return {writeContaining};
        default: return {notSupported};
    }
}

} // namespace

void chooseWriters(Type& type)
{
    const Writers writers = writersOf(type);
    type.writeSlowPath = writers.slow;
    type.writeValue = writers.fast ? writers.fast : writers.slow;
    type.write = type.isPointer && isServed(type) ? writePointed : type.writeValue;
}

} // namespace vyr::per
