// CHOICE: the encoding of its alternative (X.690 8.13).
#include "ber/encode/encoder.hpp"
#include "core/call/frame.hpp"
#include "core/model/components.hpp"

namespace vyr::ber::encode {
namespace {

// Reads the selector again through valueOf, just for the message.
[[noreturn, gnu::cold]] void raiseSelector(const Context& context, const Type& type, const std::uint8_t* value)
{
    raise(context.world, Row::badChoiceSelector, chosenAlternative(context.valueOf(type, value)).number);
}

template <Order order>
void putChoice(Encoder<order>& encoder, const Type& type, const std::uint8_t* value)
{
    // Selectors count from 1. A 0 wraps to the greatest number and is caught by the same
    // comparison as one that is too high.
    const std::uint64_t index = loadUnsigned(value, type.lengthWidth) - 1;
    if (index >= type.componentCount || type.berComponents[index].isRemoved) raiseSelector(encoder, type, value);
    const Component& alternative = type.berComponents[index];

    const std::size_t start = encoder.beginContents(type);
    {
        // The scope ends the frame of the alternative before the CHOICE's own tags are closed, so
        // an error there isn't put down to the alternative.
        Frame part{encoder.world, VYR_FRAME_FIELD};
        part.enter(alternative.field, alternative.number, *alternative.entry);
        if (alternative.holdsUnknown) [[unlikely]]
            writeUnknownAlternative(encoder, *alternative.ber, value + alternative.offset);
        else
            encoder.write(*alternative.ber, value + alternative.offset);
    }
    // Without tags of its own a CHOICE has no header to finish.
    if (!type.tags.empty()) encoder.endContents(type, start);
}

} // namespace

constinit const Routine writeChoice{putChoice, putChoice};

} // namespace vyr::ber::encode
