#include "core/model/components.hpp"

#include <ranges>

namespace vyr {

const char* fieldName(const VyrControlTable& table, const VyrFieldEntry& field)
{
    if (!(field.flags & VYR_FIELD_NAMED)) return nullptr;
    return name_of(reinterpret_cast<const char*>(table.values[field.valueSlot]));
}

const VyrFieldEntry* unknownHolder(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const std::span<const VyrFieldEntry> fields = fieldsOf(table, type);
    if (!keepsUnknown(table, type) || fields.empty()) return nullptr;
    if (type.kind == VYR_KIND_CHOICE) return &fields.back();

    // In a SEQUENCE components of the root may follow the additions.
    const auto candidates = type.kind == VYR_KIND_SEQUENCE ? fields : fields.last(1);
    for (const VyrFieldEntry& field : candidates | std::views::reverse)
        if (field.flags & (VYR_FIELD_ADDITION | VYR_FIELD_GROUP)) return &field;
    return nullptr;
}

Component chosenAlternative(const Value& choice)
{
    const VyrControlTable& table = choice.table();
    const VyrTypeEntry& type = choice.type;
    // Read as signed, so that messages show -1 as what it is. Yet 200 alternatives fit one octet.
    const bool isGreat = choice.signedAt(0, type.lenWidth) < 0 && choice.length() <= type.count;
    const std::int64_t selector = isGreat ? static_cast<std::int64_t>(choice.length()) : choice.signedAt(0, type.lenWidth);
    if (selector < 1 || selector > std::int64_t{type.count})
        return {choice.world, nullptr, nullptr, nullptr, selector, Component::State::absent};

    const VyrFieldEntry* const field = table.fields + type.index + (selector - 1);
    const Component::State state = isRemoved(*field)                     ? Component::State::removed
                                   : field == unknownHolder(table, type) ? Component::State::unknown
                                                                         : Component::State::present;
    return {choice.world, field, &table.types[field->type], choice.at + type.dataOffset, selector, state};
}

} // namespace vyr
