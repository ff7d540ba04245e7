// The quick tests of check_plan.hpp, and the choice among them by a type's form in memory.
#pragma once

#include <utility>
#include <vector>

#include "values/constraints/allowed_values.hpp"
#include "values/constraints/check_plan.hpp"

namespace vyr {

struct QuickTestRoutines;

class QuickTests
{
public:
    explicit QuickTests(PlanMaker& maker) : maker_{maker} {}

    // Gives a type its ranges, its characters, their test and the step that runs it. False: no test serves it, or no value
    // would pass.
    bool plan(CheckedType& checked, const TypePlan& type, const AllowedValues& allowed);

    // The test would accept every value.
    static bool acceptsAll(const TypePlan& type, const AllowedValues& allowed);

private:
    void planRanges(CheckedType& checked, const NumberSet& numbers);
    QuickTestRoutines chooseTest(CheckedType& checked, const TypePlan& type, const AllowedValues& allowed);
    QuickTestRoutines planCharacters(CheckedType& checked, const TypePlan& type, Latin1Set characters);
    const std::uint8_t* tableOf(const Latin1Set& characters);

    PlanMaker& maker_;
    std::vector<std::pair<Latin1Set, const std::uint8_t*>> tables_; // the first few, which later types share
};

} // namespace vyr
