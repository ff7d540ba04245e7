// The BER encoder's part of the plan: for each type its identifier octets, and the routine that suits its form in memory.
#pragma once

#include <cstdint>
#include <span>

#include "core/model/value.hpp"
#include "core/table/coder_plan.hpp"

namespace vyr::ber::encode {

template <Order order>
class Encoder;
struct Type;

// A function template over the direction, instantiated for both: Routine{writeBoolean, writeBoolean}.
struct Routine
{
    void operator()(Encoder<Order::forward>& encoder, const Type& type, const std::uint8_t* value) const
    {
        forward(encoder, type, value);
    }
    void operator()(Encoder<Order::backward>& encoder, const Type& type, const std::uint8_t* value) const
    {
        backward(encoder, type, value);
    }

    void (*forward)(Encoder<Order::forward>&, const Type&, const std::uint8_t* value);
    void (*backward)(Encoder<Order::backward>&, const Type&, const std::uint8_t* value);
};

// Outermost first, each as class << 14 | number. All but the last are explicit.
using Tags = std::span<const std::uint16_t>;

// The identifier and length octets of all tags of a type, as one word. While every length takes one octet, each is the length
// of the contents plus a constant. For [1] EXPLICIT INTEGER with n contents octets:
//
//     definite     A1 02 02 00  +  n * (00 01 00 01)
//     indefinite   A1 80 02 00  +  n * (00 00 00 01)
struct HeaderWord
{
    std::uint64_t with(std::size_t length) const { return octets + length * lengthOctets; }

    std::uint64_t octets;
    std::uint64_t lengthOctets;
};

struct Component : ComponentPlan
{
    const Type* ber;
    const VyrTypeEntry* entry; // of that type
    bool mayBeSkipped;         // has a DEFAULT, is removed, or holds unknown extensions
    bool isAlwaysSent;         // it may be neither skipped nor absent
};

struct Type : TypePlan
{
    void setTags(Tags all);

    Routine write;      // takes the place of a value, which may hold a pointer to it
    Routine writeValue; // takes the value itself

    Tags tags;
    HeaderWord definite;        // stands at the end of its word
    HeaderWord indefinite;      // stands at the start
    std::uint32_t headerSize;   // octets of either
    std::uint32_t endSize;      // end-of-contents octets that the indefinite form needs
    std::uint32_t shortLengths; // the words serve contents shorter than this; 0: the header exceeds a word

    // Strings and lists: a length below this breaks no bound. 0 when the data may be a marked object.
    std::uint32_t allowedLengths;

    const Type* berElement;
    const Component* berComponents;
    std::span<const Component> unsorted; // of a SET: the run of components that DER must sort; the others are in tag order
    bool hasMandatoryAdditions;
};

// By type index.
const Type* makeTypes(PlanMaker& maker);
inline const Type* typesOf(VyrGlobal& world) { return coderPlan<makeTypes>(world, PlanSlot::berEncoder); }

// The routine for a type's values, from the file of that name.
Routine integerRoutine(const VyrControlTable& table, const Type& type);
Routine simpleValueRoutine(const Type& type);
Routine objectIdentifierRoutine(const Type& type);
Routine stringRoutine(const Type& type);
Routine bitStringRoutine(const Type& type);
Routine listRoutine(const Type& type);
Routine openTypeRoutine(const Type& type);
Routine sequenceRoutine(const Type& type);
extern const Routine writeChoice, writeSegmentedString;

// encoder.cpp
extern const Routine writePointed, writeNotSupported;

// Like Type::write, these take the place of a value. For the holder of the extensions that a decoder did not know
// (extensions.cpp), and for any value in a call that is traced (trace.cpp).
extern const Routine writeUnknownAdditions, writeUnknownAdditionsSorted, writeUnknownAlternative;
extern const Routine writeTraced;

} // namespace vyr::ber::encode
