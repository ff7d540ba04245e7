#include "coder/decode/placed_list.hpp"

#include <algorithm>
#include <cstring>

#include "core/primitives/integers.hpp"

namespace vyr {

void PlacedList::begin(std::uint64_t count)
{
    if (type_.form == Form::varying && place_ && !type_.isPointer) {
        next_ = place_ + type_.dataOffset;
        inArray_ = type_.capacity;
        return;
    }
    if (type_.form != Form::varying && type_.isPointer) {
        builder_.block = value_ = builder_.link(place_, type_.size);
        clearShort(value_.at, type_.size);
    }
    if (type_.links != Links::none) {
        next_ = value_.at;
        return;
    }
    if (type_.form == Form::varying) count = count == unknownCount ? count : std::min(count, roomFor(type_, place_));
    if (count <= UINT32_MAX && mayAllocateAhead(builder_.world, count * type_.stride))
        makeArray(count);
    else
        growing_.emplace(builder_.world);
}

// Elements in place share their block with the count.
void PlacedList::makeArray(std::uint64_t count)
{
    inArray_ = count;
    const bool isInPlace = type_.form == Form::varying;
    if (!isInPlace && count == 0) return;
    if (isInPlace && builder_.givesAllRoom(*type_.entry)) count = std::max<std::uint64_t>(count, type_.entry->bound);
    const std::size_t lead = isInPlace ? type_.dataOffset : 0;
    const std::size_t size = builder_.checkedSize(lead + count * type_.stride);
    const Block block = builder_.link(isInPlace ? place_ : value_.at + type_.dataOffset, size);
    clearShort(block.at, size);
    if (isInPlace)
        value_ = block;
    else
        array_ = block.handle;
    builder_.block = block;
    next_ = block.at + lead;
}

std::uint8_t* PlacedList::nextElsewhere()
{
    if (type_.links != Links::single || !memory::plainHandles(builder_.world)) [[unlikely]]
        return type_.links != Links::none ? nextNode() : nextInScratch();

    // next_ is the link that ends the list.
    const std::size_t size = type_.dataOffset + std::size_t{type_.stride};
    auto* const node = static_cast<std::uint8_t*>(builder_.allocateUnset(size));
    clearShort(node, size);
    store<void*>(std::exchange(next_, node), node);
    builder_.block = {node, node};
    ++count_;
    return node + type_.dataOffset;
}

std::uint8_t* PlacedList::nextNode()
{
    if (!nodes_) nodes_.emplace(builder_.world, *type_.entry, value_.at);
    void* const node = builder_.allocate(nodes_->nodeSize());
    std::uint8_t* const element = nodes_->append(node);
    builder_.block = {node, element - type_.dataOffset};
    ++count_;
    return element;
}

std::uint8_t* PlacedList::nextInScratch()
{
    if (!growing_ || count_ >= std::min<std::uint64_t>(roomFor(type_, place_), UINT32_MAX))
        raise(builder_.world, Row::sizeOfString, count_ + 1);
    Scratch& elements = growing_->elements;
    const void* const before = elements.handle();
    holdWorkingMemory(builder_.world, type_.stride);
    if (!before) elements.reserve(1); // NULLs take no room, but need an address
    std::uint8_t* const place = elements.extend(type_.stride);
    if (before && elements.handle() != before) growing_->notes.follow(before, elements.handle());
    builder_.block = {elements.handle(), elements.data()};
    ++count_;
    return place;
}

void PlacedList::moveIntoArray()
{
    const Scratch& elements = growing_->elements;
    makeArray(count_);
    if (count_ == 0) return;
    std::memcpy(next_, elements.data(), elements.size());
    growing_->notes.follow(elements.handle(), builder_.block.handle, static_cast<std::uint32_t>(next_ - builder_.block.at));
}

// Notes of places in working memory end with it: a call that has failed still acts on the notes that it has.
void PlacedList::stopGrowing() noexcept
{
    if (const void* const elements = growing_->elements.handle()) growing_->notes.follow(elements, nullptr);
    releaseWorkingMemory(builder_.world, growing_->elements.size());
}

void PlacedList::finishUnusual()
{
    if (type_.links != Links::none) return;
    if (growing_) moveIntoArray();
    storeUnsigned(builder_.world, value_.at, type_.lengthWidth, count_, Row::sizeTooLong);
}

// The application gives a number in place of a routine.
std::optional<std::uint64_t> keepCount(VyrGlobal& world, const VyrTypeEntry& type)
{
    constexpr char lastWithAttributes = 31;
    if (!type.name || *type.name < 1 || *type.name > lastWithAttributes || !vyrIsSetFlag(type.name, 3)) return std::nullopt;
    if (!world.block->userFunctions) return std::nullopt;
    return reinterpret_cast<std::uintptr_t>(vyrGetUserFunction(&world, type.name, 3));
}

} // namespace vyr
