// Strings in linked segments: a node for each segment of the encoding. With a block size in the world, none gets longer than
// that.
#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "core/call/frame.hpp"
#include "core/model/list_builder.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber::decode {
namespace {

// Builds the list of nodes for one string. A constructed encoding comes in through readSegment,
// once for each segment; a primitive one, or any with named bits, through readWhole. Both pass
// their contents to add, which splits them to fit the block size, or to addObject, and either way
// appendNode links the node and keeps the running total in length_. That total is what the next
// segment is checked against, so segments must come in order, and finish must come last.
class SegmentedString
{
public:
    SegmentedString(Decoder& decoder, const Type& type, std::uint8_t* value)
        : decoder_{decoder},
          type_{type},
          list_{decoder.world, *type.entry, value},
          links_{linkOctets(decoder.world, *type.entry)},
          limit_{limitInBlock(decoder, type)},
          part_{decoder.world, VYR_FRAME_ELEMENT},
          text_{decoder.world}
    {
        part_.enter(nullptr, 0, *type.entry);
    }

    void readWhole(Header header)
    {
        if (decoder_.makesObject(type_)) return addObject(header);
        const StringContents contents = limited(decoder_, type_, readContents(header), limit_);
        add(contents, paddedLength(decoder_, type_, contents));
    }

    void readSegment(Header header)
    {
        // This counts nodes, not segments: after a first segment that was split in two, the next
        // is named 3.
        part_.name(nullptr, list_.count() + 1);
        // Only the last segment of a BIT STRING may have unused bits. After a segment of 12 bits
        // any further one is reported, since its bits would not begin at an octet boundary.
        if (length_ % 8 != 0 && type_.unit == Unit::bit) report(decoder_.world, Row::firstOctetNotZero);
        if (decoder_.makesObject(type_)) return addObject(header);
        StringContents contents = readContents(header);
        // Subtracting can't wrap around, because length_ stays within limit_ as contents are
        // added; adding the two lengths first could overflow.
        if (contents.length > limit_ - length_) {
            if (!type_.isExtensible) raise(decoder_.world, Row::sizeOfString, length_ + contents.length);
            const std::size_t octets = contents.octets.size();
            // With a limit of 10 and 8 units stored, a segment of 5 is cut to 2 at most. leftOut
            // then grows by the octets dropped, not by units, which may be bits.
            shorten(type_, contents, limit_ - length_);
            decoder_.leftOut += octets - contents.octets.size();
            limit_ = length_ + contents.length; // nothing more, for a character may have been left out
        }
        // No padding is needed here, as strings with named bits never come in segments.
        add(contents, contents.length);
    }

    // A string without segments gets an empty one.
    void finish()
    {
        if (list_.count() == 0) addNode({}, 0);
        if (type_.hasCheckedCharacters && !decoder_.has(NOCONSTRAIN))
            checkCharacters(decoder_.world, *type_.entry, text_.octets());
    }

private:
    StringContents readContents(Header header)
    {
        if (type_.unit == Unit::bit) return readBits(decoder_, header);
        if (type_.family != Family::characterString) return readOctets(decoder_, header);
        const StringContents contents = readCharacters(decoder_, type_, header);
        // A character may begin in one segment and end in the next.
        if (type_.hasCheckedCharacters) decoder_.input.append(text_, contents.octets);
        return contents;
    }

    // Octets of a node's data.
    std::size_t mostOctets() const
    {
        constexpr std::size_t nodeOctets = 24;
        const std::size_t taken = type_.dataOffset + (type_.form == Form::text) + nodeOctets;
        const std::size_t most = decoder_.world.blockSize;
        // Block size 0 means no limit. With 100, a data offset of 16 and text form, 16 + 1 + 24
        // are taken and 59 remain. The result is at least 1, or the loop in add would never
        // advance.
        return most == 0 ? SIZE_MAX : most > taken ? most - taken : 1;
    }

    // length: with the zeros that pad named bits.
    void add(const StringContents& contents, std::uint64_t length)
    {
        const std::size_t most = mostOctets();
        StringContents rest = contents;
        // The last piece is left to the call below, so empty contents get a node too. With 10
        // octets at most, 25 octets holding 195 bits become nodes of 80, 80 and 35 bits; only the
        // last can end within an octet.
        for (; rest.octets.size() > most; rest.octets = rest.octets.subspan(most)) {
            const std::uint64_t units = type_.unit == Unit::bit ? 8 * std::uint64_t{most} : most;
            addNode({rest.octets.first(most), units}, units);
            length -= units;
        }
        addNode(rest, length);
    }

    void addNode(const StringContents& data, std::uint64_t length)
    {
        // Taken from length and not from the data, which is shorter when named bits are padded.
        const auto octets = static_cast<std::size_t>(octetsOf(type_.unit, length));
        // In pointer form the node holds just the pointer and the data gets a block of its own;
        // text needs one octet more for its terminator.
        const std::size_t size = type_.form == Form::pointer ? sizeof(void*) : octets + (type_.form == Form::text);
        std::uint8_t* const place = appendNode(size, length);
        if (type_.form == Form::pointer) {
            if (octets != 0) data.copyTo(Target{decoder_, place, octets}.at());
            return;
        }
        data.copyTo(place);
        if (type_.form == Form::text) checkNuls(decoder_, type_, {place, octets});
    }

    void addObject(Header header)
    {
        const auto [object, length] = moveToObject(decoder_, type_, header);
        store<void*>(appendNode(sizeof(void*), length), object);
    }

    std::uint8_t* appendNode(std::size_t dataSize, std::uint64_t length)
    {
        std::uint8_t* const place = list_.append(decoder_.allocate(type_.dataOffset + dataSize));
        // The length stands directly behind the links, at the start of the node. Text has no such
        // field, as its NUL ends it.
        if (type_.form != Form::text)
            storeUnsigned(decoder_.world, place - type_.dataOffset + links_, type_.lengthWidth, length, Row::sizeTooLong);
        length_ += length;
        return place;
    }

    Decoder& decoder_;
    const Type& type_;
    ListBuilder list_;
    const std::size_t links_;
    // In the type's unit and for all segments together; lowered once a segment has been shortened.
    std::uint64_t limit_;
    Frame part_;
    Scratch text_; // characters that are checked when all are there
    std::uint64_t length_ = 0;
};

} // namespace

void readSegmentedString(Decoder& decoder, const Type& type, Header header, std::uint8_t* place)
{
    const Target target{decoder, type, place};
    SegmentedString string{decoder, type, target.at()};
    if (!header.constructed() || type.hasNamedBits) // their trailing zeros count only when all are there
        string.readWhole(header);
    else
        readSegments(decoder, header, type.unit == Unit::bit, [&](Header segment) { string.readSegment(segment); });
    string.finish();
}

} // namespace vyr::ber::decode
