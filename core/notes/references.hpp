// A hash table of the components that component relations refer to: from scope number and field entry to location.
//
//     references.add(scope, field, {block, offset});
//     const std::uint32_t found = references.find(scope, field);      References::none: there is none
//     const Place place = references[found];
//
// Look-up must take constant time: every element of a long list may refer to a component before the list.
#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "core/notes/relocation.hpp"

namespace vyr {

class References
{
public:
    static constexpr std::uint32_t none = UINT32_MAX;

    // Shadows an older entry with the same scope and field.
    void add(std::uint32_t scope, std::uint16_t field, const Place& place);
    std::uint32_t find(std::uint32_t scope, std::uint16_t field) const;

    // By number, in the order in which they were added.
    Place& operator[](std::size_t number) { return entries_[number].place; }
    const Place& operator[](std::size_t number) const { return entries_[number].place; }
    std::size_t size() const { return entries_.size(); }
    void shorten(std::size_t size); // drops the later entries and uncovers those that they shadowed

    // The components of this scope, and of those inside it, whose numbers are higher, are not looked up any more. Few of them
    // cost less to keep than to drop.
    void endScope(std::uint32_t number)
    {
        if (room() > mostKept) [[unlikely]]
            dropScope(number);
    }
    std::size_t room() const { return buckets_.size(); } // at least the greatest size() so far
    void clear();

private:
    static constexpr std::size_t mostKept = 1024;

    struct alignas(8) Entry // a deque finds them faster when their size is a power of two
    {
        Place place;
        std::uint32_t scope;
        std::uint16_t field;
        std::uint32_t next; // with the same hash
        std::uint32_t hidden;
    };

    bool matches(std::uint32_t number, std::uint32_t scope, std::uint16_t field) const
    {
        return entries_[number].scope == scope && entries_[number].field == field;
    }
    std::size_t bucketOf(std::uint32_t scope, std::uint16_t field) const;
    std::uint32_t unlink(const Entry& like);
    void link(std::uint32_t number);
    void enter(std::uint32_t number);
    void dropLast();
    void dropScope(std::uint32_t number);
    void grow();

    std::deque<Entry> entries_;
    std::vector<std::uint32_t> buckets_; // a power of two of them
};

} // namespace vyr
