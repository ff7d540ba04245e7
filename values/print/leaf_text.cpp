/*
 * Writes object identifiers and times in value notation, and looks up what a marked object stands
 * for. Identifiers go out arc by arc, encoded ones after a checking pass. A time is put together
 * in a local buffer and written in one go.
 */
#include "values/print/leaf_text.hpp"

#include <array>
#include <cstdlib>

#include "core/model/arcs.hpp"
#include "core/model/pieces.hpp"
#include "values/print/octet_text.hpp"

namespace vyr {
namespace {

// Whether all octets make arcs, and there are any.
bool isWellFormed(const Value& encodedIdentifier)
{
    Arcs arcs{encodedIdentifier};
    bool hasArcs = false;
    while (arcs.next()) hasArcs = true;
    // next also ends at malformed contents. Contents without a single arc are refused too, so
    // empty ones come out as ''H.
    return hasArcs && !arcs.malformed();
}

} // namespace

void writeIdentifier(LineOut& out, const Value& identifier, std::uint64_t most)
{
    if (identifier.kind().family == Family::encodedOid && !isWellFormed(identifier)) {
        const Piece contents = onlyPiece(identifier, formOf(identifier.type));
        return writeHex(out, contents.octets(), most);
    }
    out << '{';
    for (Arcs arcs{identifier}; const auto arc = arcs.next();) out << ' ' << *arc;
    out << " }";
}

void writeTime(LineOut& out, const VyrTypeEntry& type, const VyrTimeStruct& time, bool isUniversal)
{
    std::array<char, 64> room;
    TextOut text{room};
    const auto put = [&](int number, std::size_t digits) {
        if (number < 0) text << '-';
        text.padded(static_cast<std::uint32_t>(std::abs(number)), digits);
    };
    const bool isGeneralized = type.kind == VYR_KIND_GENERALIZEDTIME;
    put(time.year, isGeneralized ? 4 : 2);
    for (const int field : {time.month, time.day, time.hour, time.minute, time.second}) put(field, 2);
    if (isGeneralized) {
        text << '.';
        put(time.millisec, 3);
    }
    if (isUniversal) {
        text << 'Z';
    } else if (time.mindiff != 0) {
        // The sign comes off first, since dividing -330 as it is would give -5 and -30, each with
        // a sign of its own; this way it becomes -0530.
        const int minutes = std::abs(int{time.mindiff});
        text << (time.mindiff < 0 ? '-' : '+');
        put(minutes / 60, 2);
        put(minutes % 60, 2);
    }
    out << '"' << text.text() << '"';
}

const char* fileName(VyrGlobal& world, const std::uint8_t* object)
{
    const auto* const name = static_cast<const char*>(markedObject(world, object).what);
    return name ? name : "";
}

std::intptr_t socketNumber(VyrGlobal& world, const std::uint8_t* object)
{
    // The pointer itself carries the number and is not followed.
    return reinterpret_cast<std::intptr_t>(markedObject(world, object).what);
}

} // namespace vyr
