#include "coder/decode/placed_list.hpp"

#include <algorithm>

#include "core/primitives/integers.hpp"

namespace vyr {
namespace {

// A memory limit is charged element by element. Without one, next() hands out all the working memory that there is.
bool takesAllRoom(const VyrGlobal& world, const TypePlan& type)
{
    return world.block->budgets.memoryLimit == noMemoryLimit && type.stride != 0;
}

} // namespace

void PlacedList::begin(std::uint64_t count)
{
    SlowPath& slow = slow_.emplace(builder_, place_);
    left_ = places_ = 0;
    if (type_.form != Form::varying && type_.isPointer) {
        builder_.block = slow.value = builder_.link(place_, type_.size);
        clearShort(slow.value.at, type_.size);
    }
    if (type_.links != Links::none) {
        slow.nodes.emplace(builder_.world, *type_.entry, slow.value.at);
        return;
    }
    if (type_.form == Form::varying) count = count == unknownCount ? count : std::min(count, roomFor(type_, place_));
    if (count <= UINT32_MAX && mayAllocateAhead(builder_.world, count * type_.stride)) {
        makeArray(count);
        left_ = places_ = count;
    } else {
        builder_.takeSpare(slow.growing.emplace(builder_.world).elements);
    }
}

// Fast path for the usual form: short lists find all their places in a spare block.
void PlacedList::beginGrowing()
{
    left_ = places_ = 0;
    Scratch& elements = slow_.emplace(builder_, place_).growing.emplace(builder_.world).elements;
    if (builder_.takeSpare(elements) && takesAllRoom(builder_.world, type_)) handOut(elements.capacity() / type_.stride);
}

// Lets next() give so many more places from the working memory, which has room for them.
inline void PlacedList::handOut(std::uint64_t count)
{
    Scratch& elements = slow_->growing->elements;
    builder_.block = {elements.handle(), elements.data()};
    next_ = elements.extend(static_cast<std::size_t>(count) * type_.stride);
    left_ = count;
    places_ += count;
}

// Notes that still point into the working memory are dropped with it: a call that has failed still acts on its notes.
PlacedList::SlowPath::~SlowPath()
{
    if (growing) {
        auto& [elements, notes, octetsMoved] = *growing;
        releaseWorkingMemory(builder.world, elements.size());
        if (octetsMoved)
            builder.keepSpare(elements, *octetsMoved);
        else if (elements.handle())
            notes.follow(elements.handle(), nullptr);
    }
    builder.endAccess(array);
    builder.endAccess(value.handle);
}

// Elements in place share their block with the count.
[[gnu::noinline]] void PlacedList::makeArray(std::uint64_t count)
{
    const bool isInPlace = type_.form == Form::varying;
    if (!isInPlace && count == 0) return;
    if (isInPlace && builder_.givesAllRoom(*type_.entry)) count = std::max<std::uint64_t>(count, type_.entry->bound);
    const std::size_t lead = isInPlace ? type_.dataOffset : 0;
    const std::size_t size = builder_.checkedSize(lead + count * type_.stride);
    const Block block = builder_.link(isInPlace ? place_ : slow_->value.at + type_.dataOffset, size);
    if (isInPlace || !slow_->growing) clearShort(block.at, size); // else moveIntoArray sets every octet
    if (isInPlace)
        slow_->value = block;
    else
        slow_->array = block.handle;
    builder_.block = block;
    next_ = block.at + lead;
}

std::uint8_t* PlacedList::nextElsewhere()
{
    if (type_.links == Links::none) return nextInScratch();
    if (slow_) return nextNode();
    std::uint8_t* const node = PlainNodes::append(builder_, type_, place_, next_);
    builder_.block = {node, node};
    next_ = node;
    ++places_;
    return node + type_.dataOffset;
}

[[gnu::noinline]] std::uint8_t* PlacedList::nextNode()
{
    void* const node = builder_.allocate(slow_->nodes->nodeSize());
    std::uint8_t* const element = slow_->nodes->append(node);
    builder_.block = {node, element - type_.dataOffset};
    ++places_;
    return element;
}

[[gnu::noinline]] std::uint8_t* PlacedList::nextInScratch()
{
    const std::uint64_t most = std::min<std::uint64_t>(roomFor(type_, place_), UINT32_MAX);
    if (!slow_ || !slow_->growing || places_ >= most) raise(builder_.world, Row::sizeOfString, places_ + 1);
    Scratch& elements = slow_->growing->elements;
    const void* const before = elements.handle();
    holdWorkingMemory(builder_.world, type_.stride);
    elements.reserve(before ? type_.stride : std::max(type_.stride, 1u)); // NULLs take no room, but need an address
    if (before && elements.handle() != before) slow_->growing->notes.follow(before, elements.handle());
    const std::uint64_t fitting =
        takesAllRoom(builder_.world, type_) ? (elements.capacity() - elements.size()) / type_.stride : 1;
    handOut(std::min(fitting, most - places_));
    return next();
}

inline void PlacedList::moveIntoArray()
{
    auto& [elements, notes, octetsMoved] = *slow_->growing;
    const std::size_t size = static_cast<std::size_t>(count()) * type_.stride;
    if (isPlainPointer() && count() != 0) {
        next_ = builder_.linkPlain(place_ + type_.dataOffset, size);
        builder_.block = {next_, next_};
    } else {
        makeArray(count());
    }
    if (count() != 0) {
        copyShort(next_, elements.data(), size);
        notes.follow(elements.handle(), builder_.block.handle, static_cast<std::uint32_t>(next_ - builder_.block.at));
    }
    octetsMoved = size;
}

void PlacedList::finishSlowPath()
{
    if (slow_ && slow_->growing) moveIntoArray();
    storeUnsigned(builder_.world, slow_ ? slow_->value.at : place_, type_.lengthWidth, count(), Row::sizeTooLong);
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
