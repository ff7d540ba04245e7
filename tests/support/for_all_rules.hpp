// Runs the tests of a fixture once for each row of the table of rules. --gtest_filter='*/UPER' chooses one.
//
//     class Nesting : public UnderRules {};
//     TEST_P(Nesting, ends) { ... rules() ... }
//     INSTANTIATE_TEST_SUITE_P(, Nesting, testing::ValuesIn(allRules()), nameOfRules);
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "tests/support/rules.hpp"

namespace vyr::test {

class UnderRules : public testing::TestWithParam<const Rules*>
{
protected:
    const Rules& rules() const { return *GetParam(); }
};

inline void PrintTo(const Rules* rules, std::ostream* out) { *out << rules->name; }

inline std::string nameOfRules(const testing::TestParamInfo<const Rules*>& info)
{
    std::string name = info.param->name;
    std::ranges::replace(name, '-', '_');
    return name;
}

} // namespace vyr::test
