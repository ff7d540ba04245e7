/*
 * Handles encodings that are wrapped in a length in octets: they are decoded, kept as a copy or
 * skipped. OpenTypeReader restricts the decoder's input to the field when it is constructed, and
 * finish() lifts the restriction, so each reader must be finished, inner ones before outer ones. A
 * fragmented field is joined in memory first, and positions then refer to that copy until finish()
 * returns to the original input. The functions that keep or skip a field leave the decoder's view
 * alone and just advance the position.
 */
#include "per/decode/open_type_fields.hpp"

#include "per/decode/numbers.hpp"

namespace vyr::per {
namespace {

// Joins the fragments from the first on, whose length has been read. Under RESTRAIN the copy counts against the limit, or a
// sender could fill the memory with fragments. There is some slack, because an encoding may be longer than its value.
void join(Decoder& decoder, Fragments& fragments, Fragment fragment, Bit& bit, Scratch& octets)
{
    const std::uint32_t limit = decoder.world.block->budgets.memoryLimit;
    for (;; fragment = fragments.next(bit)) {
        // Tested before the fragment is copied, so the copy never grows past the limit and its
        // slack.
        if (decoder.has(RESTRAIN) && fragments.total() > limit + largestFragment)
            decoder.fail(bit, Row::outputBufferTooSmall, limit);
        const auto count = static_cast<std::size_t>(fragment.count);
        decoder.bits.require(bit, 8 * fragment.count);
        // The last fragment may be empty, when the total is a multiple of the fragment unit.
        if (count != 0) decoder.bits.copyOctets(bit, octets.extend(count), count);
        bit += 8 * fragment.count;
        if (fragment.isLast) return;
    }
}

} // namespace

OpenTypeReader::OpenTypeReader(Decoder& decoder, Bit bit, Row ifEmpty) : decoder_{decoder}
{
    // The usual length takes one octet; padding in front of it counts as its leading zeros.
    start_ = roundUp(bit + 8, decoder.isAligned ? 7 : 0);
    // In aligned PER at bit 13, start_ is 24, and the 11 bits peeked are 3 of padding and 8 of
    // length. Padding that isn't zero makes the number too large for the quick path.
    const std::uint64_t length = decoder.bits.hasBits(start_) ? decoder.bits.peek(bit, static_cast<unsigned>(start_ - bit)) : 0;
    // The subtraction wraps for 0, so one comparison lets 1 to 127 pass and sends an empty field,
    // a longer length or missing input to the slow path.
    if (length - 1 >= 127) [[unlikely]] {
        beginSlowPath(bit, ifEmpty);
        return;
    }
    end_ = start_ + 8 * length;
    outerLimit_ = decoder.bits.narrow(end_);
}

void OpenTypeReader::beginSlowPath(Bit bit, Row ifEmpty)
{
    Decoder& decoder = decoder_;
    // Joined octets are read from position 0. A field in one piece sets its real start below.
    start_ = 0;
    Fragments fragments{decoder};
    const Fragment first = fragments.next(bit);
    if (first.count == 0 && ifEmpty != Row::noMessage) decoder.fail(bit, ifEmpty);
    if (first.isLast) {
        start_ = bit;
        end_ = bit + 8 * first.count;
        outerLimit_ = decoder.bits.narrow(end_);
        return;
    }
    Joined& joined = joined_.emplace(decoder.world);
    joined.behind = bit;
    join(decoder, fragments, first, joined.behind, joined.octets);
    end_ = 8 * fragments.total();
    // Entered after joining, when the copy is complete. From here the decoder reads the copy,
    // while behind keeps the position after the field in the outer input.
    joined.outer = decoder.bits.enter(joined.octets, bit, joined.behind);
}

// At most 7 bits may be left over. A value that ends after 8 bits of a 16-bit field leaves 8 and
// is refused unless decoding is relaxed.
void requireFilled(Decoder& decoder, Bit start, Bit bit, Bit end)
{
    const bool isOneOctet = end - start == 8; // all of it is padding after a value without bits
    if (end - bit > 7 && !isOneOctet && !decoder.isRelaxed()) decoder.fail(bit, Row::misencodedValue);
}

Bit OpenTypeReader::finish(Bit bit)
{
    requireFilled(decoder_, start_, bit, end_);
    if (joined_) {
        decoder_.bits.leave(joined_->outer);
        return joined_->behind;
    }
    // Demands the rest of the field while the input is still narrowed to it. The quick path of the
    // constructor checked the length alone.
    decoder_.bits.require(bit, end_ - bit);
    decoder_.bits.widen(outerLimit_);
    return end_;
}

KeptOctets keepOpenType(Decoder& decoder, const Type& type, Bit& bit, Row ifEmpty)
{
    Fragments fragments{decoder};
    const Fragment first = fragments.next(bit);
    if (first.count == 0 && ifEmpty != Row::noMessage) decoder.fail(bit, ifEmpty);
    const auto keep = [&](Octets octets) -> KeptOctets {
        if (octets.size() > UINT32_MAX) decoder.fail(bit, Row::sizeTooLong, octets.size());
        if (decoder.trace) decoder.trace->encoding(type, octets);
        return {decoder.builder.copyOf(octets), static_cast<std::uint32_t>(octets.size())};
    };
    if (first.isLast) {
        SpillBuffer buffer{decoder.world};
        // keep copies the octets before buffer goes out of scope, which matters because they may
        // lie in it.
        return keep(readOctets(decoder, bit, static_cast<std::uint32_t>(first.count), buffer));
    }
    Scratch octets{decoder.world};
    join(decoder, fragments, first, bit, octets);
    return keep(octets.octets());
}

Bit skipOpenType(Decoder& decoder, Bit bit)
{
    Fragments fragments{decoder};
    do {
        const Fragment fragment = fragments.next(bit);
        // The total is 0 after a first fragment without octets, which strict decoding refuses. An
        // empty fragment at the end of a longer field passes.
        if (fragments.total() == 0 && decoder.isStrict()) decoder.fail(bit, Row::misencodedValue);
        decoder.bits.require(bit, 8 * fragment.count);
        bit += 8 * fragment.count;
    } while (!fragments.isComplete());
    return bit;
}

} // namespace vyr::per
