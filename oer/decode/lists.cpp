// SEQUENCE OF and SET OF (X.696 17, 19).
#include "coder/decode/budgets.hpp"
#include "coder/decode/nesting.hpp"
#include "coder/decode/placed_list.hpp"
#include "core/call/frame.hpp"
#include "oer/decode/decoder.hpp"

namespace vyr::oer {
namespace {

// Reads a list as a count followed by that many elements. readList is the full path: it reads the
// count, holds it against the room and the bound, and traces. readShortList handles a one-octet
// count found in the input window and hands anything else to readList before it consumes an octet.
// Both let readElements run the elements through a List that gives out the places and is finished
// at the end, even for a count of zero.
std::uint64_t readQuantity(Decoder& decoder)
{
    const std::uint32_t octets = decoder.length();
    if (octets == 1) return decoder.input.octet();
    if (octets > 8) raise(decoder.world, Row::misencodedValue);
    return octets == 0 ? 0 : decoder.unsignedNumber(octets);
}

// Elements that take no octets (NULL, an empty SEQUENCE) are not bounded by the end of the input: a quantity field of nine
// octets could ask for 2^64 - 1 of them.
[[gnu::cold]] void limitEmptyElements(Decoder& decoder, const Type& type, std::uint64_t count, Frame& part)
{
    constexpr std::uint64_t mostWithoutBound = 65536;
    const OutsideParts outside{part};
    // A count of 65536 passes as it is; 65537 passes only if the type states a bound of at least
    // 65537.
    if (count > mostWithoutBound && (statedBound(type) == noBound || count > statedBound(type)))
        raise(decoder.world, Row::sizeOfString, count);
    spendOnEmptyElements(decoder.world, type, count);
}

template <class List>
[[gnu::always_inline]] inline void readElements(Decoder& decoder, const Type& type, std::uint8_t* place, std::uint64_t count)
{
    List list{decoder, type, place, count};
    if (count != 0) {
        const Type& element = *type.oerElement;
        Frame part{decoder.world, VYR_FRAME_ELEMENT};
        part.enter(nullptr, 1, *element.entry);

        // Whether an encoding is empty depends on the type alone, so the first element tells for all.
        const std::uint64_t start = decoder.input.position();
        decoder.read(element, list.next());
        // The test stands before the loop, so a huge count of empty elements is refused after one
        // element has been read.
        if (decoder.input.position() == start) limitEmptyElements(decoder, type, count, part);
        for (std::uint64_t left = count - 1; left != 0; --left) {
            part.enterNextElement();
            decoder.read(element, list.next());
        }
    }
    list.finish();
}

// A quantity of one octet.
template <class List>
[[gnu::always_inline]] inline void readShortList(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    // The octets 01 03 announce three elements: one octet of quantity, holding 3. Nothing is
    // consumed until each test has passed, so readList can start again from the length.
    const Octets window = decoder.input.window();
    if (window.size() < 2 || window[0] != 1 || window[1] > type.enforcedBound || decoder.trace ||
        !List::admits(decoder, type, place, window[1])) [[unlikely]]
        return readList(decoder, type, place);
    const std::uint64_t count = window[1];
    const NestedStructure nested{decoder.world};
    decoder.input.continueAt(window.data() + 2);
    readElements<List>(decoder, type, place, count);
}

} // namespace

[[gnu::noinline]] void readList(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    const NestedStructure nested{world};
    const std::uint64_t count = readQuantity(decoder);
    // Counts below safeLengths skip the call of roomFor. NOCONSTRAIN waives the bound in the next
    // test, but not the room.
    const bool hasRoom = count < type.safeLengths || count <= roomFor(type, place);
    if (!hasRoom || (count > type.enforcedBound && !decoder.has(NOCONSTRAIN))) raise(world, Row::sizeOfString, count);
    if (decoder.trace) [[unlikely]]
        decoder.trace->open(type, Trace::About::count, count);
    readElements<PlacedList>(decoder, type, place, count);
    if (decoder.trace) [[unlikely]]
        decoder.trace->close();
}

// A null result tells chooseFastReader to leave the type's reader as it is.
ReadRoutine* fastListReader(const Type& type)
{
    if (PlainArray::isFormOf(type)) return asRoutine<readShortList<PlainArray>>;
    return PlainNodes::isFormOf(type) ? asRoutine<readShortList<PlainNodes>> : nullptr;
}

} // namespace vyr::oer
