// The functions of oid.h.
#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <limits>
#include <span>
#include <string_view>

#include "core/base/text_out.hpp"
#include "core/model/arcs.hpp"
#include "core/primitives/arc_octets.hpp"
#include "vyr/memory.h"
#include "vyr/messages.h"
#include "vyr/oid.h"

using namespace vyr;

namespace {

enum class Notation : std::uint8_t
{
    dotted,
    value // ASN.1
};

enum class Identifier : std::uint8_t
{
    object,
    relative
};

// The result of a conversion: a code, and the size of the output whether it fitted or not.
struct Converted
{
    int code;
    std::size_t size;
};

// Runs convert on the buffer of a VyrBuf or VyrEncodedOid or, when it has none, on a new block, with a 0 after the result.
template <class Holder, class Convert>
int deliver(VyrGlobal& world, Holder& holder, Convert&& convert)
{
    using Length = decltype(holder.length);
    if (holder.value && holder.length > 0) {
        const std::span<std::uint8_t> room{holder.value, holder.length};
        const auto [code, size] = convert(room);
        if (code) return code;
        if (size > room.size()) return VYR_RC_BUFFER_TOO_SMALL;
        holder.length = static_cast<Length>(size);
        return VYR_RC_SUCCESS;
    }

    holder = {};
    std::array<std::uint8_t, 512> area;
    const auto [code, size] = convert(std::span<std::uint8_t>{area});
    if (code) return code;
    if (size > std::numeric_limits<Length>::max()) return VYR_RC_BUFFER_TOO_SMALL;
    auto* const block = static_cast<std::uint8_t*>(vyrMalloc(&world, size + 1));
    if (!block) return VYR_RC_OUT_OF_MEMORY;
    if (size <= area.size())
        std::memcpy(block, area.data(), size);
    else
        convert(std::span{block, size});
    block[size] = 0;
    holder.length = static_cast<Length>(size);
    holder.value = block;
    return VYR_RC_SUCCESS;
}

// ---- To text ----

// More octets for one arc are refused, although leading 0x80 octets add nothing to it.
constexpr std::ptrdiff_t mostArcOctets = 11;

bool hasOverlongArc(Octets contents)
{
    const auto isLast = [](std::uint8_t octet) { return octet < 0x80; };
    for (auto arc = contents.begin(); arc != contents.end();) {
        const auto next = std::find_if(arc, contents.end(), isLast) + 1;
        if (next - arc > mostArcOctets) return true;
        arc = next;
    }
    return false;
}

Converted writeText(std::span<std::uint8_t> room, Octets contents, Identifier identifier, Notation notation)
{
    if (hasOverlongArc(contents)) return {VYR_RC_PARAMETER_RANGE, 0};
    TextOut out{{reinterpret_cast<char*>(room.data()), room.size()}};
    Arcs arcs{contents, identifier == Identifier::relative};
    const bool dotted = notation == Notation::dotted;
    std::string_view before = dotted ? "" : "{ ";
    while (const auto arc = arcs.next()) {
        out << before << *arc;
        before = dotted ? "." : " ";
    }
    if (arcs.malformed()) return {VYR_RC_PARAMETER_RANGE, 0};
    if (!dotted) out << " }";
    return {VYR_RC_SUCCESS, out.size() + out.missing() + 1};
}

int toText(VyrGlobal* world, const VyrEncodedOid* oid, VyrBuf* text, Identifier identifier, Notation notation)
{
    if (!world || !oid || !text) return VYR_RC_BAD_ARGUMENT;
    return deliver(*world, *text, [&](std::span<std::uint8_t> room) -> Converted {
        const Octets contents{oid->value, oid->value ? oid->length : std::size_t{0}};
        if (contents.empty() || contents.back() >= 0x80) return {VYR_RC_INVALID_ENCODING, 0};
        return writeText(room, contents, identifier, notation);
    });
}

// ---- To contents octets ----

// Reads the numbers of a text, one after the other. Any number of blanks, dots and braces separates them.
class ArcReader
{
public:
    explicit ArcReader(std::string_view text) : text_{text} {}

