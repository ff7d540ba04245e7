/*
 * Checks that the encodings stored inside a value are binary and not XML and, under BER, DER or
 * CER, that each is one BER value. During a conversion, noteDigits collects the handles of
 * encodings that came as digits. checkStoredAreBinary sorts them and walks the value with check,
 * which calls itself for nested values and hands stored octets to checkEncoding. A noted handle is
 * spared the XML test, so the notes must be complete before the walk; forgetDigits empties them.
 */
#include "xml/stored_binary.hpp"

#include <algorithm>

#include "coder/contents_type.hpp"
#include "coder/encode/stored_ber.hpp"
#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "core/notes/notes.hpp"
#include "xml/text/fragment_check.hpp"
#include "xml/text/writer.hpp"

namespace vyr {
namespace {

bool cameAsDigits(const VyrGlobal& world, const void* handle)
{
    const WorldNotes* const notes = findNotes(world);
    // The search needs digitEncodings in order. noteDigits appends unsorted, so
    // checkStoredAreBinary sorts before it walks.
    return notes && std::ranges::binary_search(notes->digitEncodings, handle);
}

// held: the pointer to the encoding as the value holds it.
void checkEncoding(VyrGlobal& world, const void* held, const std::uint8_t* data, std::uint64_t length)
{
    if (!data || length == 0) return;
    const Octets octets{data, static_cast<std::size_t>(length)};
    const bool hasTags = world.encRules == VYR_BER || world.encRules == VYR_DER || world.encRules == VYR_CER;
    const bool isXml = !cameAsDigits(world, held) && isWellFormedXml(asText(octets), Fragment::oneElement);
    // Four octets "<a/>" raise the error under any rules unless their handle was noted. A noted
    // handle still has to pass the BER test where the rules have tags.
    if (isXml || (hasTags && !isOneBerValue(octets))) raise(world, Row::misencodedValue);
}

void check(const Value& value)
{
    if (!value) return;
    VyrGlobal& world = value.world;
    Frame frame{world, value.type};
    const auto checkComponent = [&](const Component& component) {
        if (!component.hasValue()) return;
        frame.descend(*component.field, component.number);
        if (component.state == Component::State::unknown)
            raise(world, Row::exerAnyElementFormat, "an unknown extension in XML");
        check(component.value());
    };
    const auto checkContents = [&](const VyrTypeEntry& type, const std::uint8_t* decoded) {
        check(valueIn(world, type, value.mapped(decoded, placeSize(type))));
    };

    const KindInfo& kind = value.kind();
    if (kind.family == Family::any) {
        for (const Piece piece : Pieces{value}) checkEncoding(world, piece.held, piece.data, piece.units);
    } else if (kind.family == Family::structure) {
        for (const Component component : Components{value}) checkComponent(component);
    } else if (kind.family == Family::choice) {
        checkComponent(chosenAlternative(value));
    } else if (kind.isList()) {
        std::int64_t number = 0;
        for (const Value element : Elements{value}) {
            frame.descendToElement(++number);
            check(element);
        }
    } else if (kind.family == Family::openType) {
        const OpenTypeParts parts = openTypeParts(value);
        // The encoding and the decoded value are checked independently, so an open type that holds
        // both gets both checks.
        if (parts.length != 0)
            checkEncoding(world, parts.encoding, heldData(value, parts.encoding, parts.length).data, parts.length);
        if (parts.decoded && parts.pdu != 0) checkContents(contentsType(world, parts.pdu), parts.decoded);
    } else if (kind.family == Family::containing) {
        const ContainedParts parts = containedParts(value.table(), value.type);
        const std::uint8_t* const decoded = parts.decoded ? loadPointer(value.at + parts.decoded->offset) : nullptr;
        if (!parts.decoded || parts.rules != -1) return; // its octets are the same under all rules
        // A decoded value is walked in place of the octets, which are then not looked at.
        if (decoded) return checkContents(contentsType(world, parts.pdu), decoded);
        const Value kept = valueIn(world, value.table().types[parts.encoded->type], value.at + parts.encoded->offset);
        // A piece counts in the unit of its kind, while checkEncoding expects octets.
        for (const Piece piece : Pieces{kept})
            checkEncoding(world, piece.held, piece.data, octetsOf(kept.kind().unit, piece.units));
    }
}

} // namespace

void noteDigits(VyrGlobal& world, const void* handle)
{
    // Outside a conversion nothing is noted.
    if (isConverting(world)) notesOf(world).digitEncodings.push_back(handle);
}

void forgetDigits(VyrGlobal& world)
{
    if (WorldNotes* const notes = findNotes(world)) notes->digitEncodings = {};
}

int checkStoredAreBinary(VyrGlobal& world, int pdu, const void* value)
{
    if (WorldNotes* const notes = findNotes(world)) std::ranges::sort(notes->digitEncodings);
    bool isWalking = false;
    auto endWalk = [&](Call&) {
        if (isWalking) memory::endValueWalk(world, value);
    };
    auto walk = [&](Call& call) {
        const VyrTypeEntry& type = resolvePdu(world, pdu);
        call.top.number = pdu;
        // Set after resolvePdu and before beginWalk: if the type can't be resolved, endWalk has no
        // walk to end, but a failure from beginWalk on leaves one that it must end.
        isWalking = true;
        check(beginWalk(world, type, value));
        endWalk(call);
    };
    return runCall(world, {Registry::xerEncoder, Direction::encode}, world.encFlags, walk, endWalk);
}

} // namespace vyr
