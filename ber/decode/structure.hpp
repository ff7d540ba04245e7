// What SEQUENCE and SET have in common: components in their places, DEFAULT values, additions of newer versions.
#pragma once

#include <cstdint>
#include <optional>

#include "ber/decode/level.hpp"
#include "coder/decode/kept_additions.hpp"
#include "core/model/defaults.hpp"

namespace vyr::ber::decoding {

// Calls the routine of a component or alternative, with part as its frame. Not for removed ones.
[[gnu::always_inline]] inline void readPart(Decoder& decoder, const Component& component, Header header, std::uint8_t* value,
                                            Frame& part)
{
    part.enter(component.field, component.number, *component.entry);
    decoder.read(*component.ber, header, value + component.offset);
}

// The same for any: reports a removed one, and notes where one lies that a component relation refers to.
void readSpecialPart(Decoder& decoder, const Component& component, Header header, std::uint8_t* value, Frame& part);

class StructureReader
{
public:
    // kept: for types with a holder of unknown additions. It owns memory, and only they pay for its destructor.
    [[gnu::always_inline]] StructureReader(Decoder& decoder, const Type& type, Header header, std::uint8_t* value,
                                           std::optional<KeptAdditions>* kept = nullptr)
        : decoder_{decoder}, type_{type}, value_{value}, kept_{kept}, level_{decoder, header, VYR_FRAME_FIELD}
    {
    }

protected:
    // Numbers run from 1, as in the lookup lists.
    const Component& component(unsigned number) const { return type_.berComponents[number - 1]; }

    [[gnu::always_inline]] void readComponent(const Component& component, Header header)
    {
        if (component.isSpecial) [[unlikely]] {
            if (!component.isRemoved) component.markPresent(value_);
            return readSpecialPart(decoder_, component, header, value_, level_.part());
        }
        component.markPresent(value_);
        readPart(decoder_, component, header, value_, level_.part());
    }

    // For a component that has not come. The value can't tell that: a linked list that came empty is NULL too.
    void fillDefault(const Component& component) const
    {
        if (component.hasDefault) setDefault(decoder_.world, decoder_.table, *component.field, value_);
    }

    // A message about the SEQUENCE or SET that names one of its components.
    [[gnu::cold]] void report(Row row, const Component& component);

    // What may become of an element that belongs to no component.
    [[gnu::cold]] void refuse(Header header);
    void skip(Header header);
    void keep(Header header);

    // When all contents have been read.
    void finishKept() const
    {
        if (kept_ && *kept_) (*kept_)->finish();
    }

    Decoder& decoder_;
    const Type& type_;
    std::uint8_t* const value_;
    std::optional<KeptAdditions>* const kept_;
    Level level_;
};

} // namespace vyr::ber::decoding
