// The namespaces to which the prefixes xml and xmlns are bound by definition (Namespaces in XML 1.0, 3), and that of the
// attributes which any element may have for validators (XML Schema 1, 2.6).
#pragma once

#include <string_view>

namespace vyr {

inline constexpr std::string_view xmlNamespace = "http://www.w3.org/XML/1998/namespace";
inline constexpr std::string_view xmlnsNamespace = "http://www.w3.org/2000/xmlns/";
inline constexpr std::string_view schemaInstanceNamespace = "http://www.w3.org/2001/XMLSchema-instance";

} // namespace vyr
