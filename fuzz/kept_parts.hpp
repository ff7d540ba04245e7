// Values between rules: what a peer knows of them, and what it has kept encoded for others.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "fuzz/random.hpp"
#include "vyr/world.h"

namespace vyr::fuzz {

// The components and alternatives in a value, with their numbers and truth values, as the world's types know them. Left out is
// what depends on the rules: DEFAULT components, other texts and octets, and whatever may stay encoded. The value may come from
// a peer with more additions.
std::string knownParts(VyrGlobal& world, int pdu, const void* value);

// The encodings in a value that this world has decoded: of open types, and of extensions that it doesn't know. Not those of
// ANY, which may add components by design.
std::vector<std::span<std::uint8_t>> keptEncodings(VyrGlobal& world, int pdu, const void* value);

// Fills an encoding with what could pass for other components: elements with tags and names of the world's types, ends of
// contents, several in a row.
void forge(std::span<std::uint8_t> encoding, const VyrGlobal& world, Random& random);

} // namespace vyr::fuzz