    // False at the end of the text and after a fault.
    bool next(std::uint64_t& arc)
    {
        text_.remove_prefix(std::min(text_.find_first_not_of(" .{}"), text_.size()));
        if (text_.empty()) return false;
        const auto [end, fault] = std::from_chars(text_.data(), text_.data() + text_.size(), arc);
        if (fault != std::errc{}) {
            code_ = fault == std::errc::result_out_of_range ? VYR_RC_PARAMETER_RANGE : VYR_RC_LIMIT_EXCEEDED;
            return false;
        }
        text_.remove_prefix(static_cast<std::size_t>(end - text_.data()));
        return true;
    }

    int code() const { return code_; }

private:
    std::string_view text_;
    int code_ = VYR_RC_SUCCESS;
};

Converted writeContents(std::span<std::uint8_t> room, std::string_view text, Identifier identifier)
{
    std::size_t size = 0;
    const auto put = [&](const ArcOctets& arc) {
        if (size + arc.octets().size() <= room.size()) std::ranges::copy(arc.octets(), room.begin() + size);
        size += arc.octets().size();
    };
    ArcReader reader{text};
    ArcRules rules;
    std::size_t count = 0;
    std::uint64_t first = 0;
    for (std::uint64_t arc = 0; reader.next(arc); ++count) {
        if (identifier == Identifier::relative) {
            put(ArcOctets{arc});
            continue;
        }
        if (rules.broken(arc)) return {VYR_RC_PARAMETER_RANGE, 0};
        if (count == 0)
            first = arc;
        else
            put(count == 1 ? ArcOctets::ofFirstTwo(first, arc) : ArcOctets{arc});
    }
    if (reader.code()) return {reader.code(), 0};
    if (identifier == Identifier::object && count < 2) return {VYR_RC_LIMIT_EXCEEDED, 0};
    return {VYR_RC_SUCCESS, size};
}

int toContents(VyrGlobal* world, const char* text, VyrEncodedOid* oid, Identifier identifier)
{
    if (world)
        world->callerIsDecoder = VYR_CALLER_ENCODER; // the text comes from the application, as a value does for an encoder
    if (!world || !text || !oid) return VYR_RC_BAD_ARGUMENT;
    return deliver(*world, *oid, [&](std::span<std::uint8_t> room) -> Converted {
        if (*text == '\0') return {VYR_RC_LIMIT_EXCEEDED, 0};
        return writeContents(room, text, identifier);
    });
}

} // namespace

int vyrEncodedOidToDotVal(VyrGlobal* world, const VyrEncodedOid* oid, VyrBuf* text)
{
    return toText(world, oid, text, Identifier::object, Notation::dotted);
}

int vyrEncodedOidToAsnVal(VyrGlobal* world, const VyrEncodedOid* oid, VyrBuf* text)
{
    return toText(world, oid, text, Identifier::object, Notation::value);
}

int vyrEncodedRelOidToDotVal(VyrGlobal* world, const VyrEncodedOid* oid, VyrBuf* text)
{
    return toText(world, oid, text, Identifier::relative, Notation::dotted);
}

int vyrEncodedRelOidToAsnVal(VyrGlobal* world, const VyrEncodedOid* oid, VyrBuf* text)
{
    return toText(world, oid, text, Identifier::relative, Notation::value);
}

int vyrDotValToEncodedOid(VyrGlobal* world, const char* text, VyrEncodedOid* oid)
{
    return toContents(world, text, oid, Identifier::object);
}

int vyrAsnValToEncodedOid(VyrGlobal* world, const char* text, VyrEncodedOid* oid)
{
    return toContents(world, text, oid, Identifier::object);
}

int vyrDotValToEncodedRelOid(VyrGlobal* world, const char* text, VyrEncodedOid* oid)
{
    return toContents(world, text, oid, Identifier::relative);
}

int vyrAsnValToEncodedRelOid(VyrGlobal* world, const char* text, VyrEncodedOid* oid)
{
    return toContents(world, text, oid, Identifier::relative);
}
