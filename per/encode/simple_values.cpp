// BOOLEAN, NULL, REAL, and times that are held as numbers (X.691 12, 18, 15 and 10.6.5).
#include <algorithm>

#include "core/base/globals.hpp"
#include "per/encode/numbers.hpp"
#include "values/real/contents.hpp"
#include "values/time/struct_text.hpp"
#include "vyr/per.h"

namespace vyr::per {
namespace {

Bit writeBoolean(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    if (encoder.trace) encoder.trace->value(type, {1, false}, *value != 0 ? "TRUE" : "FALSE");
    return encoder.out.put(bit, *value != 0, 1);
}

Bit writeBit(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    if (!encoder.out.hasRoom(bit + 1)) [[unlikely]]
        return type.writeSlowPath(encoder, type, bit, value);
    return encoder.out.store(bit, *value != 0, 1);
}

struct RealWork
{
    Encoder& encoder;
    Bit bit;
    const std::uint8_t* value;
};

// Traces show what a decoder will find. Contents that it would refuse are shown as octets.
void traceReal(Encoder& encoder, const Type& type, Octets octets)
{
    std::optional<RealContents> contents;
    quietly(encoder.world, [&] { contents = decodeReal(encoder.world, octets, RealRules::canonical); });
    contents ? encoder.trace->real(type, octets, *contents) : encoder.trace->encoding(type, octets);
}

} // namespace

Writers booleanWriters() { return {writeBoolean, writeBit}; }

Bit writeNull(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t*)
{
    if (encoder.trace) [[unlikely]]
        encoder.trace->value(type, {}, "NULL");
    return bit;
}

Bit writeReal(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const VyrRoutine routine = published(pointerTbl.perRealEncode);
    if (!routine) raise(encoder.world, Row::realNotLinked);
    RealWork work{encoder, bit, value};
    callLinked(encoder.world, work, reinterpret_cast<decltype(&vyrPerEncodeReal)>(routine), type.entry);
    return work.bit;
}

Bit writeClockTime(Encoder& encoder, const Type& type, Bit bit, const std::uint8_t* value)
{
    const TimeType which = type.entry->kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
    const StructText time{encoder.world, load<VyrTimeStruct>(value), which, {.isChecked = !encoder.has(NOCONSTRAIN)}};
    const Octets text = time.octets();
    const bool isBounded = encoder.isCompatible(VYR_COMPAT_INDEXES_AND_BOUNDED_TIMES);
    const unsigned width = encoder.isAligned || isBounded ? 8 : 7;
    if (isBounded) {
        if (text.size() < shortestBoundedTime || text.size() > longestBoundedTime)
            raise(encoder.world, Row::sizeOfString, text.size());
        bit = writeConstrained(encoder, bit, text.size() - shortestBoundedTime, longestBoundedTime - shortestBoundedTime);
    } else {
        bit = writeLength(encoder, bit, text.size());
    }
    bit = encoder.align(bit);
    for (const std::uint8_t character : text) bit = encoder.out.put(bit, character, width);
    if (encoder.trace) encoder.trace->value(type, {width * text.size(), true}, encoder.trace->text.quoted(asText(text)));
    return bit;
}

} // namespace vyr::per

using namespace vyr;

// The contents octets of DER after their length.
void vyrPerEncodeReal(VyrGlobal* world, const VyrTypeEntry* entry)
{
    auto* const work = per::linkedWork<per::RealWork>(world);
    if (!work || kindInfo(*entry).family != Family::real) return;
    per::Encoder& encoder = work->encoder;
    const RealOctets contents = encodeReal(valueAt(*world, *entry, work->value), DecimalStyle::canonical);
    per::SpillBuffer buffer{*world};
    const std::span<std::uint8_t> octets = buffer.room(contents.size()).first(contents.size());
    auto end = octets.begin();
    for (const Octets part : contents.parts()) end = std::ranges::copy(part, end).out;

    // Decoders take no fragments here.
    if (octets.size() >= per::fragmentUnit) raise(*world, Row::badDecimalReal);
    work->bit = per::writeOctets(encoder, work->bit, octets);
    if (encoder.trace) per::traceReal(encoder, encoder.typeOf(*entry), octets);
}
