// Reading the constraints in a control table.
//
// A type's constraints are a list of nodes from VyrTypeEntry.constraint on; the node with ConstraintOperator::last ends it.
// Nodes refer to further lists by index. A list may begin with markers: nodes that the coders read for a type's bounds and the
// constraint checker skips.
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

// vyr/constraint_nodes.h explains the operators, the kinds and their data.
enum class ConstraintOperator : std::uint8_t
{
    last = VYR_OP_END,
    intersection = VYR_OP_INTERSECTION,
    unionWith = VYR_OP_UNION,
    except = VYR_OP_EXCEPT,
    allExcept = VYR_OP_ALL_EXCEPT,
    marker = VYR_OP_MARKER
};

enum class ConstraintKind : std::uint8_t
{
    none = VYR_CONSTRAINT_NONE,
    singleValue = VYR_CONSTRAINT_SINGLE_VALUE,
    includedType = VYR_CONSTRAINT_INCLUDED_TYPE,
    range = VYR_CONSTRAINT_RANGE,
    alphabet = VYR_CONSTRAINT_ALPHABET,
    size = VYR_CONSTRAINT_SIZE,
    innerType = VYR_CONSTRAINT_INNER_TYPE,
    componentsFull = VYR_CONSTRAINT_COMPONENTS_FULL,
    componentsPartial = VYR_CONSTRAINT_COMPONENTS_PARTIAL,
    nested = VYR_CONSTRAINT_NESTED,
    userFunction = VYR_CONSTRAINT_USER_FUNCTION,
    bounds = VYR_CONSTRAINT_BOUNDS,
    lowerBound = VYR_CONSTRAINT_LOWER_BOUND,
    objectSet = VYR_CONSTRAINT_OBJECT_SET,
    relation = VYR_CONSTRAINT_RELATION,
    reference = VYR_CONSTRAINT_REFERENCE,
    elementReference = VYR_CONSTRAINT_ELEMENT_REFERENCE,
    extensible = VYR_CONSTRAINT_EXTENSIBLE,
    openTypePdu = VYR_CONSTRAINT_OPEN_TYPE_PDU,
    alphabetWithBase = VYR_CONSTRAINT_ALPHABET_WITH_BASE,
    pattern = VYR_CONSTRAINT_PATTERN,
    outerReference = VYR_CONSTRAINT_OUTER_REFERENCE,
    alphabetWide = VYR_CONSTRAINT_ALPHABET_WIDE,
    timeSettings = VYR_CONSTRAINT_TIME_SETTINGS,
    timeRecurrence = VYR_CONSTRAINT_TIME_RECURRENCE,
    timeDuration = VYR_CONSTRAINT_TIME_DURATION,
    rangeLowerExcluded = VYR_CONSTRAINT_RANGE_LOWER_EXCLUDED,
    rangeUpperExcluded = VYR_CONSTRAINT_RANGE_UPPER_EXCLUDED,
    rangeBothExcluded = VYR_CONSTRAINT_RANGE_BOTH_EXCLUDED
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

// ---- The bounds that encoders and decoders use ----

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
