// SEQUENCE and SET (X.690 8.9, 8.11). DER and CER leave out a component that equals its DEFAULT (11.5).
#include "ber/encode/encoder.hpp"
#include "coder/encode/defaults.hpp"
#include "core/call/frame.hpp"

namespace vyr::ber::encode {
namespace {

// A version that has an addition also has all mandatory additions before it. The members of a group come together.
[[gnu::noinline]] void checkAdditions(VyrGlobal& world, const Type& type, const std::uint8_t* value)
{
    const ComponentPlan* missing = nullptr;
    bool isOneGroup = false; // from the missing component up to here
    for (const ComponentPlan& component : type.components()) {
        const bool isInGroup = (component.field->flags & VYR_FIELD_GROUP) != 0;
        isOneGroup = isOneGroup && isInGroup;
        if (!component.isAddition || component.isRemoved) continue;
        if (!hasCome(component, value)) {
            if (missing || component.isOptional) continue;
            missing = &component;
            isOneGroup = isInGroup;
        } else if (missing) {
            world.frames->field = missing->field; // for its name
            raise(world, isOneGroup ? Row::groupFieldMissing : Row::mandatoryExtensionMissing, missing->number);
        }
    }
}

[[gnu::noinline]] bool isLeftOut(const Context& context, const Component& component, const std::uint8_t* value)
{
    if (component.isRemoved || !hasCome(component, value)) return true;
    return context.isCanonical && component.hasDefault && equalsDefault(context.world, component, value);
}

template <bool isSorted, Order order>
[[gnu::always_inline]] inline void putComponents(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    constexpr bool isForward = order == Order::forward;
    const std::size_t start = encoder.beginContents(type);
    if (isSorted) encoder.out.beginParts();
    Frame part{encoder.world, VYR_FRAME_FIELD};
    const Component* const first = type.berComponents;
    const Component* const last = first + type.componentCount;
    for (const Component* next = isForward ? first : last; next != (isForward ? last : first);) {
        const Component& component = isForward ? *next++ : *--next;
        if (!component.isPresent(value)) continue;
        if (component.isSpecial && isLeftOut(encoder, component, value)) continue;
        part.enter(component.field, component.number, *component.entry);
        if (component.holdsUnknown) [[unlikely]]
            (isSorted ? writeUnknownAdditionsSorted : writeUnknownAdditions)(encoder, *component.ber, value + component.offset);
        else
            encoder.write(*component.ber, value + component.offset);
        if (isSorted) encoder.out.endPart();
    }
    if (isSorted) encoder.out.endParts(true);
    encoder.endContents(type, start);
}

template <Order order>
[[gnu::noinline]] void putSorted(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    putComponents<true>(encoder, type, value);
}

// DER sorts the components of a SET by their tags (X.690 10.3). CER's order (9.3) is that of the table.
template <Order order>
void putSequence(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    if (type.hasMandatoryAdditions) checkAdditions(encoder.world, type, value);
    if constexpr (order == Order::backward)
        if (type.needsSorting && encoder.isSorting()) return putSorted(encoder, type, value);
    putComponents<false>(encoder, type, value);
}

} // namespace

constinit const Routine writeSequence{putSequence, putSequence};

} // namespace vyr::ber::encode
