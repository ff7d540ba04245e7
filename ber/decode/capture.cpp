/*
 * Passes over elements that are not decoded, and either drops them or keeps their encoding. The
 * work is done by passContents, which walks nested elements and hands each piece to a sink; the
 * functions here differ in the sink they give it. A sink has to consume the contents from the
 * input itself, or the walk would take them for the next header.
 */
#include "ber/decode/capture.hpp"

namespace vyr::ber::decode {
namespace {

struct Skipping
{
    Input& input;

    // Nothing to do: these octets were already read from the input when they are handed over.
    void octets(Octets) {}
    void contents(std::uint32_t length) { input.skip(length); }
};

struct Collecting
{
    Input& input;
    Scratch& scratch;

    void octets(Octets octets) { input.append(scratch, octets); }
    void contents(std::uint32_t length) { input.collect(scratch, length); }
};

} // namespace

void Decoder::skip(Header header)
{
    if (trace) trace->skipped(tracedTag(header), header.constructed());
    passContents(input, header, Skipping{input});
}

Encoding keepElement(Decoder& decoder, Header header, Octets head)
{
    Input& input = decoder.input;
    Scratch scratch{decoder.world};
    scratch.append(head);
    passContents(input, header, Collecting{input, scratch});
    // Checked before the cast to 32 bits, which would otherwise cut off a greater size.
    if (scratch.size() > INT32_MAX) raise(decoder.world, Row::lengthTooLong, scratch.size());
    return {decoder.copyOf(scratch.octets()), static_cast<std::uint32_t>(scratch.size())};
}

bool Decoder::allowsObject(const Type& type) const
{
    return !(world.block->state & VYR_STATE_STORED_ENCODING) && !(world.decFlags & COMPRESS) && &type != untagged;
}

Encoding keepInObject(Decoder& decoder, Header header, Octets head)
{
    struct Moving
    {
        Input& input;
        void* object = nullptr;
        std::uint64_t length = 0;

        void octets(Octets octets)
        {
            input.addTo(&object, octets);
            length += octets.size();
        }
        void contents(std::uint32_t count)
        {
            input.moveTo(&object, count);
            length += count;
        }
    };
    // Passed on as an lvalue, so the object and the length gathered during the walk are still here
    // afterwards.
    Moving moving{decoder.input};
    moving.octets(head);
    passContents(decoder.input, header, moving);
    if (moving.length > INT32_MAX) raise(decoder.world, Row::lengthTooLong, moving.length);
    // Takes the address of the handle, so the handle is read for the result only after this call.
    if (const int code = memory::completeSegment(decoder.world, &moving.object)) unwind(code);
    decoder.world.block->keepEncoding = 1;
    return {moving.object, static_cast<std::uint32_t>(moving.length)};
}

} // namespace vyr::ber::decode
