// Which routines read a type.
#include "per/decode/decoder.hpp"

namespace vyr::per {
namespace {

// Chosen when the readers are set up, but it fails no sooner than a value of the type is read. A
// type that merely contains such a component can still be decoded if it is absent.
Bit notSupported(Decoder& decoder, const Type& type, Bit bit, std::uint8_t*) { decoder.fail(bit, rowOfUnsupported(type)); }

[[gnu::noinline]] Bit readPointed(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    // Makes the block and links it from place, then the value's reader fills the block as if the
    // value lay there directly.
    const Target target{decoder.builder, type, place};
    return type.readValue(decoder, type, bit, target.at());
}

// For values without components. No note points into their block, so it needs no Target.
Bit readPointedLeaf(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    // The shortcut needs a builder that can link blocks directly; otherwise the general route
    // through Target does the work.
    if (!decoder.builder.linksDirectly()) [[unlikely]]
        return readPointed(decoder, type, bit, place);
    return type.readValue(decoder, type, bit, decoder.builder.linkZeroed(place, type.size));
}

// An empty result means that the family isn't read by a value reader, and chooseReaders then asks
// readersOfPlace.
Readers readersOfValue(const Type& type)
{
    switch (type.family) {
        case Family::integer: return integerReaders(type);
        case Family::enumerated: return enumeratedReaders(type);
        case Family::boolean: return booleanReaders();
        case Family::null: return {readNull};
        case Family::timeStruct: return {readClockTime};
        case Family::structure: return sequenceReaders(type);
        case Family::choice: return choiceReaders(type);
        default: return {};
    }
}

Readers readersOfPlace(const Type& type)
{
    // A type that isn't served is treated as having no family, so it ends in notSupported like an
    // unknown one.
    switch (isServed(type) ? type.family : Family::none) {
        case Family::hugeInteger: return {readHugeInteger};
        case Family::real: return {readReal};
        case Family::bitString:
        case Family::octetString:
        case Family::characterString:
        case Family::any:
        case Family::encodedOid: return stringReaders(type);
        case Family::objectIdentifier: return arcReaders();
        case Family::timeText: return {readTime};
        case Family::setOf:
        case Family::sequenceOf: return listReaders(type);
        case Family::openType: return {readOpenType};
        case Family::containing: return {readContaining};
        default: return {notSupported};
    }
}

} // namespace

// Value readers take the address of the value itself, so a pointer needs a wrapper in front of
// them. Place readers get the place as it is and deal with pointers on their own. Fast readers
// call readSlowPath when they give up, so it must be set for every type.
void chooseReaders(Type& type)
{
    const Readers ofValue = readersOfValue(type);
    const Readers readers = ofValue.slow ? ofValue : readersOfPlace(type);
    type.readSlowPath = readers.slow;
    // The wrappers call readValue with the block's address. It must stay the unwrapped reader, or
    // a wrapper would call itself.
    type.readValue = readers.fast ? readers.fast : readers.slow;
    type.read = type.readValue;
    if (type.isPointer && ofValue.slow) type.read = type.componentCount == 0 ? readPointedLeaf : readPointed;
}

} // namespace vyr::per
