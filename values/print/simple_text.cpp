/*
 * Turns a simple value into one line of text in a block from vyrMalloc. The value is written
 * twice: first into a room too small for the text, which yields its length, then into a block of
 * the right size, so both passes must produce the same characters. write() picks the notation by
 * the kind's family and hands strings to writeString(), which looks at one piece only. A false
 * result means that there is no text, and the caller gets a null pointer. REAL values skip both
 * passes and go to the routine in world.block.
 */
#include "values/print/simple_text.hpp"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

#include "core/model/huge_integer.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/integers.hpp"
#include "core/table/string_types.hpp"
#include "values/print/character_text.hpp"
#include "values/print/leaf_text.hpp"
#include "values/print/line_out.hpp"
#include "values/print/octet_text.hpp"
#include "vyr/memory.h"
#include "vyr/values.h"

namespace vyr {
namespace {

// Decimal when 32 bits hold the number, with or without a sign.
bool writeHugeInteger(LineOut& out, HugeInteger number)
{
    const Octets octets = number.octets;
    if (octets.empty()) return false;
    // In a negative number of more than four octets, a leading FF before an octet with its top bit
    // set only repeats the sign. So FF 80 00 00 00 is still -2147483648 and comes out in decimal,
    // as does 00 FF FF FF FF, which is 4294967295.
    const bool hasFiller = octets.size() > 4 && number.isNegative() && octets[0] == 0xFF && octets[1] >= 0x80;
    if (octets.size() <= 4 || (octets.size() == 5 && (octets[0] == 0 || hasFiller))) {
        out << (number.isSigned ? twosComplement(octets) : static_cast<std::int64_t>(bigEndian(octets)));
        return true;
    }
    out << "0x";
    // The filler is left out, but a leading 00 stays: FF 80 00 00 00 00 gives 0x8000000000.
    for (const std::uint8_t octet : octets.subspan(hasFiller ? 1 : 0))
        out << "0123456789abcdef"[octet >> 4] << "0123456789abcdef"[octet & 0xF];
    return true;
}

void writeCharacters(LineOut& out, const Value& string, const Pieces& pieces)
{
    const Coding coding = codingOf(string.type);
    const bool isWide = coding == Coding::characters2 || coding == Coding::characters4;
    using enum StringTag;
    constexpr StringTag withNumbers[] = {teletexString, videotexString, ia5String, graphicString, generalString};
    const bool hasNumbers = isWide || std::ranges::find(withNumbers, stringTag(string.type)) != std::end(withNumbers);
    const PrintStyle style{.comma = ",", .showsAll = !hasNumbers};
    // One piece is the whole string here, because write() has refused segmented kinds.
    writeCharacters(out, {{std::counted_iterator{pieces.begin(), 1}}, isWide ? coding : Coding::octets}, style);
}

bool writeString(LineOut& out, const Value& string)
{
    const Pieces pieces{string};
    const Piece piece = *pieces.begin();
    if (piece.object == VYR_FILE) {
        out << fileName(string.world, piece.held);
        return true;
    }
    if (piece.object == VYR_SOCKET) {
        out << static_cast<std::uint32_t>(socketNumber(string.world, piece.held));
        return true;
    }
    // A piece in another kind of object has no text. This must be settled before piece.data is
    // read below.
    if (piece.object != VYR_OBJECT_NONE) return false;

    const Octets octets{piece.data, static_cast<std::size_t>(octetsOf(string.kind().unit, piece.units))};
    switch (string.kind().family) {
        case Family::hugeInteger: return writeHugeInteger(out, {octets, isSigned(string.type)});
        case Family::characterString: writeCharacters(out, string, pieces); return true;
        case Family::bitString: {
            BitText text{out, noLimit};
            // A bit string kept as an integer prints as an empty one when the integer is 0,
            // whatever its unit count.
            const bool isZero = string.type.kind == VYR_KIND_BIT_STRING_INT && bigEndian(octets) == 0;
            text.add(piece.data, isZero ? 0 : piece.units);
            text.end();
            return true;
        }
        default: writeHex(out, octets); return true;
    }
}

bool write(LineOut& out, const Value& value)
{
    const VyrTypeEntry& type = value.type;
    const KindInfo& kind = value.kind();
    if (kind.isSegmented()) return false;
    switch (kind.family) {
        case Family::null: out << "NULL"; return true;
        case Family::boolean: out << (value.load<std::uint8_t>() ? "TRUE" : "FALSE"); return true;
        case Family::integer:
        case Family::enumerated:
            if (kind.isSigned)
                out << value.signedAt(0, type.lenWidth);
            else
                out << value.unsignedAt(0, type.lenWidth);
            return true;
        case Family::hugeInteger:
        case Family::bitString:
        case Family::octetString:
        case Family::any:
        case Family::characterString: return writeString(out, value);
        case Family::encodedOid:
            // An encoding without octets has no arcs to write, so it is refused before it joins
            // the path of the object identifiers.
            if (onlyPiece(value, formOf(type)).units == 0) return false;
            [[fallthrough]];
        case Family::objectIdentifier: writeIdentifier(out, value); return true;
        case Family::timeStruct: {
            const auto time = value.load<VyrTimeStruct>();
            writeTime(out, type, time, time.utc != 0);
            return true;
        }
        default: return false;
    }
}

bool writeInto(TextOut& text, const Value& value)
{
    LineOut out{text};
    const bool hasText = write(out, value);
    // What LineOut still holds must reach text before the caller asks for missing() or hands out
    // the block.
    out.flush();
    return hasText;
}

} // namespace

char* allocateSimpleText(const Value& value)
{
    VyrGlobal& world = value.world;
    if (!value) return nullptr;
    if (value.kind().family == Family::real) {
        const auto display = world.block ? world.block->realDisplay : nullptr;
        return display ? display(&world, &value.type, value.at) : nullptr;
    }
    std::array<char, 1> none;
    TextOut measure{none};
    if (!writeInto(measure, value)) return nullptr;
    // The single character of none is kept for the terminating zero, so missing() is the full
    // length of the text and the block needs one more.
    const std::size_t size = measure.missing() + 1;
    auto* const block = static_cast<char*>(vyrMalloc(&world, size));
    if (!block) return nullptr;
    TextOut text{{block, size}};
    writeInto(text, value);
    return block;
}

} // namespace vyr
