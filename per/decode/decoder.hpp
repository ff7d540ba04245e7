// The PER decoder: it builds the value by the routines that the plan has chosen.
//
//     bit = decoder.read(type, bit, place);
//
// Each family of types has a routine for all its encodings, with their errors and traces. Where the plan has found a
// FastForm, a fast path runs first: it reads only bits that need no refill, and leaves all else to Type::readSlowPath.
#pragma once

#include <cstdint>

#include "coder/decode/input.hpp"
#include "coder/decode/value_builder.hpp"
#include "per/coder.hpp"
#include "per/decode/bit_reader.hpp"

namespace vyr::per {

class Decoder : public Coder
{
public:
    Decoder(VyrGlobal& world, std::uint32_t flags)
        : Coder{world, flags}, input{world}, bits{world, input, !trace}, builder{world}
    {
    }

    Bit read(const Type& type, Bit bit, std::uint8_t* place) { return type.read(*this, type, bit, place); }

    // Reads a top-level value: a PDU, or the contents of an open type. Advances `bit`.
    void* wholeValue(const Type& type, Bit& bit)
    {
        return builder.wholeValue(type, [&](std::uint8_t* place) { bit = read(type, bit, place); });
    }

    bool isStrict() const { return has(STRICT_ENCODING_DECODING_RULES); }
    bool isRelaxed() const { return has(VYR_RELAXED); }

    // Passes over the padding of the aligned variant. Strict decoding raises the row unless it is zero.
    Bit align(Bit bit, Row notZero = Row::paddingNotZero)
    {
        if (!isAligned || bit % 8 == 0) return bit;
        if (isStrict() && bits.peek(bit, 8 - bit % 8) != 0) fail(bit, notZero);
        return roundUp(bit, 7);
    }

    // Ends the call, which then has read the input up to bit.
    [[noreturn, gnu::cold]] void fail(Bit bit, Row row, Detail detail = {});

    Input input;
    BitReader bits;
    ValueBuilder builder;
};

// The routines of a type. fast: nullptr when it has no fast path.
struct Readers
{
    Reader* slow;
    Reader* fast = nullptr;
};

// These take the address of the value itself.
Readers integerReaders(const Type& type);
Readers enumeratedReaders(const Type& type);
Readers booleanReaders();
Readers sequenceReaders(const Type& type);
Readers choiceReaders(const Type& type);
Reader readNull, readClockTime;

// These take its place, which may hold a pointer: they allocate the value's blocks themselves.
Readers stringReaders(const Type& type);
Readers listReaders(const Type& type);
Readers arcReaders();
Reader readHugeInteger, readReal, readTime, readOpenType, readContaining;

// For the routines of vyr/per_time.h.
void readTimeSetting(VyrGlobal* world, unsigned slot);

} // namespace vyr::per
