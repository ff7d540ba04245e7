// The namespaces to which the prefixes xml and xmlns are bound by definition (Namespaces in XML 1.0, 3).
#pragma once

#include <string_view>

namespace vyr {

inline constexpr std::string_view xmlNamespace = "http://www.w3.org/XML/1998/namespace";
inline constexpr std::string_view xmlnsNamespace = "http://www.w3.org/2000/xmlns/";

} // namespace vyr
