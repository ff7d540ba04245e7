// Open types that a decoder left encoded because the type of their contents was not known yet.
#pragma once

#include <cstdint>
#include <cstring>
#include <type_traits>

#include "core/notes/paths.hpp"
#include "core/notes/relocation.hpp"

namespace vyr {

// In a text; line 0 when the input is none.
struct TextPosition
{
    std::uint32_t line = 0;
    std::uint32_t column = 0;
};

// What many open types of a message have in common. Under XML each has a position of its own.
struct OpenTypeContext
{
    VyrFrame* around = nullptr; // of the path, for messages
    TextPosition text;          // likewise: of the contents

    std::uint32_t depth;      // of SETs and SEQUENCEs
    std::uint16_t type;       // index of the entry
    std::uint16_t constraint; // of the node that selects the contents' type, see selection.hpp
    std::uint16_t field;      // of the component by which it selects: the key

    // The decoder's state when it met the open type.
    std::uint8_t rules;
    bool inStoredEncoding; // VYR_STATE_STORED_ENCODING
    bool hadErrorHook;

    bool isKeyBehind;   // the key comes after the open type, if at all
    bool isUncheckable; // nothing tells the rules of the encoding: it is refused if its type becomes known
    bool isEmpty;       // came without octets: the one that the value holds is no part of the encoding

    bool operator==(const OpenTypeContext& other) const { return std::memcmp(this, &other, sizeof other) == 0; }
};
static_assert(std::has_unique_object_representations_v<OpenTypeContext>);

// Places without a block, for a key that is looked up when this scope ends, and for one that the value does not have.
constexpr Place unknownKey(std::uint32_t scope) { return {nullptr, scope}; }
inline constexpr Place absentKey{nullptr, UINT32_MAX};

struct WaitingOpenType : OpenTypeContext
{
    Place place;
    Place key;             // unknownKey, absentKey, or where the component lies
    std::uint32_t element; // of the path

    Paths::Path path() const { return {around, element}; }
};

} // namespace vyr
