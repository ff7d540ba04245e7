// ANY, open types, and deferred types (those that the application wants left encoded): each stands for a complete encoding.
//
// Their tags are explicit; without any, the header that was read is that of the encoding. An implicit tag on a deferred type
// replaces the encoding's own, which the kept encoding gets back.
#include <algorithm>

#include "ber/decode/capture.hpp"
#include "ber/decode/readers.hpp"
#include "coder/contents_type.hpp"
#include "coder/decode/open_type_target.hpp"
#include "coder/decode/placed_string.hpp"
#include "core/call/call.hpp"
#include "core/call/frame.hpp"
#include "core/model/facts.hpp"
#include "core/model/list_builder.hpp"
#include "core/primitives/integers.hpp"
#include "vyr/values.h"

namespace vyr::ber::decode {
namespace {

// ---- Where encodings are kept ----

Encoding keep(Decoder& decoder, const Type& type, Header header)
{
    // makesObject settles what the handle in the result stands for. keepInObject is also handed
    // the octets of the header just read, as they belong to the encoding but lie before its
    // contents.
    return decoder.makesObject(type) ? keepInObject(decoder, header, decoder.input.octetsOf(header))
                                     : keepElement(decoder, header);
}

// ANY in linked parts, none of them longer than the world's block size.
class LinkedParts
{
public:
    // isWhole: all octets come in one definite length, so the parts are filled up. Otherwise none ends inside a header.
    LinkedParts(Decoder& decoder, const Type& type, std::uint8_t* value, bool isWhole)
        : decoder_{decoder},
          type_{type},
          list_{decoder.world, *type.entry, value},
          links_{linkOctets(decoder.world, *type.entry)},
          most_{decoder.world.blockSize ? decoder.world.blockSize : UINT32_MAX},
          isWhole_{isWhole},
          octets_{decoder.world}
    {
    }

