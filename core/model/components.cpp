#include "core/model/components.hpp"

namespace vyr {

const char* fieldName(const VyrControlTable& table, const VyrFieldEntry& field)
{
    if (!(field.flags & VYR_FIELD_NAMED)) return nullptr;
    return name_of(reinterpret_cast<const char*>(table.values[field.valueSlot]));
}

const VyrFieldEntry* unknownHolder(const VyrControlTable& table, const VyrTypeEntry& type)
{
    if (!keepsUnknown(table, type) || type.count == 0) return nullptr;
    const VyrFieldEntry* const first = table.fields + type.index;
    const VyrFieldEntry* const last = first + type.count - 1;
    if (type.kind == VYR_KIND_CHOICE) return last;

    // Only in a SEQUENCE may components of the root follow the additions.
    constexpr std::uint8_t isAddition = VYR_FIELD_ADDITION | VYR_FIELD_GROUP;
    for (const VyrFieldEntry* field = last;; --field) {
        if (field->flags & isAddition) return field;
        if (field == first || type.kind != VYR_KIND_SEQUENCE) return nullptr;
    }
}

Component chosenAlternative(const Value& choice)
{
    const VyrControlTable& table = choice.table();
    const VyrTypeEntry& type = choice.type;
    const std::int64_t selector = choice.signedAt(0, type.lenWidth);
    if (selector < 1 || selector > std::int64_t{type.count})
        return {choice.world, nullptr, nullptr, nullptr, selector, Component::State::absent};

    const VyrFieldEntry* const field = table.fields + type.index + (selector - 1);
    const Component::State state = isRemoved(*field)                     ? Component::State::removed
                                   : field == unknownHolder(table, type) ? Component::State::unknown
                                                                         : Component::State::present;
    return {choice.world, field, &table.types[field->type], choice.at + type.dataOffset, selector, state};
}

} // namespace vyr
