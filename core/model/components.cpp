#include "core/model/components.hpp"

namespace vyr {

Component chosenAlternative(const Value& choice)
{
    const VyrControlTable& table = choice.table();
    const VyrTypeEntry& type = choice.type;
    // Read as signed, so that messages show -1 as such; but as unsigned where that names an alternative (200 fit one octet).
    const bool isGreat = choice.signedAt(0, type.lenWidth) < 0 && choice.length() <= type.count;
    const std::int64_t selector = isGreat ? static_cast<std::int64_t>(choice.length()) : choice.signedAt(0, type.lenWidth);
    if (selector < 1 || selector > std::int64_t{type.count})
        return {choice.world, nullptr, nullptr, nullptr, selector, Component::State::absent};

    const VyrFieldEntry* const field = table.fields + type.index + (selector - 1);
    const Component::State state = isRemoved(*field)                     ? Component::State::removed
                                   : field == unknownHolder(table, type) ? Component::State::unknown
                                                                         : Component::State::present;
    return {choice.world, field, &table.types[field->type], choice.at + type.dataOffset, selector, state};
}

} // namespace vyr