    void octets(Octets octets)
    {
        // Octets that would not fit behind those already gathered start a new part, so a header
        // that fits into one part is not split.
        if (octets_.size() + octets.size() > most_) end();
        for (; octets.size() > most_; octets = octets.subspan(most_)) { // a header may be longer than a part
            octets_.append(octets.first(most_));
            end();
        }
        decoder_.input.append(octets_, octets);
    }
    void contents(std::uint32_t length)
    {
        // With parts of at most 1000, 400 octets gathered and a length of 2500, the parts become
        // 400, 1000 and 1000 with 500 left over. If isWhole_, the first is filled up instead: 1000
        // and 1000, with 900 left over.
        if (octets_.size() + length > most_ && !isWhole_) end();
        while (octets_.size() + length > most_) {
            const auto fitting = static_cast<std::uint32_t>(most_ - octets_.size());
            decoder_.input.collect(octets_, fitting);
            length -= fitting;
            end();
        }
        // The rest stays in octets_ until more follows or end() is called, so the last part needs
        // an end() of its own.
        decoder_.input.collect(octets_, length);
    }
    void end()
    {
        // Makes end() harmless when nothing was gathered since the last one: no empty node gets
        // into the list.
        if (octets_.size() == 0) return;
        add({decoder_.copyOf(octets_.octets()), static_cast<std::uint32_t>(octets_.size())});
        octets_.clear();
    }
    void add(const Encoding& encoding)
    {
        // append gives the place of the data inside the node, so dataOffset is taken off again to
        // reach the node's start. The length goes behind the links and the pointer at dataOffset,
        // which is why the node is allocated with room for one pointer beyond it.
        std::uint8_t* const node = list_.append(decoder_.allocate(type_.dataOffset + sizeof(void*))) - type_.dataOffset;
        storeUnsigned(decoder_.world, node + links_, type_.lengthWidth, encoding.length, Row::sizeTooLong);
        store<void*>(node + type_.dataOffset, encoding.handle);
    }

private:
    Decoder& decoder_;
    const Type& type_;
    ListBuilder list_;
    const std::size_t links_;
    // UINT32_MAX when the world sets no block size, which also keeps a part's length within the 32
    // bits of Encoding::length.
    const std::size_t most_;
    const bool isWhole_;
    // The part being gathered; end() copies it out before clearing it for the next.
    Scratch octets_;
};

// ---- The encoding after the tags ----

// Calls read with the header of the encoding inside a tag. False when the tag is empty.
template <class Read>
bool readInside(Decoder& decoder, Header header, Read&& read)
{
    const Contents contents{decoder.input, header};
    Header inner = contents.next();
    if (!inner) return false;
    read(inner);
    // read must have consumed the whole encoding by now, or its contents would be taken for a
    // second element. Further elements are reported once and then skipped, so that the input
    // stands behind the tag.
    inner = contents.next();
    if (inner) report(decoder.world, Row::notSingleType);
    for (; inner; inner = contents.next()) decoder.skip(inner);
    return true;
}

// False is possible only for a type with tags: without them, the header in hand already belongs to
// an encoding.
template <class Read>
bool readEncoding(Decoder& decoder, const Type& type, Header header, Read&& read)
{
    if (!type.tags.empty()) return readInside(decoder, header, read);
    read(header);
    return true;
}

// An empty tag passes silently unless the decoder has the flags, and no encoding is stored for it.
void reportEmpty(Decoder& decoder, Row row, std::uint32_t flags)
{
    if (decoder.has(flags)) report(decoder.world, row);
}

// ---- ANY ----

[[gnu::noinline]] void readAny(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Target target{decoder, type, place};
    const bool isThere = readEncoding(
        decoder, type, header, [&](Header inner) { storeEncoding(decoder, type, target.at(), keep(decoder, type, inner)); });
    if (!isThere) reportEmpty(decoder, Row::emptyAny, STRICT_ENCODING_DECODING_RULES);
}

// Fast path for a length and a pointer in place.
void readUntaggedAny(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    // header.length() counts the contents alone, while the stored length includes the header.
    // Adding the longest header first ensures that the sum fits the length field.
    const bool mayCopyAtOnce =
        std::uint64_t{header.length()} + Input::longestHeader < type.storageLengths && decoder.linksDirectly();
    // A whole element has at least a header, so empty octets can serve as the sign that the fast
    // path does not apply.
    const Octets octets = mayCopyAtOnce ? decoder.input.wholeElement(header) : Octets{};
    if (octets.empty()) [[unlikely]]
        return readAny(decoder, type, header, place);
    const std::size_t size = octets.size();
    copyShort(reservePlainString<Storage::counted>(decoder, type, place, size, size), octets.data(), size);
}

void readLinkedAny(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Target target{decoder, type, place};
    const bool isThere = readEncoding(decoder, type, header, [&](Header inner) {
        // The parts may be filled up only if a tag of definite length surrounds the encoding. They
        // are made in here so that an empty tag creates none.
        LinkedParts parts{decoder, type, target.at(), !type.tags.empty() && !header.indefinite()};
        // An object takes the encoding undivided, so the list gets a single node.
        if (decoder.makesObject(type)) return parts.add(keep(decoder, type, inner));
        parts.octets(decoder.input.octetsOf(inner));
        passContents(decoder.input, inner, parts);
        parts.end();
    });
    if (!isThere) reportEmpty(decoder, Row::emptyAny, STRICT_ENCODING_DECODING_RULES);
}

// ---- Open types ----

// The second word after the value tells where the encoding begins in an object.
void setEncoding(Decoder& decoder, const Type& type, const OpenTypeTarget& target, const Encoding& encoding)
{
    target.setEncoding(encoding.handle, encoding.length, decoder.makesObject(type) ? 2 : 0);
}

// The component that tells what the open type holds was there before it.
void decodeNow(Decoder& decoder, const Type& type, Header header, const OpenTypeTarget& target, int pdu)
{
    const Type& held = decoder.typeOf(contentsType(decoder.world, pdu));
    Frame part{decoder.world, VYR_FRAME_PDU};
    part.enter(nullptr, static_cast<std::uint32_t>(pdu), *held.entry);
    const auto decode = [&](Header inner) {
        // The held type was chosen by findContents and not by the input, so the header has to be
        // checked against it before readWhole.
        decoder.checkTag(held, inner);
        decoder.traceOpened();
        target.setDecoded(decoder.readWhole(held, inner));
        target.setPdu(pdu);
    };
    if (type.tags.empty()) return decode(header);
    const Contents contents{decoder.input, header};
    const Header inner = contents.next();
    // Unlike an empty tag around an encoding that is merely kept, this is reported whatever the
    // flags: a decoded value was called for.
    if (!inner) return report(decoder.world, Row::emptyOpenType);
    decode(inner);
    contents.end();
}

// ---- Deferred types ----

struct HeaderOctets
{
    Octets octets() const { return {room.data(), size}; }
    void put(std::uint64_t number, int count)
    {
        putBigEndian(&room[size], number, count);
        size += static_cast<std::size_t>(count);
    }

