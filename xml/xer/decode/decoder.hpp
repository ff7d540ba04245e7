// Decodes XER and CXER into values. xer.hpp shows the format.
//
// A routine reads the content of one element. It begins after Token::start and ends with the first token after the content,
// which its caller expects to be the end tag. After Token::empty it reads nothing.
//
//     if (decoder.input.takeTag(component.tag)) decoder.readElement(*component.xer, place, component.tag);
#pragma once

#include <cstdint>
#include <string_view>
#include <utility>

#include "coder/decode/value_builder.hpp"
#include "coder/scratch.hpp"
#include "coder/trace/value_trace.hpp"
#include "values/time/clock_time.hpp"
#include "vyr/flags.h"
#include "xml/text/digit_reading.hpp"
#include "xml/text/type_names.hpp"
#include "xml/xer/decode/plan.hpp"
#include "xml/xer/decode/reader.hpp"

struct VyrXerDecoder : vyr::ValueBuilder
{
    using Type = VyrXerDecType;

    VyrXerDecoder(VyrGlobal& world, std::uint32_t flags)
        : ValueBuilder{world}, text{world}, input{world, text}, types{vyr::xer::decode::typesOf(world)}, flags{flags}
    {
    }

    void read(const Type& type, std::uint8_t* place) { type.read(this, &type, place); }

    // The element whose first tag has been read, up to the end of its last one. name: a TagName, or a string outside the input.
    template <class Name>
    void readElement(const Type& type, std::uint8_t* place, const Name& name)
    {
        const bool hasContent = input.token == vyr::xer::decode::Token::start;
        read(type, place);
        if (hasContent) input.expectEnd(name);
    }

    // Reads the element that the current token opens as a top-level value; returns its handle.
    void* readPdu(const Type& type, bool acceptsAlternativeName);

    // For types whose values are elements: goes to that element. False for a bare item, whose tag is the current token
    // already, and after which nothing is read.
    bool enterContent()
    {
        if (std::exchange(isBareItem, false)) return false;
        requireStartTag();
        input.look();
        return true;
    }
    void requireStartTag()
    {
        if (input.token != vyr::xer::decode::Token::start) input.fail(vyr::Row::xmlStartTagExpected);
    }

    // Row::xmlValueExpected.
    [[noreturn, gnu::cold]] void refuseValue(const Type& type)
    {
        input.failWithName(vyr::Row::xmlValueExpected, type.tag.text);
    }

    // The greatest length of a string or list in this place.
    std::uint64_t limitOf(const Type& type, const std::uint8_t* place) const
    {
        return std::min(has(NOCONSTRAIN) ? type.bound : type.checkedBound, roomFor(type, place));
    }

    const Type& typeOf(const VyrTypeEntry& entry) const { return types[&entry - world.walkTable->types]; }
    bool has(std::uint32_t flag) const { return (flags & flag) != 0; }

    vyr::Scratch text; // shared by the routines of simple values, which never nest
    vyr::xer::decode::Reader input;
    const Type* const types;
    const std::uint32_t flags;
    bool isBareItem = false; // the value that is read next
    vyr::ValueTrace* trace = nullptr;
};

namespace vyr::xer::decode {

using Routine = void(Decoder& decoder, const Type& type, std::uint8_t* place);

Routine readNull, readBoolean, readEnumerated, readClockTime, readNotSupported; // simple_values.cpp
Routine readInteger, readHugeInteger;                                           // integers.cpp
Routine readBinaryReal, readDecimalReal, readMixedReal;                         // reals.cpp
Routine readBitsOrOctets;                                                       // bit_strings.cpp
Routine readCharacters;                                                         // strings.cpp
Routine readArcs, readEncodedOid;                                               // object_identifiers.cpp
Routine readSequence, readChoice, readList;                                     // files of these names
Routine readOpenType, readContaining;                                           // open_types.cpp

// readBitsOrOctets when the first token of the content has been read. hasContent false: there was an empty-element tag.
void readDigitString(Decoder& decoder, const Type& type, std::uint8_t* place, bool hasContent);

// The digits from the current token on, without the white space and comments among them, up to the first tag or other
// character. They are valid until the next read.
Octets readHexDigits(Decoder& decoder);

// The text from the current token on, up to white space or a tag. Row::xmlValueExpected for more than longest characters.
std::string_view readWord(Decoder& decoder, const Type& type, std::size_t longest);

// Fails unless a GeneralizedTime or UTCTime has the only form that CXER allows.
void checkCanonicalForm(Decoder& decoder, const TimeText& time);

// Decimal digits from the current token on; none give 0. Raises Row::unsignedTooLong beyond 64 bits.
[[gnu::always_inline]] inline std::uint64_t readNumber(Decoder& decoder)
{
    Reader& input = decoder.input;
    std::uint64_t number = 0;
    for (; input.isAtDigit(); input.look(Gap::inWord)) {
        number = appendDigit(decoder.world, number, input.character);
        input.continueAt(input.window().data() + appendDigits(number, input.window()));
    }
    return number;
}

inline std::string_view alternativeNameOf(VyrGlobal& world, const Type& type)
{
    return type.hasAttributes ? alternativeName(world, *type.entry) : std::string_view{};
}

} // namespace vyr::xer::decode
