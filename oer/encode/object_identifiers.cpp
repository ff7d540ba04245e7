// OBJECT IDENTIFIER and RELATIVE-OID: a length and the contents octets of BER (X.696 21, 22).
#include <array>

#include "coder/encode/arc_contents.hpp"
#include "coder/encode/short_arcs.hpp"
#include "oer/encode/encoder.hpp"

namespace vyr::oer {

void writeEncodedOid(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const Piece data = dataOf(encoder, type, value);
    // An identifier without contents octets has no valid encoding.
    if (data.length == 0) raise(encoder.world, Row::misencodedValue);
    if (data.length > statedBound(type) && !type.isExtensible) raise(encoder.world, Row::sizeExceeded, data.length);
    const Octets contents = putData(encoder, data, true);
    if (encoder.trace) encoder.trace->identifier(type, contents);
}

namespace {

[[gnu::noinline]] void putArcsSlowPath(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    VyrGlobal& world = encoder.world;
    Arcs arcs{encoder.valueOf(type, value)};
    if (arcs.malformed()) raise(world, Row::nullInInput);
    // Linked arcs have to be counted, while the other forms start with a 16-bit count.
    const std::uint64_t count = type.links != Links::none ? countArcs(arcs) : load<std::uint16_t>(value);
    if (count < 2) raise(world, Row::oidTooLarge, count);
    if (count > mostArcs(type) || (type.form == Form::varying && count > roomInPlace(*type.entry)))
        raise(world, Row::sizeExceeded, count);

    // An arc of 64 bits at 7 bits an octet takes 10 octets. So 20 arcs surely fit in the 200
    // octets of few, and 21 go to the scratch memory. The contents are built aside because their
    // length has to be put first.
    constexpr std::size_t longestArc = 10;
    std::array<std::uint8_t, 20 * longestArc> few;
    Scratch many{world};
    const std::size_t room = static_cast<std::size_t>(count) * longestArc;
    std::uint8_t* const contents = room <= few.size() ? few.data() : many.extend(room);
    std::uint8_t* const end = putArcs(world, arcs, contents, UINT64_MAX, Row::oidTooLarge);
    encoder.putWithLength({contents, end});
    if (encoder.trace) encoder.trace->identifier(type, {contents, end});
}

template <class Short>
[[gnu::noinline]] void putShortArcs(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    static_assert(1 + longestShortArcs <= Output::reserve);
    // The contents are written one octet behind the cursor, leaving a gap for the length. Nothing
    // is taken until the size is known, so on 0 the slow path starts from an unchanged output.
    // isReady must be asked first, as writeAt stores straight into the reserve.
    const std::size_t size = encoder.isReady() ? Short{encoder.world, type, value}.writeAt(encoder.out.cursor() + 1) : 0;
    if (size == 0) return putArcsSlowPath(encoder, type, value);
    *encoder.out.take(1 + size) = static_cast<std::uint8_t>(size);
}

} // namespace

void writeArcs(Encoder& encoder, const Type& type, const std::uint8_t* value)
{
    const auto fast = []<class Short>() { return &putShortArcs<Short>; };
    // The type selects the instance of putShortArcs, or the slow path if no short form suits it.
    withShortArcs(type, fast, [] { return &putArcsSlowPath; })(encoder, type, value);
}

} // namespace vyr::oer
