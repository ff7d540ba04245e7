#include "values/object_sets/key.hpp"

#include "core/model/components.hpp"
#include "core/model/pieces.hpp"

namespace vyr {

ObjectKey keyOf(const Value& value)
{
    if (!value) return {};
    switch (value.type.kind) {
        case VYR_KIND_INTEGER:
        case VYR_KIND_INTEGER_UNSIGNED:
            return {.form = ObjectKey::Form::number, .number = value.unsignedAt(0, value.type.lenWidth)};
        case VYR_KIND_OBJID_ENCODED: {
            const Piece contents = onlyPiece(value, formOf(value.type));
            if (!contents.data || contents.units == 0) return {.form = ObjectKey::Form::empty};
            return {.form = ObjectKey::Form::octets, .octets = {contents.data, static_cast<std::size_t>(contents.units)}};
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
