// Open types that were kept encoded because it was not known yet what they hold.
#pragma once

#include <cstdint>

#include "core/notes/relocation.hpp"

namespace vyr {

struct WaitingOpenType
{
    Place place;
    const VyrTypeEntry* type;
    const VyrConstraintNode* constraint; // that decides on the contents, see selection.hpp; nullptr: there is none

    // The component that a relation refers to: its number in References. none: it has not come, and scope and field say which
    // one it will be.
    std::uint32_t component;
    std::uint32_t scope;
    std::uint16_t field;

    // What held when the decoder was there.
    bool inStoredEncoding; // VYR_STATE_STORED_ENCODING
    bool hadErrorHook;
    std::uint32_t rules;
    std::uint32_t depth;     // of SETs and SEQUENCEs
    VyrFrame* path;          // for messages
    std::size_t stepsBefore; // Paths::steps before that was kept

    std::uint32_t next; // in the order of decoding
};

// The PDU number of the contents, 0 when it is not to be found out.
int contentsOf(VyrGlobal& world, const WaitingOpenType& openType);

} // namespace vyr
