// Regular expressions of PATTERN constraints (X.680 Annex A), as the compiler translated them.
//
// A program is an array of 32-bit words: the number of states, then for each state its elements, each a kind and its operands,
// and a 0. Targets are states; -1 is the end of the pattern.
//
//     1 target character         this character
//     2 target low high          one of these
//     3 target                   any character
//     4 target                   the boundary of a word
//     5 body exit least most     a repetition, most -1: without limit
//     6 target                   the end of one pass; target is the state of the repetition
//     7 target                   nothing
//
// All paths through the program are followed at once, character by character, so the time is the length of the text times the
// number of paths. Of paths that differ only in how many optional passes they have used up, the most economical is enough. That
// leaves about one path for each state, whatever the upper bounds. Required passes are counted exactly: where the body of a
// repetition can match a text in more than one way, its lower bound multiplies the paths in it.
#pragma once

#include <cstdint>
#include <vector>

#include "values/constraints/characters.hpp"

namespace vyr {

// Kept by the caller, so that the next text needs no new memory.
struct PatternMemory
{
    std::vector<std::uint32_t> states;   // where each begins in the program
    std::vector<std::uint32_t> counters; // number of each state's repetition
    std::vector<std::uint32_t> required; // by that number: the passes that have to come before the last one
    std::vector<std::uint32_t> reached;  // points at the current position: a state, and the passes of each repetition
    std::vector<std::uint32_t> left;     // those at the position before
    std::vector<std::uint32_t> buckets;  // a hash table of the points reached
    std::vector<std::uint32_t> links;
    std::vector<std::uint32_t> draft; // a point that may be new
};

// Whether all of a text matches.
bool matchesPattern(PatternMemory& memory, const std::uint32_t* program, Characters text);

} // namespace vyr
