// Facts about single types that the encoder and the decoder share.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/base/errors.hpp"
#include "core/table/string_types.hpp"
#include "core/table/types.hpp"
#include "oer/plan.hpp"
#include "values/time/clock_time.hpp"
#include "vyr/real.h"

namespace vyr::oer {

inline bool isUtf8(const Type& type) { return isUtf8String(*type.entry); }
inline unsigned widthOf(const Type& wideString) { return wideString.unit == Unit::character2 ? 2 : 4; }
inline TimeType timeTypeOf(const Type& time)
{
    return time.entry->kind == VYR_KIND_UTCTIME ? TimeType::utc : TimeType::generalized;
}

// The bound of a size-bounded type, whatever the call's flags say.
inline std::uint64_t statedBound(const Type& type)
{
    const VyrTypeEntry& entry = *type.entry;
    return entry.flags & VYR_TYPE_SIZE_BOUNDED && entry.bound >= 0 ? static_cast<std::uint64_t>(entry.bound) : noBound;
}

// The most arcs that an OBJECT IDENTIFIER held as arcs may have.
inline std::uint64_t mostArcs(const Type& type)
{
    constexpr std::uint64_t mostLinked = 20;
    return type.links != Links::none && statedBound(type) > mostLinked ? mostLinked : statedBound(type);
}

// ---- REAL: a decimal text or the name of a special value, where X.696 12 has the forms of X.690 ----

// Takes PLUS-INFINITY and PLUS_INFINITY. Zero, which has no text at all, is ordinary here.
VyrRealSpecial specialInText(std::string_view text);

// Raises Row::misencodedValue for a text that is no decimal number.
void vyrCheckRealText(VyrGlobal& world, std::string_view text);

// ---- CONTAINING ----

// Raises Row::oerNotSupported where the contents would have to be coded under other rules.
inline ContainedParts ownContainedParts(VyrGlobal& world, const Type& type)
{
    const ContainedParts parts = containedParts(*world.walkTable, *type.entry);
    if (parts.rules >= 0 && parts.decoded) raise(world, Row::oerNotSupported, "ContentsConstraint with ENCODED BY");
    return parts;
}

// The type of the contents. Raises Row::badPduNumber.
const Type& containedType(VyrGlobal& world, const Type* types, const ContainedParts& parts);

inline const Type& typeOf(const VyrGlobal& world, const Type* types, const VyrTypeEntry& entry)
{
    return types[&entry - world.walkTable->types];
}

} // namespace vyr::oer
