#include "core/snapshot.hpp"

#include <cstring>

namespace vyr {

Snapshot::Snapshot(VyrGlobal& world)
    : Undo{[](Undo& undo) { static_cast<Snapshot&>(undo).putBack(); }}, world_{world}, before_{world}
{
    settle();
}

Snapshot::~Snapshot()
{
    settle();
    putBack();
}

void Snapshot::putBack()
{
    const auto leave = [this](auto... members) {
        (std::memcpy(&(before_.*members), &(world_.*members), sizeof(before_.*members)), ...);
    };
    leave(&VyrGlobal::errMsg, &VyrGlobal::mmPrivate, &VyrGlobal::scopeCounter);
    world_ = before_;
}

} // namespace vyr
