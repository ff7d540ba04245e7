// Memory and time that a decode may take, whatever the input, and all that can be done with what was decoded.
#pragma once

#include "fuzz/trial.hpp"
#include "tests/support/rules.hpp"

namespace vyr::fuzz {

// Decodes the trial's encoding, and aborts when that takes more.
void checkProportion(const VyrControlTable& table, const test::Rules& rules, const Trial& trial);

// Aborts when the value of a BER encoding takes too many octets under other rules, or too long.
void checkProportionOfEncoding(const test::Rules& rules, std::size_t octetsDecoded, std::size_t octetsEncoded, double seconds);

// Aborts when a value of a BER encoding takes too much memory or time in a copy, a comparison, a check, a print or an encoding
// by the rules. other: a value that must be the same.
void checkProportionOfServices(const VyrControlTable& table, const test::Rules& rules, int pdu,
                               std::span<const std::uint8_t> encoding, std::span<const std::uint8_t> other);

} // namespace vyr::fuzz
