#include <algorithm>

#include "values/constraints/characters.hpp"
#include "values/constraints/single_value.hpp"

namespace vyr {
namespace {

// Strings that state their length compare by it, also where the other side counts characters of several octets.
bool statesLength(const VyrTypeEntry& type)
{
    return type.kind == VYR_KIND_CHAR_STRING_VARYING || type.kind == VYR_KIND_CHAR_STRING_UNBND;
}

} // namespace

bool sameCharacters(const Value& string, const Value& constant)
{
    Characters a{string};
    Characters b{constant};
    const auto unitsOf = [](const Characters& characters) { return characters.octetsLeft().size() / characters.width(); };
    if (a.width() == b.width()) return std::ranges::equal(a.octetsLeft(), b.octetsLeft());
    if (statesLength(string.type) && unitsOf(a) != unitsOf(b)) return false;
    for (;;) {
        const auto character = a.next();
        if (character != b.next()) return false;
        if (!character) return !a.malformed() && !b.malformed();
    }
}

} // namespace vyr
