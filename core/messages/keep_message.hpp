// Keeps the message of a failure while routines of the program run. They can read it, and calls that they make write their own.
#pragma once

#include <cstddef>
#include <cstring>

#include "core/base/undo.hpp"
#include "core/messages/format.hpp"
#include "vyr/world_block.h"

namespace vyr {

class KeepMessage
{
public:
    explicit KeepMessage(VyrGlobal& world) : world_{world}, longer_{world.block ? world.block->extErrMsg : none_}
    {
        std::memcpy(text_, world.errMsg, sizeof text_);
        if (world.block && world.block->extErrMsg) world.block->extErrMsg = copyOf(world.block->extErrMsg);
    }
    ~KeepMessage()
    {
        free_ext_errMsg(&world_);
        std::memcpy(world_.errMsg, text_, sizeof text_);
    }
    KeepMessage(const KeepMessage&) = delete;
    KeepMessage& operator=(const KeepMessage&) = delete;

    // The message, where it is safe from those calls. text: where the world has it.
    const char* safe(const char* text) const { return text == world_.errMsg ? text_ : text; }

private:
    // The world's own, which a later message frees. nullptr: no memory for it.
    char* copyOf(const char* longer) const
    {
        const std::size_t size = std::strlen(longer) + 1;
        void* const copy = world_.libAlloc(size);
        return copy ? static_cast<char*>(std::memcpy(copy, longer, size)) : nullptr;
    }

    VyrGlobal& world_;
    char* none_ = nullptr; // for a world that only prints
    const Restore<char*> longer_;
    char text_[messageRoom];
};

// A BER decoder that prints its messages goes on after one, and calls of callbacks may then write their own. So the decoder's
// last one waits in VyrCallState.message until the call fails.
void setMessageAside(VyrGlobal& world);
void takeMessageBack(VyrGlobal& world);

} // namespace vyr
