// Subtype constraints for the table builder.
//
//     t.integer().constrained(range(1, 5) | value(9))
//     t.octetString().constrained(sizeIs(range(1, 4).extensible()))
//
// Type::range, Type::size and Type::from are short for the usual ones. A new kind of constraint is one more function here: it
// says which node stands in the table and makes the node's data.
#pragma once

#include <compare>
#include <concepts>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/table/constraint_nodes.hpp"
#include "tests/support/table_records.hpp"

namespace vyr::test {

// A whole number of any size, as a bound.
class Number
{
public:
    template <std::integral T>
    Number(T number)
    {
        octets_.push_back(number < 0 ? 0xFF : 0x00); // unsigned numbers may fill all others
        for (int shift = 8 * sizeof number - 8; shift >= 0; shift -= 8)
            octets_.push_back(static_cast<std::uint8_t>(number >> shift));
        shorten();
    }

    // In two's complement, first octet first.
    explicit Number(std::vector<std::uint8_t> octets) : octets_{std::move(octets)} { shorten(); }

    bool negative() const { return octets_.front() >= 0x80; }
    const std::vector<std::uint8_t>& octets() const { return octets_; } // as few as can be
    unsigned bits() const;                                              // that a number without sign needs

    // The number as it lies in memory; empty when width octets can't hold it.
    std::optional<std::uint64_t> in(std::size_t width, bool isSigned) const;

    friend bool operator==(const Number&, const Number&) = default;
    friend std::strong_ordering operator<=>(const Number& a, const Number& b);
    friend Number operator-(const Number& a, const Number& b);

private:
    void shorten();

    std::vector<std::uint8_t> octets_;
};

class TableBuilder;

class Constraint
{
public:
    // Makes the data of a node for a type whose entry is complete but for its constraint.
    using Data = std::function<std::uintptr_t(TableBuilder&, const VyrTypeEntry&)>;

    struct Node
    {
        ConstraintKind kind;
        Data data;
        ConstraintOperator op = ConstraintOperator::last;
    };

    Constraint(ConstraintKind kind, Data data);
    Constraint(const Constraint&);
    Constraint& operator=(const Constraint&);
    ~Constraint();

    Constraint operator|(const Constraint& other) const;
    Constraint operator&(const Constraint& other) const;
    Constraint except(const Constraint& other) const;
    Constraint extensible() const; // "..." behind it
    Constraint extensible(const Constraint& additions) const;

    std::vector<Node> nodes;

    // What encodings depend on, of the extension root.
    std::optional<Number> lower; // of the value, or of its size
    std::optional<Number> upper;
    std::optional<std::u32string> alphabet; // sorted
    bool isExtensible = false;

private:
    Constraint joined(ConstraintOperator op, const Constraint& other) const;
};

// An empty bound is MIN or MAX.
Constraint range(std::optional<Number> lower, std::optional<Number> upper);
Constraint value(const Number& number);
Constraint sizeIs(const Constraint& sizes);
Constraint from(std::string_view characters);
Constraint from(std::u32string characters);

// A value or a range of values of any type, as they lie in memory. What they point to must outlive the table.
Constraint withData(ConstraintKind kind, const void* data, std::size_t size);
template <class T>
Constraint equalTo(const T& value)
{
    return withData(ConstraintKind::singleValue, &value, sizeof value);
}
template <class T>
Constraint between(const T& lower, const T& upper)
{
    const T bounds[] = {lower, upper};
    return withData(ConstraintKind::range, bounds, sizeof bounds);
}

// The data of such nodes: numbers as the type holds its values or, in a SIZE, its length.
std::uintptr_t numberData(TableRecords& records, const VyrTypeEntry& type, const Number& number);
std::uintptr_t boundsData(TableRecords& records, const VyrTypeEntry& type, const std::optional<Number>& lower,
                          const std::optional<Number>& upper);

// Answers 0 for a good value.
using UserConstraint = int (*)(VyrGlobal* world, const void* value, void** block);
Constraint userConstraint(UserConstraint routine);

} // namespace vyr::test
