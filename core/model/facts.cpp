#include "core/model/facts.hpp"

#include <algorithm>
#include <cstddef>

#include "core/model/pieces.hpp"
#include "vyr/values.h"

namespace vyr {
namespace {

std::uint64_t unitsInPlace(const Value& value, std::uint64_t units) { return std::min(units, roomInPlace(value.type)); }

// What a NULL in the value table stands for. Lists and strings of any size begin with a length of 0, so hardly any type needs
// more than there is here; what a larger one gets ends with the memory manager's call.
const std::uint8_t* zeroOctets(VyrGlobal& world, std::size_t size)
{
    alignas(8) static constexpr std::uint8_t zeros[1024]{};
    if (size <= sizeof zeros) return zeros;
    return static_cast<const std::uint8_t*>(memory::lockHandle(world, memory::allocHandle(world, size)));
}

} // namespace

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

Value defaultOf(VyrGlobal& world, const VyrFieldEntry& field)
{
    const VyrTypeEntry& type = world.walkTable->types[field.type];
    const DefaultValue value = defaultValue(*world.walkTable, field);
    if (value.place) return valueIn(world, type, value.place);
    return valueAt(world, type, value.exists ? zeroOctets(world, type.size) : nullptr);
}

EnumTable enumTable(const VyrControlTable& table, const VyrTypeEntry& type)
{
    if (type.index == 0) return {};
    const std::uintptr_t* slot = table.values + type.index;
    const auto read = [&] {
        const auto count = static_cast<std::uint32_t>(slot[0]);
        const auto* const values = reinterpret_cast<const std::int32_t*>(slot[1]);
        const std::uintptr_t* const names = table.flags & VYR_TABLE_ENUM_NAMES ? slot + 2 : nullptr;
        slot += names ? 2 + count : 2;
        return Enumerators{{values, count}, names};
    };
    const Enumerators root = read();
    return {root, type.flags & VYR_TYPE_EXTENSION_ENUM ? read() : Enumerators{}};
}

RealValue realValue(const Value& real)
{
    const VyrTypeEntry& type = real.type;
    if (type.kind == VYR_KIND_REAL) {
        if (type.size == sizeof(float)) return {.selector = 0, .number = real.load<float>(), .width = sizeof(float)};
        return {.selector = 0, .number = real.load<double>()};
    }
    if (type.kind == VYR_KIND_REAL_DECIMAL) {
        const Piece text = onlyPiece(real, Form::text);
        return {.selector = 1, .text = {reinterpret_cast<const char*>(text.data), static_cast<std::size_t>(text.units)}};
    }

    const std::int64_t selector = real.signedAt(0, type.lenWidth);
    if (selector != 1) return {.selector = selector, .number = real.load<double>(type.dataOffset)};
    const auto* const text = reinterpret_cast<const char*>(real.follow(type.dataOffset, 1));
    return {.selector = 1, .text = text ? std::string_view{text} : std::string_view{}};
}

OpenTypeLayout openTypeLayout(const VyrTypeEntry& type)
{
    if (type.count == 0)
        return {sizeof(VyrOpenTypeValue::pduNumber), offsetof(VyrOpenTypeValue, length), offsetof(VyrOpenTypeValue, encoding),
                offsetof(VyrOpenTypeValue, decoded)};
    const std::uint32_t buffer = type.count >> 8 & 0xFF;
    return {type.count & 0xFF, buffer, buffer + static_cast<std::uint32_t>(offsetof(VyrBuf, value)), type.count >> 16 & 0xFF};
}

OpenTypeParts openTypeParts(const Value& openType)
{
    const VyrTypeEntry& type = openType.type;
    const OpenTypeLayout layout = openTypeLayout(type);
    int pdu = 0;
    if (type.count == 0) {
        pdu = openType.load<std::int32_t>();
    } else if (layout.pduWidth != 0) {
        const std::uint64_t number = openType.unsignedAt(0, static_cast<int>(layout.pduWidth));
        pdu = static_cast<int>(std::min<std::uint64_t>(number, INT32_MAX));
    }
    if (pdu == 0 && type.kind != VYR_KIND_OPEN_TYPE) pdu = type.index;
    return {pdu, openType.load<std::uint32_t>(layout.length), loadPointer(openType.at + layout.encoding),
            loadPointer(openType.at + layout.decoded)};
}

ContainedParts containedParts(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const VyrFieldEntry* const encoded = table.fields + type.index;
    return {encoded, type.count >= 2 ? encoded + 1 : nullptr, type.bound, type.lenWidth};
}

std::uint64_t usedOctets(const Value& value)
{
    const VyrTypeEntry& type = value.type;
    const KindInfo& info = value.kind();
    const Form form = formOf(type);
    if (info.links != Links::none || (form != Form::varying && form != Form::text)) return type.size;

    if (form == Form::text) {
        const std::uint64_t characters = onlyPiece(value, form).units;
        const bool endsWithNul = type.bound == 0 || characters < roomInPlace(type);
        return characters + (endsWithNul ? 1 : 0);
    }
    if (info.family == Family::objectIdentifier)
        return type.dataOffset + unitsInPlace(value, value.load<std::uint16_t>()) * type.count;
    const std::uint64_t units = unitsInPlace(value, value.length());
    return type.dataOffset + (info.isList() ? units * type.count : octetsOf(info.unit, units));
}

std::uint64_t capacityOctets(const VyrTypeEntry& type)
{
    const KindInfo& info = kindInfo(type);
    const Form form = formOf(type);
    if (form == Form::text) return type.bound > 0 ? static_cast<std::uint64_t>(type.bound) : type.size;
    if (form != Form::varying || info.links != Links::none) return type.size;

    if (type.bound < 0) return type.size > type.dataOffset ? type.size - type.dataOffset : 0;
    const auto units = static_cast<std::uint64_t>(type.bound);
    return info.isString() ? octetsOf(info.unit, units) : units * type.count;
}

} // namespace vyr
