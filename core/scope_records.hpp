// What decoders and the constraint checker note of a value while component relations in it are still open.
//
// The records are blocks of the memory manager's call, and link to each other by handles. Handles here are those of the blocks
// that hold the value, so whoever moves a part of it has to look in here: the linked copier does.
#pragma once

#include <cstdint>

namespace vyr {

// A value that a component relation may refer to, in the scope where it was decoded.
struct ReferenceRecord
{
    void* next;
    std::uint16_t field;  // index of the component's field entry
    void* value;          // the block that holds it; the value's own when it is held through a pointer
    std::uint32_t offset; // in that block
    std::uint32_t scope;
};

// VyrGlobal.currentScope is the innermost one.
struct ScopeRecord
{
    void* link; // the scope around it
    std::uint32_t number;
    void* elementScopes;
    void* referenced; // ReferenceRecords, the newest first
    void* deferred;   // open types that wait for their relation
};

// The encoded form of a CONTAINING value that was decoded: kept until the constraints are checked, then cleared. The list
// begins at VyrWorldBlock.keptContained.
struct KeptEncoding
{
    void* next;
    void* value; // the block that holds the encoded form
    std::uint32_t offset;
    std::uint32_t size; // of the encoded form itself, without what it points to
};

} // namespace vyr
