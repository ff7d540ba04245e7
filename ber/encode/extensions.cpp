// Additions and alternatives that a decoder did not know, and has kept as encodings.
#include "ber/encode/stored.hpp"
#include "ber/encode/strings.hpp"
#include "coder/encode/stored_ber.hpp"
#include "core/model/elements.hpp"

namespace vyr::ber::encode {
namespace {

// The holder's second component: a list of encodings, or one.
Value keptIn(const Type& type, const Value& holder)
{
    const Component& kept = type.berComponents[1];
    return valueIn(holder.world, *kept.entry, holder.at + kept.offset);
}

template <Order order>
void putKept(Encoder<order>& encoder, const Value& kept)
{
    const Octets encoding = dataOf(kept, Form::pointer).octets();
    if (!encoding.empty() && !isOneBerValue(encoding)) raise(encoder.world, Row::misencodedValue); // it came by other rules
    encoder.out.put(encoding);
    if (encoder.trace) traceUnknown(*encoder.trace, kept.type, encoding);
}

// When a SET is sorted, each addition is a component of its own (X.690 10.3).
template <bool isSorted, Order order>
void putAdditions(Encoder<order>& encoder, const Type& type, const std::uint8_t* place)
{
    const std::size_t before = encoder.out.written();
    if (const Value holder = valueIn(encoder.world, *type.entry, place)) {
        for (const Value addition : Elements{keptIn(type, holder), order}) {
            if (isSorted && encoder.out.written() != before) encoder.out.endPart();
            putKept(encoder, addition);
        }
    }
    if (encoder.out.written() == before) reportEmpty(encoder.world);
}

template <Order order>
void putAlternative(Encoder<order>& encoder, const Type& type, const std::uint8_t* place)
{
    const Value holder = valueIn(encoder.world, *type.entry, place);
    if (!holder) raise(encoder.world, Row::nullInInput);
    const std::size_t before = encoder.out.written();
    putKept(encoder, keptIn(type, holder));
    if (encoder.out.written() == before) reportEmpty(encoder.world);
}

} // namespace

constinit const Routine writeUnknownAdditions{putAdditions<false>, putAdditions<false>};
constinit const Routine writeUnknownAdditionsSorted{putAdditions<true>, putAdditions<true>};
constinit const Routine writeUnknownAlternative{putAlternative, putAlternative};

} // namespace vyr::ber::encode
