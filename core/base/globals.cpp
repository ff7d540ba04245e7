#include "core/base/globals.hpp"

namespace vyr {

std::mutex& libraryLock()
{
    static constinit std::mutex lock;
    return lock;
}

TracePrinter vyrTracePrinters[static_cast<int>(RulesFamily::count)];
OpenTypeDecoders vyrOpenTypeDecoders;
VyrConstraintEntry vyrUserConstraintHook;

} // namespace vyr

VyrPointerTable pointerTbl;
int _vyrSetGlobalUserVar = 1;
