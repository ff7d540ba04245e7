// Open types that a decoder left encoded because the type of their contents was not known yet.
#pragma once

#include <cstdint>

#include "core/notes/paths.hpp"
#include "core/notes/relocation.hpp"

namespace vyr {

// In a text; line 0 when the input is none.
struct TextPosition
{
    std::uint32_t line = 0;
    std::uint32_t column = 0;
};

// A message may have one of them in two octets, so each octet here counts.
struct WaitingOpenType
{
    Place place;
    const VyrTypeEntry* type;
    const VyrConstraintNode* constraint; // selects the contents' type, see selection.hpp; may be nullptr

    // The referenced component's index in References. none: it was not decoded yet, and is looked up later by scope and field.
    std::uint32_t component;
    std::uint32_t scope;
    std::uint16_t field;

    bool isUncheckable; // nothing tells the rules of the encoding: it is refused if its type becomes known
    bool isEmpty;       // came without octets: the one that the value holds is no part of the encoding

    // The decoder's state when it met the open type.
    bool inStoredEncoding; // VYR_STATE_STORED_ENCODING
    bool hadErrorHook;
    std::uint8_t rules;
    std::uint32_t depth; // of SETs and SEQUENCEs

    std::uint32_t next; // in the order of decoding

    TextPosition text; // for messages: of the contents
    Paths::Path path;  // likewise
};

// The PDU number of the contents; 0 when it can't be determined.
int contentsOf(VyrGlobal& world, const WaitingOpenType& openType);

} // namespace vyr
