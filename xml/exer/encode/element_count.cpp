// How many elements a value adds to the one that it stands in. Nothing here writes.
#include "core/call/frame.hpp"
#include "core/model/elements.hpp"
#include "xml/exer/encode/encoder.hpp"

namespace vyr::exer::encode {
namespace {

std::optional<std::uint64_t> countElementsIn(const ValueFrame& frame);

// One item without a definite count makes the whole list indefinite. An empty list gives 0, which
// differs from no answer.
std::optional<std::uint64_t> countElementsInItems(const ValueFrame& list)
{
    if (excessiveCount(list.type, list.value(), list.encoder.isChecking())) return std::nullopt;
    std::uint64_t all = 0;
    const Elements elements{list.value()};
    for (auto item = elements.begin(); item != elements.end(); ++item) {
        const auto count = countElementsIn({list, *list.type.element, item.place(), 0});
        if (!count) return std::nullopt;
        all += *count;
    }
    return all;
}

// Of a part that has no element named after it.
std::optional<std::uint64_t> countElementsIn(const ValueFrame& frame)
{
    // No answer means that the content is text or can't be counted in elements; it must not be
    // taken for 0.
    if (frame.info().is(VYR_EXER_ANY_ELEMENT)) return 1;
    switch (frame.type.plan->family) {
        case Family::structure: return countElements(frame);
        case Family::choice: {
            const Component* const alternative = findAlternative(frame.type, frame.at);
            if (!alternative || namesByType(frame.type)) return std::nullopt;
            // A named alternative is one element whatever it holds, so its content is not visited.
            // An unnamed one is replaced by its content and counted in turn.
            if (alternative->plan->holdsUnknown || !alternative->elementName.empty()) return 1;
            return countElementsIn(partOf(frame, *alternative));
        }
        case Family::setOf:
        case Family::sequenceOf:
            if (frame.info().is(VYR_EXER_LIST)) return std::nullopt;
            // Named items are one element each, so the length of the list is enough. Unnamed items
            // have to be looked into one by one.
            return frame.type.itemName.empty() ? countElementsInItems(frame) : std::optional{Elements{frame.value()}.count()};
        case Family::boolean:
        case Family::enumerated:
            // These values are an empty element such as <true/>, unless they are written as text
            // or as a number.
            if (frame.info().namesAreText() || frame.info().is(VYR_EXER_USE_NUMBER)) return std::nullopt;
            return 1;
        default: return std::nullopt;
    }
}

} // namespace

// Adds up the components that are content, leaving out attributes and absent ones. Two named
// components and an unnamed list of three named items give 1 + 1 + 3 = 5. The first component
// without a definite count ends the sum with no answer.
std::optional<std::uint64_t> countElements(const ValueFrame& whole)
{
    const bool usesNil = whole.info().is(VYR_EXER_USE_NIL);
    std::uint64_t all = 0;
    Frame path{whole.encoder.world, VYR_FRAME_FIELD};
    for (std::size_t i = 0; i < whole.type.components.size(); ++i) {
        if (!isContent(whole, i)) continue;
        const Component& component = whole.type.components[i];
        path.enter(*component.plan);
        std::optional<std::uint64_t> count = 1;
        if (component.plan->holdsUnknown)
            count = countKeptElements(partOf(whole, component));
        else if (component.elementName.empty() || usesNil)
            count = countElementsIn(partOf(whole, component));
        if (!count) return std::nullopt;
        all += *count;
    }
    return all;
}

} // namespace vyr::exer::encode
