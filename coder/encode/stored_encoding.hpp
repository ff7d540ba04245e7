// The encoding that an open type holds, in memory or in a marked object; in the latter, from the open type's offset on.
//
//     StoredEncoding{value, openTypeParts(value)}.putTo(out);
#pragma once

#include <cstdint>
#include <span>

#include "coder/contents_type.hpp"
#include "core/model/facts.hpp"
#include "core/model/held_data.hpp"
#include "vyr/values.h"

namespace vyr {

struct StoredEncoding
{
    StoredEncoding(const Value& openType, const OpenTypeParts& parts) : held{parts.encoding}, length{parts.length}
    {
        const HeldData there = heldData(openType, parts.encoding, parts.length);
        const bool hasStart = openType.type.count == 0 && openType.type.size > sizeof(VyrOpenTypeValue);
        if (there.object != VYR_OBJECT_NONE && hasStart && rulesServeObjects(openType.world, openType.type))
            start = static_cast<std::uint32_t>(openType.load<std::uintptr_t>(sizeof(VyrOpenTypeValue)));
        if (there.data) data = there.data + start;
    }

    template <class Out>
    void putTo(Out& out, std::uint32_t skipped = 0) const
    {
        if (data) return out.put(std::span{data + skipped, length - skipped});
        out.putObject(held, start + skipped, length - skipped);
    }

    const std::uint8_t* held;
    std::uint32_t length;
    const std::uint8_t* data = nullptr; // nullptr: it is in a file
    std::uint32_t start = 0;
};

// For an open type without a stored encoding: the type of its decoded value. Raises the error when that value can't be encoded
// in its place. isAutomatic: the call has AUTOMATIC_ENCDEC.
inline const VyrTypeEntry& typeToEncode(VyrGlobal& world, const OpenTypeParts& parts, bool isAutomatic)
{
    const bool isComplete = parts.decoded && parts.pdu != 0;
    if (!isAutomatic) raise(world, isComplete ? Row::decodedWithoutAutomatic : Row::emptyOpenType);
    if (!isComplete) raise(world, parts.decoded ? Row::automaticWithoutPduNumber : Row::emptyOpenType);
    return contentsType(world, parts.pdu);
}

} // namespace vyr
