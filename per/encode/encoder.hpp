// The PER encoder: one walk through the value, by the routines that the plan has chosen.
//
//     bit = encoder.write(type, bit, place);
//
// Each family of types has a routine for all its values, with their errors and traces. Where the plan has found a FastForm,
// a fast path runs first: it checks before it writes, and leaves all else to Type::writeSlowPath. While a trace is printed, or
// pointers have to be mapped by the memory manager, BitWriter::hasRoom is false, which turns the fast paths off.
#pragma once

#include <cstdint>

#include "core/model/value.hpp"
#include "per/coder.hpp"
#include "per/encode/bit_writer.hpp"

namespace vyr::per {

class Encoder : public Coder
{
public:
    Encoder(VyrGlobal& world, std::uint32_t flags, OutputBlocks& blocks)
        : Coder{world, flags}, out{world, blocks, !trace && memory::plainHandles(world)}
    {
    }

    Bit write(const Type& type, Bit bit, const std::uint8_t* place) { return type.write(*this, type, bit, place); }

    // The padding is there already: the last field has cleared the rest of its octet.
    Bit align(Bit bit) const { return roundUp(bit, isAligned ? 7 : 0); }

    Value valueOf(const TypePlan& type, const std::uint8_t* at) const { return {world, *type.entry, at}; }

    // The value in a place, or that which the place points to. Raises Row::nullInInput for NULL.
    const std::uint8_t* valueIn(const TypePlan& type, const std::uint8_t* place) const
    {
        const Value value = vyr::valueIn(world, *type.entry, place);
        if (!value) raise(world, Row::nullInInput);
        return value.at;
    }

    BitWriter out;
};

// The routines of a type. fast: nullptr when it has no fast path.
struct Writers
{
    Writer* slow;
    Writer* fast = nullptr;
};

Writers integerWriters(const Type& type);
Writers enumeratedWriters(const Type& type);
Writers booleanWriters();
Writers stringWriters(const Type& type);
Writers arcsWriters(const Type& type);
Writers listWriters(const Type& type);
Writers sequenceWriters(const Type& type);
Writers choiceWriters(const Type& type);

Writer writeNull, writeHugeInteger, writeReal, writeClockTime, writeTime;
Writer writeOpenType, writeContaining;

// A string whose units are octets or bits, wherever they lie.
Bit writeString(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* data, std::uint64_t length);

// Writes a stored encoding as an open type field. type: for traces.
Bit writeEncoding(Encoder& encoder, const Type& type, Bit bit, Octets encoding);

// The same for one that a decoder kept in the holder of unknown additions. type, place: of the string of its octets.
Bit writeKeptEncoding(Encoder& encoder, const Component& holder, const Type& type, Bit bit, const std::uint8_t* place);

// For the routines of vyr/per_time.h.
void writeTimeSetting(VyrGlobal* world, unsigned slot);

} // namespace vyr::per
