#include "coder/nested/snapshot.hpp"

#include <cstring>

namespace vyr {

Snapshot::Snapshot(VyrGlobal& world) : CallArray{world, 1}, Undo{[](Undo& undo) { static_cast<Snapshot&>(undo).putBack(); }}
{
    *data() = world;
    settle();
}

Snapshot::~Snapshot()
{
    settle();
    putBack();
}

void Snapshot::putBack()
{
    VyrGlobal& now = world();
    VyrGlobal& before = *data();
    const auto leave = [&](auto member) { std::memcpy(&(before.*member), &(now.*member), sizeof(before.*member)); };
    leave(&VyrGlobal::mmPrivate);
    leave(&VyrGlobal::scopeCounter);
    if (now.errMsg[0] != '\0') leave(&VyrGlobal::errMsg);
    now = before;
}

} // namespace vyr
