#include "per/string_types.hpp"

#include "core/primitives/utf8.hpp"
#include "values/oid/iri.hpp"
#include "values/time/clock_time.hpp"

namespace vyr::per {

void checkText(VyrGlobal& world, const TypePlan& type, std::span<const std::uint8_t> text)
{
    if (isUtf8(type)) {
        if (!isUtf8Text(text)) raise(world, Row::badUtf8);
    } else if (isIri(type)) {
        checkIri(world, {reinterpret_cast<const char*>(text.data()), text.size()}, iriForm(type.entry->subKind));
    } else if (isTimeText(type)) {
        checkTimeText(world, {reinterpret_cast<const char*>(text.data()), text.size()}, timeType(type.entry->subKind));
    }
}

} // namespace vyr::per
