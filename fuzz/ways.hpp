// Decoders have fast paths for input that they see whole, and the memory manager has one for memory handles. So an encoding is
// decoded in several ways, which must agree in the value, the code, the messages and the trace.
#pragma once

#include <map>
#include <string>

#include "fuzz/trial.hpp"
#include "tests/support/rules.hpp"

namespace vyr::fuzz {

// Whether the trial's encoding was accepted as PDU 1. Aborts on a finding.
bool checkEncoding(const VyrControlTable& table, const test::Rules& rules, const Trial& trial, bool hasObjectHandles = false);

// One for a process. It makes a failed expectation of the tests' support abort, and prints at the end how many encodings were
// accepted: a run in which few were has shown little.
class Campaign
{
public:
    explicit Campaign(const VyrControlTable& anyTable);
    ~Campaign();
    Campaign(const Campaign&) = delete;
    Campaign& operator=(const Campaign&) = delete;

    void count(const test::Rules& rules, bool wasAccepted);

private:
    struct Tally
    {
        long tried = 0, accepted = 0;
    };

    std::map<std::string, Tally> tallies_;
    VyrGlobal world_; // keeps the default memory manager loaded: fuzzing engines hold on to the counters in it
};

} // namespace vyr::fuzz
