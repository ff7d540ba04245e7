#include "ber/decode/capture.hpp"

namespace vyr::ber {
namespace {

struct Skipping
{
    Input& input;

    void octets(std::span<const std::uint8_t>) {}
    void contents(std::uint32_t length) { input.skip(length); }
};

struct Collecting
{
    Input& input;
    Scratch& scratch;

    void octets(std::span<const std::uint8_t> octets) { scratch.append(octets); }
    void contents(std::uint32_t length) { input.collect(scratch, length); }
};

} // namespace

void Decoder::skip(Header header)
{
    if (trace) trace->skipped({header.tag(), header.length()}, header.constructed());
    passContents(input, header, Skipping{input});
}

Encoding keepElement(Decoder& decoder, Header header, std::span<const std::uint8_t> head)
{
    Input& input = decoder.input;
    // The usual case: all of it lies side by side.
    const auto length = static_cast<std::uint32_t>(header.length());
    if (!header.indefinite() && length <= input.ahead() && head.data() + head.size() == input.window().data()) {
        const std::span<const std::uint8_t> contents = input.contents(length);
        const std::span<const std::uint8_t> octets{head.data(), head.size() + contents.size()};
        return {decoder.copyOf(octets), static_cast<std::uint32_t>(octets.size())};
    }
    Scratch scratch{decoder.world};
    scratch.append(head);
    passContents(input, header, Collecting{input, scratch});
    if (scratch.size() > INT32_MAX) raise(decoder.world, Row::lengthTooLong, scratch.size());
    return {decoder.copyOf(scratch.octets()), static_cast<std::uint32_t>(scratch.size())};
}

Encoding keepInObject(Decoder& decoder, Header header, std::span<const std::uint8_t> head)
{
    struct Moving
    {
        Input& input;
        void* object = nullptr;
        std::uint64_t length = 0;

        void octets(std::span<const std::uint8_t> octets)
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
    Moving moving{decoder.input};
    moving.octets(head);
    passContents(decoder.input, header, moving);
    if (moving.length > INT32_MAX) raise(decoder.world, Row::lengthTooLong, moving.length);
    if (const int code = memory::completeSegment(decoder.world, &moving.object)) unwind(code);
    decoder.world.block->keepEncoding = 1;
    return {moving.object, static_cast<std::uint32_t>(moving.length)};
}

} // namespace vyr::ber
