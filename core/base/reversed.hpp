// A span from its last element to its first, for range-based loops. std::views::reverse doesn't compile with clang 14 and
// libstdc++ 12.
//
//     for (Attribute& attribute : Reversed{tag.attributes}) ...
#pragma once

#include <span>

namespace vyr {

template <class T>
class Reversed
{
public:
    explicit Reversed(std::span<T> elements) : elements_{elements} {}

    auto begin() const { return elements_.rbegin(); }
    auto end() const { return elements_.rend(); }

private:
    std::span<T> elements_;
};

} // namespace vyr
