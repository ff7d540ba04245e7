#include "coder/nested/snapshot.hpp"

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
    const auto leave = [this](auto member) { std::memcpy(&(before_.*member), &(world_.*member), sizeof(before_.*member)); };
    leave(&VyrGlobal::mmPrivate);
    leave(&VyrGlobal::scopeCounter);
    if (world_.errMsg[0] != '\0') leave(&VyrGlobal::errMsg);
    world_ = before_;
}

} // namespace vyr
