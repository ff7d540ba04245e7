// What XML allows as the name of an element or attribute, and as the name of a namespace.
//
//     if (const auto fault = checkXmlName(name, Colon::never)) raise(world, *fault, ...);
//
// The character classes are those of XML 1.0 appendix B (up to the fourth edition), which X.693 refers to.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "core/base/errors.hpp"

namespace vyr {

// Letter, "_" or ":".
bool isXmlNameStart(std::uint32_t character);
// The same, or Digit, CombiningChar, Extender, "." or "-".
bool isXmlNameCharacter(std::uint32_t character);

enum class Colon : std::uint8_t
{
    afterPrefix, // a QName
    never        // an NCName
};

// The message row for what is wrong with a name in UTF-8; nothing when it is well-formed. The row's detail is the name.
std::optional<Row> checkXmlName(std::string_view name, Colon colon);

// Whether a text has the syntax of a URI reference (RFC 2396). The empty text has.
bool isValidUri(std::string_view text);

} // namespace vyr
