#include "values/object_sets/key.hpp"

#include "core/model/components.hpp"
#include "core/model/pieces.hpp"

namespace vyr {
namespace {

ObjectKey numberKey(const Value& value)
{
    const int width = value.type.lenWidth;
    if (!value.kind().isSigned) return {.form = ObjectKey::Form::number, .number = value.unsignedAt(0, width)};
    const std::int64_t number = value.signedAt(0, width);
    return {.form = number < 0 ? ObjectKey::Form::negative : ObjectKey::Form::number,
            .number = static_cast<std::uint64_t>(number)};
}

} // namespace

ObjectKey keyOf(const Value& value)
{
    if (!value) return {};
    switch (value.type.kind) {
        case VYR_KIND_INTEGER:
        case VYR_KIND_INTEGER_UNSIGNED:
        case VYR_KIND_ENUMERATED:
        case VYR_KIND_ENUMERATED_UNSIGNED: return numberKey(value);
        case VYR_KIND_OBJID_ENCODED: {
            const Piece contents = onlyPiece(value, formOf(value.type));
            if (!contents.data || contents.units == 0) return {.form = ObjectKey::Form::empty};
            return {.form = ObjectKey::Form::octets, .octets = contents.octets()};
        }
        case VYR_KIND_CHOICE: {
            const Component chosen = chosenAlternative(value);
            if (!chosen.field) return {.form = ObjectKey::Form::badChoice};
            if (chosen.type->kind == VYR_KIND_CHOICE) return {};
            ObjectKey key = keyOf(chosen.value());
            key.alternative = chosen.number;
            return key;
        }
        default: return {};
    }
}

} // namespace vyr
