// Memory and time that a decode may take, whatever the input, and the encoding of what was decoded.
#pragma once

#include "fuzz/trial.hpp"
#include "tests/support/rules.hpp"

namespace vyr::fuzz {

// Decodes the trial's encoding, and aborts when that takes more.
void checkProportion(const VyrControlTable& table, const test::Rules& rules, const Trial& trial);

// Aborts when the value of a BER encoding takes too many octets under other rules, or too long.
void checkProportionOfEncoding(const test::Rules& rules, std::size_t octetsDecoded, std::size_t octetsEncoded, double seconds);

} // namespace vyr::fuzz
