// SET OF and SEQUENCE OF (X.690 8.10 and 8.12). The order of a SET OF is that of the input, also under DER and CER.
#include <algorithm>
#include <cstring>

#include "ber/decode/readers.hpp"
#include "ber/decode/tags.hpp"
#include "coder/decode/nesting.hpp"
#include "core/call/part_frame.hpp"
#include "core/model/facts.hpp"
#include "core/model/list_builder.hpp"
#include "core/notes/relocation.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::ber {
namespace {

// Notes of places in working memory end with it: a call that has failed still acts on the notes that it has.
struct NotesInScratch : NotesSince
{
    ~NotesInScratch() { follow(scratch.handle(), nullptr); }
    const Scratch& scratch;
};

class ElementReader
{
public:
    ElementReader(Decoder& decoder, const VyrTypeEntry& type, Header header)
        : decoder_{decoder},
          world_{decoder.world},
          type_{type},
          elementType_{decoder.table.types[type.index]},
          tag_{outermostTag(decoder.table, elementType_)},
          nested_{world_, type.kind},
          contents_{decoder.input, constructedLength(header)},
          part_{world_, VYR_FRAME_ELEMENT}
    {
    }

    // The most elements that are kept. Those beyond are passed over.
    void limit(std::uint64_t limit) { limit_ = std::min(limit_, limit); }
    void limitTo(std::optional<std::uint64_t> keepCount, bool isBounded)
    {
        hasKeepCount_ = keepCount.has_value();
        if (keepCount) limit(*keepCount);
        if (isBounded && !keepCount) limit(static_cast<std::uint64_t>(type_.bound));
    }

    // Decodes the elements, each into the next place that nextPlace gives.
    template <class NextPlace>
    void read(NextPlace&& nextPlace)
    {
        part_.enter(nullptr, 0, elementType_);
        Header header;
        while (next(header)) {
            part_.name(nullptr, ++number_);
            if ((tag_ != 0 && header.tag() != tag_) || kept_ == limit_) [[unlikely]] {
                passOver(header);
                continue;
            }
            decoder_.value(elementType_, header, nextPlace());
            ++kept_;
        }
        if (isOver_) [[unlikely]]
            raiseOver();
    }
    void readInto(std::uint8_t* place)
    {
        read([place, size = type_.count]() mutable { return (place += size) - size; });
    }

    // Decodes the elements into a block of their own, behind lead octets, with room for atLeast of them. cell: of the pointer
    // to the block. Then calls finish with the address of the block, or nullptr when there is none.
    template <class Finish>
    void readApart(std::uint8_t* cell, std::size_t lead, std::uint64_t atLeast, Finish&& finish);

    void storeCount(std::uint8_t* value) const { storeUnsigned(world_, value, type_.lenWidth, kept_, Row::sizeTooLong); }

private:
    bool next(Header& header)
    {
        if (decoder_.input.readPlain(header)) return true;
        if (contents_.isRead()) return false;
        const OutsideParts outside{part_};
        return contents_.next(header);
    }

    std::int32_t constructedLength(Header header) const
    {
        if (!header.constructed()) [[unlikely]]
            raise(world_, Row::constructedExpected);
        return header.length();
    }

    [[noreturn, gnu::cold]] void raiseOver()
    {
        const OutsideParts outside{part_};
        raise(world_, Row::sizeOfString, limit_ + number_ - kept_);
    }

    [[gnu::cold]] void passOver(Header header)
    {
        const bool isReported = header.tag() == 0 && !header.constructed();
        const bool fits = tag_ == 0 || header.tag() == tag_;
        const OutsideParts outside{part_};
        if (!fits && !isReported) report(world_, Row::tagMismatch, Detail::tag(header.tag(), tag_));
        if (fits && !(type_.flags & VYR_TYPE_EXTENSIBLE) && !hasKeepCount_) isOver_ = true;
        decoder_.skip(header);
    }

    std::size_t sizeOf(std::uint64_t elements, std::size_t lead) const
    {
        const std::uint64_t size = lead + elements * type_.count;
        if (size > PTRDIFF_MAX) raise(world_, Row::outOfMemory, size);
        return static_cast<std::size_t>(size);
    }

