// Puts the text of a REAL into a value that holds it as text.
//
// Encoders rewrite texts: 1343893580 is sent as 134389358.E1, which takes two characters more. A text that has no room in the
// array of its type is therefore written in a shorter form, if one fits; else it raises Row::sizeOfString, as any string does.
#pragma once

#include <string_view>

#include "coder/decode/value_builder.hpp"

namespace vyr {

void placeRealText(ValueBuilder& builder, const TypePlan& type, std::uint8_t* place, std::string_view text);

} // namespace vyr
