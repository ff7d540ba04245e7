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
    Place key;         // the component that selects the contents' type; no block: it is absent, or not known yet
    Paths::Path path;  // for messages
    TextPosition text; // likewise: of the contents

    std::uint32_t next; // in the order of decoding
    union
    {
        std::uint32_t scope; // by which the key is looked up when that scope ends
        std::uint32_t ready; // after that: the last open type that was ready before; see Scopes
    };
    std::uint16_t field;      // likewise, the key's
    std::uint16_t type;       // index of the entry
    std::uint16_t constraint; // of the node that selects the contents' type, see selection.hpp

    bool isKeyBehind : 1;   // the key comes after the open type, if at all
    bool isUncheckable : 1; // nothing tells the rules of the encoding: it is refused if its type becomes known
    bool isEmpty : 1;       // came without octets: the one that the value holds is no part of the encoding
    bool isDropped : 1;     // see WaitingOpenTypes

    // The decoder's state when it met the open type.
    bool inStoredEncoding : 1; // VYR_STATE_STORED_ENCODING
    bool hadErrorHook : 1;
    std::uint8_t rules;
    std::uint32_t depth; // of SETs and SEQUENCEs
};

// The PDU number of the contents; 0 when it can't be determined.
int contentsOf(VyrGlobal& world, const WaitingOpenType& openType);

} // namespace vyr
