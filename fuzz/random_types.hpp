// Types that no test would think of: any kinds in any forms inside each other.
//
//     TableBuilder table;
//     RandomTypes types{table, random};
//     table.pdu(types.make());
#pragma once

#include <cstdint>
#include <deque>

#include "fuzz/random.hpp"
#include "tests/support/table_builder.hpp"

namespace vyr::fuzz {

class RandomTypes
{
public:
    RandomTypes(test::TableBuilder& table, Random& random) : table_{table}, random_{random} {}
    RandomTypes(const RandomTypes&) = delete;
    RandomTypes& operator=(const RandomTypes&) = delete;

    // A SEQUENCE, SET or CHOICE; at most depth more of them lie inside each other. The shapes of its values live here.
    test::Type make(int depth = 3);

private:
    test::Type part(int depth);
    test::Type simple();
    test::Type list(int depth);
    test::Type behindPointer(const test::Type& type);
    const test::Shape& keep(const test::Shape& shape) { return shapes_.emplace_back(shape); }

    test::TableBuilder& table_;
    Random& random_;
    std::deque<test::Shape> shapes_;
};

} // namespace vyr::fuzz
