/*
 * Gathers list elements in working memory while their final number is still unknown, then copies
 * them into a list of the right size. Each element that is added is charged to the working memory,
 * and shorten gives the charge back, also from the destructor, so the two must stay in step.
 */
#include "xml/exer/decode/collected_list.hpp"

#include <cstring>

#include "coder/decode/budgets.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/primitives/integers.hpp"

namespace vyr::exer::decode {

std::uint8_t* CollectedList::add()
{
    const std::uint32_t stride = component.type->plan->stride;
    holdWorkingMemory(decoder_.world, stride);
    std::uint8_t* const place = elements_.extend(stride);
    clearShort(place, stride);
    ++count_;
    return place;
}

void CollectedList::addText() { ValueFrame{decoder_, elementType(), add(), nullptr, isSharedText | isEmbedded}.read(); }

void CollectedList::shorten(std::uint64_t count)
{
    const auto size = static_cast<std::size_t>(count * component.type->plan->stride);
    releaseWorkingMemory(decoder_.world, elements_.size() - size);
    elements_.shorten(size);
    count_ = count;
}

void CollectedList::moveTo(std::uint8_t* place)
{
    const TypePlan& type = *component.type->plan;
    if (count_ > limitOf(decoder_, type, place)) decoder_.scanner.fail(Row::sizeOfList, count_);
    // Pointer and count are taken before shorten(0) resets the list. The copying below relies on
    // the shortened memory keeping its octets.
    const std::uint8_t* element = elements_.data();
    const std::uint64_t count = count_;
    shorten(0); // from here on they count as the value's memory

    PlacedList list{decoder_.builder, type, place, count};
    for (std::uint64_t i = 0; i < count; ++i, element += type.stride) std::memcpy(list.next(), element, type.stride);
    list.finish();
}

void Order::add(Decoder& decoder, std::uint32_t index) const
{
    // Without a table the enumerators count from the first component: with first 2, index 5 gives
    // 3.
    const std::uint32_t enumerator = values ? values->orderValues[index] : index - first;
    const TypePlan& type = *list.elementType().plan;
    const Target target{decoder.builder, type, list.add()};
    if (type.isSigned)
        storeSigned(decoder.world, target.at(), type.lengthWidth, static_cast<std::int32_t>(enumerator));
    else
        storeUnsigned(decoder.world, target.at(), type.lengthWidth, enumerator);
}

} // namespace vyr::exer::decode
