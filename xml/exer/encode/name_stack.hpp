// A stack of names: the namespaces in scope, or the attributes of a start tag. The value decides how many there are, so beyond
// a few they are hashed. The texts are not copied.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "coder/scratch.hpp"

namespace vyr::exer::encode {

class NameStack
{
public:
    static constexpr std::uint32_t notFound = UINT32_MAX;

    struct Entry
    {
        std::string_view uri, localName;
        const char* prefix = nullptr; // not part of the key, nor is the number
        std::uint32_t number = 0;     // of a generated prefix
        std::uint32_t older = notFound;
    };

    explicit NameStack(VyrGlobal& world) : entries_{world}, buckets_{world} {}

    std::uint32_t size() const { return size_; }
    const Entry& operator[](std::uint32_t position) const { return entries()[position]; }

    // The position from the bottom.
    std::uint32_t find(std::string_view uri, std::string_view localName = {}) const;
    void push(const Entry& entry);
    void popTo(std::uint32_t size)
    {
        while (size_ > size) [[unlikely]] pop();
    }

private:
    std::span<Entry> entries() const { return {reinterpret_cast<Entry*>(entries_.data()), size_}; }
    std::span<std::uint32_t> buckets() const
    {
        return {reinterpret_cast<std::uint32_t*>(buckets_.data()), buckets_.size() / sizeof(std::uint32_t)};
    }
    std::uint32_t& newestWith(std::string_view uri, std::string_view localName) const;
    void link(std::uint32_t position);
    void pop();

    Scratch entries_, buckets_;
    std::uint32_t size_ = 0;
    mutable std::uint32_t newest_ = notFound; // the one chain while there are no buckets
};

} // namespace vyr::exer::encode
