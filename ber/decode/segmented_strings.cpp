// Strings in linked segments: a node for each segment of the encoding. With a block size in the world, none gets longer than
// that.
#include <algorithm>

#include "ber/decode/readers.hpp"
#include "ber/decode/string_contents.hpp"
#include "core/call/frame.hpp"
#include "core/model/list_builder.hpp"
#include "core/model/pieces.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {
namespace {

class SegmentedString
{
public:
    SegmentedString(Decoder& decoder, const VyrTypeEntry& type, std::uint8_t* value)
        : decoder_{decoder},
          type_{type},
          unit_{kindInfo(type).unit},
          form_{formOf(type)},
          isText_{kindInfo(type).family == Family::characterString},
          list_{decoder.world, type, value},
          links_{linkOctets(decoder.world, type)},
          limit_{limitInBlock(decoder, type)},
          part_{decoder.world, VYR_FRAME_ELEMENT},
          text_{decoder.world}
    {
        part_.enter(nullptr, 0, type);
    }

    void readWhole(Header header)
    {
        if (decoder_.makesObject(type_)) return addObject(header);
        StringContents contents = readContents(header);
        limitLength(decoder_, type_, contents, limit_);
        add(contents, paddedLength(decoder_, type_, contents));
    }

    void readSegment(Header header)
    {
        part_.name(nullptr, list_.count() + 1);
        if (length_ % 8 != 0 && unit_ == Unit::bit) report(decoder_.world, Row::firstOctetNotZero);
        if (decoder_.makesObject(type_)) return addObject(header);
        StringContents contents = readContents(header);
        if (contents.length > limit_ - length_) {
            if (!(type_.flags & VYR_TYPE_EXTENSIBLE)) raise(decoder_.world, Row::sizeOfString, length_ + contents.length);
            const std::size_t octets = contents.octets.size();
            shorten(type_, contents, limit_ - length_);
            decoder_.leftOut += octets - contents.octets.size();
            limit_ = length_ + contents.length; // nothing more, for a character may have been left out
        }
        add(contents, contents.length);
    }

    // A string without segments gets an empty one.
    void finish()
    {
        if (list_.count() == 0) addNode({}, 0);
        if (isText_ && !decoder_.has(NOCONSTRAIN)) checkCharacters(decoder_.world, type_, text_.octets());
    }

private:
    StringContents readContents(Header header)
    {
        if (unit_ == Unit::bit) return readBits(decoder_, header);
        if (!isText_) return readOctets(decoder_, header);
        const StringContents contents = readCharacters(decoder_, type_, header);
        // A character may begin in one segment and end in the next.
        if (hasCheckedCharacters(type_)) text_.append(contents.octets);
        return contents;
    }

    // Octets of a node's data.
    std::size_t mostOctets() const
    {
        constexpr std::size_t nodeOctets = 24;
        const std::size_t taken = type_.dataOffset + (form_ == Form::text) + nodeOctets;
        const std::size_t most = decoder_.world.blockSize;
        return most == 0 ? SIZE_MAX : most > taken ? most - taken : 1;
    }

    // length: with what comes to the contents.
    void add(const StringContents& contents, std::uint64_t length)
    {
        const std::size_t most = mostOctets();
        StringContents rest = contents;
        for (; rest.octets.size() > most; rest.octets = rest.octets.subspan(most)) {
            const std::uint64_t units = unit_ == Unit::bit ? 8 * std::uint64_t{most} : most;
            addNode({rest.octets.first(most), units}, units);
            length -= units;
        }
        addNode(rest, length);
    }

    void addNode(const StringContents& data, std::uint64_t length)
    {
        const auto octets = static_cast<std::size_t>(octetsOf(unit_, length));
        const std::size_t size = form_ == Form::pointer ? sizeof(void*) : octets + (form_ == Form::text);
        std::uint8_t* const place = appendNode(size, length);
        if (form_ == Form::pointer) return store<void*>(place, copyOf(decoder_, data, octets));
        data.copyTo(place);
        if (form_ == Form::text) checkNuls(decoder_, type_, {place, octets});
    }

    void addObject(Header header)
    {
        const auto [object, length] = moveToObject(decoder_, type_, header);
        store<void*>(appendNode(sizeof(void*), length), object);
    }

    std::uint8_t* appendNode(std::size_t dataSize, std::uint64_t length)
    {
        std::uint8_t* const place = list_.append(decoder_.allocate(type_.dataOffset + dataSize));
        if (form_ != Form::text)
            storeUnsigned(decoder_.world, place - type_.dataOffset + links_, type_.lenWidth, length, Row::sizeTooLong);
        length_ += length;
        return place;
    }

    Decoder& decoder_;
    const VyrTypeEntry& type_;
    const Unit unit_;
    const Form form_;
    const bool isText_;
    ListBuilder list_;
    const std::size_t links_;
    std::uint64_t limit_;
    Frame part_;
    Scratch text_; // characters that are looked at when all are there
    std::uint64_t length_ = 0;
};

} // namespace

void readSegmentedString(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    const bool isBits = isBitString(type);
    const bool isNamed = isBits && type.index != 0; // what comes at the end decides what counts
    const Target target{decoder, type, place};
    SegmentedString string{decoder, type, target.at()};
    if (!header.constructed() || isNamed)
        string.readWhole(header);
    else
        readSegments(decoder, header, isBits, [&](Header segment) { string.readSegment(segment); });
    string.finish();
}

} // namespace vyr::ber
