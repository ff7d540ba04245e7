#include "core/table/fields.hpp"

#include "core/base/reversed.hpp"
#include "core/table/kind.hpp"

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
    for (const VyrFieldEntry& field : Reversed{candidates})
        if (field.flags & (VYR_FIELD_ADDITION | VYR_FIELD_GROUP)) return &field;
    return nullptr;
}

bool standsInSlot(const VyrTypeEntry& type)
{
    const KindInfo& info = kindInfo(type);
    return type.flags & VYR_TYPE_POINTER || (info.isLinked() && !info.isString());
}

const std::uintptr_t* defaultSlot(const VyrControlTable& table, const VyrFieldEntry& field)
{
    constexpr std::uint8_t hasDefault = VYR_FIELD_OPTIONAL | VYR_FIELD_DEFAULT;
    if ((field.flags & hasDefault) != hasDefault) return nullptr;
    return table.values + field.valueSlot + (field.flags & VYR_FIELD_NAMED ? 1 : 0);
}

DefaultValue defaultValue(const VyrControlTable& table, const VyrFieldEntry& field)
{
    const std::uintptr_t* const slot = defaultSlot(table, field);
    if (!slot) return {};
    if (*slot == 0) return {true, nullptr};
    return {true, standsInSlot(table.types[field.type]) ? slot : reinterpret_cast<const void*>(*slot)};
}

} // namespace vyr
