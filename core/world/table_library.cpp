/*
 * Loads a library unless the world's ctModule already holds one, in which case libraryName is
 * ignored, then asks its exported function for the control table.
 */
#include "core/world/table_library.hpp"

#include <cstdint>

#include "platform/libraries.hpp"

namespace vyr {

const VyrControlTable* loadControlTable(VyrGlobal& world, const char* libraryName)
{
    if (!world.ctModule && libraryName) world.ctModule = platform::loadLibrary(libraryName);
    using GetHeader = const VyrControlTable* (*)(std::uintptr_t);
    const auto getHeader = reinterpret_cast<GetHeader>(platform::findSymbol(world.ctModule, "vyrGetHeader"));
    return getHeader ? getHeader(0) : nullptr;
}

} // namespace vyr
