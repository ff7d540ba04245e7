// SEQUENCE and SET (X.690 8.9, 8.11). DER and CER leave out a component that equals its DEFAULT (11.5).
#include "ber/encode/encoder.hpp"
#include "coder/encode/additions.hpp"
#include "coder/encode/defaults.hpp"
#include "core/call/frame.hpp"

namespace vyr::ber::encode {
namespace {

// Returns the value to encode.
[[gnu::noinline]] const std::uint8_t* checkAdditions(VyrGlobal& world, const Type& type, const std::uint8_t* value)
{
    // The search below and the caller both use the value that this returns, so it has to come
    // first.
    value = withoutFilledIn(world, type, value);
    // A removed component counts as missing here, even if the value supplies it.
    const MissingAddition missing = findMissingAddition(
        type, [&](const ComponentPlan& component) { return !component.isRemoved && isSupplied(component, value); });
    if (missing.error == Row::noMessage) return value;
    raiseAbout(world, missing.error, *missing.component);
}

// False when it is left out.
template <bool isSorted, Order order>
[[gnu::noinline]] bool putUnlessSkipped(Encoder<order>& encoder, const Component& component, const std::uint8_t* value,
                                        Frame& part)
{
    if (component.isRemoved || !isSupplied(component, value)) return false;
    // BER sends a component that equals its default. The comparison comes after the test above, so
    // it sees only values that were supplied.
    if (encoder.isCanonical && component.hasDefault && equalsDefault(encoder.world, component, value)) return false;
    part.enter(component);
    // Unknown additions have writers of their own, and isSorted picks the one that fits a sorted
    // part of a SET.
    if (component.holdsUnknown)
        (isSorted ? writeUnknownAdditionsSorted : writeUnknownAdditions)(encoder, *component.ber, value + component.offset);
    else
        encoder.write(*component.ber, value + component.offset);
    return true;
}

// Writes the components from first up to, but not including, last. The backward encoder puts out
// the end of the encoding first, so it walks down from last: for A, B, C it writes C, B, A, which
// reads as A, B, C. An empty range writes nothing.
template <bool isSorted, Order order>
[[gnu::always_inline]] inline void putComponents(Encoder<order>& encoder, const Component* first, const Component* last,
                                                 const std::uint8_t* value, Frame& part)
{
    while (first != last) {
        const Component& component = order == Order::forward ? *first++ : *--last;
        if (!component.isAlwaysSent) {
            if (!component.isPresent(value)) continue;
            if (component.mayBeSkipped) {
                // Only a component that was written ends a part, so one left out adds nothing to
                // what is sorted.
                if (putUnlessSkipped<isSorted>(encoder, component, value, part) && isSorted) encoder.out.endPart();
                continue;
            }
        }
        part.enter(component.field, component.number, *component.entry);
        encoder.write(*component.ber, value + component.offset);
        if (isSorted) encoder.out.endPart();
    }
}

template <Order order>
void writeSequence(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    const std::size_t start = encoder.beginContents(type);
    Frame part{encoder.world, VYR_FRAME_FIELD};
    putComponents<false>(encoder, type.berComponents, type.berComponents + type.componentCount, value, part);
    encoder.endContents(type, start);
}

// The additions are checked before the first octet is put out, and what gets written is the value
// that the check returns, not the one passed in.
template <Order order>
void writeWithAdditions(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    writeSequence(encoder, type, checkAdditions(encoder.world, type, value));
}

// DER sorts the components of a SET by their tags (X.690 10.3). CER's order (9.3) is that of the table.
void writeSortedSet(Encoder<Order::backward>& encoder, const Type& type, const std::uint8_t* value)
{
    // This routine replaces writeWithAdditions for backward encoding, so it has to make the check
    // itself.
    if (type.hasMandatoryAdditions) value = checkAdditions(encoder.world, type, value);
    if (!encoder.isSorting()) return writeSequence(encoder, type, value);
    // Only this stretch of the table needs sorting. With six components of which 2 to 4 are
    // unsorted, the backward encoder writes 5, then the sorted part, then 1 and 0.
    const Component* const from = type.unsorted.data();
    const Component* const to = from + type.unsorted.size();

    const std::size_t start = encoder.beginContents(type);
    Frame part{encoder.world, VYR_FRAME_FIELD};
    // What follows the unsorted stretch goes first, since the output grows towards its front.
    putComponents<false>(encoder, to, type.berComponents + type.componentCount, value, part);
    encoder.out.beginParts();
    putComponents<true>(encoder, from, to, value, part);
    encoder.out.endParts(true);
    putComponents<false>(encoder, type.berComponents, from, value, part);
    encoder.endContents(type, start);
}

} // namespace

Routine sequenceRoutine(const Type& type)
{
    Routine routine =
        type.hasMandatoryAdditions ? Routine{writeWithAdditions, writeWithAdditions} : Routine{writeSequence, writeSequence};
    // The forward routine stays as chosen above, so only backward encoding sorts.
    if (!type.unsorted.empty()) routine.backward = writeSortedSet;
    return routine;
}

} // namespace vyr::ber::encode
