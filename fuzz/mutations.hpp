// Makes a right encoding a little wrong, or right in another way.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "fuzz/random.hpp"

namespace vyr::fuzz {

// Changes, drops or repeats some octets.
void damage(std::vector<std::uint8_t>& octets, Random& random);

// For rules without tags: also shifts what follows by some bits, and writes the octets at which lengths change their form.
void mutatePacked(std::vector<std::uint8_t>& octets, Random& random);

// Moves, repeats, drops and renames elements, replaces texts, and puts in markup that encoders don't write.
void mutateXml(std::vector<std::uint8_t>& octets, Random& random);

// Two neighbours with different names in another order. Empty when there are none.
std::vector<std::uint8_t> withSwappedElements(std::span<const std::uint8_t> document, Random& random);

// A document in which one element comes 100,000 times, from entities. Empty when the text has no element to repeat.
std::vector<std::uint8_t> withEntities(std::span<const std::uint8_t> document);

} // namespace vyr::fuzz
