// The elements of a SET OF or SEQUENCE OF, whatever its form, and building such a list.
//
//     for (const Value element : Elements{list}) ...
#pragma once

#include <cstdint>
#include <iterator>

#include "core/model/value.hpp"

namespace vyr {

class Elements
{
public:
    explicit Elements(const Value& list);

    class Iterator
    {
    public:
        using value_type = Value;
        using difference_type = std::ptrdiff_t;

        // The element itself; without address where the list holds a NULL pointer.
        Value operator*() const { return valueIn(list_->world, *elementType_, place_); }
        // Where the list holds the element or the pointer to it.
        const std::uint8_t* place() const { return place_; }
        // The list node that it is in; nullptr in an array.
        const std::uint8_t* node() const { return node_; }
        Iterator& operator++();
        void operator++(int) { ++*this; }
        friend bool operator==(const Iterator& iterator, std::default_sentinel_t) { return iterator.place_ == nullptr; }

    private:
        friend Elements;
        const Value* list_ = nullptr;
        const VyrTypeEntry* elementType_ = nullptr;
        const std::uint8_t* place_ = nullptr;
        const std::uint8_t* node_ = nullptr;
        std::uint64_t left_ = 0; // elements behind this one, in an array
    };

    Iterator begin() const;
    std::default_sentinel_t end() const { return {}; }

    const VyrTypeEntry& elementType() const { return elementType_; }

    // Their number. Linked lists are walked for it, unless they have a header.
    std::uint64_t count() const;

private:
    Value list_;
    const VyrTypeEntry& elementType_;
};

// Appends nodes to a linked list: sets next and back links, and the tail and count of a header. The list is complete after
// every step, so a failure leaves nothing half linked.
class ListBuilder
{
public:
    // list: where the value lies, zeroed.
    ListBuilder(VyrGlobal& world, const VyrTypeEntry& type, void* list);

    // Links a zeroed node of nodeSize octets that the caller allocated, and returns the place for its element.
    std::uint8_t* append(void* node);
    std::size_t nodeSize() const;
    std::uint32_t count() const { return count_; }

private:
    VyrGlobal& world_;
    const VyrTypeEntry& type_;
    std::uint8_t* list_;
    std::uint8_t* last_ = nullptr;
    std::uint32_t count_ = 0;
};

} // namespace vyr
