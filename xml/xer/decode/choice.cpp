// CHOICE: one element, named by the alternative.
#include "coder/decode/nesting.hpp"
#include "core/call/frame.hpp"
#include "core/primitives/integers.hpp"
#include "xml/xer/decode/parts.hpp"
#include "xml/xer/decode/whole_elements.hpp"

namespace vyr::xer::decode {
namespace {

// An unknown alternative that is skipped leaves the selector 0.
[[gnu::noinline]] void readUnknown(Decoder& decoder, const Type& type, std::uint8_t* value)
{
    // Where the type is extensible, the element is either skipped or kept as text in the holder.
    // Elsewhere an unknown name ends the decode.
    if (!type.isExtensible) decoder.input.failWithName(Row::xmlComponentUnknown, decoder.input.name);
    if (!type.holder) return skipElement(decoder.input);

    const Component& holder = *type.holder;
    // The selector takes the holder's number, which counts from 1, while the trace takes an index
    // from 0.
    storeUnsigned(decoder.world, value, type.lengthWidth, holder.number, Row::sizeTooLong);
    if (decoder.trace) decoder.trace->open(type, ValueTrace::About::index, holder.number - 1);
    Capture capture{decoder};
    capture.element();

    Frame part{decoder.world, VYR_FRAME_FIELD};
    part.enter(holder);
    // The holder's second component is the string that receives the element's text, its length at
    // the start and its data at dataOffset.
    const ComponentPlan& encoding = holder.type->components()[1];
    const Target kept{decoder, *holder.type, value + holder.offset};
    const Target string{decoder, *encoding.type, kept.at() + encoding.offset};
    storeUnsigned(decoder.world, string.at(), encoding.type->lengthWidth, capture.length(), Row::sizeTooLong);
    store<void*>(string.at() + encoding.type->dataOffset, capture.finish(*encoding.type));
    if (decoder.trace) decoder.trace->close();
}

} // namespace

void readChoice(Decoder& decoder, const Type& type, std::uint8_t* place)
{
    VyrGlobal& world = decoder.world;
    Reader& input = decoder.input;
    const NestedStructure nested{world};
    const Target target{decoder, type, place};
    const RelationScope scope{world, *type.entry};
    // False for a bare item, whose tag is already the current token. The call also clears
    // isBareItem, so a CHOICE nested in this one goes to its content as usual.
    const bool hasEndTag = decoder.enterContent();
    if (input.token == Token::opening) input.readTag();
    if (input.token != Token::start && input.token != Token::empty) input.fail(Row::xmlStartTagExpected);

    // indexOfPart gives componentCount for a name that no alternative has.
    if (const std::uint32_t index = indexOfPart(type, input.name); index == type.componentCount) {
        readUnknown(decoder, type, target.at());
    } else {
        const Component& alternative = type.firstPart[index];
        storeUnsigned(world, target.at(), type.lengthWidth, alternative.number, Row::sizeTooLong);
        if (decoder.trace) [[unlikely]]
            decoder.trace->open(type, ValueTrace::About::index, index);
        Frame part{world, VYR_FRAME_FIELD};
        readPart(decoder, part, alternative, target.at());
        if (decoder.trace) [[unlikely]]
            decoder.trace->close();
    }
    // Moves from the alternative's last tag to the end tag that readElement expects. After a bare
    // item the list's own loop takes this step.
    if (hasEndTag) input.look();
}

} // namespace vyr::xer::decode