    // Enough for three identifier octets, as a number of 14 bits takes two after the first, and
    // for a length of one count octet and four more.
    std::array<std::uint8_t, 8> room;
    std::size_t size = 0;
};

// X.690 8.1.2 and 8.1.3
HeaderOctets headerWithTag(Header header, std::uint16_t tag)
{
    // The class comes from the top two bits of tag, but the constructed bit from the header that
    // was read, because the contents stay as they were sent.
    HeaderOctets octets;
    const unsigned first = (tag >> 8 & 0xC0) | (header.constructed() ? 0x20 : 0);
    const unsigned number = tagNumber(tag);
    if (number < 31) {
        octets.put(first | number, 1);
    } else {
        octets.put(first | 0x1F, 1);
        // Number 200 gives 0x81 and 0x48: the upper seven bits with the continuation bit, then the
        // lower seven.
        if (number >= 0x80) octets.put(0x80 | number >> 7, 1);
        octets.put(number & 0x7F, 1);
    }
    const auto length = header.length();
    if (header.indefinite()) {
        octets.put(0x80, 1);
    } else if (length < 0x80) {
        octets.put(length, 1);
    } else {
        // A length of 300 becomes 0x82, 0x01, 0x2C.
        octets.put(0x80 | unsignedLength(length), 1);
        octets.put(length, unsignedLength(length));
    }
    return octets;
}

} // namespace

// The deferred type's tags end with those of the held type, which are cut off here; an odd
// dataOffset means that one fewer is cut. With three tags, two of them held, one remains, or two
// if dataOffset is odd. Both minimums keep the subtractions from wrapping.
std::span<const std::uint16_t> tagsAround(Decoder& decoder, const Type& deferred)
{
    const std::size_t held = decoder.typeOf(contentsType(decoder.world, deferred.entry->index)).tags.size();
    const std::size_t own = held - std::min<std::size_t>(held, deferred.dataOffset & 1);
    return deferred.tags.first(deferred.tags.size() - std::min(deferred.tags.size(), own));
}

void readDeferred(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const OpenTypeTarget target{decoder, *type.entry, place};
    const Type& held = decoder.typeOf(contentsType(decoder.world, type.entry->index));
    const std::uint16_t tag = held.outermostTag;
    const bool isInside = !(type.dataOffset & 1) && !tagsAround(decoder, type).empty();
    target.setPdu(type.entry->index);

    if (decoder.has(IGNORE_DEFER_DECODING)) {
        // Messages from here on name the held type instead of the deferred one.
        decoder.world.frames->type = held.entry;
        const auto decode = [&](Header inner) {
            // Checked only inside a tag: otherwise the header may carry the implicit tag, which
            // rightly differs from the held type's own.
            if (isInside && tag != 0 && inner.tag() != tag)
                report(decoder.world, Row::tagMismatch, Detail::tag(inner.tag(), tag));
            decoder.traceOpened();
            target.setDecoded(decoder.readWhole(held, inner));
        };
        return isInside ? decoder.insideTag(header, decode) : decode(header);
    }

    const auto keepHeld = [&](Header inner) { setEncoding(decoder, type, target, keep(decoder, type, inner)); };
    if (isInside) {
        if (!readInside(decoder, header, keepHeld)) reportEmpty(decoder, Row::emptyAny, STRICT_ENCODING_DECODING_RULES);
    } else if (tag == 0 || header.tag() == tag) {
        keepHeld(header);
    } else {
        // Contents sent as A1 05 for a held type with tag 0x0010 are kept with the header 30 05,
        // so that they can be decoded later as that type.
        const HeaderOctets own = headerWithTag(header, tag);
        setEncoding(decoder, type, target,
                    decoder.makesObject(type) ? keepInObject(decoder, header, own.octets())
                                              : keepElement(decoder, header, own.octets()));
    }
}

void readOpenType(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const OpenTypeTarget target{decoder, *type.entry, place};
    // Zero means that the contents are not known, and the encoding is kept for the application.
    if (const int pdu = target.findContents()) return decodeNow(decoder, type, header, target, pdu);
    const bool isThere = readEncoding(decoder, type, header,
                                      [&](Header inner) { setEncoding(decoder, type, target, keep(decoder, type, inner)); });
    if (!isThere) reportEmpty(decoder, Row::emptyOpenType, STRICT_ENCODING_DECODING_RULES | AUTOMATIC_ENCDEC);
}

Reader* anyReader(const Type& type)
{
    // Links come first, since the other two readers store a single value. The fast path writes
    // plain octets with a count, so a type that may be an object is excluded here.
    if (type.links != Links::none) return readLinkedAny;
    return type.hasAnyTag && type.storage == Storage::counted && !type.mayBeObject ? readUntaggedAny : readAny;
}

} // namespace vyr::ber::decode