    Decoder& decoder_;
    VyrGlobal& world_;
    const VyrTypeEntry& type_;
    const VyrTypeEntry& elementType_;
    const std::uint16_t tag_; // 0: any
    const NestedValue nested_;
    Contents contents_;
    PartFrame part_;
    std::uint64_t limit_ = UINT64_MAX;
    std::uint32_t number_ = 0;
    std::uint64_t kept_ = 0;
    bool isOver_ = false;
    bool hasKeepCount_ = false;
};

template <class Finish>
void ElementReader::readApart(std::uint8_t* cell, std::size_t lead, std::uint64_t atLeast, Finish&& finish)
{
    if (const auto expected = contents_.count()) {
        limit(*expected);
        const std::uint64_t room = std::max(limit_, atLeast);
        if (lead + room == 0) return readInto(nullptr), finish(nullptr);
        const Target block{decoder_, cell, sizeOf(room, lead)};
        readInto(block.at() + lead);
        return finish(block.at());
    }

    // They are decoded where there is room, and follow each other into the block when all are there.
    Scratch elements{world_};
    std::uint8_t nothing = 0; // the place of NULLs that take none
    const NotesInScratch notes{NotesSince{world_}, elements};
    const Block outer = decoder_.block;
    elements.extend(lead);
    read([&] {
        const void* const before = elements.handle();
        std::uint8_t* const place = elements.extend(type_.count);
        if (before && elements.handle() != before) notes.follow(before, elements.handle());
        decoder_.block = {elements.handle(), elements.data()};
        return place ? place : &nothing;
    });
    decoder_.block = outer;

    const std::size_t size = std::max(elements.size(), sizeOf(atLeast, lead));
    if (size == 0 && kept_ == 0) return finish(nullptr);
    const Target block{decoder_, cell, size};
    if (elements.size() != 0) std::memcpy(block.at(), elements.data(), elements.size());
    notes.follow(elements.handle(), decoder_.block.handle);
    finish(block.at());
}

// ---- How many are kept ----

bool isBounded(const Decoder& decoder, const VyrTypeEntry& type)
{
    constexpr unsigned truncates = VYR_TYPE_SIZE_BOUNDED | VYR_TYPE_TRUNCATE;
    return (type.flags & truncates) == truncates && type.bound >= 0 && !decoder.has(NOCONSTRAIN);
}

// The application gives a number in place of a routine, in attribute 3 of the type's name.
std::optional<std::uint64_t> keepCount(Decoder& decoder, const VyrTypeEntry& type)
{
    constexpr char lastWithAttributes = 31;
    if (!type.name || *type.name < 1 || *type.name > lastWithAttributes || !vyrIsSetFlag(type.name, 3)) return std::nullopt;
    if (!decoder.world.block->userFunctions) return std::nullopt;
    return reinterpret_cast<std::uintptr_t>(vyrGetUserFunction(&decoder.world, type.name, 3));
}

} // namespace

void readArray(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    ElementReader elements{decoder, type, header};
    const bool isBoundedInPlace = type.flags & VYR_TYPE_SIZE_BOUNDED && !(type.flags & VYR_TYPE_POINTER);
    elements.limitTo(keepCount(decoder, type), isBoundedInPlace || isBounded(decoder, type));
    if (!Target::needsBlock(type, place)) {
        if (type.count != 0) elements.limit(capacityOctets(type) / type.count);
        elements.readInto(place + type.dataOffset);
        return elements.storeCount(place);
    }

    elements.readApart(place, type.dataOffset, decoder.givesAllRoom(type) ? static_cast<std::uint64_t>(type.bound) : 0,
                       [&](std::uint8_t* value) { elements.storeCount(value); });
}

void readPointerArray(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    ElementReader elements{decoder, type, header};
    elements.limitTo(keepCount(decoder, type), isBounded(decoder, type));
    const Target target{decoder, type, place};
    elements.readApart(target.at() + type.dataOffset, 0, 0, [&](std::uint8_t*) { elements.storeCount(target.at()); });
}

void readList(Decoder& decoder, const VyrTypeEntry& type, Header header, std::uint8_t* place)
{
    ElementReader elements{decoder, type, header};
    elements.limitTo(keepCount(decoder, type), isBounded(decoder, type));
    const Target target{decoder, type, place};
    ListBuilder list{decoder.world, type, target.at()};
    const Block outer = decoder.block;
    elements.read([&] {
        void* const node = decoder.allocate(list.nodeSize());
        std::uint8_t* const element = list.append(node);
        decoder.block = {node, element - type.dataOffset};
        return element;
    });
    decoder.block = outer;
}

} // namespace vyr::ber
