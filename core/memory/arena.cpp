#include "core/memory/arena.hpp"

#include <algorithm>
#include <bit>
#include <cstring>
#include <functional>
#include <new>
#include <utility>

namespace vyr {
namespace {

// A block's overhead beyond its largest allocation: that allocation's header, and the header of the fragment after it.
constexpr std::uint32_t extraRoom = 2 * Arena::fragmentHeaderSize;

// How many fragments of about the right length are looked at before one is taken that is surely long enough.
constexpr int attempts = 16;

// Blocks are sorted by address in runs, one for each bit of their number: 13 blocks in runs of 8, 4 and 1. A single sorted
// array would be moved for every new block, and an input could make that cost the square of its length.
constexpr std::uint32_t startOfRun(std::uint32_t end) { return end & (end - 1); }

} // namespace

static_assert(sizeof(Arena::Fragment) == 16 && sizeof(Arena::Block) <= Arena::Block::headerSize);

void* Arena::allocateElsewhere(const VyrGlobal& world, std::size_t size)
{
    if (size > UINT32_MAX - 2 * extraRoom) return nullptr;
    const auto length = static_cast<std::uint32_t>(rounded(size));
    Fragment* fragment = findListed(length + fragmentHeaderSize);
    if (!fragment) fragment = addBlock(world, length);
    if (!fragment) return nullptr;
    offer(static_cast<Fragment&>(*vyrSplitFragment(fragment, length)));
    return fragment->data();
}

Arena::Fragment* Arena::addBlock(const VyrGlobal& world, std::uint64_t room)
{
    const std::uint64_t size = std::max<std::uint64_t>(blockSize_, room) + extraRoom;
    const std::uint64_t whole = size + Block::headerSize;
    if (whole > UINT32_MAX || !makeRoomForBlock(world)) return nullptr;
    void* const memory = world.allocHook(static_cast<std::size_t>(whole));
    if (!memory) return nullptr;

    newest_ = new (memory) Block{newest_, static_cast<std::uint32_t>(size)};
    blocks_[blockCount_++] = newest_;
    std::sort(blocks_ + startOfRun(blockCount_), blocks_ + blockCount_, std::less<>{});
    totalSize_ += whole;
    return &newest_->clear();
}

bool Arena::makeRoomForBlock(const VyrGlobal& world)
{
    if (blockCount_ < blockRoom_) return true;
    const std::size_t room = std::max<std::size_t>(8, 2 * std::size_t{blockRoom_});
    void* const memory = world.reallocHook(blocks_, room * sizeof(Block*));
    if (!memory) return false;
    blocks_ = static_cast<Block**>(memory);
    blockRoom_ = static_cast<std::uint32_t>(room);
    return true;
}

void Arena::release(void* data)
{
    Fragment* fragment = allocatedFragment(data);
    if (!fragment) return;
    fragment->status = Fragment::free;
    Fragment& previous = fragment->previous();
    if (fragment->previousSize != 0 && previous.status != Fragment::allocated) {
        withdraw(previous);
        join(previous, *fragment);
        fragment = &previous;
    }
    Fragment& next = fragment->next(); // there is one: the last fragment of a block is never allocated
    if (next.status != Fragment::allocated) {
        withdraw(next);
        join(*fragment, next);
    }
    if (fragment->status != Fragment::last) fragment->next().previousSize = fragment->size();
    offer(*fragment);
}

void Arena::join(Fragment& fragment, Fragment& next)
{
    fragment.status = next.status;
    fragment.length += fragmentHeaderSize + next.length;
}

void* Arena::resize(const VyrGlobal& world, void* data, std::size_t size)
{
    if (!data) return allocate(world, size);
    const Fragment* const old = allocatedFragment(data);
    void* const moved = old ? allocate(world, size) : nullptr;
    if (!moved) return nullptr;
    std::memcpy(moved, data, std::min<std::size_t>(old->length, size));
    release(data);
    return moved;
}

void Arena::tellManager()
{
    if (freedAll) std::exchange(freedAll, nullptr)(this);
}

void Arena::clean()
{
    tellManager();
    for (; filledLists_ != 0; filledLists_ &= filledLists_ - 1) lists_[std::countr_zero(filledLists_)] = nullptr;
    rover = &nothing_;
    for (Block* block = newest_; block; block = block->older) {
        offer(block->clear());
    }
}

void Arena::freeBlocks(const VyrGlobal& world)
{
    tellManager();
    while (newest_) world.freeHook(std::exchange(newest_, newest_->older));
    if (blocks_) world.freeHook(blocks_);
}

// ---- Finding the block of an allocation ----

Arena::Fragment& Arena::Block::clear()
{
    return *new (&first()) Fragment{{.status = Fragment::last, .length = size - fragmentHeaderSize}};
}

bool Arena::Block::isSound(Fragment& fragment) const
{
    const std::uint64_t left = reinterpret_cast<const unsigned char*>(this) + headerSize + size - fragment.data();
    if (fragment.status == Fragment::last) return fragment.length == left;
    const bool isKnown = fragment.status == Fragment::allocated || fragment.status == Fragment::free;
    return isKnown && std::uint64_t{fragment.length} + fragmentHeaderSize <= left &&
           fragment.next().previousSize == fragment.size();
}

Arena::Fragment* Arena::allocatedFragment(void* data)
{
    Block* const block = blockOf(data);
    if (!block || reinterpret_cast<std::uintptr_t>(data) % 8 != 0) return nullptr;
    Fragment& fragment = static_cast<Fragment*>(data)[-1];
    return fragment.status == Fragment::allocated && block->isSound(fragment) ? &fragment : nullptr;
}

// The block that may hold this allocation.
Arena::Block* Arena::blockOf(const void* data)
{
    const auto holds = [data](const Block* block) {
        constexpr std::size_t first = Block::headerSize + fragmentHeaderSize;
        const std::size_t offset = reinterpret_cast<std::uintptr_t>(data) - reinterpret_cast<std::uintptr_t>(block) - first;
        return offset <= block->size - 2 * fragmentHeaderSize; // the last fragment has a header, too
    };
    if (lastReleasedFrom_ && holds(lastReleasedFrom_)) return lastReleasedFrom_;
    for (std::uint32_t end = blockCount_; end != 0; end = startOfRun(end)) {
        Block** const first = blocks_ + startOfRun(end);
        Block** const behind = std::upper_bound(first, blocks_ + end, data, std::less<const void*>{});
        if (behind != first && holds(behind[-1])) return lastReleasedFrom_ = behind[-1];
    }
    return nullptr;
}

// ---- Free fragments ----

// A fragment of at least this length, which is taken out of its list.
Arena::Fragment* Arena::findListed(std::uint32_t length)
{
    const int size = std::bit_width(length);
    Fragment* found = lists_[size];
    for (int attempt = 1; found && found->length < length; ++attempt) {
        found = attempt < attempts ? reinterpret_cast<Links*>(found->data())->next : nullptr;
    }
    if (!found) {
        const std::uint64_t longer = filledLists_ >> size >> 1;
        if (longer != 0) found = lists_[size + 1 + std::countr_zero(longer)];
    }
    if (found) withdraw(*found);
    return found;
}

// Of a free fragment and the rover, the longer becomes the rover and the shorter goes into its list.
void Arena::offer(Fragment& fragment)
{
    Fragment* listed = &fragment;
    if (fragment.length > rover->length) listed = static_cast<Fragment*>(std::exchange(rover, listed));
    if (listed->length < sizeof(Links)) return; // too short to be of use
    const int size = std::bit_width(listed->length);
    Fragment*& first = lists_[size];
    new (listed->data()) Links{first, nullptr};
    if (first) reinterpret_cast<Links*>(first->data())->previous = listed;
    first = listed;
    filledLists_ |= std::uint64_t{1} << size;
}

// Takes a free fragment back from where offer has put it.
void Arena::withdraw(Fragment& fragment)
{
    if (&fragment == rover) {
        rover = &nothing_;
        return;
    }
    if (fragment.length < sizeof(Links)) return;
    const Links links = *reinterpret_cast<Links*>(fragment.data());
    if (links.next) reinterpret_cast<Links*>(links.next->data())->previous = links.previous;
    if (links.previous) {
        reinterpret_cast<Links*>(links.previous->data())->next = links.next;
        return;
    }
    const int size = std::bit_width(fragment.length);
    lists_[size] = links.next;
    if (!links.next) filledLists_ &= ~(std::uint64_t{1} << size);
}

} // namespace vyr
