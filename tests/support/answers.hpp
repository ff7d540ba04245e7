// What a decode gives, as a text that can be compared with what another decode gives.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "tests/support/world.hpp"

namespace vyr::test {

// A value as its DER encoding, or a code and a message. Leaves other rules and encoding flags in the world.
std::string answer(World& world, int pdu, const Octets& input, std::uint32_t rules = VYR_BER);

// Of BER that is cut off behind each octet, and has each octet changed in many ways.
std::vector<std::string> answersToDamaged(World& world, int pdu, const Octets& input);

// Long strings are one or two octets over and over. Damage does the same anywhere among them.
bool isAmidFilling(const Octets& input, std::size_t i);

} // namespace vyr::test
