// Character references, the predefined entities, and the general entities that the internal DTD subset declares (XML 1.0 4).
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "xml/scanner/hash_table.hpp"
#include "xml/scanner/reader.hpp"
#include "xml/text/digit_reading.hpp"

namespace vyr::xml {

struct Entity
{
    std::string_view name;
    Text replacement;
    ExternalId id; // of an external entity

    bool isExternal() const { return id.systemId.has_value(); }
};

class Entities
{
public:
    explicit Entities(Reader& reader) : reader_{reader}, byName_{reader.world} {}

    // Of several declarations of a name the last one holds. The record must outlive this table.
    void declare(Entity& entity) { byName_[{.text = entity.name}] = &entity; }
    bool areDeclared() const { return !byName_.empty(); }

    // Call after "&". Returns the character, or nullopt when the reader has switched to the entity's text.
    std::optional<std::uint32_t> readReference();

    // Makes the text of a declared entity the reader's source.
    void enter(const Text& name, bool inAttribute);

private:
    Reader& reader_;
    HashTable byName_;
};

std::optional<char> predefinedEntity(std::string_view name);

// The character that "&#" and these octets stand for. next gives them one by one, and is called up to the ";".
template <class Next>
std::uint32_t characterReference(const Reader& reader, Next&& next)
{
    constexpr std::uint32_t highest = 0x10FFFF;
    char octet = next();
    const bool isHex = octet == 'x';
    if (isHex) octet = next();

    const std::uint32_t base = isHex ? 16 : 10;
    std::uint32_t character = 0;
    for (; octet != ';'; octet = next()) {
        const std::uint8_t digit = hexValue(static_cast<std::uint8_t>(octet));
        if (digit >= base) reader.fail(Row::xmlBadReferenceCharacter, static_cast<std::uint8_t>(octet));
        character = character * base + digit;
        if (character > highest) reader.fail(Row::xmlBadCharacterReference);
    }
    if (character == 0 || isSurrogate(character)) reader.fail(Row::xmlBadCharacterReference);
    return character;
}

// Takes a character reference or a predefined entity off a text that begins after the "&".
std::uint32_t takeReference(const Reader& reader, std::string_view& text);

} // namespace vyr::xml
