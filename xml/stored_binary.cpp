#include "xml/stored_binary.hpp"

#include <span>

#include "coder/contents_type.hpp"
#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "core/model/components.hpp"
#include "core/model/elements.hpp"
#include "core/model/facts.hpp"
#include "core/model/pieces.hpp"
#include "xml/text/fragment_check.hpp"
#include "xml/text/writer.hpp"

namespace vyr {
namespace {

// X.690 8.1. Contents of a definite length are skipped.
bool isOneBerValue(std::span<const std::uint8_t> octets)
{
    std::uint64_t at = 0;
    const auto next = [&] { return at++ < octets.size() ? octets[static_cast<std::size_t>(at - 1)] : 0; };
    std::size_t indefinite = 0;
    do {
        const int identifier = next();
        for (bool more = (identifier & 0x1F) == 0x1F; more;) more = (next() & 0x80) != 0;
        const int first = next();
        std::uint64_t length = first < 0x80 ? first : 0;
        for (int i = 0x80; i < first && length <= octets.size(); ++i) length = length << 8 | next();
        if (length > octets.size()) return false;
        at += length;
        if (identifier == 0 && (first != 0 || indefinite-- == 0)) return false;
        if (first == 0x80 && !(identifier & 0x20)) return false;
        indefinite += first == 0x80;
    } while (indefinite != 0 && at < octets.size());
    return indefinite == 0 && at == octets.size();
}

void checkEncoding(VyrGlobal& world, const std::uint8_t* data, std::uint64_t length)
{
    if (!data || length == 0) return;
    const std::span octets{data, static_cast<std::size_t>(length)};
    const bool hasTags = world.encRules == VYR_BER || world.encRules == VYR_DER || world.encRules == VYR_CER;
    if (isWellFormedXml(asText(octets), Fragment::oneElement) || (hasTags && !isOneBerValue(octets)))
        raise(world, Row::misencodedValue);
}

// isKept: the value lies in the holder of unknown extensions, whose strings are encodings.
void check(const Value& value, bool isKept = false)
{
    if (!value) return;
    VyrGlobal& world = value.world;
    Frame frame{world, value.type};
    const auto checkComponent = [&](const Component& component) {
        if (!component.hasValue()) return;
        frame.descend(*component.field, component.number);
        check(component.value(), isKept || component.state == Component::State::unknown);
    };
    const auto checkContents = [&](const VyrTypeEntry& type, const std::uint8_t* decoded) {
        check(valueIn(world, type, value.mapped(decoded, placeSize(type))));
    };

    const KindInfo& kind = value.kind();
    if (kind.family == Family::any || (isKept && kind.isString())) {
        for (const Piece piece : Pieces{value}) checkEncoding(world, piece.data, piece.units);
    } else if (kind.family == Family::structure) {
        for (const Component component : Components{value}) checkComponent(component);
    } else if (kind.family == Family::choice) {
        checkComponent(chosenAlternative(value));
    } else if (kind.isList()) {
        std::int64_t number = 0;
        for (const Value element : Elements{value}) {
            frame.descendToElement(++number);
            check(element, isKept);
        }
    } else if (kind.family == Family::openType) {
        const OpenTypeParts parts = openTypeParts(value);
        if (parts.length != 0) checkEncoding(world, heldData(value, parts.encoding, parts.length).data, parts.length);
        if (parts.decoded && parts.pdu != 0) checkContents(contentsType(world, parts.pdu), parts.decoded);
    } else if (kind.family == Family::containing) {
        const ContainedParts parts = containedParts(value.table(), value.type);
        const std::uint8_t* const decoded = parts.decoded ? loadPointer(value.at + parts.decoded->offset) : nullptr;
        if (!parts.decoded || parts.rules != -1) return; // its octets are the same under all rules
        if (decoded) return checkContents(contentsType(world, parts.pdu), decoded);
        const Value kept = valueIn(world, value.table().types[parts.encoded->type], value.at + parts.encoded->offset);
        for (const Piece piece : Pieces{kept}) checkEncoding(world, piece.data, octetsOf(kept.kind().unit, piece.units));
    }
}

} // namespace

int checkStoredAreBinary(VyrGlobal& world, int pdu, const void* value)
{
    bool isWalking = false;
    auto endWalk = [&](Call&) {
        if (isWalking) memory::endValueWalk(world, value);
    };
    auto walk = [&](Call& call) {
        const VyrTypeEntry& type = resolvePdu(world, pdu);
        call.top.number = pdu;
        isWalking = true;
        check(beginWalk(world, type, value));
        endWalk(call);
    };
    return runCall(world, {Registry::xerEncoder, Direction::encode}, world.encFlags, walk, endWalk);
}

} // namespace vyr
