// What SEQUENCE and SET have in common: components in their places, DEFAULT values, additions of newer versions.
#pragma once

#include <cstdint>
#include <optional>

#include "ber/decode/level.hpp"
#include "coder/decode/kept_additions.hpp"
#include "core/model/defaults.hpp"

namespace vyr::ber::decode {

// Calls the routine of a component or alternative, with part as its frame. Not for removed ones.
[[gnu::always_inline]] inline void readPart(Decoder& decoder, const Component& component, Header header, std::uint8_t* value,
                                            Frame& part)
{
    part.enter(component.field, component.number, *component.entry);
    decoder.read(*component.ber, header, value + component.offset);
}

// The same where Component::isRemovedOrReferenced. A removed one is reported and skipped; the place of a referenced one is
// noted for the component relations.
void readRemovedOrReferenced(Decoder& decoder, const Component& component, Header header, std::uint8_t* value, Frame& part);

[[gnu::always_inline]] inline void readComponent(Decoder& decoder, const Component& component, Header header,
                                                 std::uint8_t* value, Frame& part)
{
    if (component.isRemovedOrReferenced) [[unlikely]] {
        if (!component.isRemoved) component.markPresent(value);
        return readRemovedOrReferenced(decoder, component, header, value, part);
    }
    component.markPresent(value);
    readPart(decoder, component, header, value, part);
}

// For types with a holder of unknown additions. It owns memory, and only their routines pay for its destructor.
using Kept = std::optional<KeptAdditions>;

// The base of what SEQUENCE and SET do about elements without a component, and components without an element.
class Mismatches
{
public:
    Mismatches(Decoder& decoder, const Type& type, std::uint8_t* value, Frame& part, Kept* kept)
        : decoder_{decoder}, type_{type}, value_{value}, part_{part}, kept_{kept}
    {
    }

protected:
    // Numbers run from 1, as in the lookup lists.
    const Component& component(unsigned number) const { return type_.berComponents[number - 1]; }
    unsigned count() const { return type_.componentCount; }

    // A message about the SEQUENCE or SET that names one of its components.
    [[gnu::cold]] void report(Row row, const Component& component);

    // What may become of an element that belongs to no component.
    [[gnu::cold]] void refuse(Header header);
    void skip(Header header);
    void keep(Header header);

    Decoder& decoder_;
    const Type& type_;
    std::uint8_t* const value_;
    Frame& part_;
    Kept* const kept_;
};

} // namespace vyr::ber::decode
