// A value without others in it, as traces show it.
#pragma once

#include "coder/trace/text.hpp"

namespace vyr::ber {

// Valid until text writes another. Empty when the value holds no data of its own.
const char* valueText(TraceText& text, const Value& value);

} // namespace vyr::ber
