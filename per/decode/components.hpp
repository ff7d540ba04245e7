// Decoding one component of a SET, SEQUENCE or CHOICE.
#pragma once

#include <algorithm>

#include "coder/decode/relations.hpp"
#include "core/call/frame.hpp"
#include "per/decode/decoder.hpp"

namespace vyr::per {

// value: of the type that has the component.
inline Bit readComponent(Decoder& decoder, Frame& part, const Component& component, Bit bit, std::uint8_t* value)
{
    part.enter(component);
    if (component.isRemoved) {
        const OutsideParts outside{part};
        decoder.fail(bit, Row::removedFieldNamed, component.number);
    }
    std::uint8_t* const place = value + component.offset;
    bit = decoder.read(*component.per, bit, place);
    noteComponent(decoder.builder, component, place);
    return bit;
}

// Whether the root has no part in component relations, and no removed component.
inline bool hasPlainRoot(const Type& type)
{
    return !RelationScope::isNeeded(*type.entry) &&
           std::ranges::none_of(type.root, [](const Component& one) { return one.isRemoved || one.isReferenced; });
}

} // namespace vyr::per
