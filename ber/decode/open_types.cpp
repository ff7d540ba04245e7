// ANY, open types, and types that the application wants encoded: each stands for a complete encoding.
//
// Their tags stand around it. Without any, the header that was read is its own. An implicit tag in front of a type that is kept
// encoded stands in place of the encoding's own, which is put back.
#include <algorithm>

#include "ber/decode/capture.hpp"
#include "ber/decode/readers.hpp"
#include "ber/decode/tags.hpp"
#include "coder/contents_type.hpp"
#include "coder/decode/open_type_target.hpp"
#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "core/model/facts.hpp"
#include "core/model/list_builder.hpp"
#include "core/primitives/integers.hpp"
#include "vyr/values.h"

namespace vyr::ber {
namespace {

// ---- Where encodings are kept ----

Encoding keep(Decoder& decoder, const VyrTypeEntry& type, Header header, std::span<const std::uint8_t> head)
{
    return decoder.makesObject(type) ? keepInObject(decoder, header, head) : keepElement(decoder, header, head);
}

// ANY in linked parts, none of them longer than the world's block size.
class LinkedParts
{
public:
    // isWhole: all octets come in one definite length, so the parts are filled up. Otherwise none ends inside a header.
    LinkedParts(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* value, bool isWhole)
        : decoder_{decoder},
          type_{type},
          list_{decoder.world, type, value},
          links_{linkOctets(decoder.world, type)},
          most_{decoder.world.blockSize ? decoder.world.blockSize : UINT32_MAX},
          isWhole_{isWhole},
          octets_{decoder.world}
    {
    }

    void octets(std::span<const std::uint8_t> octets)
    {
        if (octets_.size() + octets.size() > most_) end();
        for (; octets.size() > most_; octets = octets.subspan(most_)) { // a header may be longer than a part
            octets_.append(octets.first(most_));
            end();
        }
        octets_.append(octets);
    }
    void contents(std::uint32_t length)
    {
        if (octets_.size() + length > most_ && !isWhole_) end();
        while (octets_.size() + length > most_) {
            const auto fitting = static_cast<std::uint32_t>(most_ - octets_.size());
            decoder_.input.collect(octets_, fitting);
            length -= fitting;
            end();
        }
        decoder_.input.collect(octets_, length);
    }
    void end()
    {
        if (octets_.size() == 0) return;
        add({decoder_.copyOf(octets_.octets()), static_cast<std::uint32_t>(octets_.size())});
        octets_.clear();
    }
    void add(const Encoding& encoding)
    {
        std::uint8_t* const node = list_.append(decoder_.allocate(type_.dataOffset + sizeof(void*))) - type_.dataOffset;
        storeUnsigned(decoder_.world, node + links_, type_.lenWidth, encoding.length, Row::sizeTooLong);
        store<void*>(node + type_.dataOffset, encoding.handle);
    }

private:
    Decoder& decoder_;
    const VyrTypeEntry& type_;
    ListBuilder list_;
    const std::size_t links_;
    const std::size_t most_;
    const bool isWhole_;
    Scratch octets_;
};

// ---- The encoding behind the tags ----

// Calls read with the header of the encoding, or without one: the tag holds nothing. That is for the caller to judge.
template <class Read>
bool readInside(Decoder& decoder, Header header, Read&& read)
{
    Contents contents{decoder.input, header.length()};
    Header inner;
    if (!contents.next(inner)) return false;
    read(inner);
    if (!contents.next(inner)) return true;
    report(decoder.world, Row::notSingleType);
    do decoder.skip(inner);
    while (contents.next(inner));
    return true;
}

template <class Read>
bool readEncoding(Decoder& decoder, const VyrTypeEntry& type, Header header, Read&& read)
{
    if (decoder.table.tags[type.tagIndex] != 0) return readInside(decoder, header, read);
    read(header);
    return true;
}

// ---- Open types ----

// The second word behind the value tells where the encoding begins in an object.
void setEncoding(Decoder& decoder, const VyrTypeEntry& type, const OpenTypeTarget& target, const Encoding& encoding)
{
    target.setEncoding(encoding.handle, encoding.length, decoder.makesObject(type) ? 2 : 0);
}

void reportEmpty(Decoder& decoder, Row row, std::uint32_t flags)
{
    if (decoder.has(flags)) report(decoder.world, row);
}

// The component that tells what the open type holds was there before it.
void decodeNow(Decoder& decoder, const VyrTypeEntry& type, Header header, const OpenTypeTarget& target, int pdu)
{
    const VyrTypeEntry& held = contentsType(decoder.world, pdu);
    Frame part{decoder.world, VYR_FRAME_PDU};
    part.enter(nullptr, static_cast<std::uint32_t>(pdu), held);
    const auto decode = [&](Header inner) {
        decoder.checkTag(held, inner);
        decoder.traceOpened();
        target.setDecoded(decoder.wholeValue(held, inner));
        target.setPdu(pdu);
    };
    if (decoder.table.tags[type.tagIndex] == 0) return decode(header);
    Contents contents{decoder.input, header.length()};
    Header inner;
    if (!contents.next(inner)) return report(decoder.world, Row::emptyOpenType);
    decode(inner);
    contents.end();
}

void readFreeOpenType(Decoder& decoder, const VyrTypeEntry& type, Header header, const OpenTypeTarget& target)
{
    if (const int pdu = target.findContents()) return decodeNow(decoder, type, header, target, pdu);
    const bool isThere = readEncoding(decoder, type, header, [&](Header inner) {
        setEncoding(decoder, type, target, keep(decoder, type, inner, decoder.input.headerOctets()));
    });
    if (!isThere) reportEmpty(decoder, Row::emptyOpenType, STRICT_ENCODING_DECODING_RULES | AUTOMATIC_ENCDEC);
}

// ---- Types that are kept encoded ----

struct HeaderOctets
{
    std::span<const std::uint8_t> octets() const { return {room.data(), size}; }
    void put(std::uint64_t number, int count)
    {
        putBigEndian(&room[size], number, count);
        size += static_cast<std::size_t>(count);
    }

