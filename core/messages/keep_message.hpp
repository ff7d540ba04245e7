// Keeps the message of a failure while routines of the program run: a call that one of them makes writes its own.
#pragma once

#include <cstring>

#include "core/base/undo.hpp"
#include "core/messages/format.hpp"
#include "vyr/world_block.h"

namespace vyr {

class KeepMessage
{
public:
    explicit KeepMessage(VyrGlobal& world) : world_{world}, longer_{world.block ? world.block->extErrMsg : none_, nullptr}
    {
        std::memcpy(text_, world.errMsg, sizeof text_);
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
    VyrGlobal& world_;
    char* none_ = nullptr; // for a world that only prints
    const Restore<char*> longer_;
    char text_[messageRoom];
};

} // namespace vyr
