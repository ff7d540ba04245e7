// An open-type value that is being decoded, in any of its layouts.
//
//     const OpenTypeTarget target{builder, type, place};
//     if (const int pdu = target.findContents()) {
//         target.setDecoded(builder.wholeValue(...));
//         target.setPdu(pdu);
//     } else {
//         target.setEncoding(builder.copyOf(octets), length);
//     }
#pragma once

#include <cstdint>

#include "coder/decode/relations.hpp"
#include "coder/decode/value_builder.hpp"
#include "core/primitives/integers.hpp"
#include "core/table/types.hpp"
#include "vyr/values.h"

namespace vyr {

class OpenTypeTarget
{
public:
    OpenTypeTarget(ValueBuilder& builder, const VyrTypeEntry& type, std::uint8_t* place)
        : builder_{builder}, type_{type}, layout_{openTypeLayout(type)}, target_{builder, type, place}
    {
    }

    // The PDU number that a component relation gives; 0 when it is not known, or not yet. For VYR_KIND_OPEN_TYPE. text: where
    // the contents begin, for messages about what is decoded later. isEmpty: they have no octets.
    int findContents(TextPosition text = {}, bool isEmpty = false) const
    {
        return vyr::findContents(builder_, type_, target_.at(), text, isEmpty);
    }

    bool isKnownButUncheckable() const { return vyr::isKnownButUncheckable(builder_, type_, target_.at()); }

    void setPdu(int pdu) const
    {
        if (layout_.pduWidth != 0)
            storeUnsigned(builder_.world, target_.at(), static_cast<int>(layout_.pduWidth), static_cast<unsigned>(pdu));
    }
    void setDecoded(void* value) const
    {
        store<void*>(target_.at() + layout_.decoded, value);
        setUserWord(0);
    }

    // userWord: the index of the application's word after the value.
    void setEncoding(void* encoding, std::uint32_t length, std::size_t userWord = 0) const
    {
        store<std::uint32_t>(target_.at() + layout_.length, length);
        store<void*>(target_.at() + layout_.encoding, encoding);
        setUserWord(userWord);
    }

private:
    void setUserWord(std::size_t index) const
    {
        const VyrGlobal& world = builder_.world;
        const std::size_t offset = sizeof(VyrOpenTypeValue) + index * sizeof(std::uintptr_t);
        const bool hasWord = type_.count == 0 && type_.size >= offset + sizeof(std::uintptr_t);
        if (hasWord && world.presetDecFlags & VYR_PRESET_USER_WORD)
            store<std::uintptr_t>(target_.at() + offset, world.block->openTypeExtra);
    }

    ValueBuilder& builder_;
    const VyrTypeEntry& type_;
    const OpenTypeLayout layout_;
    const Target target_;
};

} // namespace vyr
