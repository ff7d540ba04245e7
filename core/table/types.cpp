/*
 * Unpacks type entries whose members change meaning with the type: index leads to enumerators or
 * to fields, and count is a set of packed offsets, a number of fields or a factor for the
 * capacity.
 */
#include "core/table/types.hpp"

#include "vyr/values.h"

namespace vyr {

EnumTable enumTable(const VyrControlTable& table, const VyrTypeEntry& type)
{
    if (!table.values) return {};
    const std::uintptr_t* slot = table.values + type.index;
    const auto read = [&] {
        const auto count = static_cast<std::uint32_t>(slot[0]);
        const auto* const values = reinterpret_cast<const std::int32_t*>(slot[1]);
        const std::uintptr_t* const names = table.flags & VYR_TABLE_ENUM_NAMES ? slot + 2 : nullptr;
        // Moves on to the next group: three named root enumerators take 2 + 3 words, so the
        // extension starts at slot[5]. The root must therefore be read first.
        slot += names ? 2 + count : 2;
        return Enumerators{{values, count}, names};
    };
    const Enumerators root = read();
    return {root, type.flags & VYR_TYPE_EXTENSION_ENUM ? read() : Enumerators{}};
}

OpenTypeLayout openTypeLayout(const VyrTypeEntry& type)
{
    if (type.count == 0)
        return {sizeof(VyrOpenTypeValue::pduNumber), offsetof(VyrOpenTypeValue, length), offsetof(VyrOpenTypeValue, encoding),
                offsetof(VyrOpenTypeValue, decoded)};
    const std::uint32_t buffer = type.count >> 8 & 0xFF;
    // A count of 0x080402 means a PDU number 2 octets wide, the buffer at offset 4 and the decoded
    // pointer at 8.
    return {type.count & 0xFF, buffer, buffer + static_cast<std::uint32_t>(offsetof(VyrBuf, value)), type.count >> 16 & 0xFF};
}

ContainedParts containedParts(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const VyrFieldEntry* const encoded = table.fields + type.index;
    return {encoded, type.count >= 2 ? encoded + 1 : nullptr, type.bound, type.lenWidth};
}

std::uint64_t capacityOctets(const VyrTypeEntry& type)
{
    const KindInfo& info = kindInfo(type);
    const Form form = formOf(type);
    if (form == Form::text) return type.bound > 0 ? static_cast<std::uint64_t>(type.bound) : type.size;
    if (form != Form::varying || info.links != Links::none) return type.size;

    // Without a bound, what the type's size leaves after dataOffset is the limit. An offset at or
    // past the end gives 0, not a wrapped difference.
    if (type.bound < 0) return type.size > type.dataOffset ? type.size - type.dataOffset : 0;
    const auto units = static_cast<std::uint64_t>(type.bound);
    return info.isString() ? octetsOf(info.unit, units) : units * type.count;
}

} // namespace vyr
