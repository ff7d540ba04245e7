// Reading the constraints in a control table.
//
// A type's constraints are a list of nodes from VyrTypeEntry.constraint on; the node with operator last ends it. Nodes refer to
// further lists by index. A list may begin with markers: nodes that the coders read for a type's bounds and the constraint
// checker passes over.
//
//     for (const VyrConstraintNode& node : ConstraintNodes{table, type.constraint}) ...
//     const Bounds<std::uint64_t> size = sizeBounds(table, type);
#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <limits>
#include <type_traits>

#include "core/base/access.hpp"
#include "vyr/control_table.h"

namespace vyr {

enum class ConstraintOperator : std::uint8_t
{
    last = 0,
    intersection = 1,
    unionWith = 2,
    except = 3,    // the next node is what is taken away
    allExcept = 4, // this node is
    marker = 5
};

// What a node constrains, and what its data is. "first" and "second" are the two indexes in it.
enum class ConstraintKind : std::uint8_t
{
    none = 0,
    singleValue = 1,        // address of the value
    includedType = 2,       // type index
    range = 3,              // address of {lower, upper}
    alphabet = 5,           // address of {16-bit count, characters}
    size = 6,               // index of a list
    innerType = 8,          // WITH COMPONENT: index of the list for the elements
    componentsFull = 9,     // WITH COMPONENTS: index of the first record
    componentsPartial = 10, // the same with "..."
    nested = 11,            // index of a list
    userFunction = 13,      // its address
    bounds = 14,            // address of {lower, upper}, for the coders
    lowerBound = 15,        // address of lower, for the coders
    objectSet = 16,         // first: field entry of the class; second: object set
    relation = 17,          // first: list of references; second: node that names class field and object set
    reference = 18,         // first: field entry of the component; second: that of the class's key
    elementReference = 19,  // the same, within the list element
    extensible = 20,        // first: list of the root; second: list of the additions, 0 for none
    openTypePdu = 21,       // PDU number
    alphabetWithBase = 22,  // address of {32-bit first character, 16-bit count, address of offsets}
    pattern = 23,           // address of the translated expression
    outerReference = 24,    // address of three 16-bit words: as for reference, then how many scopes further out
    alphabetWide = 25,      // address of a multi-plane alphabet
    timeSettings = 26,
    timeRecurrence = 27,
    timeDuration = 28,       // type index of the duration's components
    rangeLowerExcluded = 29, // these three: as range, told apart for TIME only
    rangeUpperExcluded = 30,
    rangeBothExcluded = 31
};

inline ConstraintOperator operatorOf(const VyrConstraintNode& node) { return static_cast<ConstraintOperator>(node.op); }
inline ConstraintKind kindOf(const VyrConstraintNode& node) { return static_cast<ConstraintKind>(node.kind); }

// A node's data as an address, an index, or the second of two indexes.
inline const std::uint8_t* addressIn(const VyrConstraintNode& node) { return reinterpret_cast<const std::uint8_t*>(node.data); }
inline std::uint16_t indexIn(const VyrConstraintNode& node) { return static_cast<std::uint16_t>(node.data); }
inline std::uint16_t secondIndexIn(const VyrConstraintNode& node) { return static_cast<std::uint16_t>(node.data >> 16); }

// The nodes of one list, markers included.
class ConstraintNodes
{
public:
    ConstraintNodes(const VyrControlTable& table, std::size_t first) : first_{table.constraints + first} {}

    class Iterator
    {
    public:
        using value_type = VyrConstraintNode;
        using difference_type = std::ptrdiff_t;

        const VyrConstraintNode& operator*() const { return *node_; }
        const VyrConstraintNode* operator->() const { return node_; }
        Iterator& operator++()
        {
            node_ = operatorOf(*node_) == ConstraintOperator::last ? nullptr : node_ + 1;
            return *this;
        }
        void operator++(int) { ++*this; }
        friend bool operator==(const Iterator& iterator, std::default_sentinel_t) { return iterator.node_ == nullptr; }

    private:
        friend ConstraintNodes;
        explicit Iterator(const VyrConstraintNode* node) : node_{node} {}
        const VyrConstraintNode* node_;
    };

    Iterator begin() const { return Iterator{first_}; }
    std::default_sentinel_t end() const { return {}; }

private:
    const VyrConstraintNode* first_;
};

// The index of a list's first node that is no marker.
std::size_t skipMarkers(const VyrControlTable& table, std::size_t first);

// ---- The bounds that encodings go by ----

template <class Number>
struct Bounds
{
    Number lower = std::numeric_limits<Number>::min();
    Number upper = std::numeric_limits<Number>::max();
    bool hasLower = false;
    bool hasUpper = false;

    constexpr bool contain(Number number) const { return lower <= number && number <= upper; }
};

// Bounds in a node, held as numbers of width octets; none when the node is of another kind. Without a known width they exist
// but limit nothing: linked lists have no count field that would give one.
template <class Number>
Bounds<Number> boundsIn(const VyrConstraintNode& node, int width)
{
    const auto read = [width](const std::uint8_t* place, Number& bound) {
        if (width != 1 && width != 2 && width != 4 && width != 8) return;
        if constexpr (std::is_signed_v<Number>)
            bound = loadSigned(place, width);
        else
            bound = loadUnsigned(place, width);
    };
    const bool isRange = kindOf(node) == ConstraintKind::bounds;
    Bounds<Number> bounds;
    if (!isRange && kindOf(node) != ConstraintKind::lowerBound) return bounds;

    bounds.hasLower = true;
    read(addressIn(node), bounds.lower);
    if (!isRange) return bounds;
    bounds.hasUpper = true;
    read(addressIn(node) + width, bounds.upper);
    return bounds;
}

// The node with a type's bounds; nullptr when it has none.
inline const VyrConstraintNode* boundsNode(const VyrControlTable& table, const VyrTypeEntry& type)
{
    return type.flags & VYR_TYPE_PER_BOUNDS ? &table.constraints[type.constraint] : nullptr;
}

// The bounds of an INTEGER type's values: int64_t for VYR_KIND_INTEGER, uint64_t for VYR_KIND_INTEGER_UNSIGNED.
template <class Number>
Bounds<Number> valueBounds(const VyrControlTable& table, const VyrTypeEntry& type)
{
    const VyrConstraintNode* const node = boundsNode(table, type);
    return node ? boundsIn<Number>(*node, type.lenWidth) : Bounds<Number>{};
}

// The bounds of the length or the number of elements of any other type.
inline Bounds<std::uint64_t> sizeBounds(const VyrControlTable& table, const VyrTypeEntry& type)
{
    return valueBounds<std::uint64_t>(table, type);
}

} // namespace vyr
