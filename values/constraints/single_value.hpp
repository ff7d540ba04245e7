// Comparing values with those that constraints hold. The two may have different forms in memory: the constraint of an included
// type stores its value in that type's form.
#pragma once

#include <cstdint>

#include "core/model/value.hpp"

namespace vyr {

enum class Match : std::uint8_t
{
    different,
    same,
    ignored,    // a kind that is never compared: allowed, also after EXCEPT. As part of a value it counts as the same
    notCompared // their forms can't be compared: likewise, and then the whole value is not compared
};

constexpr Match matchIf(bool isSame) { return isSame ? Match::same : Match::different; }

// single_value.cpp: values without parts.
Match matchLeaf(const Value& value, const Value& constant);

// structured_value.cpp: the others (KindInfo::hasParts). A SET OF is never compared.
Match matchParts(const Value& value, const Value& constant);

// mixed_forms.cpp: character strings, of one or several octets a character.
bool sameCharacters(const Value& string, const Value& constant);

} // namespace vyr
