// One value with its element: line break, tags, content. element.cpp adds comments, stored XML and embedded texts.
#pragma once

#include <cstring>

#include "xml/exer/encode/encoder.hpp"

namespace vyr::exer::encode {

// The slow path of putName: at the end of a block, and for prefixes and long names.
void putNameSlowly(XmlWriter& out, std::string_view before, Prefix prefix, std::string_view name, std::string_view after);

// name: a text of the plan, which can be read for nameRoom octets.
[[gnu::always_inline]] inline void putName(XmlWriter& out, std::string_view before, const Prefix& prefix, std::string_view name,
                                           std::string_view after)
{
    if (prefix || name.size() > nameRoom || !out.hasReserve()) [[unlikely]]
        return putNameSlowly(out, before, prefix, name, after);
    std::uint8_t* const at = out.take(before.size() + name.size() + after.size());
    std::memcpy(at, before.data(), before.size());
    std::memcpy(at + before.size(), name.data(), nameRoom);
    std::memcpy(at + before.size() + name.size(), after.data(), after.size());
}

// For a start tag that may hold more than the local name. inspectsValue: for attributes and emptiness, as its type's Look says.
void writeWithAttributes(ValueFrame& frame, bool inspectsValue);

[[gnu::always_inline]] inline void writeTagged(ValueFrame& frame)
{
    Encoder& encoder = frame.encoder;
    const Type& type = frame.type;
    const bool isQualified = frame.nsIndex != none || encoder.namespaces.rootIsDue();
    const bool inspectsValue = type.look != Look::never && (type.look != Look::ifFirstOctetIsZero || *frame.at == 0);
    if (isQualified || inspectsValue) return writeWithAttributes(frame, inspectsValue);
    putName(encoder.out, "<", {}, frame.name, ">");
    type.write(&frame);
    putName(encoder.out, "</", {}, frame.name, ">");
}

bool writeAnyElement(ValueFrame& frame, bool startsLine);

// With the frame's name, if it has one. startsLine: an element goes on a new line, one level deeper. Returns whether there was
// one.
[[gnu::always_inline]] inline bool writeElement(ValueFrame& frame, bool startsLine)
{
    if (!frame.type.isOrdinary || frame.name.empty() || frame.embedded || frame.stands(inAttribute))
        return writeAnyElement(frame, startsLine);
    XmlWriter& out = frame.encoder.out;
    if (startsLine) out.beginOwnLines();
    writeTagged(frame);
    if (startsLine) out.indent -= 2;
    return true;
}

// For a SEQUENCE or CHOICE with DEFAULT-FOR-EMPTY whose content came out empty.
void writeBlankOrFail(ValueFrame& frame);

} // namespace vyr::exer::encode
