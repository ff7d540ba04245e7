// BOOLEAN, NULL, REAL, and times that are held as numbers (X.691 12, 18, 15 and 10.6.5).
#include <array>

#include "coder/decode/placed_real.hpp"
#include "core/base/globals.hpp"
#include "core/primitives/integers.hpp"
#include "per/decode/numbers.hpp"
#include "values/real/contents.hpp"
#include "values/time/struct_reader.hpp"
#include "vyr/per.h"

namespace vyr::per {
namespace {

Bit readBoolean(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    *value = static_cast<std::uint8_t>(decoder.bits.take(bit, 1));
    if (decoder.trace) decoder.trace->value(type, {1, false}, *value != 0 ? "TRUE" : "FALSE");
    return bit;
}

Bit readBit(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    if (!decoder.bits.hasBits(bit + 1)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, value);
    *value = static_cast<std::uint8_t>(decoder.bits.peek(bit, 1));
    return bit + 1;
}

struct RealWork
{
    Decoder& decoder;
    Bit bit;
    std::uint8_t* place;
};

void placeReal(ValueBuilder& builder, const Type& type, std::uint8_t* place, const RealContents& contents)
{
    VyrGlobal& world = builder.world;
    if (type.form == Form::text) {
        std::array<char, 32> room;
        return placeRealText(builder, type, place, contents.toText(room));
    }
    const Target target{builder, type, place};
    if (type.entry->kind == VYR_KIND_REAL)
        return storeReal(world, target.at(), static_cast<int>(type.size), contents.toNumber(world));

    std::uint8_t* const data = target.at() + type.dataOffset;
    storeSigned(world, target.at(), type.lengthWidth, contents.isText(), Row::sizeTooLong);
    if (contents.isText()) return store<void*>(data, builder.copyOf(asOctets(contents.text), 1));
    storeReal(world, data, sizeof(double), contents.toNumber(world));
}

} // namespace

Readers booleanReaders() { return {readBoolean, readBit}; }

Bit readNull(Decoder& decoder, const Type& type, Bit bit, std::uint8_t*)
{
    if (decoder.trace) [[unlikely]]
        decoder.trace->value(type, {}, "NULL");
    return bit;
}

Bit readReal(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    const VyrRoutine routine = published(pointerTbl.perRealDecode);
    if (!routine) decoder.fail(bit, Row::realNotLinked);
    RealWork work{decoder, bit, place};
    callLinked(decoder.world, work, reinterpret_cast<decltype(&vyrPerDecodeReal)>(routine), type.entry);
    return work.bit;
}

Bit readClockTime(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* value)
{
    const bool isBounded = decoder.isCompatible(VYR_COMPAT_INDEXES_AND_BOUNDED_TIMES);
    const std::uint64_t length =
        isBounded ? shortestBoundedTime + readConstrained(decoder, bit, longestBoundedTime - shortestBoundedTime)
                  : readLength(decoder, bit).count;
    std::array<char, 31> room;
    if (length > room.size()) decoder.fail(bit, Row::misencodedValue);
    const std::span<char> characters{room.data(), static_cast<std::size_t>(length)};
    const unsigned width = decoder.isAligned || isBounded ? 8 : 7;
    bit = decoder.align(bit, Row::lengthPaddingNotZero);
    for (char& character : characters) character = static_cast<char>(decoder.bits.take(bit, width));
    const std::string_view shown{characters.data(), characters.size()};
    if (decoder.trace) decoder.trace->value(type, {width * length, true}, decoder.trace->text.quoted(shown));

    const TimeType which = type.entry->kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
    const TimeText text{shown, which};
    if (faultOf(text, which, false) != Row::noMessage) decoder.fail(bit, Row::misencodedValue);
    const VyrTimeStruct time = toStruct(text);
    store<VyrTimeStruct>(value, time);
    if (decoder.has(NOCONSTRAIN)) return bit;
    if (const auto fault = findFieldFault(fieldsOf(time))) decoder.fail(bit, fault->row, fault->value);
    return bit;
}

} // namespace vyr::per

using namespace vyr;

void vyrPerDecodeReal(VyrGlobal* world, const VyrTypeEntry* entry)
{
    auto* const work = per::linkedWork<per::RealWork>(world);
    if (!work || kindInfo(*entry).family != Family::real) return;
    per::Decoder& decoder = work->decoder;
    const per::Length length = per::readLength(decoder, work->bit);
    if (!length.isLast) decoder.fail(work->bit, Row::misencodedValue);
    per::SpillBuffer buffer{*world};
    const Octets octets = per::readOctets(decoder, work->bit, length.count, buffer);
    const RealContents contents = decodeReal(*world, octets, RealRules::canonical);

    const per::Type& type = decoder.typeOf(*entry);
    per::placeReal(decoder.builder, type, work->place, contents);
    if (decoder.trace) decoder.trace->real(type, octets, contents);
}
