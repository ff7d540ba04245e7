// Copies for the parts of a test's value that other parts point to. They live as long as this object, a base of the test's
// cases.
//
//     Order{.customer = cases.keep(Party{...}), .items = cases.list<Item>({...})}
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <memory>
#include <span>
#include <vector>

#include "tests/support/value_forms.hpp"

namespace vyr::test {

class KeptValues
{
public:
    template <class T>
    T* keep(const T& value)
    {
        return listOf<T>({&value, 1}).elements;
    }
    template <class T>
    Counted<T> list(std::initializer_list<T> elements)
    {
        return listOf<T>(elements);
    }

protected:
    template <class T>
    Counted<T> listOf(std::span<const T> elements)
    {
        auto& block = blocks_.emplace_back(elements.size_bytes() / sizeof(std::max_align_t) + 1);
        if (!elements.empty()) std::memcpy(block.data(), elements.data(), elements.size_bytes());
        return {static_cast<std::uint32_t>(elements.size()), reinterpret_cast<T*>(block.data())};
    }

private:
    std::vector<std::vector<std::max_align_t>> blocks_;
};

} // namespace vyr::test
