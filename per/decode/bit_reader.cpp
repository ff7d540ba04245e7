/*
 * Keeps octets addressable for the unchecked loads of the bit reader, in the input's own block or
 * in a spill buffer. The view maps bit positions to memory, and use() sets it whenever that memory
 * changes. fetch() runs when a read passes the readable end: it joins the pieces of blocks or
 * raises at the limit. stopAt() hands the input back at an octet boundary, and enter() moves
 * reading to joined fragments.
 */
#include "per/decode/bit_reader.hpp"

#include <algorithm>
#include <cstring>

namespace vyr::per {

// octets: those from first on. They can be read up to end, and slack more.
void BitReader::use(const std::uint8_t* octets, std::uint64_t first, std::uint64_t end)
{
    // The origin is shifted back so that positions need no rebasing: if first is 100, bit 808 is
    // octet 101, which lies at octets + 1.
    view_.origin = reinterpret_cast<std::uintptr_t>(octets) - static_cast<std::uintptr_t>(first);
    view_.end = 8 * end + 1;
    setEnds();
}

// A short message is copied into the buffer whole, so that the fast paths can read its last values too.
void BitReader::begin()
{
    const Octets block = input_.window();
    if (block.size() > SpillBuffer::onStack - slack) return use(block.data(), 0, block.size() - slack);
    std::uint8_t* const octets = buffer_.room(block.size() + slack).data();
    std::memset(octets + block.size(), 0, slack);
    use(octets, 0, block.size());
    if (!block.empty()) copyShort(octets, block.data(), block.size());
}

void BitReader::fetch(Bit bit, std::uint64_t count)
{
    // A joined view is readable right up to its limit, so a fetch there ends here and the code
    // below deals with the input alone.
    if (bit + count > view_.limit) {
        failAt(bit);
        raise(world_, Row::misencodedValue);
    }
    const std::uint64_t first = bit / 8;
    const std::uint64_t end = (bit + count + 7) / 8;
    std::uint64_t blockStart = input_.position();
    Octets block = input_.window();
    if (first >= blockStart && end + slack <= blockStart + block.size())
        return use(block.data(), blockStart, blockStart + block.size() - slack);

    // Octets of earlier blocks are in the buffer already.
    Octets kept;
    if (first < blockStart) kept = {address(bit), static_cast<std::size_t>(blockStart - first)};
    for (;;) {
        const auto from = static_cast<std::size_t>(first + kept.size() - blockStart);
        // Takes up to slack octets beyond end if the block has them, but zeros do as well: a
        // refill happens only while octets before end are missing.
        const auto to = static_cast<std::size_t>(std::min<std::uint64_t>(block.size(), end + slack - blockStart));
        const std::size_t size = kept.size() + to - from;
        std::uint8_t* const octets = buffer_.startWith(kept, size + slack).data();
        if (to != from) copyShort(octets + kept.size(), block.data() + from, to - from);
        std::memset(octets + size, 0, slack);
        kept = {octets, size};
        if (first + size >= end) return use(octets, first, first + size);

        input_.continueAt(block.data() + block.size());
        input_.refill();
        blockStart = input_.position();
        block = input_.window();
    }
}

Bit BitReader::narrow(Bit end)
{
    if (end > view_.limit) raise(world_, Row::misencodedValue);
    const Bit outer = std::exchange(view_.limit, end);
    setEnds();
    return outer;
}

BitReader::View BitReader::enter(Scratch& joined, Bit start, Bit end)
{
    const std::size_t size = joined.size();
    std::uint8_t* octets = nullptr;
    if (view_.isJoined) {
        // The buffer is ours, so the joined octets overwrite their fragments: nested open types need no copy for each level.
        octets = static_cast<std::uint8_t*>(std::memcpy(address(start), joined.data(), size));
        joined.discard();
    } else {
        stopAt(end);
        joined.extend(slack);
        octets = joined.data();
    }
    // Saved after stopAt, so that leave returns to a view from which reading goes on at end. The
    // new limit must be in place before use computes the ends.
    const View outer = std::exchange(view_, {.limit = 8 * Bit{size}, .isJoined = true});
    use(octets, 0, size);
    return outer;
}

void BitReader::stopAt(Bit bit)
{
    if (view_.isJoined) return;
    const std::uint64_t end = (bit + 7) / 8;
    // Read before the input moves and the buffer is reused, since the octet may lie in either. For
    // bit 21 it is octet 2, whose last three bits can still be read.
    const std::uint8_t begun = bit % 8 != 0 ? *address(bit) : 0;
    input_.continueAt(input_.window().data() + (end - input_.position()));

    std::uint8_t* const octets = buffer_.room(1 + slack).data();
    std::memset(octets, 0, 1 + slack);
    *octets = begun;
    use(octets, bit / 8, end);
}

void BitReader::failAt(Bit bit)
{
    const std::uint64_t end = (bit + 7) / 8;
    if (!view_.isJoined && end > input_.position())
        input_.continueAt(input_.window().data() + std::min<std::uint64_t>(end - input_.position(), input_.ahead()));
}

} // namespace vyr::per
