// SET OF and SEQUENCE OF (X.691 20 and 22).
#include <algorithm>

#include "coder/decode/budgets.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/call/frame.hpp"
#include "per/decode/numbers.hpp"

namespace vyr::per {
namespace {

// readOne(bit) reads an element. before: how many have been read.
template <class ReadOne>
[[gnu::always_inline]] inline Bit readElements(Decoder& decoder, const Type& type, Bit bit, std::uint64_t before,
                                               std::uint64_t count, ReadOne&& readOne)
{
    const Type& element = *type.elementType;
    // Compared with the position after the first element, to tell whether elements take any bits
    // at all.
    const Bit start = bit;
    Frame part{decoder.world, VYR_FRAME_ELEMENT};
    part.enter(type.elementField, static_cast<std::int64_t>(before), *element.entry);
    for (std::uint64_t left = count; left != 0; --left) {
        part.enterNextElement();
        bit = readOne(bit);
        // If the first element takes no bits, none does. Then the input's length doesn't bound them, so the budget must.
        if (bit == start && left == count) [[unlikely]] {
            // Because left equals count in the first pass alone, the budget is charged once per
            // call, for all count elements, before a second one is read. With a count of 0 the
            // loop body never runs and nothing is charged.
            const OutsideParts outside{part};
            spendOnEmptyElements(decoder.world, type, count);
        }
    }
    return bit;
}

// The address for each element comes from list.next() immediately before that element is read, so
// places are handed out in the order of the encoding. An element that fails leaves the list
// without finish(), which is up to the caller.
template <class List>
[[gnu::always_inline]] inline Bit keepElements(Decoder& decoder, const Type& type, Bit bit, std::uint64_t before,
                                               std::uint64_t count, List& list)
{
    const Type& element = *type.elementType;
    return readElements(
        decoder, type, bit, before,
        count, [&](Bit at) __attribute__((always_inline)) { return decoder.read(element, at, list.next()); });
}

// An element that the application does not want must still be decoded, because nothing else tells where it ends. Its blocks are
// working memory and are freed at once. Contained encodings in it stay encoded, so no note points into them.
[[gnu::noinline]] Bit skipElement(Decoder& decoder, const Type& list, Bit bit)
{
    VyrGlobal& world = decoder.world;
    ValueBuilder& builder = decoder.builder;
    if (decoder.trace) decoder.trace->skipped(*list.elementType);

    // Collects the handles of the blocks made for the element. It is declared outside the inner
    // scope because it must outlive the builder's pointer to it.
    Scratch blocks{world};
    {
        // These settings hold for this element alone. The inner scope ends before the blocks are
        // freed, so the previous modes and flags are back in place when freeHandle runs.
        const Restore isSkipping{world.block->perBufferMode, 1};
        const Restore reusable{world.block->perReuseHandle, nullptr};
        const Restore noRelations{world.nestedDecFlags, world.nestedDecFlags & ~std::uint32_t{AUTOMATIC_ENCDEC}};
        const Restore noContents{world.apiFlags, world.apiFlags | VYR_API_KEEP_CONTAINED};
        const Restore inCallMemory{builder.inCallMemory, true};
        const Restore noted{builder.callBlocks, &blocks};
        // Stands in for the place that would hold the element's block. Nothing reads it
        // afterwards, since the new position is the one result that counts.
        void* root = nullptr;
        const Target element{builder, reinterpret_cast<std::uint8_t*>(&root), std::max<std::size_t>(list.stride, 1)};
        bit = decoder.read(*list.elementType, bit, element.at());
    }
    // The scratch holds pointers end to end as plain bytes, hence the step of one pointer and the
    // load instead of a cast.
    for (std::size_t at = 0; at < blocks.size(); at += sizeof(void*))
        memory::freeHandle(world, load<void*>(blocks.data() + at));
    return bit;
}

// Reads the length of a fragment, then its elements, and repeats until the last fragment. Elements
// beyond the wanted number are decoded and dropped, because the position after the list depends on
// them.
Bit readList(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    const NestedStructure nested{decoder.world};
    // Without a keep count the limit is UINT64_MAX, so the minimums below pick the fragment's own
    // count.
    const std::uint64_t wanted = keepCount(decoder.world, *type.entry).value_or(UINT64_MAX);
    Fragments fragments{decoder, type, bit, type.sizes, roomFor(type, place)};
    Fragment fragment = fragments.next(bit);
    // Created after the first length has been read and checked, because that length may already be
    // the whole count. If more fragments follow, the total isn't known yet and the list has to
    // grow.
    PlacedList list{decoder.builder, type, place,
                    fragment.isLast ? std::min(fragment.count, wanted) : PlacedList::unknownCount};
    for (;; fragment = fragments.next(bit)) {
        if (decoder.trace) decoder.trace->elements(type, fragments.rule(), fragment);
        // With 3 wanted and a single fragment of 5, kept is 3; elements 3 and 4 then go to
        // skipElement. Once the list holds all that are wanted, kept is 0 for each later fragment
        // and everything in it is skipped.
        const std::uint64_t kept = std::min(fragment.count, wanted - list.count());
        bit = keepElements(decoder, type, bit, fragment.first, kept, list);
        if (kept != fragment.count)
            bit = readElements(decoder, type, bit, fragment.first + kept, fragment.count - kept,
                               [&](Bit at) { return skipElement(decoder, type, at); });
        if (fragment.isLast) break;
    }
    list.finish();
    return bit;
}

// Peeks at the count without moving the position, so each fallback can hand the untouched bit to
// the slow path, which reads the list from its beginning.
template <class List>
Bit readShortList(Decoder& decoder, const Type& type, Bit bit, std::uint8_t* place)
{
    const FastForm& form = type.fastForm;
    const Bit end = form.endFrom(bit);
    if (!decoder.bits.hasBits(end)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, place);
    // With a bias of 2, a field holding 3 means 5 elements. The bits must have been checked with
    // hasBits before this peek.
    const std::uint64_t count = form.bias + decoder.bits.peek(bit, static_cast<unsigned>(end - bit));
    if (!form.covers(count) || !List::admits(decoder.builder, type, place, count)) [[unlikely]]
        return type.readSlowPath(decoder, type, bit, place);

    // Entered after the last fallback, because readList enters a nested structure of its own and
    // the list would otherwise count as two levels.
    const NestedStructure nested{decoder.world};
    List list{decoder.builder, type, place, count};
    bit = keepElements(decoder, type, end, 0, count, list);
    list.finish();
    return bit;
}

} // namespace

// A type with a keep count gets the slow reader alone, since readShortList stores every element.
// Otherwise the first form that matches decides how elements are placed, with PlacedList for the
// rest.
Readers listReaders(const Type& type)
{
    const bool hasKeepCount = type.entry->name && vyrIsSetFlag(type.entry->name, 3);
    if (!type.fastForm.exists || hasKeepCount) return {readList};
    return {readList, PlainArray::isFormOf(type)   ? readShortList<PlainArray>
                      : PlainNodes::isFormOf(type) ? readShortList<PlainNodes>
                                                   : readShortList<PlacedList>};
}

} // namespace vyr::per
