// The elements of a SET OF or SEQUENCE OF, whatever its form.
//
//     for (const Value element : Elements{list}) ...
//     for (const Value element : Elements{list, Order::backward}) ...   // one loop only
//
// An array in place has no more elements than its type has room for; Value::length tells what the value states.
#pragma once

#include <cstdint>
#include <iterator>

#include "core/model/nodes.hpp"

namespace vyr {

class Elements
{
public:
    explicit Elements(const Value& list, Order order = Order::forward);

    class Iterator
    {
    public:
        using value_type = Value;
        using difference_type = std::ptrdiff_t;

        // The element; it has no address where the list holds a NULL pointer.
        Value operator*() const { return valueIn(elements_->list_.world, elements_->elementType_, place()); }

        // Where the list holds the element or the pointer to it.
        const std::uint8_t* place() const { return at_ + elements_->offsetInNode_; }

        Iterator& operator++()
        {
            if (elements_->linked_)
                at_ = elements_->following(at_);
            else
                at_ = --left_ != 0 ? at_ + elements_->stride_ : nullptr;
            return *this;
        }
        void operator++(int) { ++*this; }
        friend bool operator==(const Iterator& iterator, std::default_sentinel_t) { return iterator.at_ == nullptr; }

    private:
        friend Elements;
        const Elements* elements_ = nullptr;
        const std::uint8_t* at_ = nullptr; // the node or the element
        std::uint64_t left_ = 0;           // in an array, this one included
    };

    Iterator begin() const
    {
        Iterator first;
        first.elements_ = this;
        first.at_ = linked_ && list_ ? following(list_.at) : array_;
        first.left_ = count_;
        return first;
    }
    std::default_sentinel_t end() const { return {}; }

    const VyrTypeEntry& elementType() const { return elementType_; }

    // Their number. Linked lists are walked for it, unless they are read backward.
    std::uint64_t count() const { return linked_ && order_ == Order::forward ? countNodes(list_, nodeSize()) : count_; }

    // The value states a number of elements, but its pointer to them is NULL.
    bool missing() const { return missing_; }

private:
    std::size_t nodeSize() const { return list_.type.dataOffset + list_.type.count; }
    const std::uint8_t* following(const std::uint8_t* node) const
    {
        return order_ == Order::forward ? nextNode(list_, node, nodeSize()) : popNode(list_.world, nodeSize());
    }

    Value list_;
    const VyrTypeEntry& elementType_;
    Order order_;
    bool linked_;
    bool missing_ = false;
    std::size_t offsetInNode_ = 0;
    std::ptrdiff_t stride_ = 0;
    const std::uint8_t* array_ = nullptr; // the element to begin with; nullptr: none
    std::uint64_t count_ = 0;
};

inline Elements::Elements(const Value& list, Order order)
    : list_{list}, elementType_{list.table().types[list.type.index]}, order_{order}, linked_{list.kind().links != Links::none}
{
    if (!list) return;
    const VyrTypeEntry& type = list.type;
    if (linked_) {
        offsetInNode_ = type.dataOffset;
        if (order == Order::backward) count_ = pushNodes(list, nodeSize());
        return;
    }
    count_ = list.length();
    if (list.kind().form == Form::pointer) {
        if (count_ != 0) array_ = list.follow(type.dataOffset, checkedUnits(list.world, count_) * type.count);
        missing_ = !array_ && count_ != 0;
        if (!array_) count_ = 0;
    } else {
        if (count_ > roomInPlace(type)) count_ = roomInPlace(type);
        if (checkedUnits(list.world, count_) != 0) array_ = list.at + type.dataOffset;
    }
    stride_ = static_cast<std::ptrdiff_t>(type.count);
    if (order == Order::backward && array_) {
        array_ += static_cast<std::ptrdiff_t>(count_ - 1) * stride_;
        stride_ = -stride_;
    }
}

} // namespace vyr
