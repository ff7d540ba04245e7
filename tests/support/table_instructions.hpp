// XML encoding instructions as a test describes them: those of a type, and those of a whole table.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "vyr/exer_table.h"

namespace vyr::test {

inline constexpr char schemaInstanceNamespace[] = "http://www.w3.org/2001/XMLSchema-instance";
inline constexpr char xmlNamespace[] = "http://www.w3.org/XML/1998/namespace";

// FROM or EXCEPT of ANY-ELEMENT and ANY-ATTRIBUTES. The empty name is ABSENT. Without names there is no restriction.
struct Namespaces
{
    static Namespaces from(std::vector<std::string> names) { return {std::move(names), false}; }
    static Namespaces except(std::vector<std::string> names) { return {std::move(names), true}; }

    std::vector<std::string> names;
    bool areExcluded = false;
    friend bool operator==(const Namespaces&, const Namespaces&) = default;
};

enum class PiPosition
{
    beforeTag,
    beforeValue,
    afterValue,
    afterTag
};

struct Instructions
{
    std::uint32_t flags0 = 0, flags1 = 0;
    std::uint32_t withoutFlags1 = 0; // though the builder would set them
    std::string name, namespaceName, prefix;
    Namespaces allowed;
    std::array<std::string, 4> piOrComment;
    std::map<std::string, std::string> texts;
    std::vector<std::uint8_t> defaultForEmpty; // as it lies in memory
    bool defaultIsPointer = false;
    std::vector<std::uint16_t> alternativeOrder;

    friend bool operator==(const Instructions&, const Instructions&) = default;
};

struct ExerOptions
{
    // How decoders find components and PDUs by name.
    enum class Lookups
    {
        compared, // no tables: they compare the names one by one
        sorted,
        hashed
    };

    struct Namespace
    {
        std::string name, prefix; // an empty prefix is made up
        std::uint16_t flags = 0;  // VyrExerNamespaceFlags
    };

    bool modifiedEncodings = false; // GLOBAL-DEFAULTS MODIFIED-ENCODINGS
    std::uint32_t flags = 0;        // VyrExerTableFlags, such as VYR_EXER_DEFAULT_ALLOWED
    Lookups lookups = Lookups::compared;
    std::string basePrefix = "ns";
    std::vector<Namespace> namespaces; // the first entries; those that types name follow

    // GLOBAL-DEFAULTS CONTROL-NAMESPACE: the last entry, in a table with USE-NIL, USE-TYPE or USE-UNION.
    Namespace control = {schemaInstanceNamespace, "xsi"};
    Namespace controlCharacters; // without a name their elements are unqualified
};

} // namespace vyr::test
