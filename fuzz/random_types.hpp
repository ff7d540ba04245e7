// Types that no test would think of: any kinds in any forms inside each other.
//
//     TableBuilder table;
//     RandomTypes types{table, random, rules};
//     types.addPdu();
//
// The same seed makes the same types in several variants: variant.hpp.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "fuzz/random.hpp"
#include "fuzz/variant.hpp"
#include "tests/support/rules.hpp"

namespace vyr::fuzz {

// The information objects of the table's only set: a component that holds such a key names the type of open types near it.
struct KeyedType
{
    std::int32_t key;
    std::uint16_t pdu;
};

class RandomTypes
{
public:
    // Only of kinds that the rules serve.
    RandomTypes(test::TableBuilder& table, Random& random, const test::Rules& rules, const Variant& variant = {});
    RandomTypes(const RandomTypes&) = delete;
    RandomTypes& operator=(const RandomTypes&) = delete;

    // PDU 1, mostly a SEQUENCE, SET or CHOICE. Values of the PDUs behind it lie inside its open types and strings. The shapes
    // of all values and the objects live here.
    void addPdu();

    // After addPdu: one more PDU, a SET OF values of PDU 1. Returns its number.
    int addListOfPdus();

    // Whether strings and open types may become objects of the memory manager.
    bool hasObjectHandles() const { return hasObjectHandles_; }

private:
    using Scope = ConstraintKind; // where references look for a component
    struct Key
    {
        test::Type around;
        std::string component;
        Scope scope;
    };

    class Tagger;

    void addChains();
    test::Type structure(int depth);
    void letBeAbsent(test::Field& field, std::uint32_t number, bool isAddition);
    Key keyIn(const test::Type& type, std::uint32_t number);
    test::Type part(int depth);
    test::Type boundedNumber();
    test::Type boundedString();
    test::Type simple();
    test::Type list(int depth);
    test::Type holder(int depth);
    test::Type behindPointer(const test::Type& type);
    test::Shape& keep(const test::Shape& shape) { return shapes_.emplace_back(shape); }

    // The same chance for what is unusual, but a small one in plain tables.
    bool unusually(std::uint32_t percent) { return random_.chance(percent) && (!isPlain_ || random_.chance(15)); }

    test::TableBuilder& table_;
    const test::Rules& rules_;
    Random& random_;
    const Variant variant_;
    const bool isPlain_ = random_.chance(50);                             // mostly what decoders have quick ways for
    const bool keepsUnknown_ = variant_.keepsUnknown(random_.chance(25)); // what newer versions add
    const bool hasObjectHandles_ = random_.chance(25);
    const std::vector<test::Type> usualTypes_;
    const std::vector<test::Type> otherTypes_;
    std::deque<test::Shape> shapes_;
    std::vector<test::Type> heldTypes_; // in open types and strings
    std::array<KeyedType, 3> objects_{{{0, 0}, {5, 0}, {127, 0}}};
    test::ObjectSet objectSet_;
    std::optional<Key> key_;         // the last one around
    std::optional<test::Type> root_; // of PDU 1
};

} // namespace vyr::fuzz
