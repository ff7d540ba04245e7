// Writes down all that the library answers to an input, to hold a changed walker against the one before it:
//
//     VYR_FUZZ_TRANSCRIPT=old.txt old/vyr_fuzz_coders --rules BER --count 20000 7
//     VYR_FUZZ_TRANSCRIPT=new.txt new/vyr_fuzz_coders --rules BER --count 20000 7
//     diff old.txt new.txt
//
// The text has the codes, messages, traces and results of decoding, checking, copying, comparing and encoding, and no address.
#pragma once

#include "fuzz/trial.hpp"
#include "tests/support/rules.hpp"

namespace vyr::fuzz {

// Does nothing unless VYR_FUZZ_TRANSCRIPT names a file.
void transcribe(const VyrControlTable& table, const test::Rules& rules, const Trial& trial);

} // namespace vyr::fuzz
