#include "per/string_types.hpp"

#include "core/base/octets.hpp"
#include "core/primitives/utf8.hpp"
#include "values/oid/iri.hpp"
#include "values/time/clock_time.hpp"

namespace vyr::per {

void checkText(VyrGlobal& world, const TypePlan& type, Octets text)
{
    if (isUtf8(type)) {
        if (!isUtf8Text(text)) raise(world, Row::badUtf8);
    } else if (isIri(type)) {
        checkIri(world, asText(text), iriForm(type.entry->subKind));
    } else if (isTimeText(type)) {
        checkTimeText(world, asText(text), timeType(type.entry->subKind));
    }
}

} // namespace vyr::per