    std::array<std::uint8_t, 8> room;
    std::size_t size = 0;
};

// X.690 8.1.2 and 8.1.3
HeaderOctets headerWithTag(Header header, std::uint16_t tag)
{
    HeaderOctets octets;
    const unsigned first = (tag >> 8 & 0xC0) | (header.constructed() ? 0x20 : 0);
    const unsigned number = tag & 0x3FFF;
    if (number < 31) {
        octets.put(first | number, 1);
    } else {
        octets.put(first | 0x1F, 1);
        if (number >= 0x80) octets.put(0x80 | number >> 7, 1);
        octets.put(number & 0x7F, 1);
    }
    const auto length = static_cast<std::uint32_t>(header.length());
    if (header.indefinite()) {
        octets.put(0x80, 1);
    } else if (length < 0x80) {
        octets.put(length, 1);
    } else {
        octets.put(0x80 | unsignedLength(length), 1);
        octets.put(length, unsignedLength(length));
    }
    return octets;
}

void readDeferred(Decoder& decoder, const VyrTypeEntry& type, Header header, const OpenTypeTarget& target)
{
    const VyrTypeEntry& held = contentsType(decoder.world, type.index);
    const std::uint16_t tag = outermostTag(decoder.table, held);
    const bool isInside = !(type.dataOffset & 1) && !tagsAround(decoder, type).empty();
    target.setPdu(type.index);

    if (decoder.has(IGNORE_DEFER_DECODING)) {
        decoder.world.frames->type = &held;
        const auto decode = [&](Header inner) {
            if (isInside && tag != 0 && inner.tag() != tag)
                report(decoder.world, Row::tagMismatch, Detail::tag(inner.tag(), tag));
            decoder.traceOpened();
            target.setDecoded(decoder.wholeValue(held, inner));
        };
        return isInside ? decoder.inside(header, decode) : decode(header);
    }

    const auto keepHeld = [&](Header inner) {
        const bool isReplaced = !isInside && tag != 0 && inner.tag() != tag;
        const HeaderOctets own = headerWithTag(inner, tag);
        setEncoding(decoder, type, target,
                    keep(decoder, type, inner, isReplaced ? own.octets() : decoder.input.headerOctets()));
    };
    if (!isInside) return keepHeld(header);
    const bool isThere = readInside(decoder, header, keepHeld);
    if (!isThere) reportEmpty(decoder, Row::emptyAny, STRICT_ENCODING_DECODING_RULES);
}

} // namespace

std::span<const std::uint16_t> tagsAround(Decoder& decoder, const VyrTypeEntry& deferred)
{
    const std::span<const std::uint16_t> tags = tagsOf(decoder.table, deferred);
    const std::size_t held = tagsOf(decoder.table, contentsType(decoder.world, deferred.index)).size();
    const std::size_t own = held - std::min<std::size_t>(held, deferred.dataOffset & 1);
    return tags.first(tags.size() - std::min(tags.size(), own));
}

void readOpenType(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const OpenTypeTarget target{decoder, type, place};
    if (type.kind == VYR_KIND_OPEN_TYPE) return readFreeOpenType(decoder, type, header, target);
    readDeferred(decoder, type, header, target);
}

void readAny(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const Target target{decoder, type, place};
    const bool isWhole = decoder.table.tags[type.tagIndex] != 0 && !header.indefinite();
    const bool isThere = readEncoding(decoder, type, header, [&](Header inner) {
        const std::span<const std::uint8_t> head = decoder.input.headerOctets();
        if (type.kind == VYR_KIND_ANY_UNBND) {
            const Encoding encoding = keep(decoder, type, inner, head);
            storeUnsigned(decoder.world, target.at(), type.lenWidth, encoding.length, Row::sizeTooLong);
            return store<void*>(target.at() + type.dataOffset, encoding.handle);
        }
        LinkedParts parts{decoder, type, target.at(), isWhole};
        if (decoder.makesObject(type)) return parts.add(keepInObject(decoder, inner, head));
        parts.octets(head);
        passContents(decoder.input, inner, parts);
        parts.end();
    });
    if (!isThere) reportEmpty(decoder, Row::emptyAny, STRICT_ENCODING_DECODING_RULES);
}

} // namespace vyr::ber
