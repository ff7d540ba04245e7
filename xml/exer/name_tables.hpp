// Look-ups in the name tables of the E-XER table: values by name, names by value, namespaces, PDUs by their root element.
//
// A namespace is a view of its name, empty for none. Two are the same by address or else by text, so callers need not use the
// table's own copy.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "xml/exer/type_info.hpp"

namespace vyr::exer {

// A text of the table, where NULL is the empty one.
inline std::string_view viewOf(const char* text) { return text ? text : std::string_view{}; }

inline bool isName(const char* name, std::string_view text) { return viewOf(name) == text; }

inline bool isNamespace(const char* name, std::string_view uri) { return name == uri.data() || isName(name, uri); }

// none when the table lacks the name.
std::uint16_t lookUp(const VyrExerNameTable& table, std::string_view name);
std::uint16_t lookUp(const VyrExerQualifiedNames& table, std::string_view uri, std::string_view localName);

// named may be nullptr. A number of the 32-bit form comes zero-extended, and is found sign-extended too.
std::optional<std::uint64_t> valueNamed(const VyrExerNamedValues* named, std::string_view name);
const char* nameOfValue(const VyrExerNamedValues* named, std::uint64_t value); // nullptr: it has none

// FROM and EXCEPT of ANY-ELEMENT and ANY-ATTRIBUTES (X.693 18, 19); nullptr allows all.
bool allows(const VyrExerRestriction* restriction, std::string_view uri);

// The index of the first entry with this name, or none.
std::uint16_t findNamespace(std::span<const VyrExerNamespace> namespaces, std::string_view uri);

// What generated prefixes begin with; a number follows it. Never empty.
const char* basePrefixOf(const VyrGlobal& world);

// The number of the PDU with this root element, or -1.
int findPdu(const VyrControlTable& types, const VyrExerTable& table, std::string_view uri, std::string_view localName);

} // namespace vyr::exer
