// What the components of a SET or SEQUENCE and the alternatives of a CHOICE have in common.
#pragma once

#include <cstdint>
#include <string_view>

#include "coder/decode/relations.hpp"
#include "core/call/frame.hpp"
#include "xml/xer/decode/decoder.hpp"

namespace vyr::xer::decode {

// The index of the component or alternative with this name; componentCount when there is none.
inline std::uint32_t indexOfPart(const Type& type, std::string_view name)
{
    std::uint32_t index = 0;
    while (index < type.componentCount && type.firstPart[index].tag.text != name) ++index;
    return index;
}

// Reads the element whose first tag has been read. value: the enclosing SET, SEQUENCE or CHOICE.
[[gnu::always_inline]] inline void readPart(Decoder& decoder, Frame& frame, const Component& part, std::uint8_t* value)
{
    const Type& type = *part.xer;
    frame.enter(part.field, part.number, *type.entry);
    if (part.isRemoved) [[unlikely]]
        decoder.input.fail(Row::removedFieldValue);
    decoder.readElement(type, value + part.offset, part.tag);
    if (part.isReferenced) [[unlikely]]
        noteComponent(decoder, *part.field, *type.entry, value + part.offset);
}

// Goes on after a component or element. Errors on the way to the next tag must name the enclosing type.
[[gnu::always_inline]] inline void lookBehind(Reader& input, Frame& part)
{
    if (input.lookAtOnce()) return;
    if (!input.isCanonical) {
        input.takeRun(isXmlSpace);
        if (input.lookAtOnce()) [[likely]]
            return;
    }
    const OutsideParts outside{part};
    input.look();
}

} // namespace vyr::xer::decode
