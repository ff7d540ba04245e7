// What the encoder finds encoded already, or has encoded on its own: ANY, open types, contained values, and the additions and
// alternatives that a decoder did not know. See encoder.hpp.
#pragma once

#include "ber/encode/encoder.hpp"
#include "coder/encode/contained.hpp"
#include "coder/encode/stored_encoding.hpp"
#include "core/base/errors.hpp"
#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"
#include "core/model/held_data.hpp"
#include "vyr/values.h"

namespace vyr::ber {

// ---- ANY ----

template <Order order>
void Encoder<order>::any(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Piece encoding = dataOf(type, at, kindInfo(type).form);
    checkLength(type, encoding.length);
    if (encoding.length == 0) raise(world_, Row::emptyAny);
    constructed(type, [&] { pourOctets(out_, encoding, encoding.length); });
}

template <Order order>
void Encoder<order>::anyList(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const std::uint64_t before = out_.written();
    constructed(type, [&] {
        for (const Piece encoding : Pieces{valueOf(type, at), order}) {
            if (encoding.length == 0) raise(world_, Row::emptyAny);
            if (encoding.missing()) raise(world_, Row::nullInInput);
            pourOctets(out_, encoding, encoding.length);
        }
    });
    if (out_.written() == before) reportEmpty();
}

// A component must not vanish, and it would with the alternative or the open type's value that it is. Outside of components
// the alternative is reported.
template <Order order>
void Encoder<order>::reportEmpty()
{
    VyrFrame* holder = nullptr;
    for (VyrFrame* around = world_.frames->parent; around->kind == VYR_FRAME_FIELD; around = around->parent) {
        const Family family = kindInfo(*around->type).family;
        if (family == Family::structure || (family == Family::choice && !holder)) holder = around;
        if (family == Family::structure) break;
    }
    if (!holder) return;
    world_.frames = holder;
    raise(world_, Row::emptyComponent, holder->number);
}

// The components of a value take turns in one frame. What the one before has left there must not get into messages and traces
// of a held value.
template <Order order>
void Encoder<order>::clearFrame()
{
    VyrFrame& frame = *world_.frames;
    frame = {frame.parent, nullptr, frame.type, 0, VYR_FRAME_FIELD};
}

// ---- Open types ----

struct StoredIdentifier
{
    std::uint32_t length;
    bool isConstructed;
};

// X.690 8.1.2
template <Order order>
StoredIdentifier Encoder<order>::readIdentifier(const StoredEncoding& encoding)
{
    const auto octetAt = [&](std::uint32_t index) {
        if (index >= encoding.length) raise(world_, Row::misencodedValue);
        if (encoding.data) return encoding.data[index];
        return memory::readObjectOctet(world_, const_cast<std::uint8_t*>(encoding.held), encoding.start + index);
    };
    const std::uint8_t first = octetAt(0);
    const bool isConstructed = (first & 0x20) != 0;
    if ((first & 0x1F) != 0x1F) return {1, isConstructed};

    constexpr std::uint32_t mostBefore = 512;
    std::uint32_t length = 1;
    for (std::uint32_t number = 0;; number <<= 7) {
        const std::uint8_t octet = octetAt(length++);
        number |= octet & 0x7F;
        if (!(octet & 0x80)) return {length, isConstructed};
        if (number >= mostBefore) raise(world_, Row::tagTooLong, number);
    }
}

template <Order order>
void Encoder<order>::openType(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Value value = valueOf(type, at);
    const OpenTypeParts parts = openTypeParts(value);
    constructed(type, [&] {
        if (parts.length != 0 && parts.encoding) return StoredEncoding{value, parts}.putTo(out_);
        const bool isComplete = parts.decoded && parts.pdu != 0;
        if (!rules_.isAutomatic) raise(world_, isComplete ? Row::decodedWithoutAutomatic : Row::emptyOpenType);
        if (!isComplete) raise(world_, parts.decoded ? Row::automaticWithoutPduNumber : Row::emptyOpenType);
        const VyrTypeEntry& contents = contentsType(parts.pdu);
        clearFrame();
        const Frame frame{world_, contents};
        encode(contents, value.mapped(parts.decoded, placeSize(contents)));
    });
}

template <Order order>
const VyrTypeEntry& Encoder<order>::contentsType(int pdu)
{
    const VyrTypeEntry* const type = findContentsPdu(world_, table_, pdu);
    if (!type) raise(world_, Row::badOpenTypePdu, pdu);
    return *type;
}

// An open type that holds one type of PDUs. Its last tags are those of that type, which the stored encoding has already. An
// implicit tag took the place of the first of them, in the table but not in the encoding.
template <Order order>
void Encoder<order>::boundOpenType(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const Value value = valueOf(type, at);
    const OpenTypeParts parts = openTypeParts(value);
    const VyrTypeEntry& contents = contentsType(type.index);
    if (parts.length == 0 || !parts.encoding) {
        // Written forward, the first thing missing is the identifier that tells the form.
        if (!rules_.isDeferring)
            raise(world_, isForward && type.dataOffset & 1 ? Row::emptyOpenType : Row::deferredWithoutLength);
        if (!parts.decoded) raise(world_, Row::nullInInput);
        VyrTypeEntry tagged = contents;
        tagged.tagIndex = type.tagIndex;
        clearFrame();
        const Frame frame{world_, tagged};
        return encode(tagged, value.mapped(parts.decoded, placeSize(contents)));
    }

    const StoredEncoding encoding{value, parts};
    const Tags tags = tagsOf(table_, type);
    const Tags own = tags.first(tags.size() - std::min(tags.size(), tagsOf(table_, contents).size()));
    const bool isReplaced = type.dataOffset & 1 && own.size() < tags.size();
    if (!isReplaced) return constructed(own, [&] { encoding.putTo(out_); });

    const StoredIdentifier identifier = readIdentifier(encoding);
    constructed(own, [&] {
        const std::uint16_t tag = tags[own.size()];
        if (isForward) out_.putIdentifier(tag, identifier.isConstructed);
        encoding.putTo(out_, identifier.length);
        if (!isForward) out_.putIdentifier(tag, identifier.isConstructed);
    });
}

// ---- Contained values ----

// The string that holds the encoding is written with the tags of the value.
template <Order order>
void Encoder<order>::containing(const VyrTypeEntry& type, const std::uint8_t* at)
{
    const ContainedParts parts = containedParts(table_, type);
    VyrTypeEntry string = table_.types[parts.encoded->type];
    string.tagIndex = type.tagIndex;
    const std::uint8_t* const place = at + parts.encoded->offset;
    const bool isDecoded = parts.decoded && loadPointer(at + parts.decoded->offset);
    if (!isDecoded || loadPointer(place + string.dataOffset)) return encode(string, place);

    clearFrame();
    const ContainedEncoding contents{valueOf(type, at)};
    checkLength(string, contents.length());
    if (kindInfo(string).unit == Unit::bit)
        bits(string, contents.data(), contents.length());
    else
        octets(string, {contents.data(), static_cast<std::size_t>(contents.length())});
}

// ---- What a decoder did not know ----

// The second component of what holds it: a list of encodings, or one.
template <Order order>
Value Encoder<order>::keptIn(const Value& holder)
{
    const VyrFieldEntry& kept = table_.fields[holder.type.index + 1];
    return valueIn(world_, table_.types[kept.type], holder.at + kept.offset);
}

// Each of them is a component of its own when a SET is put in order (X.690 10.3).
template <Order order>
void Encoder<order>::unknownAdditions(const VyrTypeEntry& type, const std::uint8_t* place, bool isSorted)
{
    const std::uint64_t before = out_.written();
    if (const Value holder = valueIn(world_, type, place)) {
        for (const Value addition : Elements{keptIn(holder), order}) {
            if (isSorted && out_.written() != before) out_.endPart();
            keptEncoding(addition);
        }
    }
    if (out_.written() == before) reportEmpty();
}

template <Order order>
void Encoder<order>::unknownAlternative(const Value& holder)
{
    if (!holder) raise(world_, Row::nullInInput);
    const std::uint64_t before = out_.written();
    keptEncoding(keptIn(holder));
    if (out_.written() == before) reportEmpty();
}

template <Order order>
void Encoder<order>::keptEncoding(const Value& encoding)
{
    const Piece piece = dataOf(encoding.type, encoding.at, Form::pointer);
    const Octets octets{piece.data, static_cast<std::size_t>(piece.units)};
    out_.put(octets);
    if (trace_) traceKept(encoding.type, octets);
}

} // namespace vyr::ber
