// The parts of DEFAULT, REAL and open-type values, whatever their form in memory.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/model/value.hpp"
#include "core/table/fields.hpp"

namespace vyr {

// ---- DEFAULT values ----

// A component's DEFAULT as a value that can be read; none when it has no DEFAULT.
Value defaultOf(VyrGlobal& world, const VyrFieldEntry& field);

// ---- REAL ----

struct RealValue
{
    std::int64_t selector; // 0: the number is valid; 1: the text; any other value is an error
    double number = 0;
    int width = sizeof(double); // of the number in the value
    std::string_view text{};    // decimal; data() is nullptr for a NULL pointer
};
RealValue realValue(const Value& real);

// ---- Open types ----

struct OpenTypeParts
{
    int pdu; // the type's own when the value names none; 0: none
    std::uint32_t length;
    const std::uint8_t* encoding; // as the value holds them: heldData or Value::mapped makes them readable
    const std::uint8_t* decoded;
};
OpenTypeParts openTypeParts(const Value& openType);

// ---- Size in use ----

// Octets of the value that are in use, from its address on: the whole size, or less or more for strings, lists and arcs in
// place.
std::uint64_t usedOctets(const Value& value);

} // namespace vyr
